/*
 * Keeps carts that wait to be taken over by another till. A cart starts as pending and becomes
 * accepted or cancelled; its row stays, and the list shows only pending ones. The routes that
 * change a cart load it through `findCart` and check the caller before they update it. Carts pass
 * through `readItem` on the way in and `cartTransferRecord` on the way out. The code relies on
 * `refuse` not returning.
 */
import { and, desc, eq, or } from 'drizzle-orm';
import { pendingCartsTable as t } from '../../database/schema/index.ts';
import { VAT_CLASSES } from '../../domain/catalog/products.ts';
import { may } from '../../domain/people.ts';
import type { CartTransfer, CartTransferItem } from '../../domain/sales/cartTransfers.ts';
import { belongsToAccount, findBySyncId, findRow, insertRow, updateRow } from '../frame/changes.ts';
import { isNumeric, knownChoice, optionalText } from '../frame/fields.ts';
import { deviceIdOf, requireAuthenticated } from '../frame/guards.ts';
import { type Body, queryText, type RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { getSession } from '../frame/session.ts';

/** Routes that send carts from one till to another. */
export const cartTransfers = Router();

// Both ends see a waiting cart: the sender can follow it, and the target can accept it. One
// without a target is listed only for its sender.
cartTransfers.get('/', requireAuthenticated(), async (req, res) => {
  const deviceId = queryText(req, 'deviceId') || refuse(400, 'deviceId query param required');
  const rows = await req.db
    .select()
    .from(t)
    .where(
      and(
        belongsToAccount(req, t),
        eq(t.status, 'pending'),
        or(eq(t.targetDeviceId, deviceId), eq(t.sourceDeviceId, deviceId)),
      ),
    )
    .orderBy(desc(t.createdAt));
  res.json<CartTransfer[]>(rows.map(cartTransferRecord));
});

cartTransfers.post('/', requireAuthenticated(), async (req, res) => {
  const { syncId, sourceDeviceId, sourceDeviceName, targetDeviceId, items, discountPct, note } = req.body;
  // A retry with the same `syncId` gets the stored cart and also a 201, so the sender can't tell
  // the difference. Whatever else the retry contains is ignored.
  const sent = await findBySyncId(req, t, syncId);
  if (sent) return res.status(201).json<CartTransfer>(cartTransferRecord(sent));
  const { userId, userName } = getSession(req);
  // The cashier comes from the session, not from the body. The discount is stored as text, "5" for
  // 5, and "0" if it is missing or not numeric.
  const cart = await insertRow(req, t, {
    syncId: optionalText(syncId) ?? undefined,
    sourceDeviceId: optionalText(sourceDeviceId) ?? refuse(400, 'sourceDeviceId is required'),
    sourceDeviceName: optionalText(sourceDeviceName)?.slice(0, 80) ?? '',
    targetDeviceId: optionalText(targetDeviceId),
    fromCashierId: userId,
    fromCashierName: userName,
    items:
      Array.isArray(items) && items.length > 0 ? items.map(readItem) : refuse(400, 'items must be a non-empty array'),
    discountPct: String(number(discountPct) ?? 0),
    note: optionalText(note)?.slice(0, 500) ?? null,
  });
  res.status(201).json<CartTransfer>(cartTransferRecord(cart));
});

cartTransfers.put('/:id/accept', requireAuthenticated(), async (req, res) => {
  const { id, status, targetDeviceId } = await findCart(req);
  // The status is checked before the device, so a cart that is already taken gives 409 at any
  // till.
  if (status !== 'pending') refuse(409, `Cart is already ${status}`);
  // A cart without a target passes this check, so any till of the account can accept it.
  if (targetDeviceId && targetDeviceId !== deviceIdOf(req)) refuse(403, 'This cart was sent to a different device.');
  const cart = await updateRow(req, t, id, { status: 'accepted' });
  res.json<CartTransfer>(cartTransferRecord(cart!));
});

cartTransfers.delete('/:id', requireAuthenticated(), async (req, res) => {
  const { id, sourceDeviceId } = await findCart(req);
  const { userRole } = getSession(req);
  // The sending till needs no special role. At any other till, the user must be allowed to
  // supervise.
  if (sourceDeviceId !== deviceIdOf(req) && !may(userRole, 'supervise')) {
    refuse(403, 'Only the sending device or a manager can cancel this transfer.');
  }
  await updateRow(req, t, id, { status: 'cancelled' });
  res.json({ ok: true });
});

/**
 * `parseInt` reads leading digits, so "12abc" means 12, while "abc" gives 400.
 */
async function findCart(req: RouteRequest): Promise<typeof t.$inferSelect> {
  const id = Number.parseInt(req.params.id ?? '', 10);
  if (Number.isNaN(id)) refuse(400, 'Invalid id');
  return (await findRow(req, t, id)) ?? refuse(404, 'Cart not found');
}

/**
 * Builds a new item from known fields, so other keys are not stored. `Object` turns null into an
 * empty object, which gives an item with only defaults, such as quantity 1 and price 0. The two
 * deposit rates have no default, so they stay undefined if not given.
 */
function readItem(item: Body | null): CartTransferItem {
  const given = Object(item) as Body;
  return {
    productId: number(given.productId) ?? 0,
    productSyncId: optionalText(given.productSyncId) ?? undefined,
    name: String(given.name ?? ''),
    price: number(given.price) ?? 0,
    costPrice: number(given.costPrice) ?? 0,
    priceType: given.priceType === 'wholesale' ? 'wholesale' : 'piece',
    packsPerUnit: number(given.packsPerUnit) ?? 1,
    qty: number(given.qty) ?? 1,
    allowFraction: Boolean(given.allowFraction),
    allowHalfPack: Boolean(given.allowHalfPack),
    allowQuarterPack: Boolean(given.allowQuarterPack),
    unitLabel: String(given.unitLabel ?? 'per piece'),
    itemDiscType: given.itemDiscType === 'fixed' ? 'fixed' : 'percent',
    itemDiscValue: number(given.itemDiscValue) ?? 0,
    depositUnitRate: number(given.depositUnitRate),
    depositQtyReturned: number(given.depositQtyReturned) ?? 0,
    depositMissingUnitRate: number(given.depositMissingUnitRate),
    depositMissingPieces: number(given.depositMissingPieces) ?? 0,
    vatClass: knownChoice(VAT_CLASSES)(given.vatClass),
  };
}

/**
 * Gives undefined and not 0 for anything that isn't numeric, so that each caller can choose its
 * own default with `??`.
 */
const number = (value: unknown): number | undefined => (isNumeric(value) ? Number(value) : undefined);

/**
 * Takes `orvekAccountId` out, so it isn't sent to the till. Stored items that are not a list
 * become an empty one, and the discount turns from text back into a number.
 */
function cartTransferRecord({ orvekAccountId, ...row }: typeof t.$inferSelect): CartTransfer {
  return {
    ...row,
    items: Array.isArray(row.items) ? row.items : [],
    discountPct: Number(row.discountPct) || 0,
    createdAt: row.createdAt.toISOString(),
    updatedAt: row.updatedAt.toISOString(),
  };
}
