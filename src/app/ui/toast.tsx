import { useSyncExternalStore } from 'react';
import { look } from './classes.ts';
import { Text } from './text.tsx';

const SHOWN_MS = 2500;

let message = '';
let timer: ReturnType<typeof setTimeout> | undefined;
let redraw = () => {};

/** Says for a moment what has happened. A failure belongs where the person is looking instead. */
export function toast(text: string) {
  clearTimeout(timer);
  say(text);
  timer = setTimeout(() => say(''), SHOWN_MS);
}

/** Where the toasts appear; once in the page. */
export function Toasts() {
  const text = useSyncExternalStore(
    (onChange) => {
      redraw = onChange;
      return () => {
        redraw = () => {};
      };
    },
    () => message,
  );
  return (
    <div aria-live="polite">
      {text && (
        <div key={text} className={look.toast}>
          <Text>{text}</Text>
        </div>
      )}
    </div>
  );
}

function say(text: string) {
  message = text;
  redraw();
}
