import { setImmediate } from 'node:timers/promises';
import { type Column, getTableColumns, getTableName } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { strToU8, Zip, ZipDeflate } from 'fflate';
import { OWED_SQL } from '../api/customers/debts.ts';
import { requireRight } from '../api/frame/guards.ts';
import { longRead } from '../api/frame/longRead.ts';
import { Router } from '../api/frame/router.ts';
import type { Work } from '../api/frame/work.ts';
import type { SqlValue } from '../database/database.ts';
import {
  birTerminalsTable,
  bugReportsTable,
  cashFundsTable,
  closingReportsTable,
  customerDisplayAdsTable,
  customersTable,
  orderItemsTable,
  ordersTable,
  posSettingsTable,
  productsTable,
  usersTable,
  zReadingsTable,
} from '../database/schema/index.ts';
import { parentsOf } from '../database/sync/parents.ts';
import { PUSHED_TABLES } from '../database/sync/steps.ts';
import { csvCell } from '../domain/csv.ts';
import { balanceOf } from '../domain/customers/customers.ts';
import { utcDay } from '../domain/dates.ts';
import { withoutRoundingNoise } from '../domain/numbers.ts';
import { capitalized } from '../domain/texts.ts';
import { StreamedAnswer } from './requests.ts';

/** Exports the data of the shop as tables, for use in other programs. */
export const exportAll = Router();

exportAll.get('/all', requireRight('runTheStore'), longRead, (req, res) => {
  const name = `orvek-export-${localTime(Date.now()).slice(0, 10)}.zip`;
  res.setHeader('content-disposition', `attachment; filename="${name}"`);
  res.json<unknown>(new StreamedAnswer(zipOf(req), 'application/zip'));
});

const TABLES: readonly SQLiteTable[] = [...PUSHED_TABLES.values(), orderItemsTable].filter(
  (table) => table !== bugReportsTable,
);

/** A ZIP with a file for each of `TABLES` that has rows. It is made in parts, and other requests run in between. */
async function* zipOf(work: Work): AsyncGenerator<Uint8Array> {
  const packed: Uint8Array[] = [];
  const zip = new Zip((error, part) => {
    if (error) throw error;
    packed.push(part);
  });
  for (const table of TABLES) {
    let file: ZipDeflate | undefined;
    for await (const lines of linesOf(work, table)) {
      if (!file) {
        file = new ZipDeflate(`${getTableName(table).replace(/^pos_/, '').replaceAll('_', '-')}.csv`, { level: 3 });
        // A ZIP stores times without a zone, so the file gets the shop's local time.
        file.mtime = localTime(Date.now());
        zip.add(file);
      }
      file.push(strToU8(lines));
      yield* packed.splice(0);
      await setImmediate();
    }
    file?.push(new Uint8Array(), true);
  }
  zip.end();
  yield* packed;
}

const ROWS_AT_ONCE = 250;

/** Yields a table as CSV text, some rows at a time. */
async function* linesOf({ sql, orvekAccountId }: Work, table: SQLiteTable): AsyncGenerator<string> {
  const name = getTableName(table);
  // Order lines don't name the account, so they are found by their orders.
  const [source, key] = table === orderItemsTable ? [getTableName(ordersTable), 'order_id'] : [name, 'id'];
  const ids = await sql.all(`SELECT id FROM ${source} WHERE orvek_account_id = ? ORDER BY id`, [orvekAccountId]);
  const columns = columnsOf(table);
  const text = `SELECT ${columns.map((column) => column.sql)} FROM ${name} t
    WHERE ${key} IN (SELECT value FROM json_each(?)) ORDER BY ${key}, id`;
  for (let at = 0; at < ids.length; at += ROWS_AT_ONCE) {
    const rows = await sql.all(text, [JSON.stringify(ids.slice(at, at + ROWS_AT_ONCE).flat())]);
    const lines = rows.map((row) => lineOf(row.map((value, place) => columns[place]!.write(value))));
    // Without the byte order mark spreadsheets read ñ and ₱ wrongly.
    yield (at === 0 ? `\uFEFF${lineOf(columns.map(({ heading }) => heading))}` : '') + lines.join('');
  }
}

const lineOf = (cells: readonly string[]): string => `${cells.map((cell) => csvCell(cell)).join()}\r\n`;

interface ExportedColumn {
  heading: string;
  sql: string;
  write(value: SqlValue): string;
}

function columnsOf(table: SQLiteTable): ExportedColumn[] {
  const columns = getTableColumns(table);
  const stored = Object.entries(columns).flatMap(([field, column]) => {
    if (INTERNAL.test(field) || TOO_LONG.includes(column)) return [];
    const own = {
      heading: wordsOf(field),
      sql: `t."${column.name}"`,
      write: writerOf(column),
      ...AS_SHOWN.get(column),
    };
    const parent = parentsOf(table).find((named) => named.field === field)?.table;
    const nameField = field.replace(/Id$/, 'Name');
    const named = parent && getTableColumns(parent)[parent === usersTable ? 'fullName' : 'name'];
    if (!named || nameField in columns) return own;
    // Checks the account too, because an imported id may belong to another business's row.
    const sql = `(SELECT p."${named.name}" FROM ${getTableName(parent)} p
      WHERE p.id = t."${column.name}" AND p.orvek_account_id = t.orvek_account_id)`;
    return [own, { heading: wordsOf(nameField), sql, write: writeText }];
  });
  return table === customersTable ? [...stored, BALANCE] : stored;
}

/**
 * Fields that are not exported, such as sync ids and password hashes. An e-wallet account has no other id: the export
 * needs it to show which account got the money. Its name is in the settings.
 */
const INTERNAL =
  /^(orvekAccountId|configUpdatedAt|birTerminalsMigratedAt)$|((?<!^ewalletAccount)syncId|hash|token|sha256)$/i;

/** Pictures and printed pages don't fit into a cell. */
const TOO_LONG: readonly Column[] = [
  productsTable.imageUrl,
  posSettingsTable.customLogoBase64,
  customerDisplayAdsTable.imageData,
  closingReportsTable.htmlReport,
  zReadingsTable.htmlReport,
];

/** Days that are stored as times in plain number columns, so the column type doesn't show it. */
const DAYS: readonly Column[] = [posSettingsTable.birValidUntil, birTerminalsTable.birValidUntil];

const BALANCE: ExportedColumn = {
  heading: 'Balance',
  sql: `(SELECT ${OWED_SQL} FROM customer_ledger
    WHERE orvek_account_id = t.orvek_account_id AND customer_id = t.id)`,
  write: (owed) => balanceOf(Number(owed)).toFixed(2),
};

/** Columns that are exported as the screens show them, not as they are stored, so that sums agree with the screens. */
const AS_SHOWN = new Map<Column, Omit<ExportedColumn, 'heading'>>([
  [ordersTable.status, { sql: `iif(t.voided_at IS NULL, t.status, 'voided')`, write: writeText }],
  // The `date` of these two tables is a day of the UTC calendar. The shop's day is taken from a time instead.
  [cashFundsTable.date, { sql: 'coalesce(t.open_time, t.created_at)', write: writeDay }],
  [closingReportsTable.date, { sql: 't.closed_at', write: writeDay }],
]);

/** Makes the heading of a column from the name of its field: "pricePiece" becomes "Price piece". */
function wordsOf(field: string): string {
  return capitalized(field.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`));
}

function writerOf(column: Column): (value: SqlValue) => string {
  const { dataType } = column;
  if (DAYS.includes(column)) return (time) => utcDay(time === null ? null : Number(time)) ?? '';
  if (dataType === 'date') return (time) => (time === null ? '' : localTime(Number(time)));
  if (dataType === 'boolean') return (flag) => (flag === null ? '' : flag ? 'Yes' : 'No');
  return writeText;
}

function writeText(value: SqlValue): string {
  return String(value ?? '')
    .replace(/data:image\/[^"\s]*/g, '(picture)')
    .replace(NOISY_NUMBER, (number) => String(withoutRoundingNoise(Number(number))));
}

/**
 * Matches numbers with rounding noise, such as 508.79999999999995, also within JSON. They have at least 16 digits.
 * Shorter numbers don't match, because they may be reference numbers. `(?<!\d)` keeps the search linear: without it, a
 * long run of digits is searched again from each of its digits.
 */
const NOISY_NUMBER = /-?(?<!\d)(?=[\d.]{17})\d+\.\d{7,}(e-\d+)?/g;

function writeDay(time: SqlValue): string {
  return localTime(Number(time)).slice(0, 10);
}

/** Writes a time as "2026-12-23 18:40:00", in the shop's time zone. Spreadsheets recognize this form. */
function localTime(time: number): string {
  const MANILA = 8 * 3_600_000;
  return new Date(time + MANILA).toISOString().slice(0, 19).replace('T', ' ');
}
