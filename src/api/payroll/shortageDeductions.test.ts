/*
 * Runs the routes for shortage deductions against a test shop, from closing reports that are
 * inserted straight into the database to the resulting adjustments of the cashier's pay. The shop
 * and its rows are shared by all tests in order, and the last test relies on deductions that the
 * earlier ones left behind. Ben is the cashier on every report, and he is paid twice a month, so
 * the expected dates fall on the 1st and the 16th.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closingReportsTable, payPeriodAdjustmentsTable } from '../../database/schema/index.ts';
import type { StoredClose } from '../../domain/register/closingReport.ts';
import { startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
let [admin, manager, cashier]: TestBrowser[] = [];
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn();
  manager = await shop.signedIn('manager');
  cashier = await shop.signedIn('cashier', { fullName: 'Ben', paySchedule: 'kinsenas' });
});
afterAll(() => shop.close());

const url = '/api/shortage-deductions';
/**
 * Counts the reports to give each one its own sync id and register. The routes look for deductions
 * and payments by register, so reports that shared a cashFundId would block each other's
 * proposals.
 */
let reports = 0;

/**
 * The variance has type unknown because a snapshot may hold either a number or an object. Details
 * override any of the default columns, the snapshot included.
 */
async function closeWith(variance: unknown, details: Partial<typeof closingReportsTable.$inferInsert> = {}) {
  const [report] = await shop.db
    .insert(closingReportsTable)
    .values({
      syncId: `report ${++reports}`,
      orvekAccountId: shop.orvekAccountId,
      branchId: shop.branchIds[0],
      cashFundId: reports,
      userId: cashier!.user.id,
      userName: 'Ben',
      date: '2026-06-01',
      snapshot: { variance } as StoredClose,
      htmlReport: '',
      ...details,
    })
    .returning();
  return report!.id;
}
/**
 * Without an amount, the route proposes the whole shortage.
 */
const propose = (closingReportId: unknown, amount?: unknown) => manager!.post(url, { closingReportId, amount });
const decide = (id: number, decision: string, form = {}) => admin!.post(`${url}/${id}/decide`, { decision, ...form });

test('a shortage is deducted in two installments, only once even if two requests come at the same time', async () => {
  const report = await closeWith(-250.51);
  const answers = await Promise.all([propose(report), propose(report)]);
  // Either request may win, so the statuses are sorted before they are compared.
  expect(answers.map(({ status }) => status).sort()).toEqual([201, 409]);
  const proposal = answers.find(({ status }) => status === 201)!.body;
  expect(proposal).toMatchObject({ amount: '250.51', status: 'pending', userName: 'Ben' });
  // The proposal starts with the current pay period, which depends on the day the test runs. Only
  // the day of the month is certain.
  expect(proposal.effectiveDate).toMatch(/-(01|16)$/);

  // The spaces around the note must be gone in the adjustments below.
  const form = { effectiveDate: '2026-08-16', installments: 2, decisionNotes: ' Agreed ' };
  const decisions = await Promise.all([decide(proposal.id, 'approve', form), decide(proposal.id, 'approve', form)]);
  expect(decisions.map(({ status }) => status).sort()).toEqual([200, 409]);
  const approved = decisions.find(({ status }) => status === 200)!.body;
  const adjustments = await shop.db.select().from(payPeriodAdjustmentsTable);
  const taken = { userId: cashier!.user.id, kind: 'deduction', note: 'Agreed' };
  // Half of 250.51 is 125.255, which isn't a whole number of centavos. The first installment is
  // 125.25 and the last one takes the rest, 125.26, so that both add up to the shortage. The
  // second falls on the next period start after 2026-08-16.
  expect(adjustments).toMatchObject([
    { ...taken, name: 'Cash Shortage — Ben (1/2)', effectiveDate: '2026-08-16', amount: '125.25' },
    { ...taken, name: 'Cash Shortage — Ben (2/2)', effectiveDate: '2026-09-01', amount: '125.26' },
  ]);
  expect(approved).toMatchObject({
    status: 'approved',
    payPeriodAdjustmentId: adjustments[0]!.id,
    installmentCount: 2,
    installmentAdjustmentIds: JSON.stringify(adjustments.map(({ id }) => id)),
    decidedByName: admin!.user.fullName,
  });
  expect((await decide(proposal.id, 'decline')).body).toEqual({ error: 'deduction is already approved' });
  // An approved deduction keeps blocking new proposals for the same shortage.
  expect((await propose(report)).status).toBe(409);
});

test('a delay moves a proposal to the next pay period, and a retry does not move it again', async () => {
  const report = await closeWith(-20);
  const { id } = (await propose(report, '15.5')).body;
  // A valid day is taken as it is, even if it lies before the proposed one.
  const delayed = await decide(id, 'delay', { effectiveDate: '2026-05-01' });
  expect(delayed.body).toMatchObject({ status: 'delayed', effectiveDate: '2026-05-01', amount: '15.50' });
  // There is no 30 February, so the day is ignored and the deduction moves from 2026-05-01 to the
  // next period start.
  expect((await decide(id, 'delay', { effectiveDate: '2026-02-30' })).body.effectiveDate).toBe('2026-05-16');
  // Both requests name the day they want to move away from. The second one therefore arrives at
  // 2026-06-01 again and not at 06-16.
  for (const _ of ['sent', 'sent again']) {
    expect((await decide(id, 'delay', { delayedFrom: '2026-05-16' })).body.effectiveDate).toBe('2026-06-01');
  }
  // Without delayedFrom the delay counts from the stored day, now 2026-06-01.
  expect((await decide(id, 'delay')).body.effectiveDate).toBe('2026-06-16');
  // The space after the comma is deliberate, as the filter must trim each status.
  expect((await manager!.get(`${url}?status=pending, delayed`)).body).toMatchObject([{ id }]);
  expect((await decide(id, 'decline')).body).toMatchObject({ status: 'declined', payPeriodAdjustmentId: null });
  // A declined deduction no longer blocks the shortage.
  expect((await propose(report)).status).toBe(201);
});

test('a deduction can be proposed only for an open shortage of the cashier', async () => {
  // A snapshot with an opening counts as 0 for the cashier, so the 9 missing in cash must not lead
  // to a deduction.
  const takenOver = { opening: { cash: 0, ewallet: 0 }, variance: { cash: -9, ewallet: 0 } } as unknown as StoredClose;
  const short = "This closing report isn't short — nothing to propose a deduction for.";
  for (const [id, status, error] of [
    ['x', 400, 'closingReportId must be a number'],
    [99, 404, 'Closing report not found'],
    [await closeWith(0), 400, short],
    [await closeWith(0, { snapshot: takenOver }), 400, short],
    [await closeWith(-5, { shortPaidAt: new Date() }), 409, 'This shortage was already settled as paid.'],
  ] as const) {
    expect(await propose(id)).toMatchObject({ status, body: { error } });
  }
  expect((await propose(await closeWith(-5), -1)).body).toEqual({ error: 'amount must be a non-negative number' });
});

test('staff see only the deductions from their own pay, managers see all of them', async () => {
  const other = await shop.signedIn('multibranch');
  expect((await other.get(url)).body).toEqual([]);
  const all = (await manager!.get(url)).body;
  // Makes sure that the next comparison isn't between two empty lists.
  expect(all.length).toBeGreaterThan(0);
  // The cashier sees the same list as the manager because every report in this file is his.
  expect((await cashier!.get(url)).body).toEqual(all);
  expect((await other.post(url, {})).status).toBe(403);
});
