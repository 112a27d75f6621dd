import { and, eq, type SQL } from 'drizzle-orm';
import {
  customersTable as c,
  customerLedgerTable as l,
  ordersTable as o,
  cashFundsTable as t,
} from '../../database/schema/index.ts';
import { groupedBy } from '../../domain/groups.ts';
import { toCentavos } from '../../domain/money.ts';
import { sum } from '../../domain/numbers.ts';
import { onlyAccount } from '../../domain/register/expected.ts';
import { refundingAccount } from '../../domain/register/moneyBack.ts';
import { currentOpenings } from '../../domain/register/register.ts';
import { ofAccount, updateRow } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';
import type { StoredOrder } from '../sales/orderRecords.ts';
import { addEntry, newEntry } from './entryChanges.ts';
import { fundRecord, heldEwalletAccounts, readFund, type StoredFund } from './fundRecords.ts';
import { lastRegister } from './shiftTakings.ts';

interface Money {
  cash: number;
  ewallet: number;
}

/** Money that goes back for a sale. */
export interface MoneyBack {
  order: StoredOrder;
  /** "Refund" or "Void". */
  what: string;
  /** What the shift that sold it is now reckoned to have given back: that follows from the sale itself. */
  released: Money;
  /** What was handed out, by the register that is open here. */
  paid: Money;
  payerId: number;
}

/**
 * Where the drawer that pays is not the one that sold, or money goes another way than the sale says, entries make up for
 * the difference: the one that pays has less, the one that sold has what it had, also when it is closed already.
 */
export async function enterMoneyBack(work: Work, { order, what, released, paid, payerId }: MoneyBack): Promise<void> {
  const payer = await readFund(work, payerId);
  const holders = await heldEwalletAccounts(work, { excludeFundId: payerId });
  const saleAccount = order.ewalletAccountSyncId;
  const { accountId, heldBy } = refundingAccount(saleAccount, fundRecord(payer), (id) => holders.has(id));
  const seller = await registerThatSold(work, order);
  const keeperId = { own: payerId, other: holders.get(accountId ?? '')?.fundId, nobody: leftBy(seller, accountId) };
  const moves: Move[] = [
    { fundId: payerId, side: 'cash', accountId: null, amount: -paid.cash },
    {
      fundId: keeperId[heldBy],
      side: 'ewallet',
      accountId: accountId ?? onlyAccount(fundRecord(payer)),
      amount: -paid.ewallet,
    },
    ...releasedBy(seller, order, released),
  ];
  const reason = `${what} ${order.refNumber}`;
  const whyBack = seller?.id === payerId ? 'paid another way' : 'paid elsewhere';
  await enter(work, moves, (amount) => (amount > 0 ? `${reason}, ${whyBack}` : reason));
}

/**
 * A closed register may be short of just the sale that came back, when that was rung twice: whoever decides about the shortage
 * is told. The note moves no money.
 */
export async function noteForClosed(work: Work, order: StoredOrder, cashSaleBack: number): Promise<void> {
  if (order.paymentMethod !== 'cash' || !(cashSaleBack > 0)) return;
  const seller = await registerThatSold(work, order);
  if (!seller?.closeTime) return;
  const note = { id: crypto.randomUUID(), amount: 0, reason: `${order.refNumber} came back`, cashSaleBack };
  await addEntry(work, seller, 'adjustments', newEntry(seller, { ...note, isAutomatic: true }));
}

/** An account that nobody has open holds what the shift that sold has left in it, unless that has handed it off. */
function leftBy(seller: StoredFund | undefined, accountId: string | null): number | undefined {
  const left = seller && currentOpenings(fundRecord(seller));
  return left?.some((account) => account.accountId === accountId) ? seller?.id : undefined;
}

/** What the shift that sold is reckoned to have given back has changed without anybody handing out money. */
export async function enterReleased(work: Work, order: StoredOrder, released: Money): Promise<void> {
  const moves = releasedBy(await registerThatSold(work, order), order, released);
  await enter(work, moves, () => `Refund ${order.refNumber}, taken back on two devices`);
}

interface Move {
  /** None for an account that is between two shifts: the next one takes it over with what is in it. */
  fundId: number | undefined;
  side: keyof Money;
  accountId: string | null;
  amount: number;
}

function releasedBy(seller: StoredFund | undefined, order: StoredOrder, { cash, ewallet }: Money): Move[] {
  if (!seller) return [];
  const accountId = order.ewalletAccountSyncId || onlyAccount(fundRecord(seller));
  return [
    { fundId: seller.id, side: 'cash', accountId: null, amount: cash },
    { fundId: seller.id, side: 'ewallet', accountId, amount: ewallet },
  ];
}

/** One entry for each drawer and account that has more or less now. */
async function enter(work: Work, moves: Move[], reasonOf: (amount: number) => string): Promise<void> {
  const places = groupedBy(moves, ({ fundId, side, accountId }) => JSON.stringify([fundId, side, accountId]));
  for (const same of places.values()) {
    const [{ fundId, side, accountId }] = same as [Move];
    const amount = toCentavos(sum(same, (move) => move.amount)) / 100;
    if (amount === 0 || !fundId) continue;
    const fund = await readFund(work, fundId);
    const entry = newEntry(fund, {
      id: crypto.randomUUID(),
      amount,
      reason: reasonOf(amount),
      isAutomatic: true,
    });
    if (side === 'cash') await addEntry(work, fund, 'adjustments', entry);
    else await addEntry(work, fund, 'ewalletAdjustments', { ...entry, ewalletAccountSyncId: accountId });
  }
}

/** The register whose close counts a sale. A phone may sell on after the office has closed it: then it is that one too. */
async function registerThatSold(work: Work, { id }: StoredOrder): Promise<StoredFund | undefined> {
  const found = await work.db
    .select({ fund: t })
    .from(o)
    .innerJoin(t, eq(t.id, lastRegister(o)))
    .where(eq(o.id, id))
    .get();
  return found?.fund;
}

/**
 * What customers paid of their debts goes with them when they are deleted. The money stays where it is: the registers that
 * took it, also those that are closed, get it as entries.
 */
export async function keepPayments(work: Work, condition: SQL | undefined): Promise<void> {
  for (const [fundId, taken] of await paymentsByRegister(work, condition)) {
    let fund = await readFund(work, fundId);
    for (const { id, amount, method, paidAt, name } of taken) {
      const side = method === 'ewallet' ? 'ewalletAdjustments' : 'adjustments';
      const entries = fund[side] ?? [];
      if (entries.some((entry) => entry.id === id)) continue;
      const reason = `Debt paid by ${name}`;
      // The time tells which e-wallet account has the money.
      const entry = newEntry(fund, { id, amount: Number(amount), reason, isAutomatic: true }, paidAt);
      fund = { ...fund, [side]: [...entries, entry] };
    }
    const { adjustments, ewalletAdjustments } = fund;
    await updateRow(work, t, fundId, { adjustments, ewalletAdjustments });
  }
}

/** Of customers who stay after all, the payments count by themselves. */
export async function forgetKeptPayments(work: Work, condition: SQL | undefined): Promise<void> {
  for (const [fundId, taken] of await paymentsByRegister(work, condition)) {
    const { adjustments, ewalletAdjustments } = await readFund(work, fundId);
    const ids = new Set<string | undefined>(taken.map(({ id }) => id));
    const others = (entries: typeof adjustments) => entries?.filter(({ id }) => !ids.has(id));
    await updateRow(work, t, fundId, {
      adjustments: others(adjustments),
      ewalletAdjustments: others(ewalletAdjustments),
    });
  }
}

async function paymentsByRegister(work: Work, condition: SQL | undefined) {
  const payments = await work.db
    .select({
      fundId: t.id,
      id: l.syncId,
      amount: l.amount,
      method: l.paymentMethod,
      paidAt: l.createdAt,
      name: c.name,
    })
    .from(l)
    .innerJoin(c, and(eq(c.id, l.customerId), ofAccount(work, c)))
    .innerJoin(t, eq(t.id, lastRegister(l)))
    .where(and(ofAccount(work, l), eq(l.type, 'payment'), condition));
  return groupedBy(payments, ({ fundId }) => fundId);
}
