import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Database } from '../database/database.ts';
import { attendanceRecordsTable, closingReportsTable, posSettingsTable } from '../database/schema/index.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../server/testing.ts';
import { startTestPhone } from './testing.ts';

let shop: TestShop;
let [office, ben]: TestBrowser[] = [];
beforeAll(async () => {
  shop = await startTestShop();
  office = await shop.signedIn();
  const hired = { createdAt: new Date('2025-01-01'), payType: 'daily', payRate: '600', syncId: 'ben' } as const;
  ben = await shop.signedIn('cashier', { fullName: 'Ben', ...hired });
});
afterAll(() => shop.close());

async function openPhone() {
  const phone = await startTestPhone(shop.url);
  await phone.ask('POST', '/auth/login', { username: office!.user.username, password: PASSWORD });
  return phone;
}

const adjustmentsOf = async (database: Database) =>
  (await database.all('SELECT name, amount, user_id FROM pay_period_adjustments ORDER BY name')).map((row) =>
    row.join(),
  );

test('a shortage that a phone and the office approve apart is taken once', async () => {
  const { orvekAccountId, branchIds } = shop;
  await shop.db.insert(closingReportsTable).values({
    id: 7,
    syncId: 'short',
    orvekAccountId,
    branchId: branchIds[0],
    cashFundId: 1,
    userId: ben!.user.id,
    userName: 'Ben',
    date: '2026-06-01',
    snapshot: { variance: -90 },
    htmlReport: '',
  });
  const proposal = (await office!.post('/api/shortage-deductions', { closingReportId: 7 })).body;
  const phone = await openPhone();
  await phone.goOnline(false);
  const decision = { decision: 'approve', installments: 2 };
  await phone.ask('POST', `/shortage-deductions/${proposal.id}/decide`, decision);
  expect((await office!.post(`/api/shortage-deductions/${proposal.id}/decide`, decision)).status).toBe(200);
  await phone.goOnline(true);
  const taken = [1, 2].map((part) => `Cash Shortage — Ben (${part}/2),45.00,${ben!.user.id}`);
  expect(await adjustmentsOf(shop.database)).toEqual(taken);
  expect(await adjustmentsOf(phone.database)).toEqual(taken);
});

test('a phone pays out the 13th month of a year that only the shop has', async () => {
  const { orvekAccountId } = shop;
  await shop.db
    .insert(posSettingsTable)
    .values({ syncId: 'settings', orvekAccountId, thirteenthMonthPayEnabled: true });
  const [clockIn, clockOut] = [new Date('2025-03-03T08:00+08:00'), new Date('2025-03-03T17:00+08:00')];
  const worked = { syncId: 'worked', clockIn, clockOut, durationMinutes: 540, dayBucket: '2025-03-03' };
  await shop.db
    .insert(attendanceRecordsTable)
    .values({ orvekAccountId, userId: ben!.user.id, userName: 'Ben', ...worked });
  const phone = await openPhone();
  expect(await phone.database.all('SELECT 1 FROM attendance_records')).toEqual([]);
  const run = await phone.ask('POST', '/thirteenth-month/finalize', { year: 2025 });
  expect(run).toMatchObject({ totalPayout: 50, itemCount: 1 });
  await phone.goOnline(true);
  const { body } = await office!.get(`/api/thirteenth-month/runs/${run.id}`);
  expect(body).toMatchObject({
    year: 2025,
    totalPayout: 50,
    items: [{ userId: ben!.user.id, thirteenthMonthPay: 50 }],
  });
  expect(await adjustmentsOf(shop.database)).toContain(`13th Month Pay 2025,50.00,${ben!.user.id}`);
  expect((await office!.post('/api/thirteenth-month/finalize', { year: 2025 })).status).toBe(409);
});
