import { and, eq, lt, sql } from 'drizzle-orm';
import { payrollPaymentsTable as t, usersTable } from '../../database/schema/index.ts';
import { earliest, instantOn, latest, todayLocalDate } from '../../domain/dates.ts';
import { computePay } from '../../domain/payroll/computePay.ts';
import { computeKeptPay } from '../../domain/payroll/keptPay.ts';
import { computePayPeriod } from '../../domain/payroll/payPeriods.ts';
import { earnedSincePaid } from '../../domain/payroll/payroll.ts';
import { belongsToAccount, findRow, updateRow } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';
import { withPersonSyncId } from '../store/staffSync.ts';
import { loadPayRecords, loadPayRules } from './payRecords.ts';
import { lockedPayslips } from './payrollRuns.ts';

/**
 * SQL: paid periods that are over, but whose kept pay is not stored yet. It can't be stored on payday, because people
 * are still at work.
 */
export const needsKeptPay = () =>
  and(t.paid, sql`json_type(${t.kept}, '$.outcome') IS NULL`, lt(t.periodEndBucket, todayLocalDate()));

/**
 * Stores a person's kept pay for paid periods whose pay is final, so that a later raise or new hours don't change it.
 * Phones do nothing here: they may lack time records, and get the kept pay from the store server.
 */
export async function storeKeptPay(work: Work, userId: number): Promise<void> {
  if (work.host.fetchHistory) return;
  const payments = await work.db
    .select()
    .from(t)
    .where(and(belongsToAccount(work, t), needsKeptPay(), eq(t.userId, userId)));
  const person = payments.length > 0 && (await findRow(work, usersTable, userId));
  if (!person) return;
  const [records] = await loadPayRecords(work, [person], {
    from: earliest(...payments.map(({ periodStartBucket }) => periodStartBucket)),
    to: latest(...payments.map(({ periodEndBucket }) => periodEndBucket)),
  });
  const [rules, now] = [await loadPayRules(work), new Date()];
  const payslipOf = await lockedPayslips(work, userId);
  for (const payment of payments) {
    const { paySchedule } = payment.kept?.terms.person ?? person;
    const period = computePayPeriod(paySchedule, instantOn(payment.periodStartBucket));
    // Work that ended after the mark, as on payday itself, doesn't count here.
    const clocked = records!.clocked.filter(({ clockOut }) => clockOut && clockOut <= Number(payment.paidAt));
    const pay = computePay({ ...records!, clocked }, period, rules, now, false);
    // If somebody paid by the hour seems to have forgotten a clock-out, and the pay was not all handed out, the hours
    // can still be corrected.
    if (pay?.paid && pay.forgottenClockOuts > 0 && earnedSincePaid(pay) > 0) continue;
    const kept = computeKeptPay(records!, payment, rules, now, payslipOf(payment));
    if (kept) await updateRow(work, t, payment.id, { kept }, withPersonSyncId(work));
  }
}
