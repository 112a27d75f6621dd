import { useSyncExternalStore } from 'react';
import { look } from './classes.ts';
import { Text } from './text.tsx';

let said = { shown: '', spoken: '', atTop: false };
let hiding: ReturnType<typeof setTimeout> | undefined;
let speaking: ReturnType<typeof setTimeout> | undefined;
let redraw = () => {};
let toasts = 0;

/**
 * Says for a moment what has happened. A failure belongs where the person is looking instead. What it answers takes the
 * text back, if it still stands there. `atTop` it covers nothing that it is about.
 */
export function toast(text: string, { atTop = false } = {}): () => void {
  clearTimeout(hiding);
  toasts++;
  say({ shown: text, atTop });
  hiding = setTimeout(() => say({ shown: '' }), readingTime(text));
  return () => {
    if (said.shown === text) say({ shown: '' });
  };
}

/** Tells those who don't see the screen what others see on it. Of several in a row only the last one is spoken. */
export function announce(text: string) {
  clearTimeout(speaking);
  // Only a change is spoken, and the same may have happened again.
  say({ spoken: '' });
  speaking = setTimeout(() => say({ spoken: text }), PAUSE_MS);
}

/** How many there were: tells whether an act has said by itself what came of it. */
export const toastsSaid = () => toasts;

const PAUSE_MS = 400;

/** Two and a half seconds are enough for 40 letters. */
function readingTime(text: string): number {
  return 2500 + Math.max(0, text.length - 40) * 60;
}

/** Where the toasts appear; once in the page. */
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
            <Text>{shown}</Text>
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
