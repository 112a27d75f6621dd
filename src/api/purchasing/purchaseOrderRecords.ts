import { and, like } from 'drizzle-orm';
import { purchaseOrdersTable as t } from '../../database/schema/index.ts';
import { formatLocalDate } from '../../domain/dates.ts';
import { ofAccount } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';

/** A purchase order as it is answered. */
export function purchaseOrderRecord(row: typeof t.$inferSelect) {
  const { syncId, orvekAccountId, updatedAt, ...fields } = row;
  return {
    ...fields,
    paymentSplits: row.paymentSplits ?? [],
    totalCost: Number(row.totalCost),
    discountAmount: Number(row.discountAmount),
    discountType: row.discountType === 'percent' ? ('percent' as const) : ('amount' as const),
    amountPaid: Number(row.amountPaid),
  };
}

/** "PO-261223-0001": the next one of the day. */
export async function generatePoNumber(work: Work): Promise<string> {
  const prefix = `PO-${formatLocalDate().slice(2).replaceAll('-', '')}-`;
  const given = await work.db
    .select({ poNumber: t.poNumber })
    .from(t)
    .where(and(ofAccount(work, t), like(t.poNumber, `${prefix}%`)));
  const counters = given.map(({ poNumber }) => Number.parseInt(poNumber.slice(poNumber.lastIndexOf('-') + 1), 10) || 0);
  return prefix + String(Math.max(0, ...counters) + 1).padStart(4, '0');
}
