/*
 * Checks through HTTP when the schedule lock closes the screens, with weekly hours, overrides for
 * one day, night shifts and approved requests. Both tests share one shop, so the lock that the
 * first one turns on stays on; the first one also expects it to be off at its start and therefore
 * has to run first.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
let admin: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn();
});
afterAll(() => shop.close());

test('the screens are locked outside the scheduled hours, unless a request for the day is approved', async () => {
  const cashier = await shop.signedIn('cashier', { scheduledClockIn: '08:00', scheduledClockOut: '12:00' });
  const check = async (time: string, day = '2026-01-05', who = cashier) =>
    (await who.get(`/api/attendance/schedule-lock-check?localDate=${day}&localTime=${time}`)).body;
  const open = { locked: false };
  expect(await check('20:00')).toEqual(open);
  await admin.put('/api/settings', { scheduleLockEnabled: true });
  expect(await check('20:00')).toEqual({ locked: true, scheduleWindow: '08:00–12:00' });
  // All three are open: 07:00 is within the hour before the shift, "9:05" is not read as a time
  // because it lacks a digit, and the admin is exempt from the lock.
  expect([await check('07:00'), await check('9:05'), await check('20:00', '2026-01-05', admin)]).toEqual(
    Array(3).fill(open),
  );

  // An override replaces the whole day: without valid hours, it is a day off. A second save without hours changes
  // nothing.
  const dayOff = { userId: cashier.user.id, date: '2026-01-06' };
  const { status, body } = await admin.post('/api/user-schedule-overrides', { ...dayOff, morningClockIn: '8:00' });
  expect([status, body]).toMatchObject([201, { morningClockIn: null }]);
  expect((await admin.post('/api/user-schedule-overrides', dayOff)).body).toEqual(body);
  expect(await check('09:00', '2026-01-06')).toEqual({ locked: true, scheduleWindow: null });

  // The approved request opens the screens on a day off, at any hour of that day.
  const request = { type: 'offset', hoursDecimal: 2, targetDate: '2026-01-06' };
  const { id } = (await cashier.post('/api/attendance-requests', request)).body;
  await admin.post(`/api/attendance-requests/${id}/decide`, { approve: true });
  expect(await check('09:00', '2026-01-06')).toEqual(open);
});

test("last night's shift keeps the screens open until it ends, with its overtime", async () => {
  await admin.put('/api/settings', { scheduleLockEnabled: true });
  const { user, get } = await shop.signedIn('cashier');
  const isLocked = async (day: string, time: string) =>
    (await get(`/api/attendance/schedule-lock-check?localDate=2026-01-${day}&localTime=${time}`)).body.locked;
  const plan = (day: string, morningClockIn: string, morningClockOut: string) =>
    admin.post('/api/user-schedule-overrides', {
      userId: user.id,
      date: `2026-01-${day}`,
      morningClockIn,
      morningClockOut,
    });
  // These three shifts cover the ways around midnight: one that crosses it, one whose hour of
  // grace crosses it, and one that starts on it, so that its early hour falls on the day before.
  await plan('12', '22:00', '06:00');
  await plan('14', '14:00', '23:30');
  await plan('18', '00:00', '08:00');
  const overtime = { userId: user.id, type: 'overtime', hoursDecimal: 2, targetDate: '2026-01-14' };
  const { id } = (await admin.post('/api/attendance-requests', overtime)).body;
  // The grace is 60 minutes on both sides. The shift that ends at 23:30 keeps the screens open
  // until 00:30, and the one that starts at 00:00 on the 18th opens them at 23:00 on the 17th. The
  // overtime is still pending here and adds nothing.
  const times = [
    ['12', '03:00', true],
    ['12', '23:59', false],
    ['13', '00:00', false],
    ['13', '07:00', false],
    ['13', '07:01', true],
    ['15', '00:30', false],
    ['15', '00:31', true],
    ['17', '23:00', false],
  ] as const;
  for (const [day, time, expected] of times)
    expect([day, time, await isLocked(day, time)]).toEqual([day, time, expected]);
  await admin.post(`/api/attendance-requests/${id}/decide`, { approve: true });
  // Two approved hours move the end from 00:30 to 02:30.
  expect([await isLocked('15', '02:30'), await isLocked('15', '02:31')]).toEqual([false, true]);
  // A date that cannot be read leaves the screens open.
  expect(await isLocked('31x', '08:00')).toBe(false);
});
