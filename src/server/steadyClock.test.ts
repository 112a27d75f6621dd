import { afterEach, expect, test, vi } from 'vitest';
import { ordersTable } from '../database/schema/index.ts';
import { openTestDatabase } from '../database/testing/testDatabase.ts';
import { startTestPhone } from '../phone/testing.ts';
import { steadyClock } from './steadyClock.ts';
import { PASSWORD, startTestShop } from './testing.ts';

afterEach(() => void vi.useRealTimers());

test('sales after a power cut are later than the counts before it, whatever the clock says', async () => {
  const shop = await startTestShop();
  const admin = await shop.signedIn();
  const till = { openAmount: 0, branchId: 2, deviceId: admin.deviceId };
  expect((await admin.post('/api/cash-funds/open', till)).status).toBe(201);
  const { id: productId } = (await admin.post('/api/products', { name: 'Rice', stock: 20, branchId: 2 })).body;
  const startCount = async () => {
    const { id } = (await admin.post('/api/stock-take-sessions', { name: '-', branchId: 2 })).body;
    return `/stock-take-sessions/${id}`;
  };
  const sell = async (quantity: number) => {
    const line = { productId, productName: 'Rice', unitPrice: 1, quantity, subtotal: quantity };
    expect((await admin.post('/api/orders', { items: [line], total: quantity })).status).toBe(201);
  };
  const session = await startCount();
  await admin.put(`/api${session}/counts`, { counts: { [productId]: 20 } });
  // The time is set before the restart, because the server then reads how long this process has been running.
  vi.useFakeTimers({ toFake: ['Date', 'performance'], now: Date.now() - 3_600_000 });
  await shop.restart();
  await sell(4);
  expect((await admin.post(`/api${session}/commit`)).body.adjustments).toEqual([]);

  // Phones take the time of a count from the shop's clock, so that clock must not stand still.
  const phone = await startTestPhone(shop.url);
  await phone.ask('POST', '/auth/login', { username: 'admin', password: PASSWORD });
  const onPhone = await startCount();
  await phone.goOnline(true);
  vi.advanceTimersByTime(60_000);
  await phone.ask('PUT', `${onPhone}/counts`, { counts: { [productId]: 16 } });
  vi.advanceTimersByTime(60_000);
  await sell(3);
  await phone.goOnline(true);
  expect((await admin.post(`/api${onPhone}/commit`)).body.adjustments).toEqual([]);
  vi.useRealTimers();
  await shop.close();
});

test('the steady clock keeps its pace when somebody sets back the clock of the running server', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  const database = await openTestDatabase();
  const now = await steadyClock(database);
  vi.advanceTimersByTime(60_000);
  const before = now();
  vi.setSystemTime(before - 3_600_000);
  vi.advanceTimersByTime(60_000);
  expect(now()).toBe(before + 60_000);
  await database.close();
});

test('a clock that is behind the last sale causes a warning, unless a phone made that sale', async () => {
  const told = vi.spyOn(console, 'error').mockReturnValue();
  const shop = await startTestShop();
  const sale = {
    orvekAccountId: 2,
    branchId: 2,
    refNumber: '-',
    total: '50',
    createdAt: new Date(Date.now() + 3_600_000),
  };
  await shop.db.insert(ordersTable).values({ ...sale, id: 70_000_000_001, syncId: '1' });
  // A sale a minute ahead causes no warning, because somebody may just have corrected the clock.
  const shortlyAhead = new Date(Date.now() + 60_000);
  await shop.db.insert(ordersTable).values({ ...sale, id: 4, syncId: '4', createdAt: shortlyAhead });
  await shop.restart();
  const bell = async () => (await (await shop.signedIn('cashier')).get('/api/notifications')).body;
  expect([told.mock.calls, await bell()]).toEqual([[], []]);
  await shop.db.insert(ordersTable).values({ ...sale, id: 5, syncId: '2' });
  await shop.restart();
  expect(told.mock.calls.join()).toMatch(/^The clock of this computer says/);
  expect(await bell()).toMatchObject([{ title: expect.stringMatching(/^The clock of the shop's computer says/) }]);
  expect((await (await shop.stranger()).get('/api/notifications')).body).toEqual([]);
  await shop.close();
});
