import { and, inArray, isNull, lt } from 'drizzle-orm';
import { payrollPaymentsTable as t, usersTable } from '../../database/schema/index.ts';
import { todayLocalDate } from '../../domain/dates.ts';
import { groupedBy } from '../../domain/groups.ts';
import { payToKeep } from '../../domain/payroll/keptPay.ts';
import { earliest, latest } from '../../domain/payroll/payRecords.ts';
import { ofAccount, updateRow } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';
import { ofPerson } from '../store/staffTravel.ts';
import { findStaff, loadPayRecords, loadPayRules } from './payRecords.ts';

/** What was paid, and not noted yet. On payday people are still at work, so it is noted once the period is over. */
export const isToBeKept = () => and(t.paid, isNull(t.kept), lt(t.periodEndBucket, todayLocalDate()));

/**
 * Notes beside each period that is over and paid what it brought, so that a raise or new hours don't change it any more. A
 * phone may lack a part of the time records: it hears from the store server what was paid.
 */
export async function keepPaidPeriods(work: Work, userIds: readonly number[]): Promise<void> {
  if (work.host.fetchHistory) return;
  const due = await work.db
    .select()
    .from(t)
    .where(and(ofAccount(work, t), isToBeKept(), inArray(t.userId, [...userIds])));
  if (due.length === 0) return;
  const [rules, now] = [await loadPayRules(work), new Date()];
  const paidTo = groupedBy(due, ({ userId }) => userId);
  for (const person of await findStaff(work, inArray(usersTable.id, [...paidTo.keys()]))) {
    const payments = paidTo.get(person.id)!;
    const [records] = await loadPayRecords(work, [person], {
      from: earliest(...payments.map(({ periodStartBucket }) => periodStartBucket)),
      to: latest(...payments.map(({ periodEndBucket }) => periodEndBucket)),
    });
    for (const payment of payments) {
      const kept = payToKeep(records!, payment, rules, now);
      if (kept) await updateRow(work, t, payment.id, { kept }, ofPerson(work));
    }
  }
}
