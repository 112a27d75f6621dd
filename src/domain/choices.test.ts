/*
 * Runs searches against one shared index, which no search changes, and compares names in order,
 * because entries whose name begins with the text must come first.
 */
import { expect, test } from 'vitest';
import { findChoices, indexChoices } from './choices.ts';

const customers = [
  { name: 'Mang Lorenzo', note: '0919 555 0129' },
  { name: 'Lorna Peña', note: '0918 555 0136' },
  { name: 'Lorna Magbanua', codes: ['12345'] },
  // A barcode may have been stored as a number by mistake.
  { name: 'Nena', codes: JSON.parse('[678901, "LOT-55"]'), findsPartOfCode: true },
];
const index = indexChoices(customers, (customer) => customer);

// "1234" finds nobody although it begins a code, while "789" finds Nena inside 678901, because
// only her entry sets `findsPartOfCode`.
test.each([
  ['', ['Mang Lorenzo', 'Lorna Peña', 'Lorna Magbanua', 'Nena']],
  ['lor', ['Lorna Peña', 'Lorna Magbanua', 'Mang Lorenzo']],
  ['pena LORNA', ['Lorna Peña']],
  ['0129', ['Mang Lorenzo']],
  ['12345', ['Lorna Magbanua']],
  ['1234', []],
  ['789', ['Nena']],
  ['09195550129', ['Mang Lorenzo']],
  ['Lot-5', ['Nena']],
])('"%s" finds %j', (text, names) => {
  expect(findChoices(index, text).map(({ name }) => name)).toEqual(names);
});
