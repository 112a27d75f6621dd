/*
 * Turns the loosely typed body of a transfer request into values that can be stored. Unusable
 * entries are dropped, defaulted or set to null instead of being refused, so callers must check
 * for themselves whether enough is left. Names of products and people are looked up within the
 * account and not taken from the request.
 */
import { and, inArray } from 'drizzle-orm';
import { productsTable as p, usersTable as u } from '../../database/schema/index.ts';
import type { StockTransferItem } from '../../domain/catalog/stockTransfers.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { isNumeric, optionalText } from '../frame/fields.ts';
import type { Body } from '../frame/request.ts';
import type { Work } from '../frame/work.ts';

/** The items of a proposed transfer. Those without a known product or a quantity are left out. */
export async function readTransferItems(work: Work, items: readonly unknown[]): Promise<StockTransferItem[]> {
  // `Object` turns null and plain values into objects, so reading a field from a malformed item
  // gives undefined instead of throwing.
  const bodies: Body[] = items.map((item) => Object(item));
  const ids = bodies.map(({ productId }) => positiveNumber(productId)).filter((id) => id !== undefined);
  const products = await work.db
    .select({ id: p.id, syncId: p.syncId, name: p.name })
    .from(p)
    .where(and(belongsToAccount(work, p), inArray(p.id, ids)));
  const known = new Map(products.map((product) => [product.id, product]));
  // Keeps one item per line, in the order of the request, even if several name the same product.
  // The id is converted because the map has numbers as keys.
  return bodies.flatMap((item): StockTransferItem[] => {
    const product = known.get(Number(item.productId));
    const qtyRequested = positiveNumber(item.qtyRequested);
    if (!product || !qtyRequested) return [];
    const packsPerUnit = positiveNumber(item.packsPerUnit) ?? 1;
    const wholesaleUnit = optionalText(item.wholesaleUnit);
    return [
      {
        productId: product.id,
        productSyncId: product.syncId,
        productName: product.name,
        qtyRequested,
        qtyReceived: null,
        unitCost: positiveNumber(item.unitCost) ?? 0,
        enteredQty: positiveNumber(item.enteredQty) ?? qtyRequested,
        orderMode: item.orderMode === 'wholesale' ? 'wholesale' : 'retail',
        ...(packsPerUnit > 1 && { packsPerUnit }),
        ...(wholesaleUnit && { wholesaleUnit }),
      },
    ];
  });
}

/**
 * Zero and negative numbers also give undefined, so callers can set their default with `??`.
 */
export const positiveNumber = (value: unknown): number | undefined =>
  isNumeric(value) && Number(value) > 0 ? Number(value) : undefined;

/** The people who are to send and to receive the goods, with their names. Unknown people become null. */
export async function readAssignedStaff(work: Work, { assignedDispatcherId, assignedReceiverId }: Body) {
  // Keeps both positions, even when one is undefined, because the result is later split into
  // dispatcher and receiver by position.
  const ids = [assignedDispatcherId, assignedReceiverId].map(positiveNumber);
  const asked = ids.filter((id) => id !== undefined);
  const staff = asked.length
    ? await work.db
        .select({ id: u.id, name: u.fullName })
        .from(u)
        .where(and(belongsToAccount(work, u), inArray(u.id, asked)))
    : [];
  // Someone without a name counts as unknown, so id and name are either both set or both null.
  const [dispatcher, receiver] = ids.map((id) => staff.find((person) => person.id === id && person.name));
  return {
    assignedDispatcherId: dispatcher?.id ?? null,
    assignedDispatcherName: dispatcher?.name ?? null,
    assignedReceiverId: receiver?.id ?? null,
    assignedReceiverName: receiver?.name ?? null,
  };
}

/** The texts that a request has under these keys. Blank and missing ones are null. */
export function readTexts<const K extends string>(body: Body, ...keys: readonly K[]): { [Key in K]: string | null } {
  // Every key is present in the result, so an update with it clears texts that were emptied.
  return Object.fromEntries(keys.map((key) => [key, optionalText(body[key])])) as { [Key in K]: string | null };
}

/** The texts that a request has under these keys. Blank ones are left out. */
export function filledTexts<const K extends string>(body: Body, ...keys: readonly K[]): { [Key in K]?: string } {
  // A key that is left out keeps its stored value in an update, unlike the nulls of `readTexts`.
  const named = keys.flatMap((key) => {
    const text = optionalText(body[key]);
    return text ? [[key, text]] : [];
  });
  return Object.fromEntries(named);
}
