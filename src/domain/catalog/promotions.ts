import type { PriceType } from './products.ts';

export const LOYALTY_TIER_RANK = { bronze: 0, silver: 1, gold: 2 };
export type LoyaltyTier = keyof typeof LOYALTY_TIER_RANK;

export interface Promotion {
  id: number;
  /** The product a single rule prices; a bundle or multiplier is only listed under it. */
  productId: number;
  productName: string | null;
  /** Multipliers raise the points of a sale and leave its prices alone. */
  kind: 'single' | 'bundle' | 'multiplier';
  bundleProductSyncIds: string[] | null;
  bundleName: string | null;
  bundleProducts?: { productId: number; name: string }[];
  pointsMultiplier: number | null;
  priceType: PriceType;
  /** Quantity of one line, or of all lines of a bundle, from which the rule holds. */
  minQty: number;
  /** "fixed" is the new price of a unit in a single rule, an amount off each unit in a bundle. */
  discountType: 'percent' | 'fixed' | 'total';
  discountValue: number | null;
  /** Null for everybody. */
  loyaltyTierRequirement: 'member' | 'silver' | 'gold' | null;
  active: boolean;
  createdAt: string;
}

/** A rule as the screen sends it. What a kind does not use is left out of it. */
export interface PromotionForm {
  /** Made by the screen for a new one: sent again after a lost answer, it is still one rule. */
  syncId?: string;
  productId: number;
  kind?: Promotion['kind'];
  bundleProductSyncIds?: string[];
  /** In place of the sync ids. */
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

/** Without a customer the tier is null. */
export function meetsTierRequirement(
  requirement: Promotion['loyaltyTierRequirement'],
  tier: LoyaltyTier | null,
): boolean {
  if (!requirement) return true;
  if (!tier) return false;
  return requirement === 'member' || LOYALTY_TIER_RANK[tier] >= LOYALTY_TIER_RANK[requirement];
}

/** An active rule with a value; one that can't be read would otherwise count as a price of zero. */
export interface PriceRule extends Promotion {
  discountValue: number;
}

/** What a unit costs under a single rule. */
export function singleRulePrice(
  price: number,
  { discountType, discountValue }: Pick<PriceRule, 'discountType' | 'discountValue'>,
): number {
  return Math.max(0, discountType === 'percent' ? price * (1 - discountValue / 100) : discountValue);
}

/** The rules, found by what they are for, however many the shop has. */
export interface PromotionIndex {
  /** By product and price type, the rule for the largest quantity first. */
  singles: Map<string, PriceRule[]>;
  /** By product (sync id) and price type, the oldest first. */
  bundles: Map<string, PriceRule[]>;
  /** By product and price type, the least quantity that any rule listed under the product wants. */
  leastQty: Map<string, number>;
}

export function indexPromotions(promotions: Promotion[]): PromotionIndex {
  const index: PromotionIndex = { singles: new Map(), bundles: new Map(), leastQty: new Map() };
  for (const { productId, priceType, minQty } of promotions.filter(({ active }) => active)) {
    const product = pricedAs(productId, priceType);
    index.leastQty.set(product, Math.min(minQty, index.leastQty.get(product) ?? minQty));
  }
  for (const rule of promotions.filter(isPriceRule)) {
    if (rule.kind === 'single') {
      add(index.singles, pricedAs(rule.productId, rule.priceType), rule);
    } else if (rule.kind === 'bundle') {
      for (const syncId of new Set(rule.bundleProductSyncIds)) {
        add(index.bundles, pricedAs(syncId, rule.priceType), rule);
      }
    }
  }
  for (const rules of index.singles.values()) rules.sort((a, b) => b.minQty - a.minQty);
  return index;
}

/** "42-wholesale": a product in one of its two prices. */
export function pricedAs(product: number | string, priceType: PriceType): string {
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
