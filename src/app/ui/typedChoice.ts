import { type KeyboardEvent, useEffect, useRef } from 'react';
import { useLatest } from './latest.ts';
import { MIN_PAUSE_BEFORE_SCAN_MS } from './scans.ts';

/**
 * Calls `tell` when somebody who types into a date or a list pauses, and with `isDone` when they press Enter or leave
 * the field. The field's owner gets no value before, because a scanner may be typing: `watchScans` removes its text at
 * the end.
 */
export function useTypedChoice(tell: (isDone: boolean) => void) {
  const latest = useLatest(tell);
  /** Set while somebody types. */
  const typing = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(typing.current), []);

  function end(isDone: boolean) {
    clearTimeout(typing.current);
    typing.current = undefined;
    latest.current(isDone);
  }

  const watching = {
    // The capture phase comes first: a dialog that saves with Enter has the new value by then.
    onKeyDownCapture({ key, currentTarget }: KeyboardEvent<HTMLElement>) {
      if (key.length === 1) {
        clearTimeout(typing.current);
        typing.current = setTimeout(end, MIN_PAUSE_BEFORE_SCAN_MS, false);
      } else if (key === 'Enter' && currentTarget instanceof HTMLInputElement) {
        // Firefox accepts a year of two digits only when the field loses the focus.
        currentTarget.blur();
        currentTarget.focus();
      } else if (key === 'Enter') end(true);
    },
    onBlurCapture: () => end(true),
  };
  return { typing, watching };
}
