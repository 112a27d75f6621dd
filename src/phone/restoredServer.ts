import { and, asc, eq, getTableName, type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { BusinessTable, OutboxEntry } from '../api/frame/changes.ts';
import type { Statements } from '../database/database.ts';
import { queries } from '../database/drizzle.ts';
import {
  orderItemsTable,
  ordersTable,
  productBranchStockTable,
  purchaseOrdersTable,
  stockAdjustmentsTable,
  syncOutboxTable,
} from '../database/schema/index.ts';
import { ONBOARD_STEPS, type OnboardStep } from '../database/sync/steps.ts';
import { groupedBy } from '../domain/groups.ts';
import { withoutNoise } from '../domain/numbers.ts';

/** The store server does not know what this phone has heard of: it was restored from an older copy. */
export class ServerRestored extends Error {
  constructor(
    /** The time of the last change that both know. */
    readonly restoredTo: number,
  ) {
    super('The store server was restored from an older copy.');
  }
}

export async function throwIfRestored(response: Response): Promise<void> {
  if (response.status !== 409) return;
  const { restoredTo } = await response
    .clone()
    .json()
    .catch(() => ({}));
  if (typeof restoredTo === 'number') throw new ServerRestored(restoredTo);
}

export interface Comparison {
  orvekAccountId: number;
  /** The sync ids of all that the server has told of. */
  inventory: ReadonlySet<unknown>;
  /** Of older records the server has told nothing. */
  historyFrom: number;
  /** Until when this phone has heard of what others did, by the server's clock. */
  heardUntil: number;
}

/**
 * What this phone still has of all that the server has lost, whoever made it. Each record is as it was before the changes
 * that wait here, for they are sent after it.
 */
export async function findLost(tx: Statements, comparison: Comparison): Promise<OutboxEntry[]> {
  const { orvekAccountId, inventory, heardUntil } = comparison;
  const lost: OutboxEntry[] = [];
  for (const step of ONBOARD_STEPS) {
    const { table, isOnlyFetched, needed } = step;
    if (needed || !('orvekAccountId' in table)) continue;
    const tableName = getTableName(table);
    const ids = await missingRows(tx, comparison, step);
    for (const { id, syncId, payload } of await recordsBefore(tx, table as BusinessTable, ids)) {
      if (isOnlyFetched || (isOfShelf(table, payload) && inventory.has(payload.productSyncId))) {
        await tx.run(`DELETE FROM ${tableName} WHERE id = ?`, [id]);
      } else {
        const record = { ...payload, wasThere: true, heardUntil };
        lost.push({ tableName, op: 'insert', syncId, orvekAccountId, payload: record });
      }
    }
  }
  return lost;
}

/**
 * The server opens the shelves of products that it has by itself. What a transfer has moved between them comes with the
 * goods, from whoever moved them: told before, it would count as on the road, or as arrived, while it still lies elsewhere.
 */
const isOfShelf = (table: SQLiteTable, { transferId }: Fields): boolean =>
  table === productBranchStockTable || (table === stockAdjustmentsTable && transferId !== null);

async function missingRows(
  tx: Statements,
  { orvekAccountId, inventory, historyFrom }: Comparison,
  { table, recent = '?2 IS NOT NULL' }: OnboardStep,
): Promise<number[]> {
  const name = getTableName(table);
  const rows = await tx.all(`SELECT id, sync_id FROM ${name} WHERE orvek_account_id = ?1 AND (${recent}) ORDER BY id`, [
    orvekAccountId,
    historyFrom,
  ]);
  return rows.flatMap(([id, syncId]) => (inventory.has(syncId) ? [] : Number(id)));
}

type Fields = Record<string, unknown>;

interface Before {
  id: number;
  syncId: string;
  payload: Fields;
}

async function recordsBefore(tx: Statements, table: BusinessTable, ids: readonly number[]): Promise<Before[]> {
  if (ids.length === 0) return [];
  const db = queries(tx);
  const isOneOf = (column: SQLiteColumn | SQL, values: readonly unknown[]) =>
    sql`${column} IN (SELECT value FROM json_each(${JSON.stringify(values)}))`;
  const rows: Fields[] = await db.select().from(table).where(isOneOf(table.id, ids)).orderBy(asc(table.id));
  const o = syncOutboxTable;
  const isShelf = getTableName(table) === getTableName(productBranchStockTable);
  // The store server may call a shelf otherwise than what was done here before it was heard of.
  const nameOf = ({ syncId, productSyncId, branchSyncId }: Fields) =>
    isShelf ? `${productSyncId} ${branchSyncId}` : syncId;
  const name = isShelf ? sql`${o.payload} ->> 'productSyncId' || ' ' || (${o.payload} ->> 'branchSyncId')` : o.syncId;
  const waiting = await db
    .select({ name: sql<string>`${name}`, op: o.op, payload: o.payload })
    .from(o)
    .where(and(eq(o.tableName, getTableName(table)), isOneOf(name, rows.map(nameOf))));
  const waitingOf = groupedBy(waiting, ({ name }) => name);
  const isOrder = getTableName(table) === getTableName(ordersTable);
  const lines = isOrder ? await db.select().from(orderItemsTable).where(isOneOf(orderItemsTable.orderId, ids)) : [];
  const linesOf = groupedBy(lines, ({ orderId }) => orderId);
  return rows.map((row) => {
    const [id, syncId] = [Number(row.id), String(row.syncId)];
    const items: Fields[] = linesOf.get(id) ?? [];
    for (const { op, payload } of waitingOf.get(String(nameOf(row))) ?? []) {
      const { delta, changes, items: changedItems = [] } = Object(payload);
      if (op === 'stock_delta') row.stock = String(withoutNoise(Number(row.stock) - delta));
      takeBack(row, changes);
      for (const changed of changedItems) {
        const item = items.find(({ syncId }) => syncId === changed.syncId);
        if (item) takeBack(item, changed.changes);
      }
    }
    // It follows from the payments, which are sent as well.
    if (getTableName(table) === getTableName(purchaseOrdersTable)) row.amountPaid = '0';
    return { id, syncId, payload: isOrder ? { order: row, items } : row };
  });
}

/** Amounts that a change has added to a record. Whatever else it says is the same when it is said twice. */
function takeBack(record: Fields, changes: unknown): void {
  for (const [field, change] of Object.entries(Object(changes))) {
    const { done } = Object(change);
    if (typeof done !== 'number') continue;
    const before = withoutNoise(Number(record[field]) - done);
    record[field] = typeof record[field] === 'number' ? before : String(before);
  }
}
