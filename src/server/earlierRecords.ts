import { getTableName } from 'drizzle-orm';
import { bookLostGoods } from '../api/catalog/stockTransfers.ts';
import { type BusinessTable, findRow, updateRow } from '../api/frame/changes.ts';
import { claimOnce } from '../api/frame/once.ts';
import { describeError } from '../api/frame/response.ts';
import type { Work } from '../api/frame/work.ts';
import type { StoredPurchaseOrder } from '../api/purchasing/purchaseOrderRecords.ts';
import { totalAfterReceipt } from '../api/purchasing/receiveGoods.ts';
import { purchaseOrdersTable as purchases, stockTransfersTable as transfers } from '../database/schema/index.ts';
import { TOLERANCE } from '../domain/purchasing/payments.ts';
import { orderedLineOfEach } from '../domain/purchasing/receivedGoods.ts';
import { withUnitsAndCosts } from '../domain/purchasing/receiving.ts';

/**
 * Corrects records of earlier versions. Those versions left goods that got lost in a transfer in the shop's stock, and
 * did not raise the total of an open order when the received goods cost more than was ordered. Only the store server
 * runs this correction, and phones get the result by sync. A migration would run on every phone too, and take the goods
 * out several times.
 */
export async function repairOldRecords(work: Work): Promise<void> {
  try {
    await correctOnce(work, 'earlier losses of transfers', transfers, 'received', bookLostGoods);
    await correctOnce(work, 'earlier costs of deliveries', purchases, 'partially_received', async (alone, order) => {
      const counted = {
        ...order,
        receivedItems: order.receivedItems && withUnitsAndCosts(order.items, order.receivedItems),
      };
      const isCorrected = Number(totalAfterReceipt(counted).totalCost) < Number(order.totalCost) - TOLERANCE;
      const receivedItems = isCorrected ? atOrderedPrices(counted) : counted.receivedItems;
      const settled = totalAfterReceipt({ ...order, receivedItems });
      const isDearer = Number(settled.totalCost) > Number(order.totalCost);
      await updateRow(alone, purchases, order.id, { receivedItems, ...(isDearer && settled) });
    });
  } catch (error) {
    console.error('[server] records of an earlier version are not settled yet:', describeError(error));
  }
}

/**
 * Gives received goods the prices of their order lines. Earlier versions had no field for the billed price, so people
 * corrected the order line instead.
 */
function atOrderedPrices(order: StoredPurchaseOrder) {
  const ordered = orderedLineOfEach(order);
  return order.receivedItems!.map((line) => ({ ...line, unitCost: ordered.get(line)?.unitCost ?? line.unitCost }));
}

/**
 * Calls `settle` for all rows with this status, of all businesses, in one transaction. Each correction is applied only
 * once to a database, and `name` identifies it.
 */
function correctOnce<T extends BusinessTable>(
  work: Work,
  name: string,
  table: T,
  status: string,
  settle: (alone: Work, row: T['$inferSelect']) => Promise<void>,
): Promise<void> {
  return work.transaction(async (alone) => {
    if (!(await claimOnce(alone, name))) return;
    const found = `SELECT orvek_account_id, id FROM ${getTableName(table)} WHERE status = ?`;
    for (const [orvekAccountId, id] of await alone.sql.all(found, [status])) {
      alone.orvekAccountId = Number(orvekAccountId);
      await settle(alone, (await findRow(alone, table, Number(id)))!);
    }
  });
}
