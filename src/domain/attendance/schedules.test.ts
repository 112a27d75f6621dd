import { expect, test } from 'vitest';
import { isTimeOfDay, nextFreeSlot, typedTime } from './schedules.ts';

test.each([
  ['2230', '22:30'],
  ['22:30', '22:30'],
  ['9:05', '09:05'],
  ['930', '09:30'],
  ['083', '08:3'],
])('the keys %s make the time %s', (keys, time) => {
  const typed = [...keys].reduce((text, key) => typedTime(text + key, text), '');
  expect([typed, isTimeOfDay(typed)]).toEqual([time, time !== '08:3']);
});

test('a pasted text keeps its digits, and a deleted colon stays away', () => {
  expect([typedTime('7:5x', ''), typedTime('123456', ''), typedTime('08', '08:')]).toEqual(['7:5', '12345', '08']);
});

test('the next schedule takes the lowest free slot', () => {
  const after = (...slots: number[]) => nextFreeSlot(slots.map((slot) => ({ slot })));
  expect([after(), after(1, 2, 4), after(1, 2, 3, 4), after(5, 4, 3, 2, 1)]).toEqual([1, 3, 5, undefined]);
});
