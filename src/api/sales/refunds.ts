import { eq } from 'drizzle-orm';
import {
  customersTable as c,
  orderItemsTable as i,
  customerLedgerTable as l,
  ordersTable as o,
} from '../../database/schema/index.ts';
import { fieldChanges } from '../../database/sync/fieldChanges.ts';
import { toCentavos } from '../../domain/money.ts';
import { withoutRoundingNoise } from '../../domain/numbers.ts';
import type { Order } from '../../domain/sales/orders.ts';
import {
  linesToRefund,
  type RefundedOrder,
  type RefundRequest,
  refundOffDebt,
  refundStatusOf,
  refundValue,
  remainingQty,
  returnedBetween,
} from '../../domain/sales/refunds.ts';
import { changeProductStock, type StockDeltaReason } from '../catalog/branchStock.ts';
import { readDebt } from '../customers/debts.ts';
import { writeAuditLog } from '../frame/auditLog.ts';
import { BRANCH_DENIED, scopedBranchIds } from '../frame/branchScope.ts';
import { findRow, insertRow, newSyncId, updateRow } from '../frame/changes.ts';
import { withoutTransaction } from '../frame/dispatcher.ts';
import { knownChoice, optionalText } from '../frame/fields.ts';
import { requireOwnFund } from '../frame/guards.ts';
import { localDateString, timeZoneOf } from '../frame/localDays.ts';
import { claimOnce } from '../frame/once.ts';
import type { RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { shopTime } from '../frame/shopTime.ts';
import { requireSupervisor } from '../frame/supervisor.ts';
import type { Work } from '../frame/work.ts';
import { enterMoneyBack, noteRefundAfterClose } from '../register/moneyBack.ts';
import { readOpenRegister } from '../register/registerRecords.ts';
import { readSettings } from '../store/settingsRecord.ts';
import { returnPoints } from './loyalty.ts';
import { orderRecord, piecesIn, readItems, type StoredItem, type StoredOrder, saleWithLines } from './orderRecords.ts';

/**
 * Routes for refunds and voids. A refund returns a sale or a part of it. A void cancels a whole sale on the day it was
 * made.
 */
export const refunds = Router();

refunds.post(
  '/:id/refund',
  requireOwnFund(),
  withoutTransaction(async (req, res) => {
    await refuseRefund(req, await readSale(req));
    await approve(req, 'requireApprovalForRefund');
    res.json<RefundedOrder>(await req.transaction((work) => refund(req, work)));
  }),
);

/**
 * Refuses a refund that is not possible. This is checked before the supervisor's password, and again within the
 * transaction.
 */
async function refuseRefund(req: RouteRequest, order: StoredOrder): Promise<void> {
  if (order.voidedAt) refuse(409, "This order was voided — it can't also be refunded.");
  await refuseForeignBranch(req, order);
}

async function refund(req: RouteRequest, work: Work) {
  const order = await readSale(req, work);
  const requestId = optionalText(req.body.requestId);
  if (requestId && !(await claimOnce(work, requestId))) return orderRecord(order, await readItems(work, order.id));
  await refuseRefund(req, order);
  await readOpenRegister(work, req.openFund?.id);
  const lines = await readItems(work, order.id);
  const before = await saleWithLines(work, order);
  const taken = linesToRefund(before.items, refundRequest(req.body));
  if (taken.length === 0) refuse(400, 'Nothing to refund');
  const quantities = new Map(taken.map(({ line, qty }) => [line.id, qty]));
  const changed = await takeBack(work, order, lines, quantities, 'refund');

  const value = refundValue(before, taken);
  const refundMethod = knownChoice(['cash', 'ewallet', 'none'])(req.body.refundMethod) ?? 'cash';
  const refundStatus = refundStatusOf(changed);
  const credit = refundOffDebt(before, value, await owedBy(work, order));
  const updated = await updateRow(
    work,
    o,
    order.id,
    {
      refundStatus,
      refundedTotal: String(withoutRoundingNoise(Number(order.refundedTotal) + value)),
      refundedAt: new Date(),
      refundMethod,
    },
    refundSync(work, before, lines, changed, credit),
  );
  const after = orderRecord(updated!, changed);
  await lowerDebt(work, order, 'refund', credit, refundStatus === 'full');
  const money = toCentavos(value - credit) / 100;
  const paid = { cash: refundMethod === 'cash' ? money : 0, ewallet: refundMethod === 'ewallet' ? money : 0 };
  const released = returnedBetween(before, after);
  await enterMoneyBack(work, { order, what: 'Refund', released, paid, payerId: req.openFund!.id });
  await returnPoints(work, before, updated!);
  await noteRefundAfterClose(work, order, value);
  const refunded = taken.map(({ line, qty }) => ({ orderItemId: line.id, qty }));
  await writeAuditLog(work, {
    action: 'refund',
    entityType: 'order',
    entityId: order.id,
    beforeValue: { refundStatus: order.refundStatus, refundedTotal: order.refundedTotal },
    afterValue: {
      refundStatus,
      refundedTotal: Number(updated!.refundedTotal),
      refundMethod,
      lines: refunded,
      cashFundId: req.openFund!.id,
    },
  });
  return { ...after, refunded, refundedValue: value };
}

const refundRequest = ({ full, items }: RouteRequest['body']): RefundRequest => ({
  full: full === true,
  items: Array.isArray(items) ? items.map((item) => Object(item)) : [],
});

refunds.post(
  '/:id/void',
  requireOwnFund(),
  withoutTransaction(async (req, res) => {
    await refuseVoid(req, await readSale(req));
    await approve(req, 'requireApprovalForVoid');
    res.json<Order>(await req.transaction((work) => voidSale(req, work)));
  }),
);

async function refuseVoid(req: RouteRequest, order: StoredOrder): Promise<void> {
  if (order.voidedAt) refuse(409, 'This order was already voided.');
  if ((order.refundStatus || 'none') !== 'none') {
    refuse(409, "This order has already been refunded — void isn't available once any refund activity exists.");
  }
  await refuseForeignBranch(req, order);
  const tz = timeZoneOf(req);
  if (localDateString(order.createdAt, tz) !== localDateString(new Date(), tz)) {
    refuse(409, 'Only same-day orders can be voided. Use Refund for an order from a previous day.');
  }
}

async function voidSale(req: RouteRequest, work: Work) {
  const order = await readSale(req, work);
  await refuseVoid(req, order);
  await readOpenRegister(work, req.openFund?.id);
  const lines = await readItems(work, order.id);
  const before = orderRecord(order, lines);
  const quantities = new Map(lines.flatMap((line) => (remainingQty(line) > 0 ? [[line.id, remainingQty(line)]] : [])));
  if (quantities.size === 0) refuse(400, 'Nothing to void');
  await takeBack(work, order, lines, quantities, 'void');
  const { userId, userName } = req.session;
  const credit = refundOffDebt(before, before.total, await owedBy(work, order));
  const voided = await updateRow(
    work,
    o,
    order.id,
    { voidedAt: new Date(), voidedBy: userId, voidedByName: userName, voidReason: optionalText(req.body.reason) },
    refundSync(work, before, lines, lines, credit),
  );
  const after = orderRecord(voided!, lines);
  const released = returnedBetween(before, after);
  await lowerDebt(work, order, 'void', credit, true);
  const paid = { cash: released.cash + Math.max(0, released.credit) - credit, ewallet: released.ewallet };
  await enterMoneyBack(work, { order, what: 'Void', released, paid, payerId: req.openFund!.id });
  await returnPoints(work, before, voided!);
  await noteRefundAfterClose(work, order, before.total);
  const { voidedAt, voidReason, siNumber } = voided!;
  await writeAuditLog(work, {
    action: 'void',
    entityType: 'order',
    entityId: order.id,
    beforeValue: { voidedAt: null },
    afterValue: { voidedAt, voidReason, siNumber, cashFundId: req.openFund!.id },
  });
  return after;
}

async function readSale(req: RouteRequest, work: Work = req): Promise<StoredOrder> {
  return (await findRow(work, o, req.params.id)) ?? refuse(404, 'Order not found');
}

async function refuseForeignBranch(req: RouteRequest, { branchId }: StoredOrder): Promise<void> {
  const scope = await scopedBranchIds(req);
  if (scope && !scope.includes(branchId)) refuse(403, BRANCH_DENIED);
}

async function approve(req: RouteRequest, setting: 'requireApprovalForRefund' | 'requireApprovalForVoid') {
  if ((await readSettings(req, setting))[setting]) await requireSupervisor(req);
}

/**
 * Puts returned goods back on the shelf from which they were sold. Returns the lines of the sale as they are after
 * that.
 */
async function takeBack(
  work: Work,
  { branchId }: StoredOrder,
  lines: StoredItem[],
  quantities: ReadonlyMap<number, number>,
  reason: StockDeltaReason & ('refund' | 'void'),
): Promise<StoredItem[]> {
  const changed: StoredItem[] = [];
  for (const line of lines) {
    const qty = quantities.get(line.id);
    if (qty && line.productId !== null) {
      await changeProductStock(work, { productId: line.productId, branchId, delta: piecesIn(line, qty), reason });
    }
    if (!qty || reason === 'void') {
      changed.push(line);
      continue;
    }
    const refundedQty = withoutRoundingNoise(line.refundedQty + qty);
    const [row] = await work.silent.update(i).set({ refundedQty }).where(eq(i.id, line.id)).returning();
    changed.push(row!);
  }
  return changed;
}

/** What the customer of a sale owes now, for all their sales. */
async function owedBy(work: Work, { customerId }: StoredOrder): Promise<number> {
  return customerId === null ? 0 : (await readDebt(work, customerId)).balance;
}

/**
 * How a refund or void is sent to other devices: the order, its lines with their changed fields, and what this device
 * has refunded (`returned`).
 */
function refundSync(
  work: Work,
  before: ReturnType<typeof orderRecord>,
  lines: StoredItem[],
  changed: StoredItem[],
  takenOffDebt: number,
) {
  return {
    payload: (order: StoredOrder) => ({
      order,
      items: changed.map((line, at) => ({
        ...line,
        orderSyncId: order.syncId,
        changes: fieldChanges(i, lines[at]!, line),
      })),
      returned: {
        ...returnedBetween(before, orderRecord(order, changed)),
        offDebt: takenOffDebt,
        opId: newSyncId(),
        at: shopTime(work),
      },
    }),
  };
}

/** Lowers what the customer owes by an entry in their ledger, because they returned goods that were sold on credit. */
async function lowerDebt(
  work: Work,
  order: StoredOrder,
  type: 'refund' | 'void',
  amount: number,
  isWhole: boolean,
): Promise<void> {
  const { id: orderId, syncId: orderSyncId, customerId, paymentMethod } = order;
  const customer = customerId && amount > 0 && (await findRow(work, c, customerId));
  if (!customer) return;
  const { userId: cashierId, userName: cashierName } = work.session;
  const note = noteOf(type, paymentMethod, isWhole);
  await insertRow(
    work,
    l,
    { customerId, type, amount: String(amount), orderId, cashierId, cashierName, note },
    { payload: (entry) => ({ ...entry, orderSyncId, customer }) },
  );
}

function noteOf(type: 'refund' | 'void', paymentMethod: string, isWhole: boolean): string {
  if (paymentMethod === 'split') return `${type === 'void' ? 'Void' : 'Refund'} of a split sale's credit (utang) leg`;
  if (type === 'void') return 'Void of credit sale';
  return isWhole ? 'Full refund of credit sale' : 'Partial refund of credit sale';
}
