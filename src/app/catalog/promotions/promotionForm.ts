import type { PriceType, ProductRecord } from '../../../domain/catalog/products.ts';
import type { Promotion, PromotionForm } from '../../../domain/catalog/promotions.ts';

/**
 * A promotion while somebody edits it. `productId` is the product of a single promotion. Other kinds are saved under
 * the first of their products.
 */
export interface PromotionDraft {
  kind: Promotion['kind'];
  productId: number;
  bundleProductIds: number[];
  bundleName: string;
  priceType: PriceType;
  minQty: number;
  discountType: Promotion['discountType'];
  discountValue: number;
  pointsMultiplier: number;
  loyaltyTierRequirement: Promotion['loyaltyTierRequirement'];
  active: boolean;
}

export const PROMOTION_FORM_DEFAULTS: PromotionDraft = {
  kind: 'single',
  productId: 0,
  bundleProductIds: [],
  bundleName: '',
  priceType: 'piece',
  minQty: 2,
  discountType: 'percent',
  discountValue: 10,
  pointsMultiplier: 2,
  loyaltyTierRequirement: null,
  active: true,
};

export function promotionDraftOf(promotion: Promotion): PromotionDraft {
  return {
    ...promotion,
    bundleProductIds: promotion.bundleProducts?.map(({ productId }) => productId) ?? [],
    bundleName: promotion.bundleName ?? '',
    discountValue: promotion.discountValue ?? 0,
    pointsMultiplier: promotion.pointsMultiplier ?? 2,
  };
}

/** The promotion as it is sent. Fields that its kind doesn't use are left out, or have a neutral value. */
export function promotionFormToPayload(draft: PromotionDraft): PromotionForm {
  const { kind, priceType, minQty, discountType, discountValue, loyaltyTierRequirement, active } = draft;
  // Somebody may have chosen or cleared a single product after they picked the products of a bundle.
  const productId = (kind !== 'single' && draft.bundleProductIds[0]) || draft.productId;
  const rule = { productId, kind, priceType, loyaltyTierRequirement, active };
  const bundle = { bundleName: draft.bundleName.trim() || null, bundleProductIds: draft.bundleProductIds };
  if (kind === 'multiplier') {
    const pointsMultiplier = Math.max(1, draft.pointsMultiplier || 1);
    return { ...rule, ...bundle, pointsMultiplier, minQty: 1, discountType: 'percent', discountValue: 0 };
  }
  // Only bundles can have a fixed total price.
  const type = kind === 'single' && discountType === 'total' ? 'fixed' : discountType;
  return { ...rule, ...(kind === 'bundle' && bundle), minQty, discountType: type, discountValue };
}

export const promotionToPayload = (promotion: Promotion): PromotionForm =>
  promotionFormToPayload(promotionDraftOf(promotion));

/** Why a promotion can't be saved yet. Undefined if nothing is missing. */
export function whatIsMissing({ kind, productId, bundleProductIds, minQty, pointsMultiplier }: PromotionDraft) {
  if (kind === 'single') return productId ? undefined : 'Choose a product';
  if (kind === 'multiplier') {
    if (bundleProductIds.length < 1) return 'Pick 1 or more products';
    return pointsMultiplier > 1 ? undefined : 'The multiplier must be more than 1';
  }
  if (bundleProductIds.length < 2) return 'Pick 2 or more products';
  return minQty >= 2 ? undefined : 'A bundle needs at least 2 items';
}

export function normalPrice(product: ProductRecord | undefined, priceType: PriceType): number {
  return (priceType === 'wholesale' ? product?.priceWholesale : product?.pricePiece) ?? 0;
}
