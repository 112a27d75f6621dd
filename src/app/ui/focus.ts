/** What can be pressed or typed into within a row. */
export const rowControls = 'button, a, input, select, textarea';

export function controlsOf(row: Element): HTMLElement[] {
  return [...row.querySelectorAll<HTMLElement>(rowControls)];
}

/** Something that has the focus, or will have it again. When it goes, its heir takes its place here. */
interface Hold {
  element?: HTMLElement;
}

const current: Hold = {};
/** It is disabled, and shall have the focus again afterwards. */
let isLost = false;
const holds = new Set([current]);
/** They ask before they do anything, in a dialog: the same control of the next row may have the focus. */
const asking = new WeakSet<Element>();

/**
 * Who works by keyboard goes on from where they are. A control that is gone, as what it did is done, gives the focus
 * to its row, and a row to the one in its place, or to its list; one that was disabled meanwhile has it back. Started
 * once for the page.
 */
export function keepFocus() {
  const follow = (element: EventTarget | null) => {
    current.element = element instanceof HTMLElement ? element : undefined;
    isLost = false;
  };
  document.addEventListener('focusin', ({ target }) => follow(target));
  // It is on its way there already, before what was left hears of it, and may go: a click leads to where it was made.
  document.addEventListener('focusout', ({ relatedTarget }) => relatedTarget && follow(relatedTarget), true);
  document.addEventListener('focusout', ({ target }) => {
    // Some browsers tell it also of what is just being removed or disabled, and a date is left and entered again at its
    // Enter. All else was left on purpose.
    queueMicrotask(() => {
      const isStillIn = target === document.activeElement;
      if (target === current.element && !isStillIn && current.element?.isConnected && !isDisabled(current.element)) {
        current.element = undefined;
      }
    });
  });
  new MutationObserver((changes) => {
    const { element } = current;
    for (const hold of holds) if (hold.element && !hold.element.isConnected) passOn(hold, changes);
    // A dialog has closed: what had the focus before has it at once, else the next key would be lost.
    if (!current.element && element?.closest('.modal-overlay')) current.element = [...holds].at(-1)?.element;
    if (!current.element) return;
    if (isDisabled(current.element)) isLost = true;
    else if (isLost || current.element !== element) {
      isLost = false;
      if (document.activeElement === document.body) focusOn(current.element);
    }
  }).observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] });
}

/** Remembers what has the focus, while a dialog does; the answer gives it back, unless something else has it by then. */
export function holdFocus(element: HTMLElement | null): () => void {
  const hold: Hold = { element: element && element !== document.body ? element : undefined };
  holds.add(hold);
  if (element) asking.add(element);
  return () => {
    holds.delete(hold);
    if (hold.element && document.activeElement === document.body) focusOn(hold.element);
  };
}

/** Screens without a heading of their own have one that is only read out. */
export function screenHeading(): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>('main h1')].at(-1);
}

function passOn(hold: Hold, changes: MutationRecord[]) {
  for (const change of changes) {
    for (const gone of change.removedNodes) {
      if (hold.element && gone instanceof HTMLElement && gone.contains(hold.element)) {
        hold.element = heirOf(hold.element, gone, change);
      }
    }
  }
}

const rows = 'tr, li, article, [data-index]';
const places = `${rows}, section, [role="tabpanel"], [role="dialog"], main`;

function heirOf(element: HTMLElement, gone: HTMLElement, change: MutationRecord): HTMLElement | undefined {
  const list = change.target;
  if (!(list instanceof HTMLElement)) return undefined;
  if (gone.matches(rows)) {
    const isNumbered = gone.dataset.index !== undefined;
    const next = isNumbered
      ? rowInPlaceOf(gone, list)
      : (rowFrom(change.nextSibling) ?? rowFrom(change.previousSibling));
    if (next) return (asking.has(element) && controlsOf(next)[controlsOf(gone).indexOf(element)]) || next;
    // Only scrolled out of sight.
    if (isNumbered && Number(list.dataset.count) > 0) return undefined;
  }
  const place = list.closest<HTMLElement>(places);
  if (place?.dataset.details !== undefined) return rowFrom(place.previousSibling);
  return (place?.matches('main') && screenHeading()) || place || undefined;
}

/** A long list draws only the rows in sight, each with its number. */
function rowInPlaceOf(gone: HTMLElement, list: HTMLElement): HTMLElement | null {
  return list.querySelector(`[data-index="${Math.min(Number(gone.dataset.index), Number(list.dataset.count) - 1)}"]`);
}

function rowFrom(node: Node | null): HTMLElement | undefined {
  return node instanceof HTMLElement && node.matches(rows) ? node : undefined;
}

/** Also on what can't have the focus by itself, as a row or a heading. */
export function focusOn(element: HTMLElement) {
  const isControl = element.matches(rowControls);
  if (!isControl && !element.hasAttribute('tabindex')) element.tabIndex = -1;
  // A whole list would jump to its top.
  element.focus({ preventScroll: !isControl });
}

const isDisabled = (element: Element) => element.matches(':disabled');
