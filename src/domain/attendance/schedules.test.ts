/*
 * Checks the helpers behind the schedule form: formatting a time key by key, cleaning up pasted
 * text and choosing the next free slot.
 */
import { expect, test } from 'vitest';
import { isTimeOfDay, nextFreeSlot, typedTime } from './schedules.ts';

test.each([
  ['2230', '22:30'],
  ['22:30', '22:30'],
  ['9:05', '09:05'],
  ['930', '09:30'],
  ['083', '08:3'],
  ['1:00 PM', '13:00'],
  ['930p', '21:30'],
  ['1p', '13:00'],
  ['11:30 am', '11:30'],
  ['12 pm', '12:00'],
  ['12:15am', '00:15'],
  ['13:00 PM', '13:00'],
])('the keys %s make the time %s', (keys, time) => {
  // Each result is the `before` of the next key, as in a real field: "930" goes through "9" and
  // "09:3" to "09:30".
  const typed = [...keys].reduce((text, key) => typedTime(text + key, text), '');
  // "08:3" is the one unfinished time in the table, so it alone must fail.
  expect([typed, isTimeOfDay(typed)]).toEqual([time, time !== '08:3']);
});

test('a pasted text keeps its digits, and a deleted colon stays away', () => {
  const pasted = (text: string) => typedTime(text, '');
  // With "08:" before it, "08" comes from deleting the colon, which must not return at once.
  expect([pasted('7:5x'), pasted('123456'), typedTime('08', '08:')]).toEqual(['7:5', '12345', '08']);
  expect([pasted('1:00 PM'), pasted('9:30 a.m.')]).toEqual(['13:00', '09:30']);
});

test('the next schedule takes the lowest free slot', () => {
  const after = (...slots: number[]) => nextFreeSlot(slots.map((slot) => ({ slot })));
  expect([after(), after(1, 2, 4), after(1, 2, 3, 4), after(5, 4, 3, 2, 1)]).toEqual([1, 3, 5, undefined]);
});
