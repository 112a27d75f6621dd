import { expect, test } from 'vitest';
import { arrivalAt } from './arrivals.ts';
import { clocked, recordsOf, weekly } from './people.fixtures.ts';

test.each([
  // Weekly hours, what was clocked: when the last was due, and by how much they were late.
  ['08:00-17:00', '1 08:12-', '08:00', 12],
  ['08:00-17:00', '1 07:50-', '08:00', -10],
  ['08:00-17:00', '1 08:00-12:00, 1 13:00-', '08:00', null],
  ['08:00-12:00 13:00-17:00', '1 08:00-12:00, 1 13:05-', '13:00', 5],
  ['08:00-17:00', '1 08:00-17:00, 1 18:00-', null, null],
  ['22:00-06:00', '1 22:00-01:00, 2 01:40-', '22:00', null],
  ['22:00-06:00', '2 00:30-', '22:00', 150],
  ['00:00-08:00', '1 23:50-', '00:00', -10],
])('with the hours %s who clocks %s was due at %s and is late by %s', (hours, times, due, lateBy) => {
  const ofPerson = clocked(...times.split(', '));
  const schedule = weekly('0,1,2,3,4,5,6', ...(hours.split(' ') as [string, string?]));
  const records = recordsOf({ weekly: [schedule], clocked: ofPerson });
  expect(arrivalAt(records, ofPerson.at(-1)!.clockIn)).toEqual({ due, lateBy });
});
