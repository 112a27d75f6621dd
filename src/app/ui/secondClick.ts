import { useEffect } from 'react';

export const DOUBLE_CLICK_MS = 500;
/** The longest distance between the two presses of a double click. */
const SAME_PLACE_PX = 30;

/** The last press of the mouse or a finger. */
let press: PointerEvent | undefined;

/** Starts to record presses. Call this once for the page. */
export function watchPresses() {
  window.addEventListener('pointerdown', (event) => (press = event), true);
}

/**
 * Ignores the second press of a double click when a dialog opens or closes. Otherwise that press would hit a button of
 * the new dialog, or of the page below the closed one.
 */
export function useIgnoreSecondClick() {
  useEffect(() => {
    ignoreSecondClick();
    return ignoreSecondClick;
  }, []);
}

/**
 * Ignores the second press of a double click. Also call this when a list opens below a clicked `field`: the field may
 * move, and the second press would choose an entry of the list.
 */
export function ignoreSecondClick(field?: Element | null) {
  const first = press;
  if (!first) return;
  const overlook = (event: MouseEvent) => {
    if (!press || event.target === field || press.timeStamp - first.timeStamp > DOUBLE_CLICK_MS) return;
    // Not every phone counts taps, so `detail` may be 1 for a second one.
    const isSecond = event.detail > 1 || press.pointerType === 'touch';
    // Two presses at different places are no double click.
    const isBeside = Math.hypot(event.clientX - first.clientX, event.clientY - first.clientY) > SAME_PLACE_PX;
    if (!isSecond || isBeside) return;
    event.preventDefault();
    event.stopPropagation();
  };
  // Handle `mousedown`, too, because it alone would move the focus.
  for (const type of ['mousedown', 'click'] as const) {
    window.addEventListener(type, overlook, true);
    setTimeout(() => window.removeEventListener(type, overlook, true), DOUBLE_CLICK_MS);
  }
}
