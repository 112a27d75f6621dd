import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import type { Promotion } from '../../domain/catalog/promotions.ts';
import { accountId } from './accountId.ts';
import { createdAt, decimal, flag, id, updatedAt } from './columns.ts';
import { productsTable } from './products.ts';

/** Price rules and points multipliers. */
export const promotionsTable = sqliteTable(
  'promotions',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: accountId(),
    productId: integer('product_id')
      .notNull()
      .references(() => productsTable.id, { onDelete: 'cascade' }),
    kind: text('kind').$type<Promotion['kind']>().notNull().default('single'),
    /** A JSON list, read and written as text. */
    bundleProductSyncIds: text('bundle_product_sync_ids'),
    bundleName: text('bundle_name'),
    pointsMultiplier: decimal('points_multiplier').notNull().default('1'),
    priceType: text('price_type').$type<Promotion['priceType']>().notNull().default('piece'),
    minQty: integer('min_qty').notNull().default(2),
    discountType: text('discount_type').$type<Promotion['discountType']>().notNull().default('percent'),
    discountValue: decimal('discount_value').notNull(),
    /** Null if no tier is needed. */
    loyaltyTierRequirement: text('loyalty_tier_requirement').$type<Promotion['loyaltyTierRequirement']>(),
    active: flag('active').notNull().default(true),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    index('promotions_sync_id_idx').on(t.orvekAccountId, t.syncId),
    index('promotions_product_idx').on(t.productId),
  ],
);
