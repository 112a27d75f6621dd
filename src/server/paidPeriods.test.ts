import { expect, onTestFinished, test, vi } from 'vitest';
import { attendanceRecordsTable, payrollPaymentsTable } from '../database/schema/index.ts';
import { startTestShop } from './testing.ts';

/** Starts a shop in which somebody has worked and was paid for a day in June, but has no kept pay yet. */
async function paidInJune() {
  const shop = await startTestShop();
  onTestFinished(() => shop.close());
  const { orvekAccountId } = shop;
  const hired = {
    createdAt: new Date('2026-01-01'),
    payType: 'daily',
    payRate: '600',
    paySchedule: 'kinsenas',
  } as const;
  const { user } = await shop.signedIn('cashier', hired);
  const owner = await shop.signedIn();
  const person = { orvekAccountId, userId: user.id, userName: user.fullName };
  await shop.db.insert(attendanceRecordsTable).values({
    ...person,
    syncId: 'worked',
    clockIn: new Date('2026-06-15T08:00+08:00'),
    clockOut: new Date('2026-06-15T17:00+08:00'),
    dayBucket: '2026-06-15',
  });
  const period = { periodStartBucket: '2026-06-01', periodEndBucket: '2026-06-15' };
  await shop.db.insert(payrollPaymentsTable).values({ ...person, ...period, syncId: 'paid', paid: true });
  // A record that can't be read, of somebody who comes first. The server logs it.
  vi.spyOn(console, 'error').mockReturnValue();
  const bad = { userId: 2, userName: '-', periodStartBucket: '-', periodEndBucket: '-', syncId: 'bad', paid: true };
  await shop.db.insert(payrollPaymentsTable).values({ ...bad, orvekAccountId });
  const payroll = async () => (await owner.get(`/api/attendance/payroll?asOf=2026-06-10&userId=${user.id}`)).body.items;
  const raise = () => owner.put(`/api/users/${user.id}`, { payRate: 900 });
  const startAnew = async () => {
    await shop.restart();
    const noted = async () => (await shop.db.select().from(payrollPaymentsTable).get())?.kept?.outcome;
    await expect.poll(noted).toMatchObject({ days: { '2026-06-15': 600 } });
  };
  return { owner, payroll, raise, startAnew };
}

test('a server that was off at the end of a pay period stores at its next start what was paid for it', async () => {
  const { payroll, raise, startAnew } = await paidInJune();
  await startAnew();
  await raise();
  expect(await payroll()).toMatchObject([{ salary: 600, payRate: 600, paid: true }]);
});

test('the kept pay of a locked payroll is that of its payslip, even after a raise', async () => {
  const { owner, payroll, raise, startAnew } = await paidInJune();
  await owner.post('/api/attendance/payroll/lock', { items: await payroll() });
  await raise();
  expect(await payroll()).toMatchObject([{ salary: 900 }]);
  await startAnew();
  expect(await payroll()).toMatchObject([{ salary: 600, payRate: 600, paid: true }]);
});
