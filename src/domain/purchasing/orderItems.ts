import type { ProductRecord } from '../catalog/products.ts';
import type { PurchaseOrderItem } from './purchaseOrders.ts';
import { orderedLines } from './receiving.ts';

type Items = readonly PurchaseOrderItem[];

/** Of how many pieces its wholesale unit consists; nothing for goods that come one by one. */
function packing({ packsPerUnit, wholesaleUnit }: ProductRecord) {
  return packsPerUnit > 1 ? { packsPerUnit, wholesaleUnit } : {};
}

const lineOf = (product: ProductRecord, quantity: number): PurchaseOrderItem => ({
  productId: product.id,
  productName: product.name,
  quantity,
  unitCost: product.costPrice,
  orderMode: 'retail',
  ...packing(product),
});

/** One more of each; what has no line gets one. */
export function addProducts(items: Items, products: readonly ProductRecord[]): PurchaseOrderItem[] {
  const lines = [...items];
  for (const product of products) {
    const [line] = orderedLines(lines, [{ productId: product.id }]);
    if (line) lines[lines.indexOf(line)] = { ...line, quantity: (line.quantity || 1) + 1 };
    else lines.push(lineOf(product, 1));
  }
  return lines;
}

/** Another product in a line: as many of it, at its own cost. */
export const withProduct = ({ quantity }: PurchaseOrderItem, product: ProductRecord): PurchaseOrderItem =>
  lineOf(product, quantity);

/** By the piece or by the case. The cost follows as long as nobody has typed another one; the quantity stays. */
export function withOrderMode(
  line: PurchaseOrderItem,
  product: ProductRecord,
  orderMode: PurchaseOrderItem['orderMode'],
): PurchaseOrderItem {
  const packsPerUnit = product.packsPerUnit || 1;
  const [piece, unit] = [product.costPrice, product.costPrice * packsPerUnit];
  const [before, after] = orderMode === 'wholesale' ? [piece, unit] : [unit, piece];
  const unitCost = Math.abs(line.unitCost - before) < 0.01 ? after : line.unitCost;
  return { ...line, orderMode, unitCost, packsPerUnit, wholesaleUnit: product.wholesaleUnit || 'box' };
}
