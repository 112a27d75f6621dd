import { hasNoPrice, isSellableInMode, type PriceType, type ProductRecord } from '../../../domain/catalog/products.ts';
import { formatMoney } from '../../../domain/money.ts';

/** The price of a product in this mode, or "—" if it is not sold in it. */
export function priceText(product: ProductRecord, priceMode: PriceType): string {
  if (!isSellableInMode(product, priceMode)) return '—';
  return formatMoney(priceMode === 'wholesale' ? product.priceWholesale : product.pricePiece);
}

/** Why a product can't be sold in this price mode, as a short tag and as a full reason. Undefined if it can be sold. */
export function whyUnavailable(
  product: ProductRecord,
  priceMode: PriceType,
): { tag: string; reason: string } | undefined {
  if (isSellableInMode(product, priceMode)) return undefined;
  if (hasNoPrice(product)) return { tag: 'No price', reason: 'No price set yet — set one in Inventory' };
  return priceMode === 'wholesale'
    ? { tag: 'Retail only', reason: 'No wholesale price set — unavailable in Wholesale mode' }
    : { tag: 'Wholesale only', reason: 'No retail price set — unavailable in Retail mode' };
}
