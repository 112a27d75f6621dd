import { readFileSync } from 'node:fs';
import { type Column, eq, getTableColumns, getTableName, is } from 'drizzle-orm';
import { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import * as schema from '../database/schema/index.ts';
import { PUSHED_TABLES } from '../database/sync/steps.ts';
import { instantOn } from '../domain/dates.ts';
import { reasonOfLoad } from '../domain/register/register.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from './testing.ts';

const TODAY = '2026-06-15';
const NOW = instantOn(TODAY, '18:00').getTime();

/**
 * The first id that `fillTables` gives each business. Most tables get rows of the other business before, between and
 * after those of the shop, so that a query without the account finds one, however it sorts.
 */
const [THEIRS, OWN] = [11, 30];

let shop: TestShop;
let admin: TestBrowser;
beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  shop = await startTestShop();
  // Some rows of the shop name records that only the other business has.
  await shop.database.exec('PRAGMA foreign_keys = OFF');
  const pay = { payType: 'daily', payRate: '500', paySchedule: 'weekly_1' } as const;
  const person = { id: OWN, positionId: OWN, branchId: OWN, createdAt: new Date(NOW) };
  admin = await shop.signedIn('admin', { ...person, ...pay });
});
afterAll(async () => {
  vi.useRealTimers();
  await shop.close();
});

/**
 * Routes that return the same with and without the rows of this test, so the test proves nothing about them. A new
 * route that lists rows does not belong here: give its columns a value in `VALUES` that the route looks for.
 */
const SILENT = [
  '/api/orvek/me',
  '/api/auth/me',
  '/api/products/diag',
  '/api/admin/diagnose-email',
  '/api/attendance/schedule-lock-check',
  '/api/thirteenth-month/export.csv',
  '/api/products/changes',
];

test('no answer to a business changes when another business has rows in every table', async () => {
  const empty = await askEverything();
  // The first request for the settings has stored a row.
  await shop.db.delete(schema.posSettingsTable);
  await fillTables(2);
  const own = await askEverything();
  const showsRows = (path: string) =>
    own.get(path)?.some((answer, at) => answer.startsWith('200') && answer !== empty.get(path)?.[at]);
  // An error or an empty list could not show rows of another business either.
  expect([...own.keys()].filter((path) => !showsRows(path))).toEqual(SILENT);

  await shop.stranger();
  await fillTables(3);
  const now = await askEverything();
  expect([...own.keys()].filter((path) => `${now.get(path)}` !== `${own.get(path)}`)).toEqual([]);
});

test('nothing that another business sends changes a row, even if it knows all ids', async () => {
  await fillTables(2);
  await fillTables(3);
  const before = await rowsOfShop();
  const changes = [...PUSHED_TABLES.keys()].flatMap((name) => before.get(name)!.flatMap((row) => changesOf(name, row)));
  await push(3, changes);
  expect(await rowsOfShop()).toEqual(before);
  // The same changes work when the shop itself sends them.
  await push(2, changes);
  const after = await rowsOfShop();
  const isSame = (name: string) => JSON.stringify(after.get(name)) === JSON.stringify(before.get(name));
  expect([...PUSHED_TABLES.keys()].filter(isSame)).toEqual([]);
});

async function fillTables(orvekAccountId: number): Promise<void> {
  const [first, length] = orvekAccountId === 2 ? [OWN, 16] : [THEIRS, 35];
  for (const table of Object.values(schema)) {
    if (!is(table, SQLiteTable)) continue;
    const columns = Object.entries(getTableColumns(table));
    const rows = Array.from({ length }, (_, at) => {
      const fields = columns.map(([field, column], place) => [field, fitting(field, column, first + 2 * at, place)]);
      return { ...Object.fromEntries(fields), orvekAccountId };
    });
    await shop.db.insert(table).values(rows).onConflictDoNothing();
  }
}

/** A value for a column, chosen by its type and name, so that a new table needs no line here. */
function fitting(field: string, column: Column, id: number, place: number): unknown {
  const { dataType, enumValues, notNull } = column;
  // The shop's first row has true flags and names the shop's records. The others vary, the same way in each run.
  const isPlain = id === OWN || Math.sin(id * 100 + place) > 0;
  if (field in VALUES) return VALUES[field];
  // Payments and items belong to the same business as their order or payroll.
  if (/^(id|poId|runId|orderId)$/.test(field)) return id;
  if (/deviceId$/i.test(field)) return isPlain ? admin.deviceId : `${id}`;
  if (enumValues?.length) return enumValues[(id >> 1) % enumValues.length];
  if (dataType === 'boolean') return isPlain;
  if (dataType === 'json') return [ENTRY];
  if (dataType === 'number') return !/Id$|By$/.test(field) ? 1 + (id % 2) : isPlain ? OWN : THEIRS;
  const hour = /clockIn$/i.test(field) ? '08:00' : /clockOut$/i.test(field) ? '17:00' : undefined;
  if (dataType === 'date') {
    if (!notNull && isPlain) return null;
    return hour ? instantOn(TODAY, hour) : new Date(NOW - 3_600_000 + place * 60_000 + id * 1000);
  }
  if (hour) return hour;
  if (/date|bucket$/i.test(field)) return TODAY;
  if (typeof column.default === 'string') return column.default === '0' ? '1' : column.default;
  return `${id}`;
}

const ENTRY = { id: `${OWN}`, accountId: `${OWN}`, productId: OWN, quantity: 1, amount: 1, time: new Date(NOW) };

/** Values of columns whose type does not say what queries look for. */
const VALUES: Record<string, unknown> = {
  year: 2026,
  method: 'fund',
  paymentMethod: 'cash',
  mode: 'include',
  reason: 'expired',
  deltaQty: -1,
  totalCost: '100',
  imageUrl: 'data:image/png;base64,AAAA',
  imageData: 'data:image/png;base64,AAAA',
  barcodes: [`${OWN}`],
  retailBarcodes: [],
  wholesaleBarcodes: [],
  expenseCategories: [],
  adjustments: [ENTRY, { ...ENTRY, type: 'expense' }, { ...ENTRY, reason: reasonOfLoad('1') }],
  counts: { [OWN]: { productId: OWN, counted: 1 } },
  kept: null,
};

/** Asks every GET route in `routes.txt` about rows of the shop, and about rows that only the other business has. */
async function askEverything(): Promise<Map<string, string[]>> {
  const lines = readFileSync(new URL('routes.txt', import.meta.url), 'utf8').split('\n');
  const answers = new Map<string, string[]>();
  for (const path of lines.flatMap((line) => /^GET (\S+)/.exec(line)?.[1] ?? [])) {
    const urls = [path.replace(/:\w+/g, `${OWN}`), filtered(path, OWN), filtered(path, THEIRS)];
    answers.set(path, await Promise.all(urls.map(ask)));
  }
  // The pull comes last, because a request for the settings adds the device to them.
  return answers.set('/api/sync/pull', [await pull()]);
}

async function ask(url: string): Promise<string> {
  const { status, body } = await admin.get(url);
  if (status >= 500) throw new Error(`${url} answered ${status}`);
  return `${status} ${JSON.stringify(body)}`;
}

function filtered(path: string, id: number): string {
  const names = ['userId', 'cashierId', 'accountId', 'branchId', 'productId', 'supplierId', 'provider', 'ref'];
  const filters = { from: TODAY, to: TODAY, year: '2026', deviceId: admin.deviceId };
  const query = new URLSearchParams({ ...filters, ...Object.fromEntries(names.map((name) => [name, `${id}`])) });
  return `${path.replace(/:\w+/g, `${id}`)}?${query}`;
}

/** Returns the data that a new phone gets from the server. */
async function pull(): Promise<string> {
  const { status, body } = await (await pairPhone(2))('pull', { windowDays: 1 });
  return `${status} ${JSON.stringify({ ...body, now: undefined, notedAt: undefined })}`;
}

/** Signs a phone in to a business, and returns a function that sends its requests. */
async function pairPhone(orvekAccountId: number) {
  const askAs = (secret: string) => (path: string, body: object) => {
    const authorization = `Basic ${Buffer.from(`owner${orvekAccountId}@example.com:${secret}`).toString('base64')}`;
    const headers = { authorization, 'x-orvek-device-id': 'phone' };
    return shop.browser().ask('POST', `/api/sync/${path}`, body, headers);
  };
  return askAs((await askAs(PASSWORD)('pull', { tier: 'identity' })).body.syncToken);
}

type BusinessRow = typeof schema.ordersTable.$inferSelect;

/** The shop's rows, by table. */
async function rowsOfShop(): Promise<Map<string, BusinessRow[]>> {
  const found = new Map<string, BusinessRow[]>();
  for (const table of Object.values(schema)) {
    if (!is(table, SQLiteTable) || !('orvekAccountId' in table)) continue;
    const t = table as typeof schema.ordersTable;
    found.set(getTableName(t), await shop.db.select().from(t).where(eq(t.orvekAccountId, 2)));
  }
  return found;
}

/** Changes with each `op` that a phone can send, under the sync id of this row. */
function changesOf(tableName: string, row: BusinessRow): object[] {
  const record = { ...row, updatedAt: NOW + 60_000 };
  const payload = tableName === 'orders' ? { order: record } : record;
  const changes = Object.fromEntries(Object.keys(row).map((field) => [field, null]));
  // These name a shelf of the other business, but the operation id belongs to the shop.
  const goods = { productSyncId: `${THEIRS}`, branchSyncId: `${THEIRS}` };
  return [
    { op: 'insert', payload: { ...payload, wasThere: true } },
    { op: 'update', payload },
    { op: 'update', payload: { ...payload, changes } },
    { op: 'stock_delta', payload: { ...goods, opId: row.syncId, delta: 1, at: 1 } },
    { op: 'delete', payload: { id: row.id } },
  ].map((change) => ({ tableName, syncId: row.syncId, ...change }));
}

async function push(orvekAccountId: number, changes: object[]): Promise<void> {
  const ask = await pairPhone(orvekAccountId);
  const entries = changes.map((change) => ({ ...change, orvekAccountId }));
  while (entries.length > 0)
    expect(await ask('push', { entries: entries.splice(0, 50) })).toMatchObject({ status: 200 });
}
