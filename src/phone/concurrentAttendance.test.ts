import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { attendanceRecordsTable } from '../database/schema/index.ts';
import { addDays, todayLocalDate } from '../domain/dates.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../server/testing.ts';
import { startTestPhone } from './testing.ts';

let shop: TestShop;
let office: TestBrowser;
let phone: Awaited<ReturnType<typeof startTestPhone>>;
beforeAll(async () => {
  shop = await startTestShop();
  office = await shop.signedIn();
  phone = await startTestPhone(shop.url);
  await phone.ask('POST', '/auth/login', { username: office.user.username, password: PASSWORD });
});
afterAll(() => shop.close());

const LEAVE = { type: 'leave', leaveKind: 'paid', targetDate: '2026-02-02', endDate: '2026-02-03' };

async function fileLeave() {
  const { user } = await shop.signedIn('cashier', { syncId: crypto.randomUUID() });
  await office.post('/api/leave-balance/adjust', { userId: user.id, days: 5 });
  const { id } = (await office.post('/api/attendance-requests', { ...LEAVE, userId: user.id })).body;
  await phone.goOnline(true);
  await phone.goOnline(false);
  return {
    onPhone: (method: string, path = '', body?: object) => phone.ask(method, `/attendance-requests/${id}${path}`, body),
    inOffice: (approve: boolean) => office.post(`/api/attendance-requests/${id}/decide`, { approve }),
    change: (endDate: string) => office.patch(`/api/attendance-requests/${id}`, { ...LEAVE, endDate }),
    /** Syncs the phone, and returns what shop and phone then have: status, last day, days of leave, balance. */
    async outcome() {
      for (let round = 0; round < 2; round++) expect(await phone.goOnline(true)).toEqual({ ok: true });
      const outcomes = [shop, phone].map(({ database }) => database.all(OUTCOME, [id, user.id]));
      const [ofShop, ofPhone] = (await Promise.all(outcomes)).map(String);
      expect(ofPhone).toBe(ofShop);
      return ofShop;
    },
  };
}

const OUTCOME = `SELECT (SELECT status || ' until ' || end_date FROM attendance_requests WHERE id = ?1),
  (SELECT count(*) FROM user_schedule_overrides WHERE user_id = ?2 AND is_leave),
  (SELECT sum(days) FROM leave_ledger WHERE user_id = ?2)`;

const APPROVED = 'approved until 2026-02-03,2,3';

test('leave that one device approves and another rejects or changes is approved on both', async () => {
  const approvedFirst = await fileLeave();
  await approvedFirst.onPhone('POST', '/decide', { approve: true });
  await approvedFirst.inOffice(false);
  expect(await approvedFirst.outcome()).toBe(APPROVED);

  const rejectedFirst = await fileLeave();
  await rejectedFirst.inOffice(true);
  await rejectedFirst.onPhone('POST', '/decide', { approve: false });
  expect(await rejectedFirst.outcome()).toBe(APPROVED);

  const changed = await fileLeave();
  await changed.onPhone('POST', '/decide', { approve: true });
  await changed.change('2026-02-05');
  expect(await changed.outcome()).toBe(APPROVED);

  const cancelled = await fileLeave();
  await cancelled.inOffice(true);
  await cancelled.onPhone('DELETE');
  expect(await cancelled.outcome()).toBe(APPROVED);
});

test('leave for the same days that two devices approve is taken once', async () => {
  const { user } = await shop.signedIn('cashier', { syncId: crypto.randomUUID() });
  await office.post('/api/leave-balance/adjust', { userId: user.id, days: 5 });
  const ask = async () => (await office.post('/api/attendance-requests', { ...LEAVE, userId: user.id })).body.id;
  const [one, other] = [await ask(), await ask()];
  await phone.goOnline(true);
  await phone.goOnline(false);
  await phone.ask('POST', `/attendance-requests/${one}/decide`, { approve: true });
  await office.post(`/api/attendance-requests/${other}/decide`, { approve: true });
  for (let round = 0; round < 2; round++) expect(await phone.goOnline(true)).toEqual({ ok: true });
  const path = `/leave-balance?userId=${user.id}`;
  const balances = [await phone.ask('GET', path), (await office.get(`/api${path}`)).body];
  expect(balances).toMatchObject([{ balance: 3 }, { balance: 3 }]);
});

test('a holiday for a branch that was deleted elsewhere does not become one for all branches', async () => {
  const { id } = (await office.post('/api/branches', { name: 'Kiosk' })).body;
  await phone.goOnline(true);
  await phone.goOnline(false);
  const fiesta = { date: '2026-05-15', name: 'Fiesta', multiplier: 2, branchId: id };
  expect(await phone.ask('POST', '/holidays', fiesta)).toMatchObject({ branchId: id });
  const marketDay = { ...fiesta, name: 'Market day', branchId: 1 };
  await phone.ask('POST', '/holidays', marketDay);
  await office.delete(`/api/branches/${id}`);
  for (let round = 0; round < 2; round++) expect(await phone.goOnline(true)).toEqual({ ok: true });
  for (const listed of [await phone.ask('GET', '/holidays'), (await office.get('/api/holidays')).body]) {
    expect(listed).toMatchObject([{ name: 'Market day', branchId: 1 }]);
  }
});

test('one device can correct the start of a shift and another one its end', async () => {
  const { user } = await shop.signedIn('cashier');
  const at = (time: string) => new Date(`${addDays(todayLocalDate(), -1)}T${time}+08:00`).toISOString();
  const shift = { userId: user.id, clockIn: at('08:00'), clockOut: at('17:00') };
  const { id } = (await office.post('/api/attendance', shift)).body;
  await phone.goOnline(true);
  await phone.goOnline(false);
  await phone.ask('PUT', `/attendance/${id}`, { clockIn: at('09:00') });
  await office.put(`/api/attendance/${id}`, { clockOut: at('18:00') });
  for (let round = 0; round < 2; round++) expect(await phone.goOnline(true)).toEqual({ ok: true });
  const text = 'SELECT duration_minutes FROM attendance_records WHERE id = ?';
  for (const { database } of [shop, phone]) expect(await database.all(text, [id])).toEqual([[540]]);
});

test('a phone gets hours that are older than its data from the store server, even if it has an older open shift', async () => {
  const hired = { createdAt: new Date('2024-01-01'), payType: 'daily', payRate: '600' } as const;
  const { user } = await shop.signedIn('cashier', { fullName: 'Nora', ...hired });
  const [forgotten, worked] = [addDays(todayLocalDate(), -200), addDays(todayLocalDate(), -100)];
  const on = (day: string, clockOut: Date | null) => ({
    orvekAccountId: 2,
    syncId: day,
    userId: user.id,
    userName: 'Nora',
    clockIn: new Date(`${day}T08:00+08:00`),
    clockOut,
    dayBucket: day,
  });
  const records = [on(forgotten, null), on(worked, new Date(`${worked}T17:00+08:00`))];
  await shop.db.insert(attendanceRecordsTable).values(records);
  const later = await startTestPhone(shop.url);
  await later.ask('POST', '/auth/login', { username: office.user.username, password: PASSWORD });
  const ofNora = `SELECT day_bucket FROM attendance_records WHERE user_id = ${user.id}`;
  expect(await later.database.all(ofNora)).toEqual([[forgotten]]);

  const days = `from=${worked}&to=${worked}`;
  const nora = { userName: 'Nora', dailyBreakdown: [{ status: 'present' }] };
  expect((await later.ask('GET', `/attendance/payroll?${days}`)).items).toMatchObject([nora]);
  const path = `/api/attendance/time-record-export.csv?${days}`;
  const file = await later.answer({ method: 'GET', url: path, headers: new Headers(), body: null });
  expect(await file.text()).toContain(`${worked},Nora,present`);
  expect(await later.ask('GET', `/attendance?to=${worked}&userId=${user.id}`)).toHaveLength(2);
  const entered = addDays(todayLocalDate(), -70);
  const shift = { clockIn: `${entered}T08:00+08:00`, clockOut: `${entered}T17:00+08:00` };
  await later.ask('POST', '/attendance', { userId: user.id, ...shift });
  expect(await later.ask('GET', `/attendance?from=${worked}&userId=${user.id}`)).toHaveLength(2);
  const recent = await later.ask('GET', `/attendance/payroll?from=${todayLocalDate()}&to=${todayLocalDate()}`);
  expect(recent.dataSource).toBe('local');
});

test('a break that somebody took after the backup is still a break once the server was restored', async () => {
  const began = Date.now();
  vi.useFakeTimers({ toFake: ['Date'], now: began });
  const { user } = await shop.signedIn('cashier', { syncId: 'ana', barcode: 'ana' });
  await phone.goOnline(true);
  const scanAfter = async (hours: number) => {
    vi.setSystemTime(began + hours * 3_600_000);
    await phone.ask('POST', '/attendance-scan', { syncId: 'ana', barcode: 'ana' });
    await phone.goOnline(true);
  };
  const text =
    'SELECT clock_in, clock_out, duration_minutes, notes FROM attendance_records WHERE user_id = ? ORDER BY 1';
  const recordsOn = ({ database }: Pick<TestShop, 'database'>) => database.all(text, [user.id]);
  await scanAfter(0);
  const copy = await shop.backUp();
  for (const hours of [4, 5]) await scanAfter(hours);
  const before = await recordsOn(shop);
  vi.setSystemTime(began + 6 * 3_600_000);
  await copy.restore();
  for (let round = 0; round < 3; round++) await phone.goOnline(true);
  expect([await recordsOn(shop), await recordsOn(phone)]).toEqual([before, before]);
  vi.useRealTimers();
});
