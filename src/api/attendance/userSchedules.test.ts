import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';
import { startTestDevice } from '../testing.ts';

let shop: TestShop;
let manager: TestBrowser;
let cashier: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  manager = await shop.signedIn('manager');
  cashier = await shop.signedIn('cashier');
});
afterAll(() => shop.close());

const MORNING = { morningClockIn: '08:00', morningClockOut: '12:00', afternoonClockIn: null, afternoonClockOut: '' };

test('the first schedule is also stored as the usual day of the person', async () => {
  const device = await startTestDevice();
  const save = (form: object) => device.ask('POST', '/user-schedules', { userId: 2, slot: 1, ...MORNING, ...form });
  const usual = async () => (await device.ask('GET', '/users')).body[0];
  await device.ask('PUT', '/users/2', { afternoonClockIn: '13:00' });
  device.takeOutbox();

  const { status, body } = await save({ name: 'x'.repeat(80), daysOfWeek: ['6', 1, 1, 9, 'x', ''] });
  expect([status, body]).toMatchObject([201, { daysOfWeek: '1,6', name: 'x'.repeat(60), afternoonClockOut: null }]);
  expect(await usual()).toMatchObject({
    scheduledClockIn: '08:00',
    scheduledClockOut: '12:00',
    afternoonClockIn: null,
  });
  expect(device.takeOutbox()).toMatchObject([
    { tableName: 'user_schedules', op: 'insert', payload: { userSyncId: expect.any(String) } },
    { tableName: 'pos_users', op: 'update', payload: { changes: { scheduledClockIn: null } } },
  ]);

  expect(await save({ morningClockIn: '22:00', morningClockOut: '06:00' })).toMatchObject({
    status: 200,
    body: { id: body.id },
  });
  await save({ slot: 2, morningClockIn: '10:00' });
  expect(await usual()).toMatchObject({ scheduledClockIn: '22:00' });
  expect((await device.ask('DELETE', `/user-schedules/${body.id}`)).body).toEqual({ ok: true });
  expect((await device.ask('GET', '/user-schedules?userId=2')).body).toMatchObject([{ slot: 2, daysOfWeek: '' }]);
});

const times = 'Schedule times must be HH:MM (24-hour) or blank';
test.each([
  [{ userId: 'x', slot: 9 }, 'userId must be a number'],
  [{ slot: 2.5, userId: 99 }, 'slot must be an integer 1..5'],
  [{ userId: 3 }, 'User not found in this account'],
  [{ afternoonClockIn: undefined }, times],
  [{ morningClockIn: '8:00' }, times],
])('a schedule with %j is refused', async (form, error) => {
  const body = { userId: manager.user.id, slot: 1, ...MORNING, ...form };
  expect(await manager.post('/api/user-schedules', body)).toMatchObject({ status: 400, body: { error } });
});

test('a cashier sees only their own schedules and changes none', async () => {
  for (const { user } of [manager, cashier]) {
    await manager.post('/api/user-schedules', { userId: user.id, slot: 1, ...MORNING });
  }
  const own = await cashier.get(`/api/user-schedules?userId=${manager.user.id}`);
  expect(own.body).toMatchObject([{ userId: cashier.user.id }]);
  expect((await manager.get('/api/user-schedules')).body).toHaveLength(2);
  expect((await cashier.post('/api/user-schedules', { userId: cashier.user.id, slot: 1, ...MORNING })).status).toBe(
    403,
  );
});
