/**
 * Writes one cell of a CSV file. A text that a spreadsheet would run as a formula gets an apostrophe in front. A
 * negative number such as "-12.50" gets none.
 */
export function csvCell(value: string | number | null | undefined, quotes: 'needed' | 'always' = 'needed'): string {
  const text = String(value ?? '');
  const cell = FORMULA.test(text) && !NUMBER.test(text) ? `'${text}` : text;
  return quotes === 'always' || /[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell;
}

export const csvLine = (...values: readonly Parameters<typeof csvCell>[0][]): string =>
  values.map((value) => csvCell(value)).join(',');

/** Makes a name safe for a file name: "Las_Pinas" for "Las Piñas". */
export const fileNamePart = (name: string): string =>
  name
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[^a-z\d]+/gi, '_');

/** The original text of a cell that `csvCell` wrote. */
export function readCsvCell(cell: string): string {
  return cell.startsWith("'") && FORMULA.test(cell) ? cell.slice(1) : cell;
}

/**
 * Matches a text that a spreadsheet may run as a formula, also after apostrophes. Without these, `readCsvCell` would
 * remove an apostrophe that the original text began with.
 */
const FORMULA = /^['\s]*[=+\-@]/;
const NUMBER = /^-\d+(\.\d+)?(e[+-]\d+)?$/;
