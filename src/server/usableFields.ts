import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { isImage, texts } from '../api/frame/fields.ts';
import { cashFundsTable, posSettingsTable, productsTable } from '../database/schema/index.ts';
import type { ArrivingRecord } from '../database/sync/arrivingRows.ts';

/** A record of a device, without what a request could not have stored either: each till reads it. */
export function usableFields(table: SQLiteTable, record: ArrivingRecord): ArrivingRecord {
  const checked = Object.entries(CHECKS.get(table) ?? {}).flatMap(([field, check]) =>
    record[field] === undefined ? [] : [[field, check(record[field])]],
  );
  return checked.length > 0 ? { ...record, ...Object.fromEntries(checked) } : record;
}

const CHECKS = new Map<SQLiteTable, Record<string, (value: unknown) => unknown>>([
  [productsTable, { barcodes: texts, retailBarcodes: texts, wholesaleBarcodes: texts, imageUrl: picture(null) }],
  [cashFundsTable, { adjustments: entries, ewalletAdjustments: entries, ewalletOpenings: entries }],
  [posSettingsTable, { customLogoBase64: picture('') }],
]);

function entries(value: unknown): unknown[] {
  return Array.isArray(value) ? value.filter((entry) => entry instanceof Object) : [];
}

function picture(none: null | '') {
  return (value: unknown) => (typeof value === 'string' && isImage(value) ? value : none);
}
