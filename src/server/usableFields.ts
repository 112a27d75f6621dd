import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { isImage, texts } from '../api/frame/fields.ts';
import { assertSaneMoney } from '../api/frame/moneyGuard.ts';
import { assertSaneGoods } from '../api/purchasing/purchaseOrderForm.ts';
import {
  birTerminalsTable,
  cashFundsTable,
  closingReportsTable,
  pendingCartsTable,
  posSettingsTable,
  productsTable,
  purchaseOrdersTable,
  recurringBillsTable,
  stockTakeSessionsTable,
  stockTransfersTable,
} from '../database/schema/index.ts';
import { type ArrivingRecord, timeIn } from '../database/sync/arrivingRows.ts';
import { isPeriod } from '../domain/purchasing/recurringBills.ts';

/**
 * A record of a device, without what a request could not have stored either: each till reads it. Amounts that must be a
 * slip are refused.
 */
export function usableFields(table: SQLiteTable, record: ArrivingRecord): ArrivingRecord {
  const checked = Object.entries(CHECKS.get(table) ?? {}).flatMap(([field, check]) =>
    record[field] === undefined ? [] : [[field, check(record[field])]],
  );
  return checked.length > 0 ? { ...record, ...Object.fromEntries(checked) } : record;
}

const CHECKS = new Map<SQLiteTable, Record<string, (value: unknown) => unknown>>([
  [
    productsTable,
    {
      barcodes: texts,
      retailBarcodes: texts,
      wholesaleBarcodes: texts,
      imageUrl: picture(null),
      costPrice: money('Cost price'),
      pricePiece: money('Retail price'),
      priceWholesale: money('Wholesale price'),
    },
  ],
  [birTerminalsTable, { birValidUntil: timeIn }],
  [cashFundsTable, { adjustments: entries, ewalletAdjustments: entries, ewalletOpenings: entries }],
  [closingReportsTable, { snapshot: fields }],
  [pendingCartsTable, { items: entries }],
  [
    posSettingsTable,
    {
      customLogoBase64: picture(''),
      expenseCategories: texts,
      ewalletAccounts: entries,
      knownDevices: entries,
      birValidUntil: timeIn,
    },
  ],
  [
    purchaseOrdersTable,
    {
      items: goods,
      receivedItems: orNull(goods),
      pendingReceiveItems: orNull(goods),
      extraCharges: entries,
      paymentSplits: orNull(entries),
      totalCost: money('Order total'),
      discountAmount: money('Supplier discount'),
    },
  ],
  [recurringBillsTable, { lastGeneratedPeriod: (value) => (isPeriod(value) ? value : null) }],
  [stockTakeSessionsTable, { counts }],
  [stockTransfersTable, { items: entries }],
]);

function entries(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter((entry) => entry instanceof Object) : [];
}

function fields(value: unknown): object {
  return value instanceof Object && !Array.isArray(value) ? value : {};
}

function counts(value: unknown): object {
  const counted = Object.entries(fields(value)).filter(([, count]) => Number.isFinite(Object(count).qty));
  return Object.fromEntries(counted);
}

function goods(value: unknown): object[] {
  const lines = entries(value);
  for (const { productName, quantity, receivedQty, unitCost } of lines) {
    assertSaneGoods(String(productName), receivedQty ?? quantity, unitCost);
  }
  return lines;
}

function orNull<T>(check: (value: unknown) => T) {
  return (value: unknown): T | null => (value === null ? null : check(value));
}

function money(label: string) {
  return (value: unknown) => {
    assertSaneMoney(value, label);
    return value;
  };
}

function picture(none: null | '') {
  return (value: unknown) => (typeof value === 'string' && isImage(value) ? value : none);
}
