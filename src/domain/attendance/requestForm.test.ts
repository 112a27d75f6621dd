/*
 * Checks the path of an attendance request through its form: what blocks sending it, how many days
 * off use up paid leave, how overtime follows from the schedule, and whether a stored request
 * survives being turned into a draft and back into a body. Each table row names only what differs
 * from a shared base object, so a change to a base affects all rows that build on it.
 */
import { expect, test } from 'vitest';
import {
  draftOf,
  endOfWorkingHours,
  NO_DETAILS,
  overtimeHours,
  paidDaysOff,
  type RequestDraft,
  requestBody,
  requestObstacle,
} from './requestForm.ts';
import type { AttendanceRequest, UserScheduleOverride } from './requests.ts';
import { requestDetailsText } from './requestTexts.ts';

/**
 * Without changes this is paid leave for the 23rd alone. The mode of overtime is set here because
 * NO_DETAILS has none.
 */
const draft = (changes: Partial<RequestDraft>): RequestDraft => ({
  ...NO_DETAILS,
  userId: 1,
  type: 'leave',
  targetDate: '2026-12-23',
  otMode: 'post',
  ...changes,
});

// Both ends of a leave count: the 23rd to the 25th are 3 days and just fit the balance, while the
// 26th makes 4. Unpaid leave ignores the balance. A swap with user 1 fails because the draft is
// made for that same person.
test.each<[Partial<RequestDraft>, string | undefined]>([
  [{ endDate: '2026-12-25' }, undefined],
  [{ endDate: '2026-12-26' }, 'Not enough paid leave balance for 4 days'],
  [{ endDate: '2026-12-26', leaveKind: 'unpaid' }, undefined],
  [{ endDate: '2026-12-22' }, 'The end date is before the start date'],
  [{ type: 'overtime', hours: '0' }, 'Enter the hours'],
  [{ type: 'schedule_change', morningClockIn: '8:00' }, 'Times are HH:MM, such as 06:00 or 22:30'],
  [{ type: 'shift_swap', swapWithUserId: 1 }, 'Pick a co-worker'],
  [{ type: 'shift_swap', swapWithUserId: 2 }, "Pick the co-worker's date"],
])('with three days of paid leave left, the request %j has this obstacle: %s', (changes, missing) => {
  expect(requestObstacle(draft(changes), 3)).toBe(missing);
});

// The 23rd is a Wednesday.
const HOURS = { morningClockIn: '08:00', morningClockOut: '17:00', afternoonClockIn: null, afternoonClockOut: null };
const WEEKDAYS = { ...HOURS, id: 1, userId: 1, slot: 1, name: '', daysOfWeek: '1,2,3,4,5' };
const NO_HOURS = { ...HOURS, morningClockIn: null, morningClockOut: null };
/**
 * Each row's override is laid over this one. By itself it leaves Saturday without hours, as the
 * weekly schedule already does, so it doesn't change the count.
 */
const onSaturday = { ...NO_HOURS, id: 1, userId: 1, date: '2026-12-26', isLeave: false, leaveKind: null };

// From Wednesday the 23rd to Monday the 28th, only Saturday and Sunday are days off, which gives
// 2. Hours on Saturday make it a working day, and paid leave already stored for it isn't used up
// twice, so either leaves 1.
test.each<[string, Partial<RequestDraft>, Partial<UserScheduleOverride>, number]>([
  ['over a weekend', { endDate: '2026-12-28' }, {}, 2],
  ['before a weekend', { endDate: '2026-12-25' }, {}, 0],
  ['without pay', { endDate: '2026-12-28', leaveKind: 'unpaid' }, {}, 0],
  ['with work on Saturday', { endDate: '2026-12-28' }, HOURS, 1],
  ['with paid leave on Saturday', { endDate: '2026-12-28' }, { isLeave: true, leaveKind: 'paid' }, 1],
  ['on a free Wednesday', {}, { date: '2026-12-23' }, 1],
  ['for a co-worker whose hours are unknown', { endDate: '2026-12-28', userId: 2 }, {}, 0],
])('leave %s uses up paid leave for the days off in it', (_, changes, override, daysOff) => {
  expect(paidDaysOff(draft(changes), [WEEKDAYS], [{ ...onSaturday, ...override }])).toBe(daysOff);
});

// The difference wraps around midnight: from 22:00 until 01:00 it is 60 - 1320 + 1440 = 180
// minutes, or 3.00 hours. Leaving at 16:00 after a 17:00 end would give 1380 minutes, beyond the
// limit of 720, so it is no overtime. An end at 00:00 counts as minute 1440, because 0 stands for
// an unknown end.
test.each<[parts: string, until: string, hours: string | undefined]>([
  ['08:00-17:00', '19:30', '2.50'],
  ['08:00-17:00', '16:00', undefined],
  ['08:00-17:00', '1:00', undefined],
  ['14:00-22:00', '01:00', '3.00'],
  ['16:00-00:00', '01:00', '1.00'],
  ['14:00-18:00 19:00-01:00', '02:00', '1.00'],
  ['', '19:30', undefined],
])('overtime is what goes beyond the schedule: %s until %s', (parts, until, hours) => {
  // An empty text still splits into one empty part, so the morning gets an empty clock-in but no
  // clock-out, and the end of work stays unknown.
  const [morning = [], afternoon = []] = parts.split(' ').map((part) => part.split('-'));
  const [morningClockIn = null, morningClockOut = null] = morning;
  const [afternoonClockIn = null, afternoonClockOut = null] = afternoon;
  const end = endOfWorkingHours({ morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut });
  expect(overtimeHours(end, until)).toBe(hours);
});

const times = { scheduledClockIn: null, scheduledClockOut: null, afternoonClockIn: null, afternoonClockOut: null };
/**
 * Joel has no hours, so the text of a swap shows a dash for him; user 9 is left out on purpose, to
 * be shown by number.
 */
const STAFF = [
  { ...times, id: 1, fullName: 'Ana Reyes', scheduledClockIn: '08:00', scheduledClockOut: '12:00' },
  { ...times, id: 2, fullName: 'Joel Bautista' },
];

test.each<[Partial<AttendanceRequest>, string]>([
  [{ type: 'overtime', hoursDecimal: '1.5', otMultiplier: '1.250' }, '1.50h (post) @1.25×'],
  [
    { type: 'schedule_change', newMorningClockIn: '08:00', newMorningClockOut: '12:00' },
    'morning 08:00–12:00, afternoon —',
  ],
  [
    { type: 'shift_swap', swapWithUserId: 2, swapWithTargetDate: '2026-12-24' },
    'swap with Joel Bautista (their date: 2026-12-24) · Ana: 08:00–12:00, Joel: —',
  ],
  [{ type: 'shift_swap', requesterUserId: 2, swapWithUserId: 9, swapWithTargetDate: '2026-12-23' }, 'swap with #9'],
  [{ type: 'leave', leaveKind: 'paid', endDate: '2026-12-24' }, 'Paid leave · 2026-12-23 – 2026-12-24'],
])('%j is shown as "%s", and an edit sends back the same details', (details, text) => {
  const request = { ...NOTHING, ...details };
  expect(requestDetailsText(request, STAFF)).toBe(text);
  const sent = requestBody(draftOf(request));
  for (const [field, value] of Object.entries(details)) {
    // The body leaves out fields such as the type and the requester, so these are skipped. Decimal
    // texts are sent as numbers, so "1.250" is compared as 1.25; dates and times aren't numbers
    // and are compared as they are.
    if (field in sent) expect(String(Reflect.get(sent, field))).toBe(String(Number(value) || value));
  }
});

/**
 * The test above can use this constant although it is declared later, because its callback runs
 * only after the whole module has been evaluated.
 */
const NOTHING: AttendanceRequest = {
  id: 1,
  requesterUserId: 1,
  type: 'offset',
  targetDate: '2026-12-23',
  endDate: null,
  leaveKind: null,
  hoursDecimal: null,
  otMode: null,
  otMultiplier: null,
  newMorningClockIn: null,
  newMorningClockOut: null,
  newAfternoonClockIn: null,
  newAfternoonClockOut: null,
  swapWithUserId: null,
  swapWithTargetDate: null,
  reason: null,
  status: 'pending',
  approvedByUserId: null,
  decidedAt: null,
  decisionNotes: null,
  createdAt: '',
  updatedAt: '',
};
