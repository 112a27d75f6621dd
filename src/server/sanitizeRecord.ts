import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { withoutExcessBarcodes } from '../api/catalog/productForm.ts';
import { promotionKind } from '../api/catalog/promotionForm.ts';
import { isImage, textsOfList } from '../api/frame/fields.ts';
import { assertSaneMoney } from '../api/frame/moneyGuard.ts';
import { assertSaneGoods } from '../api/purchasing/purchaseOrderForm.ts';
import * as schema from '../database/schema/index.ts';
import { type ArrivingRecord, readRecordTime } from '../database/sync/arrivingRows.ts';
import type { JsonField } from '../database/sync/steps.ts';
import { isCalendarDay } from '../domain/dates.ts';
import { isKeptPay } from '../domain/payroll/keptPay.ts';
import { isPeriod } from '../domain/purchasing/recurringBills.ts';
import type { KnownDevice } from '../domain/store/settings.ts';

/**
 * Replaces values in a sent record that no request could have stored, because other devices may read it. Throws if an
 * amount is so large that it must be a typing error.
 */
export function sanitizeRecord(table: SQLiteTable, record: ArrivingRecord): ArrivingRecord {
  const checked = Object.entries(checksOf.get(table) ?? {}).flatMap(([field, check]) =>
    record[field] === undefined ? [] : [[field, check(record[field])]],
  );
  return checked.length > 0 ? { ...record, ...Object.fromEntries(checked) } : record;
}

type Check = (value: unknown) => unknown;
/** The two tables that are left out are not synced. */
type Tables = Omit<typeof schema, 'sessionTable' | 'syncOutboxTable'>;

/** The database doesn't check JSON, so synced JSON columns need a check. The types don't match if one is missing. */
const CHECKS: {
  [Name in keyof Tables as JsonField<Tables[Name]> extends never ? never : Name]: Record<
    JsonField<Tables[Name]>,
    Check
  >;
} & { [Name in keyof Tables]?: { [Field in keyof Tables[Name]]?: Check } } = {
  attendanceRecordsTable: { dayBucket: (value) => (isCalendarDay(value) ? value : null) },
  // These can be anything, because the audit trail and the Z-reading accept any value.
  auditLogTable: { beforeValue: (value) => value, afterValue: (value) => value },
  birTerminalsTable: { birValidUntil: readRecordTime },
  cashFundsTable: { adjustments: entries, ewalletAdjustments: entries, ewalletOpenings: entries },
  closingReportsTable: { snapshot: fields },
  customerLedgerTable: { amount: money('Amount') },
  loyaltyLedgerTable: { points: money('Points') },
  payrollPaymentsTable: { kept: (value) => (isKeptPay(value) ? value : null) },
  pendingCartsTable: { items: entries },
  posSettingsTable: {
    customLogoBase64: picture(''),
    expenseCategories: textsOfList,
    ewalletAccounts: entries,
    knownDevices: devicesIn,
    birValidUntil: readRecordTime,
  },
  productsTable: {
    barcodes: withoutExcessBarcodes,
    retailBarcodes: withoutExcessBarcodes,
    wholesaleBarcodes: withoutExcessBarcodes,
    suppliers: (value) => (Array.isArray(value) ? value : []),
    imageUrl: picture(null),
    costPrice: money('Cost price'),
    pricePiece: money('Retail price'),
    priceWholesale: money('Wholesale price'),
  },
  promotionsTable: { kind: promotionKind },
  purchaseOrdersTable: {
    items: goods,
    receivedItems: orNull(goods),
    pendingReceiveItems: orNull(goods),
    extraCharges: entries,
    paymentSplits: orNull(entries),
    totalCost: money('Order total'),
    discountAmount: money('Supplier discount'),
  },
  recurringBillsTable: { lastGeneratedPeriod: (value) => (isPeriod(value) ? value : null) },
  stockTakeSessionsTable: { counts },
  stockTransfersTable: { items: entries },
};

const tables = new Map<string, SQLiteTable>(Object.entries(schema));
const checksOf = new Map(Object.entries(CHECKS).map(([name, checks]) => [tables.get(name), checks]));

function entries(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter((entry) => entry instanceof Object) : [];
}

function fields(value: unknown): object {
  return value instanceof Object && !Array.isArray(value) ? value : {};
}

function counts(value: unknown): object {
  const isCounted = ([, count]: [string, unknown]) => {
    const { qty, countedAt } = Object(count);
    // The store server's steady clock starts from these times, so an invalid one would break it.
    return Number.isFinite(qty) && typeof countedAt === 'number' && readRecordTime(countedAt) !== null;
  };
  return Object.fromEntries(Object.entries(fields(value)).filter(isCounted));
}

/** The devices of a list that have an id and a name. */
export function devicesIn(value: unknown): KnownDevice[] {
  const isText = (field: unknown) => typeof field === 'string' && field !== '';
  return entries(value).filter(
    (device): device is Record<string, unknown> & KnownDevice => isText(device.id) && isText(device.name),
  );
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
