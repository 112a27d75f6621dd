import { type RefObject, useEffect } from 'react';
import { useLatest } from './latest.ts';
import { isEndOfScan } from './scans.ts';

/** Calls `handle` with the keys pressed in the window, as long as `on`. */
export function useKeys(on: boolean, handle: (event: KeyboardEvent) => void) {
  const latest = useLatest(handle);
  useEffect(() => {
    if (!on) return;
    const onKey = (event: KeyboardEvent) => latest.current(event);
    window.addEventListener('keydown', onKey);
    return () => window.removeEventListener('keydown', onKey);
  }, [on, latest]);
}

/** Handles Escape and Enter for a panel that is not a `Dialog`, while it is open. */
export function useModalShortcuts(open: boolean, { onEscape, onEnter }: { onEscape?(): void; onEnter?(): void }) {
  useKeys(open, (event) => {
    const act = event.key === 'Escape' ? onEscape : isConfirming(event) ? onEnter : undefined;
    // A menu or dialog above the panel has already handled the key.
    if (!act || event.defaultPrevented) return;
    event.preventDefault();
    act();
  });
}

/**
 * Whether a key press is an Enter that confirms something. It is not if the key is held down, ends a scan, completes a
 * composed character, starts a new line, or presses a button.
 */
export function isConfirming(event: KeyboardEvent): boolean {
  const { key, repeat, isComposing, target } = event;
  if (key !== 'Enter' || repeat || isComposing || isEndOfScan(event)) return false;
  return !!target && !isOneOf(target, 'textarea, button');
}

/**
 * Handles Enter and Escape in a part of a dialog that is saved separately, so that the dialog ignores them. With
 * `onEscape` the part also needs the attribute `data-takes-escape`.
 *
 *     <div onKeyDown={partKeyHandler({ onEnter: isChanged && save })}>
 */
export const partKeyHandler =
  ({ onEnter, onEscape }: { onEnter: false | (() => unknown); onEscape?: () => void }) =>
  (event: React.KeyboardEvent) => {
    const isFree = !event.defaultPrevented && isConfirming(event.nativeEvent);
    // Don't check `defaultPrevented` for Escape: the dialog sets it even if it leaves the key to this part.
    const act = event.key === 'Escape' ? onEscape : isFree && onEnter;
    if (!act) return;
    event.preventDefault();
    act();
  };

/**
 * Moves the focus to the search field when somebody types outside of fields and dialogs. The typed text replaces the
 * last search.
 */
export function useGlobalSearch(field: RefObject<HTMLInputElement | null>) {
  useKeys(true, (event) => {
    const { key, target, metaKey, ctrlKey, altKey } = event;
    // A space presses a button, ticks a checkbox, opens a row or scrolls. Other keys on a button start a search,
    // because a closed dialog returns the focus to its button.
    if (key === ' ' || key.length > 1 || metaKey || ctrlKey || altKey) return;
    if (target && isOneOf(target, 'input:not([type="checkbox"]), textarea, select')) return;
    if (isDialogOpen()) return;
    field.current?.focus();
    field.current?.select();
  });
}

/** Whether a dialog is open. The page below it must then ignore keys and scans. */
export const isDialogOpen = (): boolean => document.querySelector('.modal-overlay') !== null;

function isOneOf(target: EventTarget, selector: string): boolean {
  return target instanceof HTMLElement && (target.matches(selector) || target.isContentEditable);
}
