import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
let admin: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn();
});
afterAll(() => shop.close());

test('where the shop wants it, staff work around their hours; an approved request opens the day', async () => {
  const cashier = await shop.signedIn('cashier', { scheduledClockIn: '08:00', scheduledClockOut: '12:00' });
  const check = async (time: string, day = '2026-01-05', who = cashier) =>
    (await who.get(`/api/attendance/schedule-lock-check?localDate=${day}&localTime=${time}`)).body;
  const open = { locked: false };
  expect(await check('20:00')).toEqual(open);
  await admin.put('/api/settings', { scheduleLockEnabled: true });
  expect(await check('20:00')).toEqual({ locked: true, scheduleWindow: '08:00–12:00' });
  expect([await check('07:00'), await check('9:05'), await check('20:00', '2026-01-05', admin)]).toEqual(
    Array(3).fill(open),
  );

  // All of an override is the day, and what a second save leaves out stays.
  const dayOff = { userId: cashier.user.id, date: '2026-01-06' };
  const { status, body } = await admin.post('/api/user-schedule-overrides', { ...dayOff, morningClockIn: '8:00' });
  expect([status, body]).toMatchObject([201, { morningClockIn: null }]);
  expect((await admin.post('/api/user-schedule-overrides', dayOff)).body).toEqual(body);
  expect(await check('09:00', '2026-01-06')).toEqual({ locked: true, scheduleWindow: null });

  const request = { type: 'offset', hoursDecimal: 2, targetDate: '2026-01-06' };
  const { id } = (await cashier.post('/api/attendance-requests', request)).body;
  await admin.post(`/api/attendance-requests/${id}/decide`, { approve: true });
  expect(await check('09:00', '2026-01-06')).toEqual(open);
});
