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
import { belongsToAccount } from '../frame/changes.ts';
import { optionalInstant } from '../frame/fields.ts';
import { refuse } from '../frame/response.ts';
import type { Work } from '../frame/work.ts';
import { orderRecord } from '../sales/orderRecords.ts';
import { registerRecord, type StoredRegister } from './registerRecords.ts';
import { remittanceRecord } from './remittance.ts';

/**
 * What was taken at a register until its close, the newest first. It does not depend on who asks, because a close that
 * missed a part would expect the wrong amount.
 */
export async function readShift(work: Work, register: StoredRegister) {
  const { db } = work;
  // The state is read first. A sale that arrives while the rest is read then makes it outdated, and the close is
  // refused.
  const state = await stateOfShift(work, register);
  const orders = db
    .select()
    .from(o)
    .where(ofShift(work, register, o));
  const remittances = db
    .select()
    .from(r)
    .where(ofShift(work, register, r));
  const ledger = db
    .select()
    .from(l)
    .where(ofShift(work, register, l));
  return {
    register: registerRecord(register),
    state,
    orders: (await orders.orderBy(desc(o.createdAt), desc(o.id))).map((order) => orderRecord(order)),
    remittances: (await remittances.orderBy(desc(r.createdAt), desc(r.id))).map(remittanceRecord),
    ledger: (await ledger.orderBy(desc(l.createdAt), desc(l.id))).map(ledgerRecord),
  };
}

type Taken = typeof l | typeof o | typeof r;

function ofShift(work: Work, register: StoredRegister, t: Taken): SQL | undefined {
  const from = optionalInstant(shiftStart(registerRecord(register)));
  const { userId, deviceId, closeTime } = register;
  const during = and(
    belongsToAccount(work, t),
    from ? gte(t.createdAt, from) : undefined,
    closeTime ? lte(t.createdAt, closeTime) : undefined,
    t === o ? notOpenOrder(o.status) : undefined,
  );
  const byCashier = and(during, eq(t.cashierId, userId));
  if (!deviceId) return byCashier;
  // Records without a device id belong to all tills of their cashier: older records, and what refunds and voids take
  // off a debt. The conditions are separate, so that each one can use the index.
  return or(
    // Anybody may sign for the payment of a debt, but the money is in this drawer.
    and(t === l ? during : byCashier, eq(t.deviceId, deviceId)),
    ...[isNull(t.deviceId), eq(t.deviceId, '')].map((place) => and(byCashier, place)),
  );
}

/** A text that changes with the takings of a shift, because a change of a row also changes its `updatedAt`. */
async function stateOfShift(work: Work, register: StoredRegister): Promise<string> {
  const states = [String(register.updatedAt.getTime())];
  for (const t of [o, r, l]) {
    const rows = await work.db
      .select({ state: sql<string>`count(*) || '/' || coalesce(sum(${t.updatedAt}), 0)` })
      .from(t)
      .where(ofShift(work, register, t))
      .get();
    states.push(rows!.state);
  }
  return states.join(' ');
}

/** Refuses a close that was counted against older figures. Without `countedAgainst` the close is accepted. */
export async function refuseOutdatedCount(
  work: Work,
  register: StoredRegister,
  countedAgainst: unknown,
): Promise<void> {
  if (typeof countedAgainst !== 'string' || countedAgainst === (await stateOfShift(work, register))) return;
  refuse(409, 'Something was sold or paid just now. Check the totals, then close again.', { isChanged: true });
}

/**
 * SQL: the register at which a sale or payment was taken, the last one that was opened on that device before. Older
 * records have no device id and are found by their cashier. Somebody may have closed the register on the store server
 * since, but the money is in its drawer.
 */
export function registerIdOf({ orvekAccountId, deviceId, cashierId, createdAt }: typeof l | typeof o): SQL {
  // Sales and payments are stored with whole seconds.
  const at = (place: SQL) => sql`(SELECT id FROM ${f}
    WHERE ${f.orvekAccountId} = ${orvekAccountId} AND ${place} AND ${f.openTime} < ${createdAt} + 1000
    ORDER BY ${f.openTime} DESC LIMIT 1)`;
  return sql`CASE WHEN ${deviceId} <> '' THEN ${at(eq(f.deviceId, deviceId))} ELSE ${at(eq(f.userId, cashierId))} END`;
}
