import { numberOrZero, sum, withoutRoundingNoise } from '../numbers.ts';
import type { PurchaseOrder, PurchaseOrderItem } from './purchaseOrders.ts';

type Priced = Pick<PurchaseOrder, 'items' | 'discountAmount' | 'discountType' | 'extraCharges'>;

/** The totals of an order, computed from the ordered lines. */
export function computePoTotal({ items, extraCharges, ...discount }: Priced) {
  const subtotal = orderedCost(items);
  return { subtotal, ...totalOf(subtotal, { extraCharges, ...discount }) };
}

export const orderedCost = (items: readonly PurchaseOrderItem[]): number => withoutRoundingNoise(sum(items, lineCost));

const lineCost = ({ quantity, unitCost }: Pick<PurchaseOrderItem, 'quantity' | 'unitCost'>) =>
  numberOrZero(quantity) * numberOrZero(unitCost);

/** Applies an order's discount and charges to a subtotal, such as that of the received goods. */
export function totalOf(
  subtotal: number,
  { discountAmount, discountType, extraCharges }: Omit<Priced, 'items'>,
): { discount: number; charges: number; total: number } {
  const discount = supplierDiscountAmount(subtotal, discountAmount, discountType);
  const charges = sum(extraCharges, ({ amount }) => numberOrZero(amount));
  return { discount, charges, total: withoutRoundingNoise(Math.max(0, subtotal - discount + charges)) };
}

/** The discount in money. An amount can't be higher than the subtotal, but a percentage may be above 100. */
export function supplierDiscountAmount(subtotal: number, value: number, type: PurchaseOrder['discountType']): number {
  if (!(value > 0)) return 0;
  return Math.max(0, type === 'percent' ? (subtotal * value) / 100 : Math.min(value, subtotal));
}

/**
 * The subtotal, and the discount and charges that change the cost of an order's goods. Discount and charges are 0 if
 * the order does not pass them on.
 */
export function costShares(
  order: Priced & Pick<PurchaseOrder, 'discountPropagateToCost' | 'extraChargesPropagateToCost'>,
): { subtotal: number; discount: number; charges: number } {
  const { subtotal, discount, charges } = computePoTotal(order);
  return {
    subtotal,
    discount: order.discountPropagateToCost ? discount : 0,
    charges: order.extraChargesPropagateToCost ? charges : 0,
  };
}

/** The final cost of a unit of an ordered line, with its share of discount and charges. */
export function landedUnitCost(
  line: Pick<PurchaseOrderItem, 'quantity' | 'unitCost'>,
  subtotal: number,
  discount: number,
  charges: number,
): number {
  const cost = lineCost(line);
  const quantity = numberOrZero(line.quantity);
  if (cost <= 0 || quantity <= 0) return numberOrZero(line.unitCost);
  const share = subtotal > 0 ? cost / subtotal : 0;
  return Math.max(0, (cost - discount * share + charges * share) / quantity);
}
