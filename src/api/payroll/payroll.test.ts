/*
 * Checks the payroll over HTTP, from computing and marking pay to locking a run, on test shops and
 * on simulated phones. The tests that use the shared shop build on each other: they run in order,
 * and what one leaves behind, such as payments, rates and branch scopes, is there for the next.
 * Tests that need other records or a clean payment table start a shop of their own. The expected
 * sums follow from the rates and clock times set up here.
 */
import { eq, sql } from 'drizzle-orm';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import {
  attendanceRecordsTable,
  payrollPaymentsTable,
  userBranchScopesTable,
  usersTable,
} from '../../database/schema/index.ts';
import { addDays, todayLocalDate } from '../../domain/dates.ts';
import { startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';
import { startTestDevice } from '../testing.ts';

let shop: TestShop;
/**
 * Destructuring an empty array leaves these four undefined until `beforeAll` signs the people in,
 * hence the `!` in the tests.
 */
let [admin, ben, carla, overseer]: TestBrowser[] = [];

/**
 * Ben earns 600 a day and was there on the 1st and the 2nd of June; Carla is paid once a month, at the other branch.
 */
beforeAll(async () => {
  shop = await startTestShop();
  const [main, annex] = shop.branchIds;
  const paid = { payType: 'daily', payRate: '600', createdAt: new Date('2025-01-01') } as const;
  admin = await shop.signedIn();
  ben = await shop.signedIn('cashier', {
    ...paid,
    fullName: 'Ben D. Lim-Diaz, Jr.',
    paySchedule: 'kinsenas',
    branchId: main,
  });
  // Without a `paySchedule`, Carla's period is the whole month. Her name starts with an equals
  // sign so that the export test can check that a spreadsheet won't take it for a formula.
  carla = await shop.signedIn('staff', { ...paid, fullName: '=Carla', branchId: annex });
  // Olga has no branch and no branch scope yet. The test on visibility depends on that before it
  // inserts a scope for her.
  overseer = await shop.signedIn('multibranch', { ...paid, fullName: 'Olga', paySchedule: 'daily' });
  // Goes straight into the table. From 08:00 to 17:00 is 9 hours, or 540 minutes. The name stored
  // here differs from Ben's full name, so the tests also show that reports take the name from the
  // user.
  await shop.db.insert(attendanceRecordsTable).values(
    [1, 2].map((day) => ({
      orvekAccountId: shop.orvekAccountId,
      syncId: `${day}`,
      userId: ben!.user.id,
      userName: 'Ben',
      clockIn: new Date(`2026-06-0${day}T08:00+08:00`),
      clockOut: new Date(`2026-06-0${day}T17:00+08:00`),
      durationMinutes: 540,
      dayBucket: `2026-06-0${day}`,
    })),
  );
});
afterAll(() => shop.close());

const namesFor = async (browser?: TestBrowser, query = '') => {
  // Gives the error text instead of the names if the request is refused, so that one helper serves
  // both kinds of expectation.
  const { body } = await browser!.get(`/api/attendance/payroll?asOf=2026-06-10${query}`);
  return body.error ?? body.items.map(({ userName }: { userName: string }) => userName);
};

test('everybody has the pay period of their schedule, and the next to be paid comes first', async () => {
  const { body } = await admin!.get('/api/attendance/payroll?asOf=2026-06-10');
  expect(body).toMatchObject({ asOf: '2026-06-10T00:00:00.000Z', dataSource: 'local' });
  // Ben's two days at 600 make 1200. The pay dates June 10, 15 and 30 set the order of the three.
  expect(
    body.items.map((item: Record<string, unknown>) => [
      item.userName,
      item.periodStartBucket,
      item.payDateBucket,
      item.salary,
      item.paid,
    ]),
  ).toEqual([
    ['Olga', '2026-06-10', '2026-06-10', 0, false],
    ['Ben D. Lim-Diaz, Jr.', '2026-06-01', '2026-06-15', 1200, false],
    ['=Carla', '2026-06-01', '2026-06-30', 0, false],
  ]);
  // Leaving out the daily breakdown may only empty the lists of days. The sums must stay the same.
  const sums = await admin!.get('/api/attendance/payroll?asOf=2026-06-10&dailyBreakdown=false');
  expect(sums.body.items).toEqual(body.items.map((item: object) => ({ ...item, dailyBreakdown: [] })));
  // A range replaces the pay periods: on June 2 alone, Ben earned 600. A day that doesn't exist,
  // such as February 30, is refused.
  const range = await admin!.get('/api/attendance/payroll?from=2026-06-02&to=2026-06-02');
  expect(range.body.items.map(({ salary }: { salary: number }) => salary)).toEqual([600, 0, 0]);
  expect((await admin!.get('/api/attendance/payroll?from=2026-02-30&to=2026-06-02')).status).toBe(400);
});

test('people see their own pay, and overseers that of their branches', async () => {
  const ofBen = `&userId=${ben!.user.id}`;
  // Dated in January, so that the bonuses don't change the sums for June that other tests expect.
  const bonus = { effectiveDate: '2026-01-05', name: 'Bonus', kind: 'addition', amount: 100 };
  for (const { user } of [ben!, carla!]) {
    await admin!.post('/api/pay-period-adjustments', { ...bonus, userId: user.id });
  }
  expect(await namesFor(admin, `&branchId=${shop.branchIds[1]}`)).toEqual(['=Carla']);
  // Carla asks for Ben's pay but gets her own: the request is narrowed to her instead of being
  // refused.
  expect(await namesFor(carla, ofBen)).toEqual(['=Carla']);
  // Without a scope, an overseer sees nobody in the list, but still finds her own pay when she
  // asks for it by her id.
  expect(await namesFor(overseer)).toEqual([]);
  expect(await namesFor(overseer, `&userId=${overseer!.user.id}`)).toEqual(['Olga']);
  // Gives Olga the second branch, where Carla works. Ben's branch stays closed to her.
  await shop.db.insert(userBranchScopesTable).values({
    syncId: 'scope',
    orvekAccountId: shop.orvekAccountId,
    userId: overseer!.user.id,
    branchId: shop.branchIds[1],
  });
  expect(await namesFor(overseer)).toEqual(['=Carla']);
  // The payroll answers with an empty list for a person outside the scope, while the adjustments
  // route answers with 403. Naming a closed branch is refused by the payroll too.
  expect(await namesFor(overseer, ofBen)).toEqual([]);
  expect((await overseer!.get('/api/pay-period-adjustments')).body).toMatchObject([{ userId: carla!.user.id }]);
  expect((await overseer!.get(`/api/pay-period-adjustments?${ofBen}`)).status).toBe(403);
  expect(await namesFor(overseer, `&branchId=${shop.branchIds[0]}`)).toBe('You do not have access to that branch.');
  expect((await (await shop.stranger()).get(`/api/attendance/payroll?${ofBen}`)).body.items).toEqual([]);
});

test('the time records of a person make a file without their pay', async () => {
  const path = '/api/attendance/time-record-export.csv?from=2026-06-02&to=2026-06-03';
  const { body, headers } = await admin!.get(`${path}&userId=${ben!.user.id}`);
  // The first line holds the headings and is skipped. 08:00 and 17:00 at +08:00 are 00:00 and
  // 09:00 in UTC, which makes 9.00 hours. A day without a record still gets a row. The name is
  // quoted because it contains a comma.
  expect(body.split('\n').slice(1)).toEqual([
    '2026-06-02,"Ben D. Lim-Diaz, Jr.",present,,,2026-06-02T00:00:00.000Z,2026-06-02T09:00:00.000Z,,,,9.00',
    '2026-06-03,"Ben D. Lim-Diaz, Jr.",day_off,,,,,,,,',
  ]);
  // Each run of characters other than letters and digits becomes one underscore. So ", " between
  // "Diaz" and "Jr" gives a single one, and the full stop at the end gives the last.
  expect(headers.get('content-disposition')).toBe(
    'attachment; filename="time-records-2026-06-02-to-2026-06-03-Ben_D_Lim_Diaz_Jr_.csv"',
  );
  // The apostrophe before the equals sign makes a spreadsheet show the name as text.
  expect((await admin!.get(path)).body).toContain("2026-06-02,'=Carla,day_off");
  expect((await ben!.get(path)).status).toBe(403);
});

test('marking a period as paid is idempotent', async () => {
  const period = { userId: ben!.user.id, periodStartBucket: '2026-06-01', periodEndBucket: '2026-06-15' };
  const mark = (form: object) => admin!.post('/api/attendance/payroll/mark-paid', { ...period, ...form });
  // Sends both marks at the same time, as a double click would. They must end in one row, which
  // the equal ids show.
  const [one, other] = await Promise.all([mark({}), mark({})]);
  expect(one.body).toMatchObject({ paid: true, paidByName: admin!.user.fullName, userName: 'Ben D. Lim-Diaz, Jr.' });
  expect(other.body.id).toBe(one.body.id);
  const { body } = await admin!.get(`/api/attendance/payroll?asOf=2026-06-10&userId=${ben!.user.id}`);
  expect(body.items).toMatchObject([{ paid: true, paidAt: expect.any(String), paidByName: admin!.user.fullName }]);
  // Taking the mark back keeps the row and its id, and clears only who paid and when. The next
  // test marks this same period again.
  expect((await mark({ paid: false })).body).toMatchObject({
    id: one.body.id,
    paid: false,
    paidAt: null,
    paidByName: null,
  });
  // Each case spoils one field of a valid form. A null `userId` needs its own case because
  // `Number(null)` is 0, which would pass as a number. The id 3 is well formed, but no staff
  // member is found for it.
  for (const [form, status, error] of [
    [{ userId: null }, 400, 'userId is required'],
    [{ periodStartBucket: 'June' }, 400, 'periodStartBucket (YYYY-MM-DD) is required'],
    [{ periodEndBucket: undefined }, 400, 'periodEndBucket (YYYY-MM-DD) is required'],
    [{ userId: 3 }, 404, 'Staff member not found'],
  ] as const) {
    expect(await mark(form)).toMatchObject({ status, body: { error } });
  }
});

test('what was paid does not change after a raise or the end of the job, and the first payer stays on record', async () => {
  const period = { userId: ben!.user.id, periodStartBucket: '2026-06-01', periodEndBucket: '2026-06-15' };
  const other = await shop.signedIn('admin', { fullName: 'Rosa' });
  const mark = (who: TestBrowser, form = {}) => who.post('/api/attendance/payroll/mark-paid', { ...period, ...form });
  // Rosa hands out 900 although the computed pay is 1200, so 300 remains to be paid.
  const { paidAt } = (await mark(other, { salary: 900 })).body;
  expect(await mark(admin!)).toMatchObject({ status: 409, body: { error: 'Already paid by Rosa' } });
  // Repeating her own mark is no error, and the unchanged `paidAt` shows that nothing was written
  // anew.
  expect((await mark(other)).body).toMatchObject({ paidAt });

  // Returns the salary in the payroll, the payroll expense in the books and the amount handed out.
  // The first two must agree whatever happens to the person later.
  const salaries = async () => {
    const pay = await admin!.get('/api/attendance/payroll?asOf=2026-06-10');
    const books = await admin!.get('/api/books/report?from=2026-06-01&to=2026-06-30');
    const found = pay.body.items.find(({ userId }: { userId: number }) => userId === ben!.user.id);
    return [found?.salary, books.body.incomeStatement.payroll, found?.handedOut];
  };
  // At the new rate, two days would make 1600. The mark keeps the pay at 1200.
  await admin!.put(`/api/users/${ben!.user.id}`, { payRate: 800 });
  expect(await salaries()).toEqual([1200, 1200, 900]);
  // One end of the job lies within the paid period, the other after it.
  for (const terminatedAt of ['2026-06-10', '2026-06-30']) {
    await admin!.put(`/api/users/${ben!.user.id}`, { employmentStatus: 'terminated', terminatedAt });
    expect(await salaries()).toEqual([1200, 1200, 900]);
  }
  // A person who knows how much was handed out before can pay the rest. It is paid once, and at the old rate.
  const rest = { salary: 1200, handedOut: 900 };
  // The first try fits the stored 900 and raises it to 1200. On the second, the stored amount is
  // already 1200, so 900 no longer matches and the admin just gets the existing mark back.
  for (let tries = 0; tries < 2; tries++) {
    expect((await mark(admin!, rest)).body).toMatchObject({ paidByName: admin!.user.fullName });
  }
  // The admin is now the payer on record, so Rosa is refused even with amounts that were right
  // before.
  expect((await mark(other, rest)).body).toEqual({ error: `Already paid by ${admin!.user.fullName}` });
  expect(await salaries()).toEqual([1200, 1200, 1200]);
  // Without the mark, nothing holds the old rate any more: 2 days at 800 make 1600, and no amount
  // counts as handed out.
  await mark(admin!, { paid: false });
  expect(await salaries()).toEqual([1600, 1600, undefined]);
  // Puts back the rate and the job, because the test that locks the payroll expects a total of
  // 1200 again.
  await admin!.put(`/api/users/${ben!.user.id}`, { payRate: 600, employmentStatus: 'active' });
});

// Times are days and hours in June, at 100 an hour. In the first case, 18 hours make 1800 and the
// pay stays open; with the clock-out moved to 23:00, 5 hours make 500. In the second, 18 and 3
// hours make 2100. That pay is final, so the same correction, which would give 800, changes
// nothing.
test.each([
  {
    name: 'hours that reach the shop after the pay was marked can be corrected if a clock-out seems to be missing',
    handedOut: 500,
    times: [['14T18:00', '15T12:00']],
    outcome: [1800, true],
    corrected: [500, false],
  },
  {
    name: 'work on payday after the mark does not keep the pay open, even if a clock-out was forgotten before',
    handedOut: 1800,
    times: [
      ['03T18:00', '04T12:00'],
      ['15T19:00', '15T22:00'],
    ],
    outcome: [2100, false],
    corrected: [2100, false],
  },
])('$name', async ({ handedOut, times, outcome, corrected }) => {
  // Hides the shared shop on purpose: the update of the payments below has no condition and would
  // reach other tests' rows.
  const shop = await startTestShop();
  onTestFinished(() => shop.close());
  const owner = await shop.signedIn();
  const paid = {
    payType: 'hourly',
    payRate: '100',
    paySchedule: 'kinsenas',
    createdAt: new Date('2026-01-01'),
  } as const;
  const { user } = await shop.signedIn('staff', paid);
  const mark = (month: string, form = {}) => {
    const period = { periodStartBucket: `2026-${month}-01`, periodEndBucket: `2026-${month}-15` };
    return owner.post('/api/attendance/payroll/mark-paid', { userId: user.id, ...period, ...form });
  };
  // Marks the period before any time record exists, so the hours inserted below reach the shop
  // after the mark.
  await mark('06', { salary: handedOut });
  // Makes this a mark from payday, when the pay was not kept yet.
  const paidAt = new Date('2026-06-15T18:00+08:00');
  const kept = sql`json_remove(${payrollPaymentsTable.kept}, '$.outcome')`;
  // The mark is now from 18:00 on payday. The shift in the first case ended before that, at 12:00,
  // while the evening shift in the second starts after it, at 19:00.
  await shop.db.update(payrollPaymentsTable).set({ paidAt, kept });
  const at = (time: string) => new Date(`2026-06-${time}+08:00`);
  const person = { orvekAccountId: shop.orvekAccountId, userId: user.id, userName: '' };
  // Leaves out `durationMinutes`, so the pay has to follow from the clock times. That is why
  // changing only `clockOut` later is enough. The first two characters of the start give the day,
  // such as 14.
  const records = times.map(([from, until]) => ({
    ...person,
    syncId: from!,
    clockIn: at(from!),
    clockOut: at(until!),
    dayBucket: `2026-06-${from!.slice(0, 2)}`,
  }));
  await shop.db.insert(attendanceRecordsTable).values(records);
  const salary = async () => {
    // This also keeps the person's pay for June, if it is final.
    await mark('05', { paid: false });
    const { items } = (await owner.get(`/api/attendance/payroll?asOf=2026-06-10&userId=${user.id}`)).body;
    return [items[0].salary, items[0].isOpen];
  };
  expect(await salary()).toEqual(outcome);
  const isFirst = eq(attendanceRecordsTable.syncId, times[0]![0]!);
  // Moves the first clock-out to 23:00 on the day of its clock-in, as somebody would who corrects
  // a forgotten one.
  await shop.db
    .update(attendanceRecordsTable)
    .set({ clockOut: at(`${times[0]![0]!.slice(0, 2)}T23:00`) })
    .where(isFirst);
  expect(await salary()).toEqual(corrected);
});

test('the current payroll shows what is unpaid for the period before, once the shop marks payments', async () => {
  // With a daily schedule, yesterday is the whole pay period before the current one. The dates
  // follow the clock because this payroll is asked for without a day.
  const yesterday = addDays(todayLocalDate(), -1);
  const shop = await startTestShop();
  onTestFinished(() => shop.close());
  const owner = await shop.signedIn();
  const paid = { payType: 'daily', payRate: '600', paySchedule: 'daily', createdAt: new Date('2026-01-01') } as const;
  const staff = [await shop.signedIn('staff', paid), await shop.signedIn('staff', paid)];
  const [at, until] = ['08:00', '17:00'].map((time) => `${yesterday}T${time}`);
  for (const { user } of staff) await owner.post('/api/attendance', { userId: user.id, clockIn: at, clockOut: until });
  const unpaid = async (query = '') => {
    const { body } = await owner.get(`/api/attendance/payroll${query}`);
    return staff.map(({ user }) => {
      const item = body.items.find(({ userId }: { userId: number }) => userId === user.id);
      return item.unpaidBefore?.amount;
    });
  };
  // Until the shop has marked a payment, nothing is reported as unpaid, although both people
  // worked yesterday.
  expect(await unpaid()).toEqual([undefined, undefined]);
  const period = { userId: staff[0]!.user.id, periodStartBucket: yesterday, periodEndBucket: yesterday };
  await owner.post('/api/attendance/payroll/mark-paid', { ...period, salary: 450 });
  // This allowance comes after the mark, so it must not raise the paid pay: 600 less 450 leaves
  // 150, not 200. The other person got nothing, so the whole 600 is open.
  const allowance = { name: 'Rice', kind: 'addition', amountType: 'fixed', amount: 50 };
  await owner.post('/api/user-pay-adjustments', { userId: period.userId, ...allowance });
  expect(await unpaid()).toEqual([150, 600]);
  // As soon as a request names a day, even today, the report leaves out what is unpaid from
  // before.
  expect(await unpaid(`?asOf=${todayLocalDate()}`)).toEqual([undefined, undefined]);
});

// The number says how many days before today the phone's records begin. With 2, they cover
// yesterday, and 600 less 450 leaves 150. With 0, they begin today, so the phone can't know the
// amount and must not give one.
test.each([
  ['has the last period', 2, 150],
  ['lacks a part of it', 0, undefined],
])('a phone says what is unpaid only if it has all of the last period: it %s', async (_, days, amount) => {
  const [today, yesterday] = [todayLocalDate(), addDays(todayLocalDate(), -1)];
  const phone = await startTestDevice({
    historyFrom: Date.parse(`${addDays(today, -days)}T00:00+08:00`),
    // The store server can't be reached, so the phone has to answer from what it holds.
    fetchHistory: async () => ({ ok: false, reason: 'Offline' }),
  });
  const paid = { payType: 'daily', payRate: '600', paySchedule: 'daily', createdAt: new Date('2026-01-01') } as const;
  await queries(phone.database).update(usersTable).set(paid).where(eq(usersTable.id, 2));
  const [clockIn, clockOut] = ['08:00', '17:00'].map((time) => `${yesterday}T${time}`);
  await phone.ask('POST', '/attendance', { userId: 2, clockIn, clockOut });
  const period = { userId: 2, periodStartBucket: yesterday, periodEndBucket: yesterday };
  await phone.ask('POST', '/attendance/payroll/mark-paid', { ...period, salary: 450 });
  const { items } = (await phone.ask('GET', '/attendance/payroll?userId=2')).body;
  expect(items[0].unpaidBefore?.amount).toBe(amount);
});

test('a payroll is locked once, as it was on the screen', async () => {
  const { items } = (await admin!.get('/api/attendance/payroll?asOf=2026-06-10')).body;
  const lock = (items: unknown) => admin!.post('/api/attendance/payroll/lock', { items });
  // Both requests carry the same payroll. Either may win, so the statuses are sorted before they
  // are compared.
  const answers = await Promise.all([lock(items), lock(items)]);
  expect(answers.map(({ status }) => status).sort()).toEqual([201, 409]);
  const { body } = answers.find(({ status }) => status === 201)!;
  // The label runs from the earliest start to the latest end among the items, and Carla's month
  // reaches June 30. Only Ben's 1200 adds to the total.
  expect(body).toMatchObject({ periodLabel: 'Jun 1–Jun 30, 2026', totalPayout: 1200, itemCount: 3 });
  // A period that crosses the new year names both years, and an item without a salary counts as 0.
  expect((await lock([{ periodStartBucket: '2025-12-26', periodEndBucket: '2026-01-25' }])).body).toMatchObject({
    periodLabel: 'Dec 26, 2025–Jan 25, 2026',
    totalPayout: 0,
  });
  const runs = '/api/attendance/payroll/runs';
  // The run for June comes first, although it was locked before the other. Its items come back
  // just as they were sent.
  expect((await admin!.get(runs)).body.runs).toMatchObject([{ id: body.id }, { itemCount: 1 }]);
  expect((await admin!.get(`${runs}/${body.id}`)).body.items).toEqual(items);
  expect((await (await shop.stranger()).delete(`${runs}/${body.id}`)).status).toBe(404);
  expect((await admin!.delete(`${runs}/${body.id}`)).body).toEqual({ ok: true });
  // Deleting a run frees its period, so the same items can be locked again.
  expect((await lock(items)).status).toBe(201);
  expect((await lock([])).body).toEqual({ error: 'items array is required and must be non-empty' });
  expect((await lock([{ salary: 1 }, null])).body).toEqual({
    error: 'items must carry periodStartBucket and periodEndBucket',
  });
});

test('a phone asks the store server for the pay of periods before its time records', async () => {
  // Takes the day before the first of this month and keeps its year and month. On 2026-03-20, that
  // is 2026-02-28 and so 2026-02.
  const lastMonth = addDays(`${todayLocalDate().slice(0, 7)}-01`, -1).slice(0, 7);
  const asked: string[] = [];
  const phone = await startTestDevice({
    historyFrom: Date.parse(`${lastMonth}-10T00:00+08:00`),
    // Records each path and answers only the first request. Later ones fail, which lets one phone
    // show both outcomes.
    async fetchHistory(path) {
      asked.push(path);
      return asked.length === 1 ? { ok: true, data: { asOf: 'then', items: [] } } : { ok: false, reason: 'Offline' };
    },
  });
  const path = '/attendance/payroll?asOf=2026-01-10&userId=2&branchId=2';
  // The answer of the store server is passed on unchanged, with only its source added.
  expect((await phone.ask('GET', path.replace('&userId=2', ''))).body).toEqual({
    asOf: 'then',
    items: [],
    dataSource: 'cloud',
  });
  // With the server out of reach, the phone falls back to its own records and says that they are
  // incomplete. The current payroll needs no older records and is plainly local.
  expect((await phone.ask('GET', path)).body).toMatchObject({ dataSource: 'local-partial-cloud-unreachable' });
  expect((await phone.ask('GET', '/attendance/payroll')).body).toMatchObject({ dataSource: 'local' });

  // The phone has time records from the 10th on. They cover the whole of a daily pay period, but only the end of one
  // that began on the 1st.
  const { id } = (
    await phone.ask('POST', '/users', { username: 'ben', fullName: 'Ben', role: 'staff', password: 'secret1' })
  ).body;
  // Asks for the 12th. A daily period is that day alone and lies within the phone's records, but
  // the half-month began on the 1st, so the phone asks the server, in vain.
  const sourceFor = async (paySchedule: string) => {
    await phone.ask('PUT', `/users/${id}`, { payType: 'daily', payRate: 600, paySchedule });
    return (await phone.ask('GET', `/attendance/payroll?asOf=${lastMonth}-12`)).body.dataSource;
  };
  expect(await sourceFor('daily')).toBe('local');
  expect(await sourceFor('kinsenas')).toBe('local-partial-cloud-unreachable');
  // Only the first two paths count here, because the half-month above asks again. The second has
  // no branch: `visibleBranches` sets none for people who ask for their own pay.
  expect(asked.slice(0, 2)).toEqual([
    '/api/sync/payroll?asOf=2026-01-10&branchId=2',
    '/api/sync/payroll?asOf=2026-01-10&userId=2',
  ]);
});
