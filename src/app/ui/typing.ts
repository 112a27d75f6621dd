export type TypedInto = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

export function isTypedInto(target: EventTarget | null): target is TypedInto {
  return (
    target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement
  );
}

/** As if a person had typed or chosen it. */
export function setNativeInputValue(field: TypedInto, value: string) {
  setValue(field, value);
  tellOwner(field);
}

/** React looks for changes made past the setter that it puts on each field. */
export const setValue = (field: TypedInto, value: string) =>
  Reflect.set(Object.getPrototypeOf(field), 'value', value, field);

export function tellOwner(field: TypedInto) {
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
}

/** What was typed into a field counts, as after a tap elsewhere. */
export function leaveField() {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

export const isFirefox = () => navigator.userAgent.includes('Firefox/');

/**
 * Who types the year as 26 means 2026, of a birthday 85 means 1985. While it is typed, any year begins like that; so it
 * is completed with Enter, or when the field is left, before anything else hears of these: they may save the date. Once
 * for the page, after `watchScans`.
 */
export function completeYears() {
  const complete = ({ target }: Event) => {
    if (!(target instanceof HTMLInputElement) || target.type !== 'date' || !target.value.startsWith('00')) return;
    const rest = target.value.slice(2);
    const isLate = target.max !== '' && `20${rest}` > target.max;
    setNativeInputValue(target, `${isLate ? 19 : 20}${rest}`);
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    if (isFirefox() && event.target instanceof HTMLInputElement && event.target.type === 'date') {
      // There a short year counts only once the field was left.
      event.target.blur();
      event.target.focus();
    } else complete(event);
  };
  window.addEventListener('keydown', onKey, true);
  window.addEventListener('focusout', complete, true);
}
