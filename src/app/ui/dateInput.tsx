import { type KeyboardEvent, useContext, useLayoutEffect, useRef } from 'react';
import { cx, look } from './classes.ts';
import { type Control, Labelled } from './fields.tsx';
import { INCOMPLETE_DATE } from './halfTypedDates.ts';
import { isAmidScan } from './scans.ts';
import { useTypedChoice } from './typedChoice.ts';
import { readTypedDate } from './typedDate.ts';

/**
 * A date that people type. `onChange` receives the day when they pause, press Enter or leave the field. The field takes
 * over `value` only when that changes, because a redraw would delete half-typed digits. Screens use `MobileDatePicker`.
 */
export function DateInput({ value, className, onChange, ...rest }: Omit<Control<'input'>, 'type'>) {
  const field = useRef<HTMLInputElement>(null);
  /** The characters typed in a row, and the date that the field had before them. */
  const typed = useRef({ keys: '', old: '' });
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
    if (isDone) completeYear(date);
    // Wait while the year begins with a zero. Somebody who types 2026 passes 0002, 0020 and 0202.
    else if (date.value.startsWith('0')) return;
    if (date.value !== value) onChange?.(date.value);
  }

  /** Corrects a date that was typed with separators. Returns false if the rest of it may still follow. */
  function correctDate(date: HTMLInputElement, isDone: boolean): boolean {
    const { keys, old } = typed.current;
    const hasYear = /\d{4}$/.test(keys);
    if (isDone || hasYear) typed.current.keys = '';
    const day = readTypedDate(keys, old, date.value);
    if (day === undefined) return true;
    if (!day && !isDone && !hasYear) return false;
    // If there is no such date, clear what the browser made of the keys.
    if (day || hasYear || date.value) {
      date.value = day;
      date.setCustomValidity(day ? '' : INCOMPLETE_DATE);
    }
    return true;
  }

  function watchKeys({ key, ctrlKey, metaKey, nativeEvent, currentTarget: date }: KeyboardEvent<HTMLInputElement>) {
    if (/^(Shift|Tab|Enter)$/.test(key)) return;
    date.setCustomValidity('');
    const { keys } = typed.current;
    // Backspace empties the part that has the cursor, and the rest of the date may follow.
    if (key === 'Backspace' && /\W/.test(keys)) {
      typed.current = { keys: keys.replace(/\w+$/, ''), old: '' };
      return;
    }
    // Arrow keys change the date that the field shows.
    if (key.length > 1 || ctrlKey || metaKey) return void correctDate(date, true);
    if (!keys) typed.current.old = date.value;
    // A barcode may have separators, too.
    if (/\w/.test(key) || (keys && !isAmidScan(nativeEvent))) typed.current.keys += key;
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
      onChange={({ currentTarget }) => {
        currentTarget.setCustomValidity('');
        if (!typing.current) tell(false);
      }}
      {...rest}
    />
  );
}

/** Turns the year 26 into 2026, and the 85 of a birthday into 1985. */
function completeYear(date: HTMLInputElement) {
  if (!date.value.startsWith('00')) return;
  const rest = date.value.slice(2);
  const isLate = date.max !== '' && `20${rest}` > date.max;
  date.value = `${isLate ? 19 : 20}${rest}`;
}
