import { endsNextDay, type TypedShift } from '../../../domain/attendance/typedShifts.ts';
import { Field, TimeInput } from '../../ui/index.ts';

export function ShiftFields({ shift, onChange }: { shift: TypedShift; onChange: (shift: TypedShift) => void }) {
  return (
    <div className="grid grid-cols-2 gap-3">
      <Field label="Clock In">
        <TimeInput value={shift.clockIn} onChange={(clockIn) => onChange({ ...shift, clockIn })} />
      </Field>
      <Field label="Clock Out" beside="(optional)" hint={endsNextDay(shift) && 'On the next day'}>
        <TimeInput value={shift.clockOut} onChange={(clockOut) => onChange({ ...shift, clockOut })} />
      </Field>
    </div>
  );
}
