import { and, asc, eq, getTableName, type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { BusinessTable, OutboxEntry } from '../api/frame/changes.ts';
import { approvedAmount } from '../api/purchasing/paidAmount.ts';
import type { Statements } from '../database/database.ts';
import { queries } from '../database/drizzle.ts';
import {
  orderItemsTable,
  ordersTable,
  productBranchStockTable,
  purchaseOrderPaymentsTable,
  purchaseOrdersTable,
  stockAdjustmentsTable,
  syncOutboxTable,
} from '../database/schema/index.ts';
import { ONBOARD_STEPS, type OnboardStep } from '../database/sync/steps.ts';
import { groupedBy } from '../domain/groups.ts';
import { sum, withoutRoundingNoise } from '../domain/numbers.ts';

/** The store server lacks a change that it had reported to this phone before, so it was restored from a backup. */
export class ServerRestored extends Error {
  constructor(
    /** The time of the last change that the server still has. */
    readonly restoredTo: number,
  ) {
    super('The store server was restored from an older backup.');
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

export interface ServerRecordIds {
  orvekAccountId: number;
  /** The sync ids of the records that the server still has. */
  serverSyncIds: ReadonlySet<unknown>;
  /** The server has sent no records from before this time, so older ones are not compared. */
  historyFrom: number;
  /** Until when this phone had received the changes of others, by the server's clock. */
  heardUntil: number;
}

/**
 * Collects the records that this phone has and a restored server has lost, whoever made them. The phone's waiting
 * changes are left out of them, because they are sent afterwards. Records that phones don't send, or that the server
 * makes itself, are deleted here instead.
 */
export async function collectLostRecords(tx: Statements, comparison: ServerRecordIds): Promise<OutboxEntry[]> {
  const { orvekAccountId, serverSyncIds, heardUntil } = comparison;
  const lost: OutboxEntry[] = [];
  for (const step of ONBOARD_STEPS) {
    const { table, isOnlyFetched, needed } = step;
    if (needed || !('orvekAccountId' in table)) continue;
    const tableName = getTableName(table);
    const ids = await missingRows(tx, comparison, step);
    for (const { id, syncId, payload } of await withoutWaitingChanges(tx, table as BusinessTable, ids)) {
      if (isOnlyFetched || (belongsToShelf(table, payload) && serverSyncIds.has(payload.productSyncId))) {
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
 * Whether a record belongs to a shelf. If the server still has the product, it opens the shelf itself, and the
 * adjustments of a transfer arrive together with its movements. Sent earlier, an adjustment would make goods seem to be
 * in transit or received while they still lie on the old shelf.
 */
const belongsToShelf = (table: SQLiteTable, { transferId }: Fields): boolean =>
  table === productBranchStockTable || (table === stockAdjustmentsTable && transferId !== null);

async function missingRows(
  tx: Statements,
  { orvekAccountId, serverSyncIds, historyFrom }: ServerRecordIds,
  { table, recent = '?2 IS NOT NULL' }: OnboardStep,
): Promise<number[]> {
  const name = getTableName(table);
  const rows = await tx.all(`SELECT id, sync_id FROM ${name} WHERE orvek_account_id = ?1 AND (${recent}) ORDER BY id`, [
    orvekAccountId,
    historyFrom,
  ]);
  return rows.flatMap(([id, syncId]) => (serverSyncIds.has(syncId) ? [] : Number(id)));
}

type Fields = Record<string, unknown>;

interface LostRecord {
  id: number;
  syncId: string;
  payload: Fields;
}

async function withoutWaitingChanges(
  tx: Statements,
  table: BusinessTable,
  ids: readonly number[],
): Promise<LostRecord[]> {
  if (ids.length === 0) return [];
  const db = queries(tx);
  const isOneOf = (column: SQLiteColumn | SQL, values: readonly unknown[]) =>
    sql`${column} IN (SELECT value FROM json_each(${JSON.stringify(values)}))`;
  const rows: Fields[] = await db.select().from(table).where(isOneOf(table.id, ids)).orderBy(asc(table.id));
  const o = syncOutboxTable;
  const isShelf = getTableName(table) === getTableName(productBranchStockTable);
  // The waiting changes of a shelf are found by its product and branch, because changes from before the phone got the
  // server's row have another sync id.
  const keyOf = ({ syncId, productSyncId, branchSyncId }: Fields) =>
    isShelf ? `${productSyncId} ${branchSyncId}` : syncId;
  const name = isShelf ? sql`${o.payload} ->> 'productSyncId' || ' ' || (${o.payload} ->> 'branchSyncId')` : o.syncId;
  const waiting = await db
    .select({ name: sql<string>`${name}`, op: o.op, payload: o.payload })
    .from(o)
    .where(and(eq(o.tableName, getTableName(table)), isOneOf(name, rows.map(keyOf))));
  const waitingOf = groupedBy(waiting, ({ name }) => name);
  const isOrder = getTableName(table) === getTableName(ordersTable);
  const lines = isOrder ? await db.select().from(orderItemsTable).where(isOneOf(orderItemsTable.orderId, ids)) : [];
  const linesOf = groupedBy(lines, ({ orderId }) => orderId);
  const isPurchase = getTableName(table) === getTableName(purchaseOrdersTable);
  const p = purchaseOrderPaymentsTable;
  const payments = isPurchase ? await db.select().from(p).where(isOneOf(p.poId, ids)) : [];
  const paymentsOf = groupedBy(payments, ({ poId }) => poId);
  return rows.map((row) => {
    const [id, syncId] = [Number(row.id), String(row.syncId)];
    const items: Fields[] = linesOf.get(id) ?? [];
    // The payments are sent too, waiting ones included, and the server adds the approved ones to the paid amount. Only
    // the register expense with which an order began has no payment of its own, so its amount stays in the order.
    if (isPurchase) {
      const added = sum(paymentsOf.get(id) ?? [], approvedAmount);
      row.amountPaid = String(withoutRoundingNoise(Number(row.amountPaid) - added));
    }
    for (const { op, payload } of waitingOf.get(String(keyOf(row))) ?? []) {
      const { delta, changes = {}, items: changedItems = [], isPaidByItself } = Object(payload);
      if (isPurchase && !isPaidByItself) delete changes.amountPaid;
      if (op === 'stock_delta') row.stock = String(withoutRoundingNoise(Number(row.stock) - delta));
      subtractAmounts(row, changes);
      for (const changed of changedItems) {
        const item = items.find(({ syncId }) => syncId === changed.syncId);
        if (item) subtractAmounts(item, changed.changes);
      }
    }
    return { id, syncId, payload: isOrder ? { order: row, items } : row };
  });
}

/**
 * Subtracts the amounts that a waiting change has added to a record. Everything else in a change can be applied twice.
 */
function subtractAmounts(record: Fields, changes: unknown): void {
  for (const [field, change] of Object.entries(Object(changes))) {
    const { done } = Object(change);
    if (typeof done !== 'number') continue;
    const before = withoutRoundingNoise(Number(record[field]) - done);
    record[field] = typeof record[field] === 'number' ? before : String(before);
  }
}
