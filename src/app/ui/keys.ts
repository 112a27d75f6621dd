import { type RefObject, useEffect } from 'react';
import { useLatest } from './latest.ts';
import { isEndOfScan } from './scans.ts';

/** Calls `handle` with every key pressed in the window, as long as `on`. */
export function useKeys(on: boolean, handle: (event: KeyboardEvent) => void) {
  const latest = useLatest(handle);
  useEffect(() => {
    if (!on) return;
    const onKey = (event: KeyboardEvent) => latest.current(event);
    window.addEventListener('keydown', onKey);
    return () => window.removeEventListener('keydown', onKey);
  }, [on, latest]);
}

/** Escape and Enter for a panel that is no `Dialog`, while it is open. */
export function useModalShortcuts(open: boolean, { onEscape, onEnter }: { onEscape?(): void; onEnter?(): void }) {
  useKeys(open, (event) => {
    const act = event.key === 'Escape' ? onEscape : isConfirming(event) ? onEnter : undefined;
    // Taken already: by a menu or dialog that lies over the panel.
    if (!act || event.defaultPrevented) return;
    event.preventDefault();
    act();
  });
}

/**
 * Enter that means "yes": not held down, nor the end of a scan or a typed syllable, a new line, or the press of a
 * button.
 */
export function isConfirming(event: KeyboardEvent): boolean {
  const { key, repeat, isComposing, target } = event;
  if (key !== 'Enter' || repeat || isComposing || isEndOfScan(event)) return false;
  return !!target && !isOneOf(target, 'textarea, button');
}

/**
 * For a part of a dialog that is saved by itself: the dialog doesn't hear its keys. With Escape it has
 * `data-takes-escape`.
 *
 *     <div onKeyDown={ownKeys({ onEnter: isChanged && save })}>
 */
export const ownKeys =
  ({ onEnter, onEscape }: { onEnter: false | (() => unknown); onEscape?: () => void }) =>
  (event: React.KeyboardEvent) => {
    const isFree = !event.defaultPrevented && isConfirming(event.nativeEvent);
    // An Escape that the dialog has left to it is prevented already.
    const act = event.key === 'Escape' ? onEscape : isFree && onEnter;
    if (!act) return;
    event.preventDefault();
    act();
  };

/** Typing anywhere on the screen goes to its search field, and takes the place of the last search. */
export function useGlobalSearch(field: RefObject<HTMLInputElement | null>, off = false) {
  useKeys(!off, (event) => {
    const { key, target, metaKey, ctrlKey, altKey } = event;
    if (key.length > 1 || metaKey || ctrlKey || altKey) return;
    if (target && isOneOf(target, 'input, textarea, select')) return;
    // Only the space presses a button. A closed dialog gives the focus back to its button, and people type the next search there.
    if (target && key === ' ' && isOneOf(target, 'button')) return;
    if (isUnderDialog()) return;
    field.current?.focus();
    field.current?.select();
  });
}

/** A dialog lies over the page: keys and scans are not for what is below it. */
export const isUnderDialog = (): boolean => document.querySelector('.modal-overlay') !== null;

function isOneOf(target: EventTarget, selector: string): boolean {
  return target instanceof HTMLElement && (target.matches(selector) || target.isContentEditable);
}
