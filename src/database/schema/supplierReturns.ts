import { desc, isNotNull } from 'drizzle-orm';
import { index, integer, sqliteTable, text, uniqueIndex } from 'drizzle-orm/sqlite-core';
import type { SupplierReturn } from '../../domain/catalog/supplierReturns.ts';
import { accountId } from './accountId.ts';
import { createdAt, decimal, id, instant, updatedAt } from './columns.ts';
import { productsTable } from './products.ts';
import { suppliersTable } from './suppliers.ts';

/** Claims against suppliers for returned or bad goods. */
export const supplierReturnsTable = sqliteTable(
  'supplier_returns',
  {
    id: id(),
    syncId: text('sync_id').notNull(),
    orvekAccountId: accountId(),
    productId: integer('product_id')
      .notNull()
      .references(() => productsTable.id, { onDelete: 'cascade' }),
    productSyncId: text('product_sync_id'),
    branchId: integer('branch_id'),
    productName: text('product_name').notNull(),
    quantity: integer('quantity').notNull(),
    unitCost: decimal('unit_cost'),
    totalValue: decimal('total_value'),
    supplierId: integer('supplier_id').references(() => suppliersTable.id, { onDelete: 'set null' }),
    supplierSyncId: text('supplier_sync_id'),
    supplierName: text('supplier_name'),
    type: text('type').$type<SupplierReturn['type']>().notNull(),
    reason: text('reason').$type<SupplierReturn['reason']>().notNull(),
    notes: text('notes'),
    stockAdjustmentId: integer('stock_adjustment_id'),
    status: text('status', { enum: ['pending', 'replaced', 'refunded', 'written_off'] })
      .notNull()
      .default('pending'),
    refundAmount: decimal('refund_amount'),
    replacedQty: integer('replaced_qty'),
    settlementNotes: text('settlement_notes'),
    settledAt: instant('settled_at'),
    settledBy: integer('settled_by'),
    settledByName: text('settled_by_name'),
    createdBy: integer('created_by'),
    createdByName: text('created_by_name'),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    uniqueIndex('supplier_returns_sync_id_idx').on(t.syncId),
    index('supplier_returns_product_idx').on(t.productId),
    index('supplier_returns_tenant_status_created_idx').on(t.orvekAccountId, t.status, desc(t.createdAt)),
    index('supplier_returns_tenant_supplier_idx').on(t.orvekAccountId, t.supplierId).where(isNotNull(t.supplierId)),
  ],
);
