import { figure, sum, withoutNoise } from '../numbers.ts';
import type { PurchaseOrder, PurchaseOrderItem } from './purchaseOrders.ts';

type Priced = Pick<PurchaseOrder, 'items' | 'discountAmount' | 'discountType' | 'extraCharges'>;

/** What an order costs, by its lines. */
export function computePoTotal({ items, extraCharges, ...discount }: Priced) {
  const subtotal = orderedCost(items);
  return { subtotal, ...totalOf(subtotal, { extraCharges, ...discount }) };
}

export const orderedCost = (items: readonly PurchaseOrderItem[]): number => withoutNoise(sum(items, lineCost));

const lineCost = ({ quantity, unitCost }: Pick<PurchaseOrderItem, 'quantity' | 'unitCost'>) =>
  figure(quantity) * figure(unitCost);

/** The same for goods of another value, such as those that have arrived. */
export function totalOf(
  subtotal: number,
  { discountAmount, discountType, extraCharges }: Omit<Priced, 'items'>,
): { discount: number; charges: number; total: number } {
  const discount = supplierDiscountAmount(subtotal, discountAmount, discountType);
  const charges = sum(extraCharges, ({ amount }) => figure(amount));
  return { discount, charges, total: withoutNoise(Math.max(0, subtotal - discount + charges)) };
}

/** A percentage may be above 100; an amount takes off the subtotal at most. */
export function supplierDiscountAmount(subtotal: number, value: number, type: PurchaseOrder['discountType']): number {
  if (!(value > 0)) return 0;
  return Math.max(0, type === 'percent' ? (subtotal * value) / 100 : Math.min(value, subtotal));
}

/** What raises and lowers the cost of an order's goods, beside their prices. */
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

/** What a unit of an ordered line has cost in the end: the line bears its share of the discount and the charges. */
export function landedUnitCost(
  line: Pick<PurchaseOrderItem, 'quantity' | 'unitCost'>,
  subtotal: number,
  discount: number,
  charges: number,
): number {
  const cost = lineCost(line);
  const quantity = figure(line.quantity);
  if (cost <= 0 || quantity <= 0) return figure(line.unitCost);
  const share = subtotal > 0 ? cost / subtotal : 0;
  return Math.max(0, (cost - discount * share + charges * share) / quantity);
}
