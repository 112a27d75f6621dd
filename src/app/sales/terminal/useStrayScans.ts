import { useEffect } from 'react';
import { changeTerminal, currentTerminal } from './terminal.ts';

/** A scanner types faster than people do, and more at once. */
const MOST_BETWEEN_KEYS_MS = 50;
const FEWEST_KEYS = 6;

/**
 * A scan while the cursor stands in a discount or quantity is meant for the cart. What the scanner has typed there is
 * taken back: a barcode must become neither a discount nor a quantity.
 */
export function useStrayScans(enter: (code: string) => void) {
  useEffect(() => {
    let typed = '';
    let lastKey = 0;
    let before = currentTerminal();

    const onKey = (event: KeyboardEvent) => {
      const { key, target, timeStamp } = event;
      const isFast = timeStamp - lastKey < MOST_BETWEEN_KEYS_MS;
      lastKey = timeStamp;
      if (key.length === 1) {
        if (!isFast) typed = '';
        if (!typed) before = currentTerminal();
        typed += key;
      }
      if (key !== 'Enter') return;
      const code = typed;
      typed = '';
      if (!isFast || code.length < FEWEST_KEYS || !isStray(target)) return;
      event.preventDefault();
      event.stopPropagation();
      changeTerminal({ orderDiscPct: before.orderDiscPct, editing: undefined });
      target.blur();
      enter(code);
    };
    // Before the field itself takes the Enter.
    window.addEventListener('keydown', onKey, true);
    return () => window.removeEventListener('keydown', onKey, true);
  }, [enter]);
}

function isStray(target: EventTarget | null): target is HTMLInputElement {
  return target instanceof HTMLInputElement && !target.matches('.sell-search') && !target.closest('.modal-overlay');
}
