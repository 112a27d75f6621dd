/**
 * One cell of a file for spreadsheets, for every list that can be exported. A text that a
 * spreadsheet would run as a formula gets an apostrophe in front; numbers stay numbers, also
 * those written as text.
 */
export function csvCell(value: string | number | null | undefined, quotes: 'needed' | 'always' = 'needed'): string {
  const text = String(value ?? '');
  const cell = FORMULA.test(text) && !NUMBER.test(text) ? `'${text}` : text;
  return quotes === 'always' || /[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell;
}

export const csvLine = (...values: readonly Parameters<typeof csvCell>[0][]): string =>
  values.map((value) => csvCell(value)).join(',');

/** "Las Piñas" in the name of a file: "Las_Pinas". */
export const fileNamePart = (name: string): string =>
  name
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[^a-z\d]+/gi, '_');

/** The text that `csvCell` was given. */
export function csvText(cell: string): string {
  return cell.startsWith("'") && FORMULA.test(cell) ? cell.slice(1) : cell;
}

/** Apostrophes in front count as well: else a text that has one of its own would come back without it. */
const FORMULA = /^['\s]*[=+\-@]/;
const NUMBER = /^-\d+(\.\d+)?(e[+-]\d+)?$/;
