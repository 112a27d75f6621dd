export type FormControl = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

export function isFormControl(target: EventTarget | null): target is FormControl {
  return (
    target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement
  );
}

/** Sets the value of a field as if a person had typed or chosen it. */
export function setNativeInputValue(field: FormControl, value: string) {
  setValueSilently(field, value);
  dispatchInputEvents(field);
}

/** Sets a value by the browser's own setter. React ignores changes that are made by the setter it puts on fields. */
export const setValueSilently = (field: FormControl, value: string) =>
  Reflect.set(Object.getPrototypeOf(field), 'value', value, field);

export function dispatchInputEvents(field: FormControl) {
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
}

/** Takes the focus out of the current field, which then accepts the typed text, as after a tap elsewhere. */
export function leaveField() {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

export const isFirefox = () => navigator.userAgent.includes('Firefox/');
