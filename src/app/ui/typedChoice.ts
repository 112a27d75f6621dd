import { type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { useLatest } from './latest.ts';
import { MIN_PAUSE_BEFORE_SCAN_MS } from './scans.ts';

/**
 * Calls `tell` when somebody who types into a date field or a select box pauses, and `tell(true)` when they press
 * Enter, leave the field or close its dialog. Single keys are not reported, because a scanner may be typing, and
 * `watchScans` removes the text of a scan at its end.
 */
export function useTypedChoice(tell: (isDone: boolean) => void) {
  const latest = useLatest(tell);
  /** Set while somebody types. */
  const typing = useRef<ReturnType<typeof setTimeout>>(undefined);

  function end(isDone: boolean) {
    clearTimeout(typing.current);
    typing.current = undefined;
    latest.current(isDone);
  }

  // Escape closes the dialog without `onBlur`. Its form may keep the typed values for the next time.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the field is removed
  useLayoutEffect(() => () => void (typing.current && end(true)), []);

  const watching = {
    // Listen in the capture phase, so that a dialog that saves with Enter already has the new value.
    onKeyDownCapture(event: KeyboardEvent<HTMLElement>) {
      const { key, currentTarget } = event;
      if (key.length === 1) {
        clearTimeout(typing.current);
        typing.current = setTimeout(end, MIN_PAUSE_BEFORE_SCAN_MS, false);
      } else if (key === 'Enter' && currentTarget instanceof HTMLInputElement) {
        // Firefox accepts a year of two digits only when the field loses the focus.
        currentTarget.blur();
        currentTarget.focus();
      } else if (key === 'Enter') end(true);
      else if (key === 'Tab' && currentTarget instanceof HTMLSelectElement) {
        // The choice may add the next field, so it must be there before the browser moves the focus.
        flushSync(() => end(true));
        // The new field may have taken the focus already. The browser would move on to the one after it.
        if (document.activeElement?.matches('input')) event.preventDefault();
      }
    },
    onBlurCapture: () => end(true),
  };
  return { typing, watching };
}
