import { and, between, eq, type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';

/**
 * The condition for rows with this reference number of an e-wallet payment. In a long number, spaces after the third
 * digit don't matter, because one cashier types "5021 234 567890" as the customer's phone shows it, and another one
 * "5021234567890".
 */
export function hasReference(column: SQLiteColumn, reference: string): SQL | undefined {
  if (!/^[\d ]{8,}$/.test(reference)) return eq(column, reference);
  const digits = reference.replaceAll(' ', '');
  const start = digits.slice(0, 3);
  // An index can't find the result of `replace`, only how a number begins. The colon comes after all digits.
  return and(between(column, start, `${start}:`), eq(sql`replace(${column}, ' ', '')`, digits));
}
