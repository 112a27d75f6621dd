import { bookLostGoods } from '../api/catalog/stockTransfers.ts';
import { findRow } from '../api/frame/changes.ts';
import { isFirst } from '../api/frame/once.ts';
import type { Work } from '../api/frame/work.ts';
import { stockTransfersTable } from '../database/schema/index.ts';

/**
 * Goods that a transfer has lost leave the shop's stock at its receipt; this sees, once, to the receipts of versions that
 * left them in. Phones hear of it from here: a migration would run on each of them, and take the goods out several times.
 */
export function bookEarlierLosses(work: Work): Promise<void> {
  return work.transaction(async (alone) => {
    if (!(await isFirst(alone, 'earlier losses of transfers'))) return;
    for (const [orvekAccountId, id] of await alone.sql.all(RECEIVED)) {
      alone.orvekAccountId = Number(orvekAccountId);
      await bookLostGoods(alone, (await findRow(alone, stockTransfersTable, Number(id)))!);
    }
  });
}

const RECEIVED = "SELECT orvek_account_id, id FROM stock_transfers WHERE status = 'received'";
