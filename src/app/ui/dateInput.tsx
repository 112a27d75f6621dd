import { type KeyboardEvent, useContext, useLayoutEffect, useRef } from 'react';
import { cx, look } from './classes.ts';
import { type Control, Labelled } from './fields.tsx';
import { REFUSED_FOR_MS } from './halfTypedDates.ts';
import { toast } from './toast.tsx';
import { useTypedChoice } from './typedChoice.ts';
import { asTyped, readTypedDate, refusalOfDate } from './typedDate.ts';

/**
 * A date that people type. `onChange` receives the day when they pause, press Enter or leave the field. The field takes
 * over `value` only when that changes, because a redraw would delete half-typed digits. Screens use `MobileDatePicker`.
 */
export function DateInput({ value, className, onChange, ...rest }: Omit<Control<'input'>, 'type'>) {
  const field = useRef<HTMLInputElement>(null);
  const typed = useRef<TypedKeys>({ keys: '', old: '' });
  const { typing, watching } = useTypedChoice(tell);
  useLayoutEffect(() => {
    const { current } = field;
    if (!current || current.value === value || typing.current) return;
    current.value = value;
    current.setCustomValidity('');
  }, [value, typing]);

  function tell(isDone: boolean) {
    const date = field.current;
    if (!date || !correctDate(date, isDone)) return;
    if (hasWrongYear(date)) {
      // Somebody who types 2026 passes the years 2, 20 and 202.
      if (!isDone) return;
      refuse(date, asTyped(date.value), typed.current.old);
    }
    if (date.value !== value) onChange?.(date.value);
  }

  /** Whether the year is a slip, such as 6 or 526, or not typed to its end. An unchanged date may have any year. */
  function hasWrongYear(date: HTMLInputElement): boolean {
    const year = Number.parseInt(date.value, 10);
    return date.value !== value && (year < 1900 || year > 2199);
  }

  /**
   * Corrects a date that was typed with separators, and completes a short year when `isDone`. Returns false if the rest
   * of the date may still follow.
   */
  function correctDate(date: HTMLInputElement, isDone: boolean): boolean {
    // The field is empty because the page has removed a scan. A first 0 leaves it empty, too, but must be kept.
    if (!date.value && !date.validity.badInput && typed.current.keys !== '0') typed.current.keys = '';
    const { keys, old, removed } = typed.current;
    // After a whole month and day and a 0, as in "05260", a 6 may follow. Keep the 0: 06 is 2006, but a 6 is a slip.
    if (!isDone && date.validity.badInput && /^\d{4}0$/.test(keys)) return false;
    const hasYear = /\d{4}$/.test(keys);
    if (isDone || hasYear) typed.current.keys = '';
    const day = readTypedDate(keys, removed === undefined ? old : '', date.value, removed);
    if (day === '' && !isDone && !hasYear) return false;
    if (day) date.value = day;
    else if (day === '' && (date.value || hasYear)) refuse(date, keys, old);
    if (isDone) completeYear(date, keys);
    return true;
  }

  function watchKeys({ key, ctrlKey, metaKey, currentTarget: date }: KeyboardEvent<HTMLInputElement>) {
    if (/^(Shift|Tab|Enter)$/.test(key)) return;
    const { keys, old, removed } = typed.current;
    // Backspace empties the part that has the cursor. After "12/25" that is the year, so `removed` keeps the day.
    if (key === 'Backspace' && /\W/.test(keys)) {
      const [part] = /\w*$/.exec(keys)!;
      // If the typing began in the day, this is a year: "15/2025". In "3/25", browsers take the 2 for a part of the day.
      const year = Number.parseInt(date.value, 10);
      const isYear = Number(part) === year || (year < 100 && Number(part) <= 31);
      typed.current = { keys: keys.replace(/\w+$/, ''), old, removed: isYear ? '' : part || removed || '' };
      return;
    }
    if (!keys) {
      // After a Backspace, or a pause within the year, a part of the date is missing. `old` stays the last whole date.
      const isPart = date.validity.badInput || hasWrongYear(date);
      typed.current = isPart ? { keys, old, removed: '' } : { keys, old: date.value };
    }
    // Arrow keys change the date that the field shows.
    if (key.length > 1 || ctrlKey || metaKey) return void correctDate(date, true);
    if (keys || /\w/.test(key)) typed.current.keys += key;
    // A whole new date lifts a refusal. A new day alone doesn't, because the old month and year may be wrong.
    if (typed.current.keys.length > 5) date.setCustomValidity('');
  }

  return (
    <input
      ref={field}
      type="date"
      {...useContext(Labelled)}
      {...watching}
      className={cx(look.field, className)}
      onKeyDown={watchKeys}
      onPointerDown={({ currentTarget }) => correctDate(currentTarget, true)}
      onChange={({ currentTarget, nativeEvent }) => {
        // The keys were a scan, and the page has put the old date back.
        if (!nativeEvent.isTrusted) typed.current.keys = '';
        if (typing.current) return;
        // Somebody has chosen a day from the browser's calendar.
        if (currentTarget.value) currentTarget.setCustomValidity('');
        tell(false);
      }}
      // A native form goes on refusing for a second, too. After that, its message stays until the person leaves the field
      // or presses Enter.
      onInvalid={({ currentTarget: date }) => {
        const accept = () => date.setCustomValidity('');
        setTimeout(() => {
          if (document.activeElement === date) date.addEventListener('blur', accept, { once: true });
          else accept();
        }, REFUSED_FOR_MS);
      }}
      {...rest}
    />
  );
}

interface TypedKeys {
  /** The characters typed in a row. */
  keys: string;
  /** The date that the field had before them. */
  old: string;
  /** The day that Backspace has removed from `keys`; "" if another part was missing, undefined if none was. */
  removed?: string;
}

/** Brings back the old date, and makes forms refuse the next attempt to save, in case nobody has read the message. */
function refuse(date: HTMLInputElement, typed: string, old: string) {
  const refusal = refusalOfDate(typed);
  date.value = old;
  date.setCustomValidity(refusal);
  toast(refusal);
}

/** Turns the year 26 into 2026, and the 85 of a birthday into 1985. A typed 06 is 2006, but a 6 is a slip. */
function completeYear(date: HTMLInputElement, keys: string) {
  const isSlip = date.value.startsWith('000') && /(^|[^0])\d$/.test(keys);
  if (!date.value.startsWith('00') || isSlip) return;
  const rest = date.value.slice(2);
  const isLate = date.max !== '' && `20${rest}` > date.max;
  date.value = `${isLate ? 19 : 20}${rest}`;
}
