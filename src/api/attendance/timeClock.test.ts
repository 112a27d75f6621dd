/*
 * Tests what one badge scan does and says: whether it clocks in or out, repeats the last answer,
 * or hints that a scan was forgotten. Each test gets a new device with one badge, Ana's, and a
 * clock that stands still until `pass` or `vi.setSystemTime` moves it. The helpers `giveHours`,
 * `giveFlexibleHours` and `payByDay` then change Ana's row directly in the database. Most tests
 * play a series of scans, so the order of the clock changes and the scans in them matters.
 */
import { eq } from 'drizzle-orm';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import { attendanceRecordsTable, usersTable } from '../../database/schema/index.ts';
import { instantOn, parseInstant } from '../../domain/dates.ts';
import { startTestDevice, type TestDevice } from '../testing.ts';

let shop: TestDevice;
const fetchChanges = vi.fn(async () => undefined);
beforeEach(async () => {
  // Only `Date` is faked. Real timers keep running, so asynchronous work in the device can still
  // finish. It is a Wednesday, which the weekly schedules below rely on.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-23T08:17+08:00') });
  shop = await startTestDevice({ fetchChanges });
  // The stored badge is "Ana-1" while `scan` sends "ANA-1", so all the tests also rely on a match
  // that ignores case.
  const changes = { barcode: 'Ana-1', scheduledClockIn: '08:00' };
  await queries(shop.database).update(usersTable).set(changes).where(eq(usersTable.id, 2));
});
afterEach(() => vi.useRealTimers());

const scan = (barcode: unknown = 'ANA-1') => shop.ask('POST', '/attendance-scan', { barcode });
const pass = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000);

test('a badge clocks in and out in turn, and a scan within a minute repeats the last answer', async () => {
  const arrived = await scan();
  const ana = { id: 2, fullName: 'Ana Reyes' };
  expect(arrived).toMatchObject({
    status: 201,
    body: { action: 'clock_in', lateBy: 17, user: { ...ana, scheduledClockIn: '08:00' } },
  });
  expect(fetchChanges).toHaveBeenCalledWith(2000);
  // Taking the outbox empties it, so the check after the next scan sees only what that scan has
  // added.
  expect(shop.takeOutbox()).toMatchObject([{ tableName: 'attendance_records', payload: { dayBucket: '2026-12-23' } }]);
  const { recordId } = arrived.body;
  pass(59);
  expect(await scan()).toMatchObject({ status: 200, body: { action: 'clock_in', alreadyRecorded: true, recordId } });
  expect(shop.takeOutbox()).toEqual([]);

  // Together with the 59 seconds before, this makes 7260 seconds since the clock-in, hence 121
  // minutes. It also puts the scan past the minute in which scans are repeated.
  pass(1 + 7200);
  const left = { action: 'clock_out', user: ana, recordId, durationMinutes: 121, isWholeDuty: true };
  expect((await scan()).body).toEqual({ ...left, clockTime: new Date().toISOString() });
  pass(59);
  expect((await scan()).body).toMatchObject({ ...left, alreadyRecorded: true });
  // Exactly 60 seconds after the clock-out, a scan counts again. At 59 it was still a repeat.
  pass(1);
  // Ana is back from a break, and not late.
  expect((await scan()).body).toMatchObject({ action: 'clock_in', lateBy: null });

  // There are two records by now, one ended and one open, and each shows only its latest event.
  const { items } = (await shop.ask('GET', '/attendance-scan/recent')).body;
  expect(items.map(({ action }: { action: string }) => action).sort()).toEqual(['clock_in', 'clock_out']);
});

test('a clock-in of today stays in the recent activity after many old records were edited', async () => {
  await scan();
  const [clockIn, clockOut] = [new Date('2026-12-01T08:00+08:00'), new Date('2026-12-01T17:00+08:00')];
  const old = { orvekAccountId: 2, userId: 2, userName: 'Ana', dayBucket: '2026-12-01', clockIn, clockOut };
  // With `updatedAt` in 2100, these records would push the clock-in out of a short list that went
  // by the time of the last edit.
  const edited = Array.from({ length: 21 }, (_, at) => ({
    ...old,
    syncId: `old ${at}`,
    updatedAt: new Date('2100-01-01'),
  }));
  await queries(shop.database).insert(attendanceRecordsTable).values(edited);
  const { items } = (await shop.ask('GET', '/attendance-scan/recent')).body;
  expect(items).toMatchObject([{ action: 'clock_in', eventAt: '2026-12-23T00:17:00.000Z' }]);
});

// Four minutes late on a daily rate costs 12 minutes, although the person is still greeted as on
// time. The field is absent when nothing is deducted, when the greeting already says that the
// person is late (08:06), and without a rate.
test.each([
  ['08:04', '600', { deductedMinutes: 12 }],
  ['08:00', '600', {}],
  ['08:06', '600', {}],
  ['08:04', null, {}],
])(
  'a greeting that says "on time" includes the deducted minutes: at %s with a rate of %s',
  async (came, payRate, expected) => {
    vi.setSystemTime(instantOn('2026-12-23', came));
    const hired = { payType: 'daily', payRate, scheduledClockOut: '17:00', createdAt: new Date('2026-01-01') } as const;
    await queries(shop.database).update(usersTable).set(hired).where(eq(usersTable.id, 2));
    // Takes the expected fields out, so that `more` holds just the extra ones. The comparison then
    // also fails on a field that nobody expected.
    const { user, action, recordId, clockTime, lateBy, ...more } = (await scan()).body;
    expect(more).toEqual(expected);
  },
);

test.each(['08:17', '07:50'])(
  'somebody who comes at %s for a 24-hour duty is not asked the next morning',
  async (start) => {
    vi.setSystemTime(instantOn('2026-12-23', start));
    const duty = { scheduledClockIn: '08:00', scheduledClockOut: '08:00' };
    await queries(shop.database).update(usersTable).set(duty).where(eq(usersTable.id, 2));
    await scan();
    // Exactly one day later. The scheduled start and end are both 08:00, so this scan could be the
    // end of one duty or the start of the next, and it must count as the end.
    pass(86_400);
    expect((await scan()).body).toMatchObject({ action: 'clock_out', isWholeDuty: true });
    // The repeat must keep `isWholeDuty`, or the screen would ask after all.
    pass(30);
    expect((await scan()).body).toMatchObject({ alreadyRecorded: true, isWholeDuty: true });
  },
);

/**
 * Each list holds clock-in and clock-out, then the same for a second part if there is one. An end
 * that is not later than its start lies on the next day.
 */
const DAYS = ['08:00', '17:00'];
const NIGHTS = ['18:00', '06:00'];
const DAY_AND_NIGHT = ['08:00', '08:00'];
const WITH_BREAK = ['08:00', '12:00', '13:00', '17:00'];
const SHORT_BREAK = ['08:00', '12:00', '12:10', '17:00'];
const TWO_SHIFTS = ['06:00', '10:00', '16:00', '20:00'];
const NIGHT_WITH_BREAK = ['22:00', '02:00', '02:30', '06:00'];

async function giveHours([scheduledClockIn, scheduledClockOut, afternoonClockIn, afternoonClockOut]: string[]) {
  const hours = { scheduledClockIn, scheduledClockOut, afternoonClockIn, afternoonClockOut };
  // Missing times become null, because Drizzle leaves out undefined fields in an update and the
  // hours from before would stay.
  const cleared = Object.fromEntries(Object.entries(hours).map(([field, time]) => [field, time ?? null]));
  await queries(shop.database).update(usersTable).set(cleared).where(eq(usersTable.id, 2));
}

const giveFlexibleHours = () =>
  queries(shop.database).update(usersTable).set({ isFlexibleHours: true }).where(eq(usersTable.id, 2));

const payByDay = (changes = {}) => {
  // The given changes come last, so a test can replace the pay type or set the rate to null.
  const hired = { payType: 'daily', payRate: '600', createdAt: new Date('2026-01-01'), ...changes } as const;
  return queries(shop.database).update(usersTable).set(hired).where(eq(usersTable.id, 2));
};

// The columns are the person's story, the hours, whether they also work on the 24th, the open
// clock-in, the next scan, and whether that scan asks back. The limits show in pairs: 10 minutes
// after the clock-in asks, 11 does not. In a break from 12:00 to 13:00, a scan at 12:58 is taken
// for a possible return, but 12:44 for a late start of the break. In one from 12:00 to 12:10, the
// limit lies between 12:04 and 12:05.
test.each<[string, string[], boolean, string, string, boolean | 'break']>([
  ['forgot to clock out', DAYS, true, '23T08:00', '24T08:05', true],
  ['forgot it and comes two hours early', DAYS, true, '23T08:00', '24T06:00', true],
  ['forgot it and comes two hours late', DAYS, true, '23T08:00', '24T10:00', true],
  ['forgot it and comes on a day off', DAYS, false, '23T08:00', '24T08:00', true],
  ['came without a scan and left with one', DAYS, true, '23T17:05', '24T08:05', true],
  ['forgot it and has no schedule', [], false, '23T18:00', '24T07:30', true],
  ['was relieved late', NIGHTS, true, '23T17:58', '24T07:30', false],
  ['was relieved late before a day off', NIGHTS, false, '23T17:58', '24T07:30', false],
  ['was relieved at once', NIGHTS, true, '23T17:58', '24T06:50', false],
  ['comes back the next evening', NIGHTS, true, '23T17:58', '24T17:57', true],
  ['comes back the next evening on a day off', NIGHTS, false, '23T17:58', '24T17:57', true],
  ['was relieved late after a day and a night', DAY_AND_NIGHT, true, '23T07:55', '24T09:30', false],
  ['comes back two days after a day and a night', DAY_AND_NIGHT, true, '23T07:55', '25T07:55', true],
  ['scans again soon after the clock-in', [], true, '23T08:00', '23T08:10', true],
  ['is sent home soon after the clock-in', [], true, '23T08:00', '23T08:11', false],
  ['forgot to clock out for the break', WITH_BREAK, true, '23T08:00', '23T12:58', 'break'],
  ['begins the break late', WITH_BREAK, true, '23T08:00', '23T12:44', false],
  ['begins the break when it should be over', WITH_BREAK, true, '23T08:00', '23T13:00', false],
  ['clocked out for the break and leaves before its end', WITH_BREAK, true, '23T12:20', '23T12:50', false],
  ['forgot to clock out for a short break', SHORT_BREAK, true, '23T08:00', '23T12:05', 'break'],
  ['begins a short break late', SHORT_BREAK, true, '23T08:00', '23T12:04', false],
  ['forgot to clock out between two shifts', TWO_SHIFTS, true, '23T06:00', '23T15:50', 'break'],
  ['forgot to clock out for the break at night', NIGHT_WITH_BREAK, true, '23T21:55', '24T02:20', 'break'],
  ['came after midnight and forgot it, too', NIGHT_WITH_BREAK, true, '24T00:30', '24T02:20', 'break'],
  ['begins the break at night late', NIGHT_WITH_BREAK, true, '23T21:55', '24T02:31', false],
])('the next scan asks only if it may be an arrival: a person who %s', async (...given) => {
  const [, hours, isDaily, came, scanned, isAsked] = given;
  await giveHours(hours);
  // An override without hours makes the 24th a day off, although the person's usual hours stay in
  // place.
  if (!isDaily) await shop.ask('POST', '/user-schedule-overrides', { userId: 2, date: '2026-12-24' });
  vi.setSystemTime(parseInstant(`2026-12-${came}`));
  await scan();
  vi.setSystemTime(parseInstant(`2026-12-${scanned}`));
  const answer = (await scan()).body;
  // The scan clocks out in every case. The doubt shows only in `isWholeDuty`, which is false when
  // the person should be asked.
  expect(answer).toMatchObject({ action: 'clock_out', isWholeDuty: !isAsked });
  expect('isBackFromBreak' in answer).toBe(isAsked === 'break');
  // Many scanners send a badge twice.
  pass(2);
  expect((await scan()).body).toMatchObject({ alreadyRecorded: true, isWholeDuty: !isAsked });
  // Six seconds after the clock-out, a scan is no longer taken for a scanner that sent the badge
  // twice. If the person was asked, it is their answer and clocks them in, although the minute for
  // repeats is not over. If not, it stays a repeat.
  pass(4);
  const again = isAsked ? { action: 'clock_in' } : { action: 'clock_out', alreadyRecorded: true };
  expect((await scan()).body).toMatchObject(again);
  // Five seconds later, the new clock-in is itself repeated and not turned into a clock-out.
  pass(5);
  expect((await scan()).body).toMatchObject({ ...again, alreadyRecorded: true });
});

// The fixed hours stay in the database on purpose. With them, the scan at 12:58 would be taken for
// a return from the break, and the one at 17:05 for somebody who is leaving.
test('people with flexible hours are asked only soon after their clock-in, whatever hours they had before', async () => {
  await giveHours(WITH_BREAK);
  await giveFlexibleHours();
  vi.setSystemTime(instantOn('2026-12-23', '08:00'));
  await scan();
  vi.setSystemTime(instantOn('2026-12-23', '12:58'));
  expect((await scan()).body).toMatchObject({ action: 'clock_out', isWholeDuty: true });
  vi.setSystemTime(instantOn('2026-12-23', '17:05'));
  expect((await scan()).body).not.toHaveProperty('mayBeLeaving');
  // Two minutes after the clock-in, a scan asks even without fixed hours, because it may have been
  // meant as an arrival.
  pass(120);
  expect((await scan()).body).toMatchObject({ action: 'clock_out', isWholeDuty: false });
});

// The columns are the story, the hours, an earlier record as "in-out" or nothing, the scan, and
// whether it may really be a departure. Two hours late is the limit: 10:00 gives the hint, 09:59
// does not. In a break from 12:00 to 13:00, somebody without a record gets it at 12:05, but not at
// 12:30, when they are more likely to be coming. A record of three minutes counts as a double scan
// on arrival, so it does not prevent the hint.
test.each<[string, string[], string, string, boolean]>([
  ['forgot a scan at noon', WITH_BREAK, '23T08:00-23T12:58', '23T17:01', true],
  ['forgot it without a scheduled break', DAYS, '23T08:00-23T12:58', '23T17:01', true],
  ['forgot to clock in', DAYS, '', '23T17:05', true],
  ['forgot to clock in for the night', NIGHTS, '', '23T06:05', true],
  ['forgot to clock in and leaves for the break', WITH_BREAK, '', '23T12:05', true],
  ['scanned twice on arrival and leaves for the break', WITH_BREAK, '23T08:00-23T08:03', '23T12:05', true],
  ['is back early from a break that began before noon', WITH_BREAK, '23T08:00-23T11:30', '23T12:05', false],
  ['is back early from a break that began at noon', WITH_BREAK, '23T08:00-23T12:02', '23T12:25', false],
  ['comes in the second half of the break', WITH_BREAK, '', '23T12:30', false],
  ['forgot to clock in and leaves for the break at night', NIGHT_WITH_BREAK, '', '24T02:05', true],
  ['is back early from the break at night', NIGHT_WITH_BREAK, '23T21:55-24T02:01', '24T02:10', false],
  ['is two hours late', DAYS, '', '23T10:00', true],
  ['is less late', DAYS, '', '23T09:59', false],
  ['comes early after a day of absence', DAYS, '', '23T06:30', false],
  ['comes back after work', DAYS, '23T08:00-23T17:00', '23T18:00', false],
  ['comes back after the night', NIGHTS, '22T17:55-23T06:02', '23T07:00', false],
  ['comes to a 24-hour duty after a day off', DAY_AND_NIGHT, '', '23T08:05', false],
  ['has no schedule', [], '', '23T17:05', false],
])('a clock-in says that a scan may be missing only if it may be so: a person who %s', async (...given) => {
  const [, hours, before, scanned, mayBeLeaving] = given;
  await giveHours(hours);
  // An empty text has no second part, so `clockOut` is undefined and no earlier record is entered.
  const [clockIn, clockOut] = before.split('-').map((time) => `2026-12-${time}`);
  vi.setSystemTime(parseInstant(`2026-12-${scanned}`));
  if (clockOut) await shop.ask('POST', '/attendance', { userId: 2, clockIn, clockOut });
  const { body } = await scan();
  expect(body).toMatchObject({ action: 'clock_in' });
  // The field may be absent, which means the same as false.
  expect(body.mayBeLeaving ?? false).toBe(mayBeLeaving);
});

// The columns are the story, changes to the person's pay or hours, the schedule, all the scans in
// order, and whether the last one warns of half a day. The warning needs a daily or monthly rate,
// fixed hours with a break, and scans that show no proper break. Being away from 11:20 to 11:58
// does not help, because that ends before the break begins at 12:00. People who leave at 15:00 or
// come at 12:50 get no warning.
test.each<[string, object, string[], string, boolean]>([
  ['forgot both scans at noon', {}, WITH_BREAK, '23T08:00 23T17:01', true],
  ['has a monthly rate', { payType: 'monthly' }, WITH_BREAK, '23T08:00 23T17:01', true],
  ['forgot them at night', {}, NIGHT_WITH_BREAK, '23T21:55 24T06:01', true],
  ['was back before the first part was over', {}, WITH_BREAK, '23T08:00 23T11:20 23T11:58 23T17:01', true],
  ['scanned at noon', {}, WITH_BREAK, '23T08:00 23T12:02 23T12:58 23T17:01', false],
  ['begins the break late', {}, WITH_BREAK, '23T08:00 23T15:00', false],
  ['came for the second part', {}, WITH_BREAK, '23T12:50 23T17:01', false],
  ['has no break', {}, DAYS, '23T08:00 23T17:01', false],
  ['is paid by the hour', { payType: 'hourly' }, WITH_BREAK, '23T08:00 23T17:01', false],
  ['has flexible hours', { isFlexibleHours: true }, WITH_BREAK, '23T08:00 23T17:01', false],
  ['is not paid by payroll', { payRate: null }, WITH_BREAK, '23T08:00 23T17:01', false],
])('a clock-out says that payroll counts half a day only if it does: a person who %s', async (...given) => {
  const [, person, hours, scans, isHalfDay] = given;
  await giveHours(hours);
  await payByDay(person);
  let last = {};
  // The scans are more than a minute apart, so they clock in and out in turn, and an even number
  // of them ends with a clock-out.
  for (const time of scans.split(' ')) {
    vi.setSystemTime(parseInstant(`2026-12-${time}`));
    last = (await scan()).body;
  }
  expect(last).toMatchObject({ action: 'clock_out', isWholeDuty: true });
  expect('isHalfDay' in last).toBe(isHalfDay);
  // Many scanners send a badge twice.
  pass(2);
  // The repeated answer replaces the first one on the screen, so it must carry the same warning.
  expect('isHalfDay' in (await scan()).body).toBe(isHalfDay);
});

test('a scan after the day was closed says nothing about half a day, because nobody clocked out', async () => {
  await giveHours(WITH_BREAK);
  await payByDay();
  // The record is entered by hand, so the scan at 17:00 finds a closed day that no scan had ended.
  await shop.ask('POST', '/attendance', { userId: 2, clockIn: '2026-12-23T08:00', clockOut: '2026-12-23T17:00' });
  await shop.ask('POST', '/attendance/close-day', { userId: 2, date: '2026-12-23' });
  vi.setSystemTime(instantOn('2026-12-23', '17:00'));
  const { body } = await scan();
  expect(body).toMatchObject({ action: 'clock_out', alreadyRecorded: true });
  expect(body).not.toHaveProperty('isHalfDay');
});

test('two scans at the same time are one clock-in', async () => {
  // Both scans start before either has an answer. The one that comes second must find the new
  // record and answer 200 as a repeat, instead of clocking out or adding a record.
  const both = await Promise.all([scan(), scan()]);
  expect(both.map(({ status }) => status).sort()).toEqual([200, 201]);
});

test('nobody can clock in on a day that was closed', async () => {
  const record = { orvekAccountId: 2, userId: 2, userName: 'Ana', dayBucket: '2026-12-23', dayClosed: true };
  const [clockIn, clockOut] = [new Date('2026-12-23T07:00+08:00'), new Date('2026-12-23T12:00+08:00')];
  // The closed record goes straight into the database, with a clock-out that is still ahead at
  // 08:17.
  await queries(shop.database)
    .insert(attendanceRecordsTable)
    .values({ ...record, syncId: 'paid', clockIn, clockOut });
  // The day is closed and paid until noon.
  expect((await scan()).body).toMatchObject({ action: 'clock_out', alreadyRecorded: true });
  // One minute after the paid time ends, the scan is refused instead of repeated, because new
  // hours on this day would not be paid.
  vi.setSystemTime(new Date('2026-12-23T12:01+08:00'));
  expect(await scan()).toMatchObject({ status: 403, body: { error: expect.stringContaining('closed for payroll') } });
});

// In both cases, the day is closed one hour after the clock-in, while the shift is still running,
// and the record is paid until the shift ends: 02:45 to 06:00 is 195 minutes, 00:05 to 08:00 is
// 475. The next shift begins on the same date or at its midnight, so the closed day must not block
// it.
test.each([
  { shift: ['22:00', '06:00'], came: '02:45', minutes: 195, next: '21:55' },
  { shift: ['00:00', '08:00'], came: '00:05', minutes: 475, next: '23:50' },
])("somebody can clock in for the next night after last night's shift was closed: %j", async (night) => {
  const [morningClockIn, morningClockOut] = night.shift;
  const hours = { morningClockIn, morningClockOut, afternoonClockIn: null, afternoonClockOut: null };
  // The days are Tuesday to Thursday, which covers the night before the 23rd and the one after it.
  await shop.ask('POST', '/user-schedules', { userId: 2, slot: 1, daysOfWeek: '2,3,4', ...hours });
  vi.setSystemTime(new Date(`2026-12-23T${night.came}+08:00`));
  await scan();
  pass(3600);
  const close = await shop.ask('POST', '/attendance/close-day', { userId: 2, date: '2026-12-23' });
  expect(close.body.records).toMatchObject([{ durationMinutes: night.minutes }]);
  // Right after the closing, a clock-in by hand is still refused. Only the approach of the next
  // shift allows one.
  expect((await shop.ask('POST', '/attendance/clock-in', { userId: 2 })).status).toBe(403);
  vi.setSystemTime(new Date(`2026-12-23T${night.next}+08:00`));
  expect(await scan()).toMatchObject({ status: 201, body: { action: 'clock_in' } });
});

const ONE_PART = { morningClockIn: '22:00', morningClockOut: '06:00', afternoonClockIn: null, afternoonClockOut: null };
/**
 * The same night with a break from 02:00 to 02:30. After a closing at 01:00, somebody can still
 * arrive for its second part.
 */
const TWO_PARTS = { ...ONE_PART, morningClockOut: '02:00', afternoonClockIn: '02:30', afternoonClockOut: '06:00' };

test.each([
  ['leaves after their night', ONE_PART, '06:05', { action: 'clock_out', alreadyRecorded: true, dayClosed: true }],
  ['comes for the next night', ONE_PART, '21:50', { action: 'clock_in' }],
  ['comes back for the second part of the night', TWO_PARTS, '02:30', { action: 'clock_in' }],
])('after a night was closed, only an arrival clocks in: a person who %s', async (...given) => {
  const [, hours, scanned, expected] = given;
  await shop.ask('POST', '/user-schedules', { userId: 2, slot: 1, daysOfWeek: '0,1,2,3,4,5,6', ...hours });
  vi.setSystemTime(instantOn('2026-12-23', '22:00'));
  await scan();
  // The night of the 23rd is closed at 01:00 on the 24th, while Ana is still clocked in.
  vi.setSystemTime(instantOn('2026-12-24', '01:00'));
  await shop.ask('POST', '/attendance/close-day', { userId: 2, date: '2026-12-23' });
  vi.setSystemTime(instantOn('2026-12-24', scanned));
  expect((await scan()).body).toMatchObject(expected);
});

test('a clock-in on a reopened day pays no hour twice', async () => {
  await scan();
  await shop.ask('POST', '/user-schedules', {
    userId: 2,
    slot: 1,
    daysOfWeek: '3',
    morningClockIn: '08:00',
    morningClockOut: '17:00',
    afternoonClockIn: null,
    afternoonClockOut: null,
  });
  // The record of the next day must stay as it is when the reopened day gets a new clock-in.
  const tomorrow = { clockIn: '2026-12-24T08:00', clockOut: '2026-12-24T17:00' };
  await shop.ask('POST', '/attendance', { userId: 2, ...tomorrow });
  const day = { userId: 2, date: '2026-12-23' };
  pass(3 * 3600);
  await shop.ask('POST', '/attendance/close-day', day);
  expect((await scan()).body).toMatchObject({ action: 'clock_out', alreadyRecorded: true });
  await shop.ask('POST', '/attendance/reopen-day', day);
  // After the reopening, the same scan that was just a repeat clocks in, at 11:17.
  expect(await scan()).toMatchObject({ status: 201, body: { action: 'clock_in' } });
  pass(3600);
  expect((await scan()).body).toMatchObject({ action: 'clock_out', durationMinutes: 60 });
  const records = (await shop.ask('GET', '/attendance?userId=2')).body;
  // Newest first: 540 minutes for the next day, 60 for the new record, and 180 for the first one.
  // That one runs from 08:17 to the new clock-in at 11:17 and not on to the end of the shift at
  // 17:00, so the hour after 11:17 counts once.
  expect(records.map(({ durationMinutes }: { durationMinutes: number }) => durationMinutes)).toEqual([540, 60, 180]);
});

// A badge of 128 characters is still looked up and not found, while 129 is refused for its length.
// Blanks alone count as no badge.
test.each([
  [' ', 400, 'Barcode is required.'],
  ['x'.repeat(129), 400, 'Barcode too long.'],
  ['x'.repeat(128), 404, 'Badge not recognized. Ask admin to assign your barcode in Settings → Users.'],
])('the badge "%s" is refused: %i %s', async (barcode, status, error) => {
  expect(await scan(barcode)).toEqual({ status, body: { error } });
});
