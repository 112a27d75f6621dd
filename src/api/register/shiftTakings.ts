import { and, desc, eq, gte, isNull, lte, or, type SQL, sql } from 'drizzle-orm';
import {
  cashFundsTable as f,
  customerLedgerTable as l,
  ordersTable as o,
  remittanceTransactionsTable as r,
} from '../../database/schema/index.ts';
import { shiftStart } from '../../domain/register/register.ts';
import { ledgerRecord } from '../customers/customerRecords.ts';
import { notOpenOrder } from '../frame/branchScope.ts';
import { ofAccount } from '../frame/changes.ts';
import { instant } from '../frame/fields.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import { orderRecord } from '../sales/orderRecords.ts';
import { fundRecord, type StoredFund } from './fundRecords.ts';
import { remittanceRecord } from './remittance.ts';

/**
 * What was taken at a register, the newest first. All of it, whoever asks: a close that missed a part would find the drawer
 * short.
 */
export async function readShift(work: Work, fund: StoredFund) {
  const { db } = work;
  // What comes in while the rest is read makes this out of date, and is not missed.
  const state = await stateOfShift(work, fund);
  const orders = db
    .select()
    .from(o)
    .where(ofShift(work, fund, o));
  const remittances = db
    .select()
    .from(r)
    .where(ofShift(work, fund, r));
  const ledger = db
    .select()
    .from(l)
    .where(ofShift(work, fund, l));
  return {
    register: fundRecord(fund),
    state,
    orders: (await orders.orderBy(desc(o.createdAt), desc(o.id))).map((order) => orderRecord(order)),
    remittances: (await remittances.orderBy(desc(r.createdAt), desc(r.id))).map(remittanceRecord),
    ledger: (await ledger.orderBy(desc(l.createdAt), desc(l.id))).map(ledgerRecord),
  };
}

type Taken = typeof l | typeof o | typeof r;

function ofShift(work: Work, fund: StoredFund, t: Taken): SQL | undefined {
  const from = instant(shiftStart(fundRecord(fund)));
  const { userId, deviceId, closeTime } = fund;
  const during = and(
    ofAccount(work, t),
    from ? gte(t.createdAt, from) : undefined,
    closeTime ? lte(t.createdAt, closeTime) : undefined,
    t === o ? notOpenOrder(o.status) : undefined,
  );
  const byCashier = and(during, eq(t.cashierId, userId));
  if (!deviceId) return byCashier;
  // What is from before tills had names belongs to all of them. Each place is looked up in the index by itself.
  return or(
    // For a debt that is paid anybody may sign; the money is in the drawer all the same.
    and(t === l ? during : byCashier, eq(t.deviceId, deviceId)),
    ...[isNull(t.deviceId), eq(t.deviceId, '')].map((place) => and(byCashier, place)),
  );
}

/** Each change of a row gives it a later time, so their sum tells whether anything has changed. */
async function stateOfShift(work: Work, fund: StoredFund): Promise<string> {
  const states = [String(fund.updatedAt.getTime())];
  for (const t of [o, r, l]) {
    const rows = await work.db
      .select({ state: sql<string>`count(*) || '/' || coalesce(sum(${t.updatedAt}), 0)` })
      .from(t)
      .where(ofShift(work, fund, t))
      .get();
    states.push(rows!.state);
  }
  return states.join(' ');
}

/** A close that was counted against other figures than there are now. Who names no state closes as it is. */
export async function refuseOutdatedCount(work: Work, fund: StoredFund, countedAgainst: unknown): Promise<void> {
  if (typeof countedAgainst !== 'string' || countedAgainst === (await stateOfShift(work, fund))) return;
  refuse(409, 'Something was sold or paid since the figures were read. Read them once more.', { isChanged: true });
}

/**
 * SQL: the register that something was taken at, the last one that was opened there until then. The office may have closed
 * it meanwhile: the money is in its drawer all the same.
 */
export function lastRegister({ orvekAccountId, deviceId, cashierId, createdAt }: typeof l | typeof o): SQL {
  // What was taken carries whole seconds.
  const at = (place: SQL) => sql`(SELECT id FROM ${f}
    WHERE ${f.orvekAccountId} = ${orvekAccountId} AND ${place} AND ${f.openTime} < ${createdAt} + 1000
    ORDER BY ${f.openTime} DESC LIMIT 1)`;
  // What is from before tills had names is found by who took it.
  return sql`CASE WHEN ${deviceId} <> '' THEN ${at(eq(f.deviceId, deviceId))} ELSE ${at(eq(f.userId, cashierId))} END`;
}
