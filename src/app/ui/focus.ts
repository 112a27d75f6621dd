/** The controls within a row: buttons, links and fields. */
export const rowControls = 'button, a, input, select, textarea';

export function controlsOf(row: Element): HTMLElement[] {
  return [...row.querySelectorAll<HTMLElement>(rowControls)];
}

/**
 * An element that has the focus, or gets it back when a dialog closes. If it is removed from the page, `element`
 * becomes its successor, such as the next row.
 */
interface Hold {
  element?: HTMLElement;
}

const current: Hold = {};
/** Whether the focused element was disabled. It gets the focus back when it is enabled again. */
let isLost = false;
const holds = new Set([current]);
/**
 * Controls that have opened a dialog, such as a Delete button that asks first. If their row is deleted, the focus moves
 * to the Delete button of an adjacent row. After a button that acts at once, the row itself gets the focus.
 */
const asking = new WeakSet<Element>();

/**
 * Keeps the place of keyboard users when the focused element disappears. A removed control passes the focus to its row,
 * and a removed row to an adjacent one or to the list. A control that was disabled for a while gets the focus back.
 * Call this once for the page.
 */
export function watchFocus() {
  const follow = (element: EventTarget | null) => {
    current.element = element instanceof HTMLElement ? element : undefined;
    isLost = false;
  };
  document.addEventListener('focusin', ({ target }) => {
    follow(target);
    bringIntoSight(target);
  });
  // Forget an earlier dialog, because a shortcut key may have opened it. If this press opens one, `rememberFocus` adds
  // the control again.
  document.addEventListener('click', () => document.activeElement && asking.delete(document.activeElement), true);
  // Follow the focus early: the element that loses it may be removed in its own blur handler.
  document.addEventListener('focusout', ({ relatedTarget }) => relatedTarget && follow(relatedTarget), true);
  document.addEventListener('focusout', ({ target }) => {
    // Forget the element only if the person really left it. Some browsers also send this event when an element is
    // removed or disabled, and a date field loses and regains the focus at Enter.
    queueMicrotask(() => {
      const isStillIn = target === document.activeElement;
      if (target === current.element && !isStillIn && current.element?.isConnected && !isDisabled(current.element)) {
        current.element = undefined;
      }
    });
  });
  new MutationObserver((changes) => {
    const { element } = current;
    let below: Hold | undefined;
    for (const hold of holds) {
      const held = hold.element;
      if (held && !held.isConnected) {
        passOn(hold, changes);
        // A dialog can replace another one: a form replaces its loading view. When the form closes, the focus returns
        // to the element that opened the loading view.
        if (held.closest('.modal-overlay')) hold.element ??= below?.element;
      }
      if (hold !== current) below = hold;
    }
    // A dialog has closed: return the focus at once, or the next key would be lost.
    if (!current.element && element?.closest('.modal-overlay')) current.element = [...holds].at(-1)?.element;
    if (!current.element) return;
    if (isDisabled(current.element)) isLost = true;
    else if (isLost || current.element !== element) {
      isLost = false;
      if (document.activeElement === document.body) focusOn(current.element);
    }
  }).observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] });
}

/**
 * Scrolls to the focused element where some browsers don't: to a button that is partly visible, and in a dialog from
 * the last button back to the first field.
 */
function bringIntoSight(target: EventTarget | null) {
  const isReached = target instanceof Element && target.matches('button:focus-visible, [role="dialog"] :focus-visible');
  if (isReached) target.scrollIntoView({ block: 'nearest' });
}

/**
 * Remembers the focused element while a dialog is open. The returned function gives the focus back, unless another
 * element has it.
 */
export function rememberFocus(element: HTMLElement | null): () => void {
  const hold: Hold = { element: element && element !== document.body ? element : undefined };
  holds.add(hold);
  if (element) asking.add(element);
  return () => {
    holds.delete(hold);
    if (hold.element && document.activeElement === document.body) focusOn(hold.element);
  };
}

/** The heading of the screen. Some screens have one that only screen readers read. */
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
    if (next) return (asking.has(element) && controlLike(element, next)) || next;
    // The row was only scrolled out of view, not deleted.
    if (isNumbered && Number(list.dataset.count) > 0) return undefined;
  }
  const place = list.closest<HTMLElement>(places);
  if (place?.dataset.details !== undefined) return rowFrom(place.previousSibling);
  return (place?.matches('main') && screenHeading()) || place || undefined;
}

/**
 * Finds the control of a row that does the same as a control of another row. It compares the first words: "Delete
 * Soap" is like "Delete Rice". The place in the row says nothing, because each row may have other buttons.
 */
function controlLike(control: HTMLElement, row: HTMLElement): HTMLElement | undefined {
  const action = firstWord(control);
  return action ? controlsOf(row).find((each) => firstWord(each) === action) : undefined;
}

const firstWord = (control: HTMLElement) =>
  /\p{L}+/u.exec(control.getAttribute('aria-label') ?? control.textContent)?.[0];

/** The row that gets the focus of a removed one. Long lists render only some rows, each with its index. */
function rowInPlaceOf(gone: HTMLElement, list: HTMLElement): HTMLElement | null {
  return list.querySelector(`[data-index="${Math.min(Number(gone.dataset.index), Number(list.dataset.count) - 1)}"]`);
}

function rowFrom(node: Node | null): HTMLElement | undefined {
  return node instanceof HTMLElement && node.matches(rows) ? node : undefined;
}

/** Focuses an element, even one that normally can't have the focus, such as a row or a heading. */
export function focusOn(element: HTMLElement) {
  const isControl = element.matches(rowControls);
  if (!isControl && !element.hasAttribute('tabindex')) element.tabIndex = -1;
  // Let the browser scroll only to a control, because it could move the page for a whole list.
  element.focus({ preventScroll: !isControl });
}

const isDisabled = (element: Element) => element.matches(':disabled');
