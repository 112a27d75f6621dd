import type { ProductRecord } from '../catalog/products.ts';
import { toCentavos } from '../money.ts';
import { withoutRoundingNoise } from '../numbers.ts';
import type { PurchaseOrderItem } from './purchaseOrders.ts';
import { matchOrderedLines } from './receiving.ts';

type Items = readonly PurchaseOrderItem[];

/** The wholesale unit of a product and its number of pieces. Empty if the product is only bought by the piece. */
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

/** Adds a line for each product, or raises the quantity of the line that it has. */
export function addProducts(items: Items, products: readonly ProductRecord[]): PurchaseOrderItem[] {
  const lines = [...items];
  for (const product of products) {
    const [line] = matchOrderedLines(lines, [{ productId: product.id }]);
    if (line) lines[lines.indexOf(line)] = { ...line, quantity: withoutRoundingNoise((line.quantity || 1) + 1) };
    else lines.push(lineOf(product, 1));
  }
  return lines;
}

/** Replaces the product of a line. The quantity stays, the cost is that of the new product. */
export const withProduct = ({ quantity }: PurchaseOrderItem, product: ProductRecord): PurchaseOrderItem =>
  lineOf(product, quantity);

/**
 * Switches a line between pieces and wholesale units. The quantity stays. The cost is converted, unless somebody has
 * typed another cost. The cost of a wholesale unit is in whole centavos, as on a bill.
 */
export function withOrderMode(
  line: PurchaseOrderItem,
  product: ProductRecord,
  orderMode: PurchaseOrderItem['orderMode'],
): PurchaseOrderItem {
  const packsPerUnit = product.packsPerUnit || 1;
  const [piece, unit] = [product.costPrice, toCentavos(product.costPrice * packsPerUnit) / 100];
  const [before, after] = orderMode === 'wholesale' ? [piece, unit] : [unit, piece];
  const unitCost = Math.abs(line.unitCost - before) < 0.01 ? after : line.unitCost;
  return { ...line, orderMode, unitCost, packsPerUnit, wholesaleUnit: product.wholesaleUnit || 'box' };
}
