export const INCOMPLETE_DATE = 'This date is incomplete or does not exist. Type month, day and year.';

/**
 * Throws an error if a date is only half typed, because its field counts as empty and the form would be saved without
 * the date. Native forms check this automatically.
 */
export function refuseHalfTypedDates(box: HTMLElement | null) {
  const dates = box?.querySelectorAll<HTMLInputElement>('input[type="date"]') ?? [];
  const halfTyped = [...dates].find(({ validity }) => validity.badInput || validity.customError);
  if (!halfTyped) return;
  halfTyped.focus();
  throw new Error(INCOMPLETE_DATE);
}
