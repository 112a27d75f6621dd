import type { PriceType } from './products.ts';

export const LOYALTY_TIER_RANK = { bronze: 0, silver: 1, gold: 2 };
export type LoyaltyTier = keyof typeof LOYALTY_TIER_RANK;

export interface Promotion {
  id: number;
  /** The product that a "single" promotion applies to. Other kinds are listed under it, and deleted with it. */
  productId: number;
  productName: string | null;
  /** "single" and "bundle" lower prices. A "multiplier" only raises the points of a sale. */
  kind: 'single' | 'bundle' | 'multiplier';
  bundleProductSyncIds: string[] | null;
  bundleName: string | null;
  bundleProducts?: { productId: number; name: string }[];
  pointsMultiplier: number | null;
  priceType: PriceType;
  /** The least quantity in one line, or in all lines of a bundle, that a lower price needs. */
  minQty: number;
  /**
   * "fixed" is the new price of a unit for "single", and an amount off each unit for "bundle". "total" is only for
   * "bundle": the price of `minQty` units.
   */
  discountType: 'percent' | 'fixed' | 'total';
  discountValue: number | null;
  /** The loyalty tier that a customer needs, or a higher one. Null for everybody. */
  loyaltyTierRequirement: 'member' | 'silver' | 'gold' | null;
  active: boolean;
  createdAt: string;
}

/** A promotion as the form sends it. */
export interface PromotionForm {
  /** Identifies a new promotion, so that a retry does not add it twice. The screen generates this id. */
  syncId?: string;
  productId: number;
  kind?: Promotion['kind'];
  bundleProductSyncIds?: string[];
  /** The products of a bundle by id, in place of `bundleProductSyncIds`. */
  bundleProductIds?: number[];
  bundleName?: string | null;
  pointsMultiplier?: number;
  priceType?: PriceType;
  minQty?: number;
  discountType?: Promotion['discountType'];
  discountValue: number;
  loyaltyTierRequirement?: Promotion['loyaltyTierRequirement'];
  active?: boolean;
}

/** Whether a customer has the required tier. `tier` is null without a customer. */
export function meetsTierRequirement(
  requirement: Promotion['loyaltyTierRequirement'],
  tier: LoyaltyTier | null,
): boolean {
  if (!requirement) return true;
  if (!tier) return false;
  return requirement === 'member' || LOYALTY_TIER_RANK[tier] >= LOYALTY_TIER_RANK[requirement];
}

/**
 * An active promotion with a value. Promotions without a readable value are left out, because they would set a price of
 * zero.
 */
export interface PriceRule extends Promotion {
  discountValue: number;
}

/** The price of a unit with a "single" promotion. */
export function singleRulePrice(
  price: number,
  { discountType, discountValue }: Pick<PriceRule, 'discountType' | 'discountValue'>,
): number {
  return Math.max(0, discountType === 'percent' ? price * (1 - discountValue / 100) : discountValue);
}

/** The active promotions by product. A lookup is fast, however many promotions the shop has. */
export interface PromotionIndex {
  /** The "single" promotions by `priceKey`, the one for the largest quantity first. */
  singles: Map<string, PriceRule[]>;
  /**
   * The bundles of each product by `priceKey`, the oldest first. These keys have the sync id of the product, not its
   * id.
   */
  bundles: Map<string, PriceRule[]>;
  /** The least quantity that any promotion listed under a product needs, by `priceKey`. */
  leastQty: Map<string, number>;
}

export function indexPromotions(promotions: Promotion[]): PromotionIndex {
  const index: PromotionIndex = { singles: new Map(), bundles: new Map(), leastQty: new Map() };
  for (const { productId, priceType, minQty } of promotions.filter(({ active }) => active)) {
    const product = priceKey(productId, priceType);
    index.leastQty.set(product, Math.min(minQty, index.leastQty.get(product) ?? minQty));
  }
  for (const rule of promotions.filter(isPriceRule)) {
    if (rule.kind === 'single') {
      add(index.singles, priceKey(rule.productId, rule.priceType), rule);
    } else if (rule.kind === 'bundle') {
      for (const syncId of new Set(rule.bundleProductSyncIds)) {
        add(index.bundles, priceKey(syncId, rule.priceType), rule);
      }
    }
  }
  for (const rules of index.singles.values()) rules.sort((a, b) => b.minQty - a.minQty);
  return index;
}

/** The key of a product and one of its two prices: "42-wholesale". */
export function priceKey(product: number | string, priceType: PriceType): string {
  return `${product}-${priceType}`;
}

function isPriceRule(promotion: Promotion): promotion is PriceRule {
  return promotion.active && promotion.discountValue !== null;
}

function add(rules: Map<string, PriceRule[]>, key: string, rule: PriceRule) {
  const present = rules.get(key);
  if (present) present.push(rule);
  else rules.set(key, [rule]);
}
