/*
 * Two time fields edit one shift, and each change goes to the parent as a whole new shift object,
 * because no state is kept here.
 */
import { endsNextDay, type TypedShift } from '../../../domain/attendance/typedShifts.ts';
import { Field, TimeInput } from '../../ui/index.ts';

export function ShiftFields({
  shift,
  isNextDay = false,
  onChange,
}: {
  shift: TypedShift;
  /** Whether the shift is the second part of a night's work and begins after midnight. */
  isNextDay?: boolean;
  onChange: (shift: TypedShift) => void;
}) {
  // A first part that runs past midnight gets this hint at its clock-out only, through
  // `endsNextDay`.
  const nextDay = 'On the next day';
  return (
    <div className="grid grid-cols-2 gap-3">
      <Field label="Clock In" hint={isNextDay && nextDay}>
        <TimeInput value={shift.clockIn} onChange={(clockIn) => onChange({ ...shift, clockIn })} />
      </Field>
      <Field label="Clock Out (optional)" hint={(isNextDay || endsNextDay(shift)) && nextDay}>
        <TimeInput value={shift.clockOut} onChange={(clockOut) => onChange({ ...shift, clockOut })} />
      </Field>
    </div>
  );
}
