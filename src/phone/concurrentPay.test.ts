/*
 * Checks what becomes of pay decisions that two phones, or a phone and the office, make without
 * knowing of each other. One test shop plays the office for the whole run, and its rows stay from
 * test to test, so the tests keep apart by using their own register closes, years or pay periods.
 * In outline, a test syncs its phones, disconnects them, lets them write to their own databases,
 * and then has `agreed` connect them again and compare the same query on the shop and on the
 * phones. As `agreed` connects the phones in list order, phone 0 is the first to deliver its work,
 * whichever phone acted first.
 */
import { eq } from 'drizzle-orm';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { attendanceRecordsTable, closingReportsTable, posSettingsTable, usersTable } from '../database/schema/index.ts';
import { formatLocalDate } from '../domain/dates.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../server/testing.ts';
import { startTestPhone } from './testing.ts';

let shop: TestShop;
/**
 * Destructuring an empty array leaves all three undefined until `beforeAll` has run, which is why
 * their uses carry a `!`.
 */
let [office, ben, cy]: TestBrowser[] = [];
beforeAll(async () => {
  shop = await startTestShop();
  office = await shop.signedIn();
  // Both people earn 600 a day. The creation date lies before the work days of 2024 and 2025 that
  // the 13th month tests add, but after the one of 2023, so that test has to move it.
  const hired = { createdAt: new Date('2024-01-01'), payType: 'daily', payRate: '600', syncId: 'ben' } as const;
  ben = await shop.signedIn('cashier', { fullName: 'Ben', ...hired });
  cy = await shop.signedIn('staff', { fullName: 'Cy', ...hired, syncId: 'cy' });
  const { orvekAccountId } = shop;
  await shop.db
    .insert(posSettingsTable)
    .values({ syncId: 'settings', orvekAccountId, thirteenthMonthPayEnabled: true });
});
afterAll(() => shop.close());

/**
 * Each phone signs in as the same office user. A test that has to tell from the rows which phone
 * acted must sign one of them in as somebody else.
 */
async function openPhone() {
  const phone = await startTestPhone(shop.url);
  await phone.ask('POST', '/auth/login', { username: office!.user.username, password: PASSWORD });
  return phone;
}

type TestPhone = Awaited<ReturnType<typeof openPhone>>;

/**
 * Counts up so that each close gets an id, a sync id and a cash fund id of its own within the
 * shared shop.
 */
let closes = 0;

/** Closes a register of Ben's that is short of 90. */
async function closeShort(): Promise<number> {
  const { orvekAccountId, branchIds } = shop;
  const id = ++closes;
  const close = {
    id,
    syncId: `short ${id}`,
    orvekAccountId,
    branchId: branchIds[0],
    cashFundId: id,
    date: '2026-06-01',
  };
  // The shortage exists only as the variance in the snapshot. The amount of 90 divides evenly into
  // three parts of 30 or two of 45, so the expected installments need no rounding.
  const report = { ...close, userId: ben!.user.id, userName: 'Ben', snapshot: { variance: -90 }, htmlReport: '' };
  // The row goes straight into the shop's database, so a phone learns of the report only when it
  // syncs next.
  await shop.db.insert(closingReportsTable).values(report);
  return id;
}

/** Adds a day of work in March of `year`, which earns 600. */
async function work({ user }: TestBrowser, year: number): Promise<void> {
  const day = `${year}-03-03`;
  // The fixed offset of +08:00 makes both instants independent of the time zone of the machine.
  // From 08:00 to 17:00 are nine hours, which matches the 540 minutes stored below.
  const [clockIn, clockOut] = [new Date(`${day}T08:00+08:00`), new Date(`${day}T17:00+08:00`)];
  // The sync id is built from the person and the day, so one call for each person and year gives
  // distinct rows, while a second call for the same pair would repeat the id.
  const person = { orvekAccountId: shop.orvekAccountId, userId: user.id, userName: '', syncId: `${user.id} ${day}` };
  await shop.db
    .insert(attendanceRecordsTable)
    .values({ ...person, clockIn, clockOut, durationMinutes: 540, dayBucket: day });
}

/** Syncs the phones, and returns the rows on which they agree with the shop. */
async function agreed(phones: TestPhone[], text: string, params: unknown[] = []) {
  // The phones connect in two rounds. In the first, phone 0 syncs before phone 1 has sent
  // anything, so it can get the changes of phone 1 only in the second. The phones stay connected
  // afterwards, and a test that goes on with separate work has to disconnect them again.
  for (const phone of [...phones, ...phones]) expect(await phone.goOnline(true)).toEqual({ ok: true });
  // The shop comes first in the list, so the first result is the reference and the others belong
  // to the phones.
  const [ofShop, ...ofPhones] = await Promise.all([shop, ...phones].map(({ database }) => database.all(text, params)));
  for (const rows of ofPhones) expect(rows).toEqual(ofShop);
  // Joining a row turns its nulls into empty strings, so a row of four nulls becomes ',,,'.
  return ofShop!.map((row) => row.join());
}

const approve = (installments: number) => ({ decision: 'approve', installments });
const [decline, delay] = [{ decision: 'decline' }, { decision: 'delay' }];

// The order says which phone acts first while both are disconnected. The expected outcomes are the
// same for both orders, because the order of arrival decides and `agreed` does not change that.
test.each([[[0, 1]], [[1, 0]]])(
  'if two phones decide on the same shortage, the first decision that arrives is kept: %j',
  async (order) => {
    const phones = [await openPhone(), await openPhone()];
    // The first row is the status of the deduction, followed by the amounts of its installments by
    // date. An installment belongs to the deduction if its sync id starts with that of the
    // deduction. The sort sits in a subquery, because an ORDER BY at the end of a UNION would
    // apply to the whole result and could move the status.
    const SHORTAGE = `SELECT status FROM shortage_deductions WHERE closing_report_id = ?1
    UNION ALL SELECT * FROM (SELECT a.amount FROM pay_period_adjustments a JOIN shortage_deductions d
      ON a.sync_id GLOB d.sync_id || '*' AND d.closing_report_id = ?1 ORDER BY a.effective_date)`;
    const inThree = ['approved', '30.00', '30.00', '30.00'];
    const inTwo = ['approved', '45.00', '45.00'];
    // The first decision of a row is made on phone 0 and the second on phone 1. If both approvals
    // took effect, the first case would show five amounts instead of three. A decline is final
    // like an approval, but a delay is not: an approval that arrives after it still counts, and a
    // delay that arrives after an approval changes nothing.
    for (const [first, second, outcome] of [
      [approve(3), approve(2), inThree],
      [approve(2), approve(3), inTwo],
      [approve(2), { ...approve(2), effectiveDate: '2030-01-01' }, inTwo],
      [approve(3), decline, inThree],
      [decline, approve(3), ['declined']],
      [delay, approve(3), inThree],
      [approve(3), delay, inThree],
    ] as const) {
      const report = await closeShort();
      // The office proposes the deduction, so both phones decide on the same record. They have to
      // sync before they part, or they would not have it.
      const { id } = (await office!.post('/api/shortage-deductions', { closingReportId: report })).body;
      for (const phone of phones) await phone.goOnline(true);
      for (const phone of phones) await phone.goOnline(false);
      for (const at of order) {
        // The index picks both the phone and its decision, so reversing the order changes when a
        // decision is made but not who makes it.
        await phones[at]!.ask('POST', `/shortage-deductions/${id}/decide`, [first, second][at]);
      }
      expect(await agreed(phones, SHORTAGE, [report])).toEqual(outcome);
    }

    // A deduction that both phones propose and approve also becomes one.
    const report = await closeShort();
    // This time the phones receive the report only. Each then proposes its own deduction while
    // disconnected, so two records for one shortage meet at the shop.
    for (const phone of phones) await phone.goOnline(true);
    for (const at of order) {
      await phones[at]!.goOnline(false);
      const { id } = await phones[at]!.ask('POST', '/shortage-deductions', { closingReportId: report });
      // Phone 0 asks for two installments and phone 1 for three. Phone 0 syncs first, so two of 45
      // remain in both orders.
      await phones[at]!.ask('POST', `/shortage-deductions/${id}/decide`, approve(2 + at));
    }
    expect(await agreed(phones, SHORTAGE, [report])).toEqual(inTwo);
  },
);

test.each([[[0, 1]], [[1, 0]]])(
  'a shortage that is paid in cash on one phone is not also taken from the pay by another: %j',
  async (order) => {
    const phones = [await openPhone(), await openPhone()];
    // Swapping the roles lets the cash payment reach the shop first in one run and the approved
    // deduction first in the other. Both have to end alike.
    const [payer, approver] = order.map((at) => phones[at]!);
    const report = await closeShort();
    for (const phone of phones) await phone.goOnline(true);
    for (const phone of phones) await phone.goOnline(false);
    await payer!.ask('PATCH', `/closing-reports/${report}/settle-short`);
    // The approver is disconnected and has not heard of the payment, so the proposal and the
    // approval go through on that phone.
    const { id, syncId } = await approver!.ask('POST', '/shortage-deductions', { closingReportId: report });
    await approver!.ask('POST', `/shortage-deductions/${id}/decide`, approve(2));
    // Gives whether the shortage is paid, how many installments exist, and how many deductions are
    // not declined. The expected '1,0,0' means that the cash counts and that nothing is left to
    // take from the pay.
    const PAID = `SELECT short_paid_at > 0, (SELECT count(*) FROM pay_period_adjustments WHERE sync_id GLOB ?1 || '*'),
        (SELECT count(*) FROM shortage_deductions d WHERE d.closing_report_id = r.id AND status <> 'declined')
      FROM closing_reports r WHERE id = ?2`;
    expect(await agreed(phones, PAID, [syncId, report])).toEqual(['1,0,0']);
  },
);

test('a register that a phone closes while the office takes it over has two reports, but one shortage', async () => {
  const till = await startTestPhone(shop.url);
  await till.ask('POST', '/auth/login', { username: ben!.user.username, password: PASSWORD });
  const { id } = await till.ask('POST', '/cash-funds/open', { openAmount: 500, deviceId: till.id });
  // The shop has to know the open register before the office can take it over. The phone then
  // disconnects, so neither side sees the other's close.
  await till.goOnline(true);
  await till.goOnline(false);
  const counted = (variance: number) => ({ snapshot: { variance }, htmlReport: '<p>' });
  // The register opened with 500, so a count of 410 is 90 short. The office counts 450 below,
  // which is 50 short.
  await till.ask('POST', `/cash-funds/${id}/close`, { closeAmount: 410, report: counted(-90) });
  const signed = { cashierPassword: PASSWORD, supervisorUsername: 'admin', supervisorPassword: PASSWORD };
  const takeover = { ...signed, closeAmount: 450, ...counted(-50) };
  expect((await office!.post(`/api/cash-funds/${id}/takeover-close`, takeover)).status).toBe(200);
  // The variances are compared as numbers, so -90 sorts before -50 and the first row is the report
  // of the phone.
  const reports = await agreed(
    [till, await openPhone()],
    "SELECT snapshot ->> 'variance', id FROM closing_reports WHERE cash_fund_id = ? ORDER BY 1",
    [id],
  );
  expect(reports.map((report) => report.split(',')[0])).toEqual(['-90', '-50']);
  const [own, other] = reports.map((report) => report.split(',')[1]);
  // Only the phone's report of -90 can be charged to the cashier. The report of the takeover
  // answers 409 when somebody tries to settle it.
  expect((await office!.post('/api/shortage-deductions', { closingReportId: Number(own) })).status).toBe(201);
  expect((await office!.patch(`/api/closing-reports/${other}/settle-short`)).status).toBe(409);
});

// Each case has its own year, so the payout of one does not block the other. In 2024 phone 0 pays
// out first, in 2025 phone 1 does.
test.each([
  [2024, [0, 1]],
  [2025, [1, 0]],
])('the 13th month of %i that two phones pay out at once is paid once', async (year, order) => {
  const phones = [await openPhone(), await openPhone()];
  for (const [at, phone] of order.entries()) {
    // When the second phone pays out, one more person has earned something.
    await work([ben, cy][at]!, year);
    const run = await phones[phone]!.ask('POST', '/thirteenth-month/finalize', { year });
    // The first payout covers Ben alone and the second covers Ben and Cy, so the number of items
    // later tells which run was kept.
    expect(run).toMatchObject({ itemCount: at + 1 });
    await phones[phone]!.goOnline(false);
  }
  // The left joins keep a payout that has no item or run, so a leftover of the dropped run would
  // show up as an extra row. The total and both counts show that the kept run is consistent in
  // itself.
  const PAID = `SELECT full_name, amount, i.thirteenth_month_pay, total_payout, item_count,
      (SELECT count(*) FROM thirteenth_month_items WHERE run_id = r.id)
    FROM pay_period_adjustments a JOIN pos_users u ON u.id = a.user_id
      LEFT JOIN thirteenth_month_items i ON i.payout_adjustment_id = a.id LEFT JOIN thirteenth_month_runs r ON r.id = i.run_id
    WHERE name = '13th Month Pay ' || ? ORDER BY 1`;
  const both = ['Ben,50.00,50.00,100.00,2,2', 'Cy,50.00,50.00,100.00,2,2'];
  // One day of 600 gives 600 / 12 = 50 for each person. The run of phone 0 arrives first and wins:
  // in 2024 it held only Ben, in 2025 it was the later one and held both.
  expect(await agreed(phones, PAID, [year])).toEqual(order[0] === 0 ? ['Ben,50.00,50.00,50.00,1,1'] : both);
  expect((await office!.post('/api/thirteenth-month/finalize', { year })).status).toBe(409);
});

test('if two phones mark a wage as paid, the first mark is kept on all devices', async () => {
  const rosa = await shop.signedIn('admin', { fullName: 'Rosa', syncId: 'rosa' });
  const month = { userId: ben!.user.id, periodStartBucket: '2023-03-01', periodEndBucket: '2023-03-31' };
  // Ben's creation date from the setup lies after March 2023, so it is moved to before the month
  // that is paid here.
  await shop.db
    .update(usersTable)
    .set({ createdAt: new Date('2023-01-01') })
    .where(eq(usersTable.id, month.userId));
  await work(ben!, 2023);
  const mark = '/attendance/payroll/mark-paid';
  // The period has thus been through a call of the office before the phones sync, unlike the
  // payday period at the end of this test.
  await office!.post(`/api${mark}`, { ...month, paid: false });
  const phones = [await openPhone(), await openPhone()];
  // Phone 1 acts as Rosa, so the name stored with the payment tells whose mark was kept.
  await phones[1]!.ask('POST', '/auth/login', { username: rosa.user.username, password: PASSWORD });
  for (const phone of phones) await phone.goOnline(false);
  // Each phone sends the amount that its screen showed.
  for (const [at, phone] of phones.entries()) await phone.ask('POST', mark, { ...month, salary: [400, 600][at] });
  const PAID = `SELECT paid_by_name, kept ->> '$.handedOut', kept ->> '$.outcome.earned.grossSalary',
      kept ->> '$.outcome.days.2023-03-03'
    FROM payroll_payments WHERE period_start_bucket = '2023-03-01'`;
  // The mark of phone 0 wins with the 400 that it handed out, while the outcome still records the
  // 600 that the day had earned.
  expect(await agreed(phones, PAID)).toEqual([`${office!.user.fullName},400,600,600`]);
  // A phone that has synced the mark can pay what was earned after it.
  await phones[0]!.ask('POST', mark, { ...month, salary: 600, handedOut: 400 });
  expect(await agreed(phones, PAID)).toEqual([`${office!.user.fullName},600,600,600`]);
  await phones[1]!.ask('POST', mark, { ...month, paid: false });
  // Taking the mark back leaves the row in place but empties the payer and what was kept, hence
  // one row of four nulls.
  expect(await agreed(phones, PAID)).toEqual([',,,']);

  // On payday both phones mark a period that is not over yet, and that nobody has marked before.
  const today = formatLocalDate();
  const payday = { ...month, periodStartBucket: today, periodEndBucket: today };
  for (const [at, phone] of phones.entries()) await phone.ask('POST', mark, { ...payday, salary: [400, 600][at] });
  const HANDED_OUT = "SELECT kept ->> '$.handedOut' FROM payroll_payments WHERE period_start_bucket = ?";
  expect(await agreed(phones, HANDED_OUT, [today])).toEqual(['400']);
});
