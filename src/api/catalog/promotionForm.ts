import { and, inArray } from 'drizzle-orm';
import { productsTable as p } from '../../database/schema/index.ts';
import { PRICE_TYPES } from '../../domain/catalog/products.ts';
import type { PromotionForm } from '../../domain/catalog/promotions.ts';
import { belongsToAccount, findRow } from '../frame/changes.ts';
import { type FieldReader, isNumeric, knownChoice, oneOf, optionalText, readFields, textsIn } from '../frame/fields.ts';
import type { Body } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';

type Kind = NonNullable<PromotionForm['kind']>;

/** Fields that depend on the kind of promotion. */
type ReadByKind =
  'kind' | 'bundleProductSyncIds' | 'bundleProductIds' | 'bundleName' | 'pointsMultiplier' | 'loyaltyTierRequirement';

const fields = {
  productId: (value: unknown) => (isNumeric(value) ? Number(value) : refuse(400, 'Choose a product.')),
  priceType: oneOf(...PRICE_TYPES),
  minQty: (value: unknown) => (isNumeric(value) ? Math.floor(Number(value)) : refuse(400, 'minQty must be a number.')),
  discountType: oneOf('percent', 'fixed', 'total'),
  discountValue: (value: unknown) => (isNumeric(value) ? String(Number(value)) : refuseMissingValue()),
  active: (value: unknown) => value !== false,
} satisfies Record<Exclude<keyof PromotionForm, ReadByKind | 'syncId'>, FieldReader>;

/**
 * Reads a promotion from a request. The kind, the bundle, the points and the tier are always written, so a request
 * without a kind makes a single rule. Other fields change only if the request has them.
 */
export async function readPromotionForm(work: Work, body: Body) {
  const form = readFields(body, fields);
  if (form.productId !== undefined && !(await findRow(work, p, form.productId))) refuse(400, 'Product not found');
  const kind = promotionKind(body.kind);
  const listed = kind === 'single' ? [] : await listedProducts(work, body);
  const { pointsMultiplier } = body;
  return {
    ...form,
    kind,
    bundleProductSyncIds: listed.length > 0 ? JSON.stringify(listed) : null,
    bundleName: kind === 'single' ? null : optionalText(body.bundleName),
    pointsMultiplier:
      kind === 'multiplier' && isNumeric(pointsMultiplier) ? String(Math.max(0, Number(pointsMultiplier))) : '1',
    loyaltyTierRequirement: knownChoice(['member', 'silver', 'gold'])(body.loyaltyTierRequirement) ?? null,
  };
}

export const promotionKind = (value: unknown): Kind => knownChoice<Kind>(['bundle', 'multiplier'])(value) ?? 'single';

export const refuseMissingValue = (): never => refuse(400, 'Discount value must be a number.');

/** The products of a promotion as sync ids. If the request has none, they are found by its product ids. */
async function listedProducts(work: Work, { bundleProductSyncIds, bundleProductIds }: Body): Promise<string[]> {
  const syncIds = textsIn(bundleProductSyncIds);
  if (syncIds.length > 0 || !Array.isArray(bundleProductIds)) return syncIds;
  const ids = bundleProductIds.filter((id) => Number.isInteger(id) && id > 0);
  if (ids.length === 0) return [];
  const rows = await work.db
    .select({ id: p.id, syncId: p.syncId })
    .from(p)
    .where(and(belongsToAccount(work, p), inArray(p.id, ids)));
  const found = new Map(rows.map(({ id, syncId }) => [id, syncId]));
  return ids.flatMap((id) => found.get(id) ?? []);
}
