import { and, eq, ne, sql } from 'drizzle-orm';
import { changeProductStock } from '../../api/catalog/branchStock.ts';
import { OWED_SQL, readDebt } from '../../api/customers/debts.ts';
import { belongsToAccount, findRow, insertRow, newSyncId, updateRow } from '../../api/frame/changes.ts';
import { claimOnce } from '../../api/frame/once.ts';
import type { Body } from '../../api/frame/request.ts';
import { shopTime } from '../../api/frame/shopTime.ts';
import type { Work } from '../../api/frame/work.ts';
import { offsetRefundChange } from '../../api/register/moneyBack.ts';
import {
  orderRecord,
  piecesIn,
  readItems,
  type StoredItem,
  type StoredOrder,
  saleWithLines,
} from '../../api/sales/orderRecords.ts';
import {
  customersTable,
  customerLedgerTable as l,
  ordersTable as o,
  orderItemsTable,
} from '../../database/schema/index.ts';
import { readRecordTime } from '../../database/sync/arrivingRows.ts';
import type { Arrival } from '../../database/sync/knownRows.ts';
import { toCentavos } from '../../domain/money.ts';
import { numberOrZero, withoutRoundingNoise } from '../../domain/numbers.ts';
import { paidForReturned, type Returned, refundStatusOf, returnedBetween } from '../../domain/sales/refunds.ts';
import { addLateStockChange } from './receivedStock.ts';
import { findRestored } from './restoredRecords.ts';

/**
 * A refund or void with the amounts that a device computed from its own copy of the sale. `at` is its time by the clock
 * of the store server.
 */
export type SentReturn = Returned & {
  opId: string;
  at?: number;
  /** The amount taken off the customer's debt. The rest of what was sold on credit was handed out. */
  offDebt: number;
};

/**
 * Reads the refund or void that a device has sent with a sale. Older app versions send none, or one without `offDebt`,
 * because they took the whole credit part off the debt.
 */
export function readSentReturn(sent: unknown): SentReturn | undefined {
  const { opId, at, goods, value, cash, ewallet, credit, offDebt = credit } = Object(sent);
  if (typeof opId !== 'string') return undefined;
  const amounts = {
    value: numberOrZero(value),
    cash: numberOrZero(cash),
    ewallet: numberOrZero(ewallet),
    credit: numberOrZero(credit),
  };
  return { opId, at: numberOrZero(at) || undefined, goods: Object(goods), ...amounts, offDebt: numberOrZero(offDebt) };
}

export type Sale = ReturnType<typeof orderRecord>;

export async function readSale(work: Work, id: number | undefined): Promise<Sale | undefined> {
  const order = await findRow(work, o, id);
  return order && saleWithLines(work, order);
}

/** Whether a restored sale already includes the refund or void that a device sends. */
export async function isInRestoredSale(work: Work, sale: Sale, sent: Body, arrival: Arrival): Promise<boolean> {
  const given = await findRestored(work, o, sale.id, sent, arrival);
  if (!given) return false;
  const { updatedAt, voidedAt } = Object(sent.order);
  const isVoid = 'voidedAt' in Object(sent.changes);
  if (isVoid ? !sale.voidedAt : sale.refundStatus === 'none') return false;
  // The phone that restored the sale left its own refunds out of it. It can't leave out a void.
  if (given.isOwn) return isVoid && readRecordTime(voidedAt) === Number(sale.voidedAt);
  return given.holdsChange ?? (readRecordTime(updatedAt) ?? 0) <= given.changedAt;
}

/**
 * Corrects a sale that two devices have refunded or voided before they synced. Both have handed out money, and both
 * drawers stay short of it. But the goods came back once. So the excess of the second refund is undone: in the stock,
 * in the customer's debt, and in what the register that sold is expected to hold.
 */
export async function correctDoubleRefund(work: Work, before: Sale, sent?: SentReturn): Promise<void> {
  const { order, lines } = await limitRefund(work, before);
  if (!sent || !(await claimOnce(work, sent.opId))) return;
  const { goods, value, cash, ewallet } = returnedBetween(before, orderRecord(order, lines));
  // The second refund put goods on the shelf that were never there. They are taken off as of the time of that refund,
  // because any later count of the shelf has already noticed that they are missing.
  const now = shopTime(work);
  const secondReturn = Math.min(now, Math.max(sent.at ?? now, Number(before.voidedAt ?? before.refundedAt)));
  for (const line of lines) {
    const tooMuch = withoutRoundingNoise((sent.goods[line.id] ?? 0) - (goods[line.id] ?? 0));
    if (tooMuch === 0 || line.productId === null) continue;
    const change = { productId: line.productId, delta: -piecesIn(line, tooMuch), reason: 'refund' } as const;
    await changeProductStock(work, { ...change, branchId: null });
    await addLateStockChange(work, {
      ...change,
      branchId: order.branchId,
      origin: { opId: newSyncId(), at: secondReturn },
    });
  }
  await chargeAgain(work, order, sent, sent.value - value);
  await offsetRefundChange(work, order, { cash: cash - sent.cash, ewallet: ewallet - sent.ewallet });
}

/** Limits what was refunded of a sale to the goods that were sold and the money that was paid. */
async function limitRefund(
  work: Work,
  { id, refundedTotal }: Sale,
): Promise<{ order: StoredOrder; lines: StoredItem[] }> {
  const lines: StoredItem[] = [];
  let isTwice = false;
  for (const line of await readItems(work, id)) {
    const refundedQty = Math.min(line.refundedQty, Number(line.quantity));
    lines.push({ ...line, refundedQty });
    if (refundedQty === line.refundedQty) continue;
    isTwice = true;
    await work.silent.update(orderItemsTable).set({ refundedQty }).where(eq(orderItemsTable.id, line.id));
  }
  const stored = (await findRow(work, o, id))!;
  const refundStatus = refundStatusOf(lines);
  if (!isTwice && refundStatus === stored.refundStatus) return { order: stored, lines };
  const worth = toCentavos(paidForReturned(orderRecord(stored, lines))) / 100;
  const total = isTwice ? String(Math.max(refundedTotal, worth)) : stored.refundedTotal;
  const order = await updateRow(work, o, id, { refundStatus, refundedTotal: total });
  return { order: order!, lines };
}

/**
 * The note of the ledger entry that raises a debt again after a double refund. The server finds such entries by this
 * text, so it must never change.
 */
export const DOUBLE_REFUND_NOTE = 'Taken back on two devices: counts once';

async function chargeAgain(work: Work, order: StoredOrder, sent: SentReturn, takenTwice: number): Promise<void> {
  const { id: orderId, customerId } = order;
  if (!customerId || !(await findRow(work, customersTable, customerId))) return;
  // One device may have taken the refund off the debt, while the other one, which already had the customer's payment of
  // that debt, handed the money out. Then the shop seems to owe the customer that amount. What it owed them before the
  // sale is not touched.
  const { balance } = await readDebt(work, customerId);
  const tooMuch = Math.max(0, Math.min(-balance, await takenOffDebt(work, order)));
  const amount = Math.min(takenTwice, sent.credit, sent.offDebt + tooMuch);
  if (toCentavos(amount) <= 0) return;
  await insertRow(work, l, {
    customerId,
    type: 'adjustment',
    amount: String(toCentavos(amount) / 100),
    orderId,
    note: DOUBLE_REFUND_NOTE,
  });
}

/** What refunds and voids of a sale took off the debt until now, less what was charged again. */
async function takenOffDebt(work: Work, { id, customerId }: StoredOrder): Promise<number> {
  const entries = await work.db
    .select({ takenOff: sql<number>`-${sql.raw(OWED_SQL)}` })
    .from(l)
    .where(and(belongsToAccount(work, l), eq(l.customerId, customerId!), eq(l.orderId, id), ne(l.type, 'charge')))
    .get();
  return entries!.takenOff;
}
