import { and, desc, eq, sql } from 'drizzle-orm';
import {
  categoriesTable as c,
  orderItemsTable as i,
  ordersTable as o,
  productsTable as p,
} from '../../database/schema/index.ts';
import { withoutRoundingNoise } from '../../domain/numbers.ts';
import type { TopProduct } from '../../domain/reports/dashboard.ts';
import type { ProductSalesRow } from '../../domain/reports/productSales.ts';
import { belongsToAccount } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';
import { piecesPerUnit } from '../sales/orderRecords.ts';
import { type ReportRange, soldOrders } from './soldOrders.ts';

const pieces = sql<number>`total(${i.quantity} * ${piecesPerUnit})`;
const revenue = sql<number>`total(${i.subtotal})`;
/** SQL: what the sold goods had cost, returned ones included. */
export const costOfGoods = sql<number>`total(${i.costPrice} * ${i.quantity} * ${piecesPerUnit})`;
/** SQL: what the returned goods had cost. */
export const costReturned = sql<number>`total(${i.costPrice} * ${i.refundedQty} * ${piecesPerUnit})`;

/** The ten products of which most pieces were sold. */
export async function topProducts(work: Work, range: ReportRange): Promise<TopProduct[]> {
  const products = await work.db
    .select({
      productId: i.productId,
      productName: i.productName,
      pieces,
      totalRevenue: revenue,
      cost: costOfGoods,
    })
    .from(o)
    .innerJoin(i, eq(i.orderId, o.id))
    .where(soldOrders(work, range))
    .groupBy(i.productId, i.productName)
    .orderBy(desc(pieces))
    .limit(10);
  return products.map(({ pieces, cost, ...product }) => ({
    ...product,
    totalQty: wholePieces(pieces),
    totalProfit: withoutRoundingNoise(product.totalRevenue - cost),
  }));
}

/** Cuts off parts of a piece, after removing rounding noise: ten times 0.1 is one piece. */
const wholePieces = (pieces: number): number => Math.trunc(withoutRoundingNoise(pieces));

/** The products that were sold, by revenue, the highest first. */
export async function productSales(work: Work, range: ReportRange): Promise<ProductSalesRow[]> {
  // Adds up the lines first, so that the category is not looked up for every line.
  const sold = work.db
    .select({
      productId: i.productId,
      productName: i.productName,
      pieces: pieces.as('pieces'),
      refunded: sql<number>`total(${i.refundedQty} * ${piecesPerUnit})`.as('refunded'),
      revenue: revenue.as('revenue'),
      cost: costOfGoods.as('cost'),
    })
    .from(o)
    .innerJoin(i, eq(i.orderId, o.id))
    .where(soldOrders(work, range))
    .groupBy(i.productId, i.productName)
    .as('sold');
  const products = await work.db
    .select({
      productId: sold.productId,
      productName: sold.productName,
      category: c.name,
      pieces: sold.pieces,
      refunded: sold.refunded,
      revenue: sold.revenue,
      cost: sold.cost,
    })
    .from(sold)
    .leftJoin(p, and(eq(p.id, sold.productId), belongsToAccount(work, p)))
    .leftJoin(c, and(eq(c.id, p.categoryId), belongsToAccount(work, c)))
    .orderBy(desc(sold.revenue));
  return products.map(({ category, pieces, refunded, ...product }) => {
    const profit = withoutRoundingNoise(product.revenue - product.cost);
    return {
      ...product,
      category: category ?? 'Uncategorized',
      qtySold: wholePieces(pieces),
      refundedQty: wholePieces(refunded),
      profit,
      marginPct: product.revenue > 0 ? (profit / product.revenue) * 100 : 0,
    };
  });
}
