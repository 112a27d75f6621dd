import { isTimeOfDay, typedTime } from '../../domain/attendance/schedules.ts';
import { cx } from './classes.ts';
import { Input } from './fields.tsx';
import { useReplaceOnTyping } from './typedOver.ts';

/** A field for a time "HH:MM" on the 24-hour clock. Its value is the typed text, which may be incomplete. */
export function TimeInput({
  value,
  onChange,
  className,
  ...rest
}: Omit<Parameters<typeof Input>[0], 'value' | 'onChange'> & { value: string; onChange: (value: string) => void }) {
  const { typed, ...marking } = useReplaceOnTyping(value);
  return (
    <Input
      inputMode="numeric"
      autoComplete="off"
      placeholder="HH:MM"
      title="24-hour format, e.g. 06:00 or 22:30"
      className={cx('money text-center', className)}
      {...marking}
      {...rest}
      {...(value && !isTimeOfDay(value) && { 'aria-invalid': true })}
      value={value}
      onChange={(text) => onChange(typed(typedTime(text, value)))}
    />
  );
}
