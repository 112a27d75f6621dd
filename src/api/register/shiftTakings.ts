import { and, desc, eq, gte, isNull, lte, or } from 'drizzle-orm';
import {
  customerLedgerTable as l,
  ordersTable as o,
  remittanceTransactionsTable as r,
} from '../../database/schema/index.ts';
import { shiftStart } from '../../domain/register/register.ts';
import { ledgerRecord } from '../customers/customerRecords.ts';
import { notOpenOrder } from '../frame/branchScope.ts';
import { ofAccount } from '../frame/changes.ts';
import { instant } from '../frame/fields.ts';
import type { Work } from '../frame/work.ts';
import { orderRecord } from '../sales/orderRecords.ts';
import { fundRecord, type StoredFund } from './fundRecords.ts';
import { remittanceRecord } from './remittance.ts';

/**
 * What the cashier of a register has taken at it, the newest first. All of it, whoever asks: a close that missed a part
 * would find the drawer short.
 */
export async function readTakings(work: Work, fund: StoredFund) {
  const from = instant(shiftStart(fundRecord(fund)));
  const { userId, deviceId, closeTime } = fund;
  const ofShift = (t: typeof l | typeof o | typeof r) => {
    const during = and(
      ofAccount(work, t),
      from ? gte(t.createdAt, from) : undefined,
      closeTime ? lte(t.createdAt, closeTime) : undefined,
    );
    // What is from before tills had names belongs to all of them. Each place is looked up in the index by itself.
    const atTill = or(
      ...[eq(t.deviceId, deviceId ?? ''), isNull(t.deviceId), eq(t.deviceId, '')].map((place) => and(during, place)),
    );
    return and(eq(t.cashierId, userId), deviceId ? atTill : during);
  };
  const { db } = work;
  const orders = db
    .select()
    .from(o)
    .where(and(ofShift(o), notOpenOrder(o.status)));
  const remittances = db.select().from(r).where(ofShift(r));
  const ledger = db.select().from(l).where(ofShift(l));
  return {
    orders: (await orders.orderBy(desc(o.createdAt), desc(o.id))).map((order) => orderRecord(order)),
    remittances: (await remittances.orderBy(desc(r.createdAt), desc(r.id))).map(remittanceRecord),
    ledger: (await ledger.orderBy(desc(l.createdAt), desc(l.id))).map(ledgerRecord),
  };
}
