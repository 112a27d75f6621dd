import { and, desc, sql } from 'drizzle-orm';
import {
  branchesTable,
  productsTable,
  stockAdjustmentsTable,
  stockTransfersTable as t,
} from '../../database/schema/index.ts';
import { findRowIds } from '../../database/sync/knownRows.ts';
import { isProductAvailableAtBranch } from '../../domain/catalog/availability.ts';
import type {
  DisallowedItem,
  StockTransfer,
  StockTransferItem,
  TransferShortage,
} from '../../domain/catalog/stockTransfers.ts';
import { withoutRoundingNoise } from '../../domain/numbers.ts';
import { assertDeviceAllowedForBranch } from '../frame/branchScope.ts';
import {
  belongsToAccount,
  ensureSyncId,
  findBySyncId,
  findRow,
  insertRow,
  type NewRow,
  updateRow,
} from '../frame/changes.ts';
import { optionalText } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { claimOnce } from '../frame/once.ts';
import { type Body, queryNumber, queryText, type RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { loadProductBranchOverridesByProduct } from './availability.ts';
import { applyBranchStockDelta, branchOpId, branchStockOf, changeProductStock } from './branchStock.ts';
import { filledTexts, positiveNumber, readAssignedStaff, readTexts, readTransferItems } from './stockTransferForm.ts';

/**
 * Routes for transfers of goods between branches. The total of the account stays the same, unless less or more arrives
 * than was sent.
 */
export const stockTransfers = Router();

type Stored = typeof t.$inferSelect;

const managers = requireRight('manageCatalog');
const MOST = 200;
const NO_TRANSPORTER = 'Logistics / Transporter is required.';
const TRANSPORTER = ['logisticsContact', 'logisticsIdType', 'logisticsIdNumber'] as const;

stockTransfers.get('/', managers, async (req, res) => {
  const status = queryText(req, 'status');
  const branchId = queryNumber(req, 'branchId');
  const transfers = await req.db
    .select()
    .from(t)
    .where(and(belongsToAccount(req, t), status ? sql`${t.status} = ${status}` : undefined))
    .orderBy(desc(t.createdAt), desc(t.id))
    .limit(MOST);
  const wanted = transfers.filter(
    ({ fromBranchId, toBranchId }) => !branchId || fromBranchId === branchId || toBranchId === branchId,
  );
  res.json<StockTransfer[]>(wanted.map(transferRecord));
});

stockTransfers.get('/:id', managers, async (req, res) => {
  res.json<StockTransfer>(transferRecord(await readTransfer(req)));
});

function transferRecord({ syncId, orvekAccountId, ...transfer }: Stored) {
  return { ...transfer, items: itemsOf(transfer) };
}

const itemsOf = ({ items }: Pick<Stored, 'items'>): StockTransferItem[] => (Array.isArray(items) ? items : []);

async function readTransfer(req: RouteRequest): Promise<Stored> {
  if (Number.isNaN(Number.parseInt(req.params.id ?? '', 10))) refuse(400, 'Invalid id');
  return (await findRow(req, t, req.params.id)) ?? refuse(404, 'Transfer not found');
}

stockTransfers.post('/', managers, async (req, res) => {
  const { body, session } = req;
  const fromBranchId = positiveNumber(body.fromBranchId) ?? refuse(400, 'fromBranchId is required.');
  const toBranchId = positiveNumber(body.toBranchId) ?? refuse(400, 'toBranchId is required.');
  if (fromBranchId === toBranchId) refuse(400, 'Source and destination branch must be different.');
  const logisticsName = optionalText(body.logisticsName) ?? refuse(400, NO_TRANSPORTER);
  const direction: StockTransfer['direction'] = body.direction === 'request' ? 'request' : 'push';
  const device = await assertDeviceAllowedForBranch(req, direction === 'request' ? toBranchId : fromBranchId);
  if (!device.ok) refuse(403, device.error);
  if (!Array.isArray(body.items) || body.items.length === 0) return refuse(400, 'At least one item is required.');
  if (!(await findRow(req, branchesTable, fromBranchId))) refuse(400, 'fromBranchId not found for this tenant.');
  if (!(await findRow(req, branchesTable, toBranchId))) refuse(400, 'toBranchId not found for this tenant.');
  const items = await readTransferItems(req, body.items);
  if (items.length === 0) refuse(400, 'No valid items in the request.');
  await refuseDisallowed(
    req,
    toBranchId,
    items,
    'One or more items are not available for sale at the destination branch.',
  );

  const syncId = optionalText(body.syncId) ?? undefined;
  const sent = await findBySyncId(req, t, syncId);
  if (sent && sent.status !== 'proposed') return res.status(201).json<StockTransfer>(transferRecord(sent));
  const proposal = {
    fromBranchId,
    toBranchId,
    direction,
    items,
    logisticsName,
    ...readTexts(
      body,
      'note',
      'supplier',
      ...TRANSPORTER,
      'assignedDispatcherContact',
      'assignedReceiverContact',
      'plannedTransferDate',
      'plannedReceiveDate',
    ),
    ...(await readAssignedStaff(req, body)),
    proposedBy: session.userId,
    proposedByName: session.userName,
    proposedAt: new Date(),
  };
  // On a retry, the person may have corrected the form since the first try.
  const transfer =
    (sent && (await updateRow(req, t, sent.id, proposal))) ?? (await insertRow(req, t, { ...proposal, syncId }));
  res.status(201).json<StockTransfer>(transferRecord(transfer));
});

async function refuseDisallowed(work: Work, branchId: number, items: StockTransferItem[], error: string) {
  const branch = await findRow(work, branchesTable, branchId);
  if (!branch) return;
  const overrides = await loadProductBranchOverridesByProduct(
    work,
    items.map(({ productId }) => productId),
  );
  const disallowedItems = items
    .filter(({ productId }) => !isProductAvailableAtBranch(branch, overrides.get(productId) ?? []))
    .map(({ productId, productName }): DisallowedItem => ({ productId, productName }));
  if (disallowedItems.length > 0) refuse(409, error, { disallowedItems });
}

stockTransfers.post('/:id/approve', requireRight('runTheStore'), async (req, res) => {
  const { id, status } = await readTransfer(req);
  if (status !== 'proposed') refuse(409, `Transfer is ${status}, not proposed — cannot approve.`);
  const { userId: approvedBy, userName: approvedByName } = req.session;
  const approved = { status: 'approved', approvedBy, approvedByName, approvedAt: new Date() } as const;
  res.json<StockTransfer>(await change(req, id, approved));
});

stockTransfers.post('/:id/reject', requireRight('runTheStore'), async (req, res) => {
  const { id, status } = await readTransfer(req);
  if (status !== 'proposed') refuse(409, `Transfer is ${status}, not proposed — cannot reject.`);
  const { userId: rejectedBy, userName: rejectedByName } = req.session;
  const rejectionReason = optionalText(req.body.reason);
  const rejected = { status: 'rejected', rejectedBy, rejectedByName, rejectedAt: new Date(), rejectionReason } as const;
  res.json<StockTransfer>(await change(req, id, rejected));
});

stockTransfers.post('/:id/cancel', managers, async (req, res) => {
  const { id, status } = await readTransfer(req);
  if (status !== 'proposed' && status !== 'approved') {
    refuse(409, `Transfer is ${status} — goods may already be in transit, cannot cancel.`);
  }
  res.json<StockTransfer>(await change(req, id, { status: 'cancelled' }));
});

async function change(work: Work, id: number, changes: Partial<Stored>) {
  return transferRecord((await updateRow(work, t, id, changes))!);
}

stockTransfers.post('/:id/send', managers, async (req, res) => {
  const transfer = await readTransfer(req);
  const { id, status, fromBranchId, toBranchId } = transfer;
  if (status !== 'approved') refuse(409, `Transfer is ${status}, not approved — cannot send.`);
  const logisticsName = optionalText(req.body.logisticsName) ?? transfer.logisticsName ?? refuse(400, NO_TRANSPORTER);
  const items = await withLocalProductIds(req, itemsOf(transfer));
  const known = items.filter(({ isDeleted }) => !isDeleted);
  if (known.length === 0) refuse(409, 'All products in this transfer were deleted. Cancel it.');
  const shortages = await shortagesAt(req, fromBranchId, known);
  if (shortages.length > 0) {
    refuse(409, 'Not enough stock at the source branch to send this transfer.', { shortages });
  }
  await refuseDisallowed(
    req,
    toBranchId,
    known,
    'One or more items are no longer available for sale at the destination branch.',
  );
  for (const [line, item] of items.entries()) {
    await move(req, transfer, item, { line, deltaQty: -item.qtyRequested });
  }
  const sent = { status: 'sent', ...sender(req), logisticsName, ...filledTexts(req.body, ...TRANSPORTER) } as const;
  const marked = known.length < items.length && { items };
  res.json<StockTransfer>(await change(req, id, { ...sent, ...marked }));
});

const sender = ({ session }: RouteRequest) => ({
  sentBy: session.userId,
  sentByName: session.userName,
  sentAt: new Date(),
});

/**
 * Returns the items with the product ids of this device, because a transfer from another device may have others.
 * Deleted products are marked: they are no longer moved, and don't keep the rest from moving.
 */
export async function withLocalProductIds(work: Work, items: StockTransferItem[]): Promise<StockTransferItem[]> {
  const { orvekAccountId, host } = work;
  const names = items.map(({ productId: id, productSyncId: syncId }) => ({ id, syncId }));
  const here = { orvekAccountId, deviceNumber: host.deviceNumber, sender: host.deviceNumber };
  const ids = await findRowIds(work.sql, productsTable, names, here);
  return items.map((item, at) => ({ ...item, ...(ids[at] ? { productId: ids[at] } : { isDeleted: true }) }));
}

/** Products of which the branch has less than requested. Lines with the same product are added up. */
async function shortagesAt(work: Work, branchId: number, items: StockTransferItem[]): Promise<TransferShortage[]> {
  const wanted = new Map<number, TransferShortage>();
  for (const { productId, productName, qtyRequested } of items) {
    const known = wanted.get(productId) ?? { productId, productName, requested: 0, available: 0 };
    wanted.set(productId, { ...known, requested: withoutRoundingNoise(known.requested + qtyRequested) });
  }
  const stock = await branchStockOf(work, branchId, [...wanted.keys()]);
  return [...wanted.values()]
    .map((line) => ({ ...line, available: stock.get(line.productId) ?? 0 }))
    .filter(({ requested, available }) => available < requested);
}

async function move(
  work: Work,
  transfer: Stored,
  item: StockTransferItem,
  { line, deltaQty }: { line: number; deltaQty: number },
): Promise<void> {
  if (item.isDeleted || !deltaQty) return;
  const { change, adjustment } = movementOf(transfer, item, { line, deltaQty });
  await applyBranchStockDelta(work, change);
  const { userId: createdBy, userName: createdByName } = work.session;
  await storeTransferAdjustment(work, { ...adjustment, createdBy, createdByName });
}

/**
 * Stores the adjustment for goods of a transfer that left or arrived. The caller changes the shelf. After the store
 * server was restored from a backup, the adjustment may exist already, because a phone has sent it again.
 */
export async function storeTransferAdjustment(
  work: Work,
  adjustment: NewRow<typeof stockAdjustmentsTable>,
): Promise<void> {
  const isHere = await findBySyncId(work, stockAdjustmentsTable, adjustment.syncId);
  if (!isHere) await insertRow(work, stockAdjustmentsTable, adjustment);
}

/**
 * The change of the shelf and the adjustment for an item that leaves its source or arrives at its destination. Both
 * have ids made from the transfer and the line, so if two devices send or receive the same transfer separately, they
 * are applied once.
 */
export function movementOf(
  { id: transferId, syncId: transfer, fromBranchId, toBranchId }: Stored,
  { productId, productSyncId }: StockTransferItem,
  { line, deltaQty }: { line: number; deltaQty: number },
) {
  const [branchId, reason, way] =
    deltaQty < 0
      ? ([fromBranchId, 'transfer_out', `to branch ${toBranchId}`] as const)
      : ([toBranchId, 'transfer_in', `from branch ${fromBranchId}`] as const);
  const syncId = transfer ? `${transfer} ${reason} ${line}` : undefined;
  const moved = { productId, branchId, reason };
  return {
    change: { ...moved, delta: deltaQty, opId: syncId },
    adjustment: { ...moved, syncId, productSyncId, deltaQty, transferId, note: `Transfer #${transferId} ${way}` },
  };
}

stockTransfers.post('/:id/receive', managers, async (req, res) => {
  const transfer = await readTransfer(req);
  const { id, status } = transfer;
  if (status !== 'sent') refuse(409, `Transfer is ${status}, not sent — cannot receive.`);
  const items = await withLocalProductIds(req, receivedItems(itemsOf(transfer), req.body));
  for (const [line, item] of items.entries()) {
    await move(req, transfer, item, { line, deltaQty: item.qtyReceived ?? 0 });
  }
  await bookLostGoods(req, { ...transfer, items });
  const { userId: receivedBy, userName: receivedByName } = req.session;
  const received = { status: 'received', items, receivedBy, receivedByName, receivedAt: new Date() } as const;
  const receivedContactName = optionalText(req.body.receivedContactName);
  res.json<StockTransfer>(await change(req, id, { ...received, receivedContactName }));
});

/**
 * Takes goods that were sent but never arrived out of the account's stock. The store server also does this for a
 * receipt on another device. For each line only the first receipt is applied, even if it says that everything arrived.
 * `skippedLines` has the positions of items that are left alone.
 */
export async function bookLostGoods(
  work: Work,
  transfer: Stored,
  skippedLines: ReadonlySet<number> = new Set(),
): Promise<void> {
  const name = await ensureSyncId(work, t, transfer);
  for (const [line, item] of (await withLocalProductIds(work, itemsOf(transfer))).entries()) {
    if (item.isDeleted || skippedLines.has(line)) continue;
    // Nothing arrived, so no movement has claimed this id. It is claimed here, so that a later receipt of the same line
    // on another device adds nothing. The loss itself may be claimed already, by the stock change that a phone sends
    // before the transfer.
    if (item.qtyReceived === 0) await claimOnce(work, branchOpId(`${name} transfer_in ${line}`));
    const opId = `${name} lost ${line}`;
    if (!(await claimOnce(work, opId))) continue;
    const delta = (item.qtyReceived ?? item.qtyRequested) - item.qtyRequested;
    await changeProductStock(work, { productId: item.productId, branchId: null, delta, reason: 'transfer_in', opId });
  }
}

/**
 * Distributes the received quantity of each product over its lines. The last line takes any surplus. Sent products that
 * the request leaves out have arrived completely.
 */
function receivedItems(items: StockTransferItem[], { items: reported }: Body): StockTransferItem[] {
  const arrived = new Map<number, number>();
  for (const entry of Array.isArray(reported) ? reported : []) {
    const { productId, qtyReceived } = Object(entry);
    const quantity = typeof qtyReceived === 'number' ? qtyReceived : Number.parseFloat(qtyReceived);
    if (quantity >= 0 && Number.isFinite(quantity)) arrived.set(Number(productId), quantity);
  }
  return items.map((item, at) => {
    const left = arrived.get(item.productId);
    // The product was deleted before the transfer was sent, so it never left.
    if (left === undefined) return { ...item, qtyReceived: item.isDeleted ? 0 : item.qtyRequested };
    const isLast = !items.slice(at + 1).some(({ productId }) => productId === item.productId);
    const qtyReceived = isLast ? left : Math.min(left, item.qtyRequested);
    arrived.set(item.productId, withoutRoundingNoise(left - qtyReceived));
    return { ...item, qtyReceived };
  });
}
