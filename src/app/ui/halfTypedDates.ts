const INCOMPLETE_DATE = 'This date is incomplete or does not exist. Type month, day and year.';

/** How long a form goes on refusing a wrong date, so that a double click or a second Enter doesn't save it. */
export const REFUSED_FOR_MS = 1000;

/**
 * Throws an error if a date is only half typed, because its field counts as empty and the form would be saved without
 * the date. Also throws after a typed day that doesn't exist, at the first attempt to save and for a second more: the
 * field has its old date again, but the person may not have seen that. Native forms check both automatically.
 */
export function refuseHalfTypedDates(box: HTMLElement | null) {
  const dates = box?.querySelectorAll<HTMLInputElement>('input[type="date"]') ?? [];
  const halfTyped = [...dates].find(({ validity }) => validity.badInput || validity.customError);
  if (!halfTyped) return;
  const { validity, validationMessage } = halfTyped;
  const reason = validity.customError ? validationMessage : INCOMPLETE_DATE;
  setTimeout(() => halfTyped.setCustomValidity(''), REFUSED_FOR_MS);
  halfTyped.focus();
  throw new Error(reason);
}
