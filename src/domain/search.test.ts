import { expect, test } from 'vitest';
import { findLoosely, plain } from './search.ts';

test.each([
  ['1.5l', 'Cola 1.5 L'],
  ['3in1', 'Coffee 3-in-1'],
  ['3-in-1', 'Coffee 3in1'],
  ['lays', "Lay's Classic"],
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
  // Only a phone number may be split.
  ['123456', 'Set 12 34 56'],
  // A word must begin where a word of the name begins.
  ['ocacola', 'Coca-Cola'],
  ['-', 'Coca-Cola'],
])('"%s" does not find %s', (typed, name) => {
  expect(findLoosely([name], plain(typed), plain)).toEqual([]);
});
