import { expect, test } from 'vitest';
import { findLoosely, plain, sortFound } from './search.ts';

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
  ['09175550123', 'Ana +63 917 555 0123'],
  ['+63 917 555 0123', 'Ana (0917) 555-0123'],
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
  // Another phone number, or only its beginning.
  ['09175550123', 'Ana +63 918 555 0123'],
  ['0917555', 'Ana +63 917 555 0123'],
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
  [
    'ice',
    ['Pineapple Juice', 'Swan Ice', 'Iced Tea', 'Ice Candy', 'Ice'],
    ['Ice', 'Ice Candy', 'Iced Tea', 'Swan Ice'],
  ],
  ['egg', ['Eggplant', 'Eggs', 'Egg Medium'], ['Eggs', 'Egg Medium', 'Eggplant']],
  ['pina', ['Juice, Piña', 'Piña'], ['Piña', 'Juice, Piña']],
  ['cola 1.5l', ['Cola Zero 1.5L', 'Cola 1.5L'], ['Cola 1.5L', 'Cola Zero 1.5L']],
  ['cola 1.5l', ['Cola Zero 1.5 L', 'Cola 1.5 L'], ['Cola 1.5 L', 'Cola Zero 1.5 L']],
  // Names of the same rank keep their order.
  ['cola', ['Cola Zero 1.5L', 'Cola 1.5L'], ['Cola Zero 1.5L', 'Cola 1.5L']],
  // Enter must not sell another strength, even if a word begins in the middle of the name.
  ['prolol 5mg', medicines, ['Bisoprolol 5mg', 'Bisoprolol 2.5mg', 'Bisoprolol 50mg']],
  ['bisoprolol 5 mg', medicines, ['Bisoprolol 5mg', 'Bisoprolol 2.5mg', 'Bisoprolol 50mg']],
  ['bisoprolol 5', medicines, ['Bisoprolol 5mg', 'Bisoprolol 50mg', 'Bisoprolol 2.5mg']],
  ['elbow 1/2', pipes, ['Elbow 1/2"', 'Elbow 90 1/2"', 'Elbow 1 1/2"']],
  ['elbow 1 1/2', ['Elbow 11 1/2"', 'Elbow 1 1/2"'], ['Elbow 1 1/2"', 'Elbow 11 1/2"']],
])('the search "%s" sorts %j', (typed, names, sorted) => {
  expect(sortFound(names, plain(typed), plain).slice(0, sorted.length)).toEqual(sorted);
});

test('a product of exactly the typed name comes first, however many others are found', () => {
  const names = [...Array(2000).fill('Pineapple Juice'), 'Ice Candy', 'Ice'];
  expect(sortFound(names, 'ice', plain).slice(0, 3)).toEqual(['Ice', 'Ice Candy', 'Pineapple Juice']);
});
