import { useEffect } from 'react';

export const DOUBLE_CLICK_MS = 500;
/** A finger hits the same place only roughly. */
const SAME_PLACE_PX = 30;

/** The last one, of the mouse or a finger. */
let press: PointerEvent | undefined;

/** Started once for the page. */
export function watchPresses() {
  window.addEventListener('pointerdown', (event) => (press = event), true);
}

/** The second press of a double click is not meant for the dialog that the first one opened, nor for what lay below one that it closed. */
export function useSecondClickOverlooked() {
  useEffect(() => {
    overlookSecondClick();
    return overlookSecondClick;
  }, []);
}

/** Also where a list opens below a `field` that was clicked: the field may move, and somebody on the list lie in its place. */
export function overlookSecondClick(field?: Element | null) {
  const first = press;
  if (!first) return;
  const overlook = (event: MouseEvent) => {
    if (!press || event.target === field || press.timeStamp - first.timeStamp > DOUBLE_CLICK_MS) return;
    // Phones count no taps: for them each is a first one.
    const isSecond = event.detail > 1 || press.pointerType === 'touch';
    // Who presses twice elsewhere means both.
    const isBeside = Math.hypot(event.clientX - first.clientX, event.clientY - first.clientY) > SAME_PLACE_PX;
    if (!isSecond || isBeside) return;
    event.preventDefault();
    event.stopPropagation();
  };
  // A press alone takes the focus along.
  for (const type of ['mousedown', 'click'] as const) {
    window.addEventListener(type, overlook, true);
    setTimeout(() => window.removeEventListener(type, overlook, true), DOUBLE_CLICK_MS);
  }
}
