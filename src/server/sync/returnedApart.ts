import { and, eq, ne, sql } from 'drizzle-orm';
import { changeProductStock } from '../../api/catalog/branchStock.ts';
import { OWED, readDebt } from '../../api/customers/debts.ts';
import { findRow, insertRow, newSyncId, ofAccount, updateRow } from '../../api/frame/changes.ts';
import { isFirst } from '../../api/frame/once.ts';
import type { Body } from '../../api/frame/request.ts';
import { shopTime } from '../../api/frame/shopTime.ts';
import type { Work } from '../../api/frame/work.ts';
import { enterReleased } from '../../api/register/moneyBack.ts';
import {
  orderRecord,
  piecesIn,
  readItems,
  type StoredItem,
  type StoredOrder,
  wholeSale,
} from '../../api/sales/orderRecords.ts';
import {
  customersTable,
  customerLedgerTable as l,
  ordersTable as o,
  orderItemsTable,
} from '../../database/schema/index.ts';
import { timeIn } from '../../database/sync/arrivingRows.ts';
import type { Arrival } from '../../database/sync/knownRows.ts';
import { toCentavos } from '../../domain/money.ts';
import { figure, withoutNoise } from '../../domain/numbers.ts';
import { paidForReturned, type Returned, refundStatusOf, returnedBetween } from '../../domain/sales/refunds.ts';
import { findGiven } from './givenRecords.ts';
import { moveEarlier } from './receivedStock.ts';

/** What a device has taken back of a sale, as it goes by what it knew, and when by the shop's clock. */
export type SentReturn = Returned & {
  opId: string;
  at?: number;
  /** What it took off the customer's debt; the rest of what was sold on credit it handed out. */
  offDebt: number;
};

/** Devices that were not updated yet say nothing of it, or took all off the debt that was sold on credit. */
export function sentReturn(sent: unknown): SentReturn | undefined {
  const { opId, at, goods, value, cash, ewallet, credit, offDebt = credit } = Object(sent);
  if (typeof opId !== 'string') return undefined;
  const amounts = { value: figure(value), cash: figure(cash), ewallet: figure(ewallet), credit: figure(credit) };
  return { opId, at: figure(at) || undefined, goods: Object(goods), ...amounts, offDebt: figure(offDebt) };
}

export type Sale = ReturnType<typeof orderRecord>;

export async function readSale(work: Work, id: number | undefined): Promise<Sale | undefined> {
  const order = await findRow(work, o, id);
  return order && wholeSale(work, order);
}

/** Whether a sale that was given back holds already what a device has taken back of it. */
export async function isInGivenSale(work: Work, sale: Sale, sent: Body, arrival: Arrival): Promise<boolean> {
  const given = await findGiven(work, o, sale.id, sent, arrival);
  if (!given) return false;
  const { updatedAt, voidedAt } = Object(sent.order);
  const isVoid = 'voidedAt' in Object(sent.changes);
  if (isVoid ? !sale.voidedAt : sale.refundStatus === 'none') return false;
  // What its sender has refunded was left out, but a void can't be.
  if (given.isOwn) return isVoid && timeIn(voidedAt) === Number(sale.voidedAt);
  return given.holdsChange ?? (timeIn(updatedAt) ?? 0) <= given.changedAt;
}

/**
 * Two devices may take the same goods back before they hear of each other. Both have handed out money, and both drawers
 * lack it, but the goods came back once: what the second device has put on the shelf, taken off the debt and reckoned as
 * given back by the shift that sold is put right here.
 */
export async function settleReturn(work: Work, before: Sale, sent?: SentReturn): Promise<void> {
  const { order, lines } = await takeOnce(work, before);
  if (!sent || !(await isFirst(work, sent.opId))) return;
  const { goods, value, cash, ewallet } = returnedBetween(before, orderRecord(order, lines));
  // The goods came back the first time. What the second has put on the shelf is taken off as of then: a count since has
  // seen that it was never there.
  const now = shopTime(work);
  const secondReturn = Math.min(now, Math.max(sent.at ?? now, Number(before.voidedAt ?? before.refundedAt)));
  for (const line of lines) {
    const tooMuch = withoutNoise((sent.goods[line.id] ?? 0) - (goods[line.id] ?? 0));
    if (tooMuch === 0 || line.productId === null) continue;
    const change = { productId: line.productId, delta: -piecesIn(line, tooMuch), reason: 'refund' } as const;
    await changeProductStock(work, { ...change, branchId: null });
    await moveEarlier(work, { ...change, branchId: order.branchId, told: { opId: newSyncId(), at: secondReturn } });
  }
  await chargeAgain(work, order, sent, sent.value - value);
  await enterReleased(work, order, { cash: cash - sent.cash, ewallet: ewallet - sent.ewallet });
}

/** No more comes back of a sale than was sold, nor goes back than was paid. */
async function takeOnce(work: Work, { id, refundedTotal }: Sale): Promise<{ order: StoredOrder; lines: StoredItem[] }> {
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

/** What stands at a debt that was lowered twice, and so is charged again. */
export const TAKEN_TWICE = 'Taken back on two devices: counts once';

async function chargeAgain(work: Work, order: StoredOrder, sent: SentReturn, takenTwice: number): Promise<void> {
  const { id: orderId, customerId } = order;
  if (!customerId || !(await findRow(work, customersTable, customerId))) return;
  // Where one device took off the debt what the other had heard was paid, and handed out, the shop seems to owe it.
  // What it owed them before the sale stays theirs.
  const { balance } = await readDebt(work, customerId);
  const tooMuch = Math.max(0, Math.min(-balance, await takenOffDebt(work, order)));
  const amount = Math.min(takenTwice, sent.credit, sent.offDebt + tooMuch);
  if (toCentavos(amount) <= 0) return;
  await insertRow(work, l, {
    customerId,
    type: 'adjustment',
    amount: String(toCentavos(amount) / 100),
    orderId,
    note: TAKEN_TWICE,
  });
}

/** What refunds and voids of a sale took off the debt until now, less what was charged again. */
async function takenOffDebt(work: Work, { id, customerId }: StoredOrder): Promise<number> {
  const entries = await work.db
    .select({ takenOff: sql<number>`-${sql.raw(OWED)}` })
    .from(l)
    .where(and(ofAccount(work, l), eq(l.customerId, customerId!), eq(l.orderId, id), ne(l.type, 'charge')))
    .get();
  return entries!.takenOff;
}
