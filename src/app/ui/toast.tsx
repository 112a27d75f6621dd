import { useSyncExternalStore } from 'react';
import { look } from './classes.ts';
import { EmojiText } from './text.tsx';

let said = { shown: '', spoken: '', atTop: false };
let hiding: ReturnType<typeof setTimeout> | undefined;
let speaking: ReturnType<typeof setTimeout> | undefined;
let redraw = () => {};
let toasts = 0;

/**
 * Shows a short message and returns a function that removes it. If you can, show failures where the person is looking
 * instead. Use `atTop` if the message would otherwise cover the thing that it is about. A long message is always at the
 * top, because it would cover the cart for too long.
 */
export function toast(text: string, { atTop = false } = {}): () => void {
  clearTimeout(hiding);
  toasts++;
  const ms = readingTime(text);
  say({ shown: text, atTop: atTop || ms > LONG_MS });
  hiding = setTimeout(() => say({ shown: '' }), ms);
  return () => {
    if (said.shown === text) say({ shown: '' });
  };
}

/** Lets screen readers read a text. If several follow each other quickly, only the last one is read. */
export function announce(text: string) {
  clearTimeout(speaking);
  // Screen readers only read changes, so clear the text first: the same may have happened again.
  say({ spoken: '' });
  speaking = setTimeout(() => say({ spoken: text }), PAUSE_MS);
}

/**
 * The number of toasts so far. Compare it before and after an action to find out whether the action has shown a toast
 * itself.
 */
export const toastCount = () => toasts;

const PAUSE_MS = 400;
const LONG_MS = 5000;

/** How long a text is shown, in milliseconds: 2.5 seconds for up to 40 characters, and longer for more. */
function readingTime(text: string): number {
  return 2500 + Math.max(0, text.length - 40) * 60;
}

/** Shows the toasts. Rendered once in the page. */
export function Toasts() {
  const { shown, spoken, atTop } = useSyncExternalStore(
    (onChange) => {
      redraw = onChange;
      return () => {
        redraw = () => {};
      };
    },
    () => said,
  );
  return (
    <>
      <div aria-live="polite">
        {shown && (
          <div key={shown} data-top={atTop || undefined} className={look.toast}>
            <EmojiText>{shown}</EmojiText>
          </div>
        )}
      </div>
      <div aria-live="polite" className="sr-only">
        {spoken}
      </div>
    </>
  );
}

function say(what: Partial<typeof said>) {
  said = { ...said, ...what };
  redraw();
}
