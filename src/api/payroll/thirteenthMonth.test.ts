/*
 * Follows the 13th month pay of one shop through a whole cycle: the report, the payroll it draws
 * on, the payout, its removal and a second payout. The tests share one database and build on each
 * other, so their order matters. Ben's total starts at 7200, rises to 8400 with a locked payslip
 * and to 9000 with late work. Only the last test leaves the shop and uses a device of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  attendanceRecordsTable,
  auditLogTable,
  payPeriodAdjustmentsTable,
  posSettingsTable,
  usersTable,
} from '../../database/schema/index.ts';
import { calendarAt, todayLocalDate } from '../../domain/dates.ts';
import { startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';
import { startTestDevice } from '../testing.ts';

let shop: TestShop;
let admin: TestBrowser;
const url = '/api/thirteenth-month';

/**
 * In 2025 Ben was there twice a month from June on for 600 a day, with a hire date in July; Carla left in September;
 * Dan was never there.
 */
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn();
  // With no hire date, the day a person was added decides where their periods begin, which matters
  // for Carla.
  const person = { orvekAccountId: shop.orvekAccountId, passwordHash: '-', createdAt: new Date('2025-03-10') };
  const paid = { ...person, payType: 'daily', payRate: '600' } as const;
  // Carla is inactive but has a termination date within the year, so she stays in the report. Gone
  // is inactive without one and doesn't appear, and neither does the owner, who has no pay rate.
  const left = { employmentStatus: 'terminated', terminatedAt: new Date('2025-09-20'), active: false } as const;
  const [ben, carla] = await shop.db
    .insert(usersTable)
    .values([
      { ...paid, username: 'ben', fullName: 'Ben', hireDate: '2025-07-01', paySchedule: 'kinsenas' },
      { ...paid, username: 'carla', fullName: 'Carla, Ana', paySchedule: 'monthly_25', ...left },
      { ...paid, username: 'dan', fullName: 'Dan' },
      { ...paid, username: 'gone', fullName: 'Gone', active: false },
      { ...person, username: 'owner', fullName: 'Owner' },
    ])
    .returning();
  // Combines every month with every date, so Ben gets two days in each of seven months.
  const days = (id: number, months: string[], dates: string[]) =>
    months.flatMap((month) => dates.map((date) => ({ id, day: `2025-${month}-${date}` })));
  const worked = [
    ...days(ben!.id, ['06', '07', '08', '09', '10', '11', '12'], ['05', '20']),
    ...days(carla!.id, ['03', '09'], ['15']),
  ];
  // Each day runs from 8:00 to 17:00 at UTC+8, which is 540 minutes. The sync ids are the
  // positions in the list and so are unique.
  await shop.db.insert(attendanceRecordsTable).values(
    worked.map(({ id, day }, at) => ({
      orvekAccountId: shop.orvekAccountId,
      syncId: `${at}`,
      userId: id,
      userName: '',
      clockIn: new Date(`${day}T08:00+08:00`),
      clockOut: new Date(`${day}T17:00+08:00`),
      durationMinutes: 540,
      dayBucket: day,
    })),
  );
});
afterAll(() => shop.close());

const report = async (query = 'year=2025') => (await admin.get(`${url}?${query}`)).body;

test('everybody gets a twelfth of what they earned, from the day they were hired to the day they left', async () => {
  const { items, ...rest } = await report();
  // Carla and Dan were added during the year, and may have earned something before. Ben was added before he was hired.
  expect(rest).toMatchObject({ year: 2025, periodsStillOpen: 0, enteredLate: 2 });
  // Ben has 14 days of work, but the two in June lie before his hire date. The other 12 at 600
  // make 7200, and a twelfth of that is 600. Carla's two days make 1200 and so 100. Her monthly
  // periods end on the 25th, and the seven from March to September lie between the day she was
  // added and the day she left.
  expect(items).toMatchObject([
    {
      userName: 'Ben',
      totalBasicSalaryEarned: 7200,
      thirteenthMonthPay: 600,
      monthsWithEarnings: 6,
      periodsIncluded: 12,
      alreadyFinalized: false,
    },
    { userName: 'Carla, Ana', totalBasicSalaryEarned: 1200, thirteenthMonthPay: 100, periodsIncluded: 7 },
    { userName: 'Dan', thirteenthMonthPay: 0, eligible: false },
  ]);
  const [first] = items[0].periodBreakdown;
  // The first period holds one day of work, 5 July. Its source is live because no payroll has been
  // locked for it yet.
  expect(first).toEqual({
    periodStartBucket: '2025-07-01',
    periodEndBucket: '2025-07-15',
    payDateBucket: '2025-07-15',
    grossSalary: 600,
    source: 'live',
  });
  // The slice drops the header. Carla's name contains a comma and must be quoted. Dan was added
  // without a pay schedule and is listed as monthly_last.
  expect((await admin.get(`${url}/export.csv?year=2025`)).body.split('\n').slice(1)).toEqual([
    'Ben,active,kinsenas,6,7200.00,600.00,yes',
    '"Carla, Ana",terminated,monthly_25,2,1200.00,100.00,yes',
    'Dan,active,monthly_last,0,0.00,0.00,no',
  ]);
});

test('somebody who comes back keeps what they were paid before they left', async () => {
  const { userId } = (await report()).items[0];
  // This period lies before Ben's hire date, so it counts only while it is marked as paid.
  const mark = (paid: boolean) =>
    admin.post('/api/attendance/payroll/mark-paid', {
      userId,
      periodStartBucket: '2025-06-16',
      periodEndBucket: '2025-06-25',
      paid,
    });
  await mark(true);
  // The one day of work in that period, 20 June, adds 600 to 7200 and makes it the 13th period.
  expect((await report()).items[0]).toMatchObject({ totalBasicSalaryEarned: 7800, periodsIncluded: 13 });
  // Taking the mark back restores the total of 7200 from which the next test starts.
  await mark(false);
  expect((await report()).items[0]).toMatchObject({ totalBasicSalaryEarned: 7200 });
});

test("the 13th month's pay uses the payroll that was locked last", async () => {
  const { userId } = (await report()).items[0];
  const period = { userId, userName: 'Ben', periodStartBucket: '2025-07-01', periodEndBucket: '2025-07-15' };
  const lock = (...items: object[]) => admin.post('/api/attendance/payroll/lock', { items });
  await lock({ ...period, grossSalary: 1 });
  // A run for the same days would be refused. The extra payslip, which belongs to nobody, ends a
  // day later and stretches the run to 2025-07-16, while Ben's own payslip keeps its period.
  await lock({ ...period, grossSalary: 1800 }, { ...period, userId: null, periodEndBucket: '2025-07-16' });
  const { items } = await report();
  // The locked 1800 replaces the computed 600 of that period, so 7200 becomes 8400, and a twelfth
  // of it is 700. The 1 from the first run no longer counts.
  expect(items[0]).toMatchObject({ totalBasicSalaryEarned: 8400, thirteenthMonthPay: 700 });
  expect(items[0].periodBreakdown[0]).toMatchObject({ grossSalary: 1800, source: 'locked' });
});

test('a future year has only open periods', async () => {
  const year = calendarAt().year + 1;
  // A schedule with two pay periods a month has 24 in a year, and a monthly one has 12.
  expect(await report(`year=${year}`)).toMatchObject({ items: [], periodsStillOpen: 24 + 12 });
  for (const wrong of ['1999', '2101', '2025.5', 'x']) {
    expect(await report(`year=${wrong}`)).toEqual({ error: 'year must be a valid 4-digit year' });
  }
});

test('a year is paid out only once, by additions to the pay', async () => {
  const finalize = (form: object = {}) => admin.post(`${url}/finalize`, { year: 2025, ...form });
  expect((await finalize()).body).toEqual({
    error: '13th Month Pay is not enabled for this account. Turn it on in Settings first.',
  });
  // The payout is set to 31 February, a day that doesn't exist, and one of the two requests below
  // names a month 13. Either of them may win, and the payout date must be today in both cases.
  await shop.db.insert(posSettingsTable).values({
    syncId: 'settings',
    orvekAccountId: shop.orvekAccountId,
    thirteenthMonthPayEnabled: true,
    thirteenthMonthPayoutMonth: 2,
    thirteenthMonthPayoutDay: 31,
  });
  const answers = await Promise.all([finalize({ payoutDate: '2025-13-01' }), finalize()]);
  expect(answers.map(({ status }) => status).sort()).toEqual([201, 409]);
  const run = answers.find(({ status }) => status === 201)!.body;
  const today = todayLocalDate();
  // The total is 700 for Ben plus 100 for Carla. Dan earned nothing and gets no item.
  expect(run).toMatchObject({ payoutDate: today, totalPayout: 800, itemCount: 2 });

  const adjustments = await shop.db.select().from(payPeriodAdjustmentsTable);
  const addition = { name: '13th Month Pay 2025', kind: 'addition', effectiveDate: today };
  expect(adjustments).toMatchObject([
    {
      ...addition,
      amount: '700.00',
      note: 'Auto-generated by 13th Month Pay finalize — 8400.00 basic salary earned ÷ 12.',
    },
    { ...addition, amount: '100.00' },
  ]);
  // The addition is on a payslip, even for somebody who left long ago.
  const payroll = (await admin.get('/api/attendance/payroll')).body.items;
  const payOf = (name: string) => payroll.find(({ userName }: { userName: string }) => userName === name);
  expect(payOf('Ben')).toMatchObject({ periodAdjustments: [{ amount: 700 }] });
  // Carla has no days in the current period, so her salary consists of the addition alone.
  expect(payOf('Carla, Ana')).toMatchObject({ daysInPeriod: 0, grossSalary: 0, salary: 100, dailyBreakdown: [] });
  expect((await report()).items).toMatchObject([
    { alreadyFinalized: true, finalizedAmount: 700, finalizedPaidAt: null },
    { alreadyFinalized: true },
    { alreadyFinalized: false, finalizedAmount: null },
  ]);
  // Work in the last days of the year doesn't change what was paid out.
  const late = { orvekAccountId: shop.orvekAccountId, userId: payOf('Ben').userId, userName: 'Ben', syncId: 'late' };
  await shop.db.insert(attendanceRecordsTable).values({
    ...late,
    clockIn: new Date('2025-12-29T08:00+08:00'),
    clockOut: new Date('2025-12-29T17:00+08:00'),
    dayBucket: '2025-12-29',
  });
  // The extra day adds 600 to 8400, and a twelfth of 9000 is 750. The finalized amount stays at
  // 700.
  expect((await report()).items[0]).toMatchObject({ thirteenthMonthPay: 750, finalizedAmount: 700 });
  // The export shows the new total earned next to the amount that was really paid out.
  expect((await admin.get(`${url}/export.csv?year=2025`)).body).toContain('9000.00,700.00,yes');
  // Deleting the addition takes the money back, but the record of the payout stays.
  await admin.delete(`/api/pay-period-adjustments/${adjustments[0]!.id}`);
  const { body } = await admin.get(`${url}/runs/${run.id}`);
  // Only the link to the deleted addition is gone. The snapshot still holds Ben's 12 periods.
  expect(body.items).toMatchObject([
    { thirteenthMonthPay: 700, payoutAdjustmentId: null, snapshot: { length: 12 } },
    { payoutAdjustmentId: adjustments[1]!.id },
  ]);

  expect((await admin.get(`${url}/runs`)).body.runs).toMatchObject([{ id: run.id, year: 2025, totalPayout: 800 }]);
  expect((await admin.delete(`${url}/runs/${run.id}`)).body).toEqual({ ok: true });
  // Once the run is deleted, the year can be paid out again, this time on a valid day that the
  // request chooses.
  expect((await finalize({ payoutDate: '2025-12-15' })).body).toMatchObject({ payoutDate: '2025-12-15' });
  expect(await shop.db.select().from(payPeriodAdjustmentsTable)).toHaveLength(3);
  // The refused attempts, one before the setting was on and one that lost the race, leave no entry
  // in the log.
  expect((await shop.db.select().from(auditLogTable)).map(({ action }) => action)).toEqual([
    'thirteenth_month_finalize',
    'thirteenth_month_unfinalize',
    'thirteenth_month_finalize',
  ]);
  // Nobody in the shop has earnings in 2024. A year that hasn't begun is refused as well.
  expect((await finalize({ year: 2024 })).body).toEqual({ error: 'No eligible employees found for 2024.' });
  expect((await finalize({ year: calendarAt().year + 1 })).status).toBe(400);
});

test('a phone without the records of the whole year cannot pay it out', async () => {
  // The phone can't fetch older records, so it has no way to know the earnings of the whole year.
  const phone = await startTestDevice({ fetchHistory: async () => ({ ok: false, reason: 'Offline' }) });
  // Turned on first, so that the refusal can't come from the disabled setting.
  await phone.ask('PUT', '/settings', { thirteenthMonthPayEnabled: true });
  expect(await phone.ask('POST', '/thirteenth-month/finalize', { year: 2025 })).toMatchObject({ status: 503 });
});
