import { formatPrintedDateTime } from '../dates.ts';
import { toCentavos } from '../money.ts';
import { sum } from '../numbers.ts';
import type { PosSettings } from '../store/settings.ts';
import type { Order } from './orders.ts';
import { type ReceiptData, type ReceiptItem, storedReceiptFields, storeHead } from './receipt.ts';

/** The receipt of a stored sale, marked as a reprint, and as void if the sale was voided. */
export function reprintReceipt(order: Order, settings?: Partial<PosSettings>, printedAt = new Date()): ReceiptData {
  const { voidedAt, voidedByName, voidReason: reason } = order;
  return {
    ...storeHead(settings),
    ...storedReceiptFields(order),
    items: order.items.map(soldItem),
    ...savingsOf(order),
    vatRate: settings?.vatRate ?? 12,
    vatType: settings?.vatType ?? 'inclusive',
    voidStamp: voidedAt ? { voidedAt: formatPrintedDateTime(voidedAt), voidedByName, reason } : undefined,
    reprintStamp: { reprintedAt: formatPrintedDateTime(printedAt) },
  };
}

function soldItem({ quantity, subtotal, itemDiscPct, productName, ...line }: Order['items'][number]): ReceiptItem {
  const qty = Number(quantity);
  return {
    qty,
    name: productName,
    unitPrice: qty > 0 ? subtotal / qty : 0,
    subtotal,
    discNote: itemDiscPct > 0 ? `Disc: -${itemDiscPct.toFixed(1)}%` : undefined,
    priceType: line.priceType,
    packsPerUnit: line.packsPerUnit,
  };
}

/**
 * Splits the stored sum of all discounts. What neither the lines nor the order discount explain is shown as saved by
 * promotions and loyalty.
 */
function savingsOf({ items, discountPct, discountTotal }: Order) {
  // A line with 100 % off has no price left from which its saving could be computed.
  const discounted = items.filter(({ itemDiscPct }) => itemDiscPct > 0 && itemDiscPct < 100);
  const itemDiscSaved = sum(discounted, ({ unitPrice, quantity, itemDiscPct }) => {
    return (unitPrice * Number(quantity) * itemDiscPct) / (100 - itemDiscPct);
  });
  const orderDiscount = (sum(items, ({ subtotal }) => subtotal) * discountPct) / 100;
  const promoSaved = Math.max(0, discountTotal - itemDiscSaved - orderDiscount);
  const told = (amount: number) => (toCentavos(amount) > 0 ? amount : undefined);
  return { promoSaved: told(promoSaved), itemDiscSaved: told(itemDiscSaved), orderDiscount: told(orderDiscount) };
}
