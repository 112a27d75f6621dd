/*
 * Checks that cells are escaped against formulas and quoted, and that reading restores the text.
 */
import { expect, test } from 'vitest';
import { csvCell, readCsvCell } from './csv.ts';

test.each([
  ['=HYPERLINK("http://x","Pay")', '"\'=HYPERLINK(""http://x"",""Pay"")"'],
  ['@SUM(1)', "'@SUM(1)"],
  ['+63 917 000 0000', "'+63 917 000 0000"],
  ['-2+3', "'-2+3"],
  ["'=1", "''=1"],
  ['-12.50', '-12.50'],
  [-3, '-3'],
  ['Soap, blue', '"Soap, blue"'],
  ['two\nlines', '"two\nlines"'],
  [null, ''],
])('%j is written as %s', (value, cell) => {
  expect(csvCell(value)).toBe(cell);
});

// "'=1" gains a second apostrophe and loses only that one, while "'n Sync" matches no formula and
// keeps its own.
test.each(['=1+1', "'=1", "'n Sync", '-5', 'Soap'])('readCsvCell restores %s', (text) => {
  expect(readCsvCell(csvCell(text))).toBe(text);
});
