import { purchaseOrdersTable as t } from '../../database/schema/index.ts';
import { may } from '../../domain/people.ts';
import { NOTHING_ORDERED } from '../../domain/purchasing/orderState.ts';
import { isCovered } from '../../domain/purchasing/payments.ts';
import type { PurchaseOrder, ReceivedItem } from '../../domain/purchasing/purchaseOrders.ts';
import {
  isFullyReceived,
  isReceivedByMistake,
  leavesGoodsOrMoney,
  pricedDelivery,
} from '../../domain/purchasing/receivedGoods.ts';
import type { CostUpdate, PriceUpdate } from '../../domain/purchasing/receiving.ts';
import { updateRow } from '../frame/changes.ts';
import { optionalText, refuseUnseen } from '../frame/fields.ts';
import { requireAuthenticated, requireRight } from '../frame/guards.ts';
import { claimOnce } from '../frame/once.ts';
import type { RouteRequest } from '../frame/request.ts';
import { type RouteResponse, refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { assertSaneGoods, objectsIn } from './purchaseOrderForm.ts';
import { purchaseOrderRecord, readOrder, refuseChanged, type StoredPurchaseOrder } from './purchaseOrderRecords.ts';
import { NOT_RECEIVED, receivedNow } from './receivedDay.ts';
import { applyReceiveOperation, branchOfOrder, NOTHING_PENDING, totalAfterReceipt } from './receiveGoods.ts';

/** Routes that receive the goods of an order, and close it. */
export const receiving = Router();

receiving.post('/:id/receive', requireAuthenticated(), async (req, res) => {
  const { receivedItems, costUpdates, priceUpdates, markComplete, requestId, knownArrivals } = req.body;
  const isComplete = markComplete !== false;
  if (isComplete && !may(req.session.userRole, 'manageBuying')) {
    refuse(403, `${ONLY_SUPERVISORS} Record the receive without 'Mark Complete' to log a partial delivery.`);
  }
  const order = await readOrder(req);
  const name = optionalText(requestId);
  if (name && !(await claimOnce(req, name))) return answer(req, res, order);
  refuseEnded(order);
  if (!Array.isArray(receivedItems)) refuse(400, 'receivedItems must be an array.');
  const lines = readArrivals(receivedItems);
  if (order.status === 'draft' && order.items.length + lines.length === 0) refuse(400, NOTHING_ORDERED);
  if (knownArrivals !== undefined && knownArrivals !== (order.receivedItems ?? []).length) {
    refuse(
      409,
      'Another delivery was just recorded for this order. If it is the same one, press Cancel. If not, check your quantities and save again.',
    );
  }
  await applyReceiveOperation(req, order, {
    lines,
    name: nameOfRest(order, lines),
    isComplete,
    costUpdates: objectsIn<CostUpdate>(costUpdates),
    priceUpdates: objectsIn<PriceUpdate>(priceUpdates),
  });
  return answer(req, res, order);
});

/**
 * Names a delivery that brings everything that is missing. Two devices may record it before they sync, and both give it
 * this name. Other deliveries have none, because two devices may each record a different part of an order. Each delivery
 * adds received lines, so a device uses a name only once. Devices with a different number of ordered lines use different
 * names, because a line is identified by its place.
 */
function nameOfRest({ syncId, items, receivedItems }: StoredPurchaseOrder, lines: ReceivedItem[]): string | undefined {
  const before = receivedItems ?? [];
  // Each delivery has its own time, by which its lines are kept apart from those of earlier ones.
  const after = [...before, ...lines.map((line) => ({ ...line, receivedAt: 'now' }))];
  const isRest = !isFullyReceived({ items, receivedItems }) && isFullyReceived({ items, receivedItems: after });
  return isRest ? `${syncId} ${items.length} ${before.length}` : undefined;
}

function readArrivals(value: unknown): ReceivedItem[] {
  const lines = objectsIn<ReceivedItem>(value);
  for (const { productName, receivedQty, unitCost } of lines) assertSaneGoods(productName, receivedQty, unitCost);
  return lines;
}

const ONLY_SUPERVISORS = 'Only admin or manager can mark a PO as fully received.';

const answer = async (req: RouteRequest, res: RouteResponse, { id }: StoredPurchaseOrder) =>
  res.json<PurchaseOrder>(await purchaseOrderRecord(req, id));

function refuseEnded({ status }: StoredPurchaseOrder): void {
  if (status === 'received') refuse(400, 'Already received');
  if (status === 'cancelled') refuse(400, 'Cannot receive a cancelled PO');
}

receiving.post('/:id/receive-pending', requireAuthenticated(), async (req, res) => {
  const order = await readOrder(req);
  const lines = pricedDelivery(order, readArrivals(req.body.receivedItems));
  if (lines.length === 0) refuse(400, 'receivedItems must be a non-empty array.');
  refuseEnded(order);
  await updateRow(req, t, order.id, {
    branchId: await branchOfOrder(req, order),
    pendingReceiveItems: lines,
    pendingReceiveByUserId: req.session.userId,
    pendingReceiveByName: req.session.userName,
    pendingReceiveAt: new Date(),
    pendingReceiveNotes: optionalText(req.body.notes)?.slice(0, 240) ?? null,
  });
  await answer(req, res, order);
});

const OTHER_DELIVERY = 'Another delivery was submitted. Check it first.';

receiving.post('/:id/approve-receive', requireRight('manageBuying'), async (req, res) => {
  const order = await readOrder(req);
  const lines = order.pendingReceiveItems ?? refuse(400, 'No pending receive to approve.');
  refuseUnseen(order.pendingReceiveAt, req.body.submittedAt, OTHER_DELIVERY);
  if (order.status === 'cancelled') refuseEnded(order);
  if (order.status === 'received') await updateRow(req, t, order.id, NOTHING_PENDING);
  else {
    const name = `${order.syncId} ${order.pendingReceiveAt?.getTime()}`;
    await applyReceiveOperation(req, order, { lines, name, isComplete: req.body.markComplete !== false });
  }
  await answer(req, res, order);
});

receiving.post('/:id/reject-receive', requireRight('manageBuying'), async (req, res) => {
  const order = await readOrder(req);
  if (!order.pendingReceiveItems) refuse(400, 'No pending receive to reject.');
  refuseUnseen(order.pendingReceiveAt, req.body.submittedAt, OTHER_DELIVERY);
  const reason = optionalText(req.body.reason)?.slice(0, 200);
  const pendingReceiveNotes = reason ? `REJECTED: ${reason}` : 'REJECTED';
  await updateRow(req, t, order.id, { ...NOTHING_PENDING, pendingReceiveNotes });
  await answer(req, res, order);
});

receiving.post('/:id/mark-complete', requireAuthenticated(), async (req, res) => {
  if (!may(req.session.userRole, 'manageBuying')) refuse(403, ONLY_SUPERVISORS);
  const order = await readOrder(req);
  refuseChanged(order, req.body);
  if (order.status === 'received') refuse(400, 'Already complete');
  if (order.status === 'cancelled') refuse(400, 'Order is cancelled');
  const total = Number(order.totalCost);
  if (total > 0 && !isCovered(total, Number(order.amountPaid))) {
    refuse(400, 'Pay in full before marking this PO as complete.');
  }
  await updateRow(req, t, order.id, closedAsReceived(req, order));
  await answer(req, res, order);
});

receiving.post('/:id/close-partial', requireRight('manageBuying'), async (req, res) => {
  const order = await readOrder(req);
  refuseChanged(order, req.body);
  const { status } = order;
  if (status !== 'partially_received' && status !== 'ordered' && status !== 'pending') {
    refuse(400, 'Only ordered, pending, or partially-received POs can be closed.');
  }
  await updateRow(
    req,
    t,
    order.id,
    leavesGoodsOrMoney(order)
      ? closedAsReceived(req, order)
      : { status: 'cancelled', ...(isReceivedByMistake(order) && NOT_RECEIVED) },
  );
  await answer(req, res, order);
});

/** The fields of an order that is closed as received. */
function closedAsReceived(work: Work, order: StoredPurchaseOrder): Partial<StoredPurchaseOrder> {
  const status = 'received';
  return { status, ...receivedNow(work, order), ...totalAfterReceipt({ ...order, status }) };
}
