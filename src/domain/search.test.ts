import { expect, test } from 'vitest';
import { findLoosely, plain, withSizeFirst } from './search.ts';

test.each([
  ['1.5l', 'Cola 1.5 L'],
  ['3in1', 'Coffee 3-in-1'],
  ['3-in-1', 'Coffee 3in1'],
  ['lays', "Lay's Classic"],
  ['lays 60 g', "Lay's Classic 60g"],
  ['lays', 'Lay’s Classic'],
  ['dela cruz', 'Maria De la Cruz'],
  ['stjoseph', 'St. Joseph'],
  ['1 1/2in', 'Elbow 1-1/2 in'],
  ['09175550123', 'Ana 0917 555 0123'],
  ['0917-555-0123', 'Ana 09175550123'],
])('"%s" finds %s', (typed, name) => {
  expect(findLoosely([name], plain(typed), plain)).toEqual([name]);
});

test.each([
  // Enter would sell another size.
  ['15', 'Cola 1.5 L'],
  ['15l', 'Cola 1.5 L'],
  ['5l', 'Cola 1.5 L'],
  ['5l', 'Cola .5 L'],
  ['1.5', 'Cola 15 L'],
  ['1.5l', 'Cola 15 L'],
  ['1/2in', 'Elbow 1 1/2 in'],
  ['lays 5 g', "Lay's 50 g"],
  // Only a phone number may be split.
  ['123456', 'Set 12 34 56'],
  // A word must begin where a word of the name begins.
  ['ocacola', 'Coca-Cola'],
  ['-', 'Coca-Cola'],
])('"%s" does not find %s', (typed, name) => {
  expect(findLoosely([name], plain(typed), plain)).toEqual([]);
});

test('thousands of letters of a stuck key find nothing', () => {
  expect(findLoosely(['Coca-Cola'], 'a'.repeat(9000), plain)).toEqual([]);
});

const medicines = ['Bisoprolol 2.5mg', 'Bisoprolol 50mg', 'Bisoprolol 5mg'];
const pipes = ['Elbow 1 1/2"', 'Elbow 90 1/2"', 'Elbow 1/2"'];
test.each([
  ['bisoprolol 5mg', medicines, ['Bisoprolol 5mg', 'Bisoprolol 2.5mg', 'Bisoprolol 50mg']],
  ['bisoprolol 5 mg', medicines, ['Bisoprolol 5mg', 'Bisoprolol 2.5mg', 'Bisoprolol 50mg']],
  ['elbow 1/2', pipes, ['Elbow 90 1/2"', 'Elbow 1/2"', 'Elbow 1 1/2"']],
  ['elbow 1 1/2', ['Elbow 11 1/2"', 'Elbow 1 1/2"'], ['Elbow 1 1/2"', 'Elbow 11 1/2"']],
  // Without a word, the digits may belong to a barcode.
  ['5', medicines, medicines],
  ['1 5', medicines, medicines],
])('the search "%s" sorts %j', (typed, names, sorted) => {
  expect(withSizeFirst(names, plain(typed), plain)).toEqual(sorted);
});
