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
import { onlyEwalletAccount } from '../../domain/register/expected.ts';
import { refundingAccount } from '../../domain/register/moneyBack.ts';
import { currentOpenings } from '../../domain/register/register.ts';
import { belongsToAccount, updateRow } from '../frame/changes.ts';
import type { Work } from '../frame/work.ts';
import type { StoredOrder } from '../sales/orderRecords.ts';
import { addEntry, newEntry } from './entryChanges.ts';
import { heldEwalletAccounts, readRegister, registerRecord, type StoredRegister } from './registerRecords.ts';
import { registerIdOf } from './shiftTakings.ts';

interface Money {
  cash: number;
  ewallet: number;
}

/** Money that a customer gets back for a refunded or voided sale. */
export interface MoneyBack {
  order: StoredOrder;
  /** "Refund" or "Void". */
  what: string;
  /**
   * How much less money the register that made the sale now expects, because the sale itself was refunded or voided.
   */
  released: Money;
  /** What the open register of this request has handed out. */
  paid: Money;
  payerId: number;
}

/**
 * Adds entries if a refund or void is paid by another register than the one that sold, or by another method than the
 * sale. The register that pays then expects less, and the one that sold expects what it did before, even if it is
 * closed already.
 */
export async function enterMoneyBack(work: Work, { order, what, released, paid, payerId }: MoneyBack): Promise<void> {
  const payer = await readRegister(work, payerId);
  const holders = await heldEwalletAccounts(work, { excludeFundId: payerId });
  const saleAccount = order.ewalletAccountSyncId;
  const { accountId, heldBy } = refundingAccount(saleAccount, registerRecord(payer), (id) => holders.has(id));
  const seller = await registerThatSold(work, order);
  const keeperId = { own: payerId, other: holders.get(accountId ?? '')?.fundId, nobody: leftBy(seller, accountId) };
  const moves: Move[] = [
    { registerId: payerId, side: 'cash', accountId: null, amount: -paid.cash },
    {
      registerId: keeperId[heldBy],
      side: 'ewallet',
      accountId: accountId ?? onlyEwalletAccount(registerRecord(payer)),
      amount: -paid.ewallet,
    },
    ...releasedBy(seller, order, released),
  ];
  const reason = `${what} ${order.refNumber}`;
  const whyBack = seller?.id === payerId ? 'paid another way' : 'paid elsewhere';
  await enter(work, moves, (amount) => (amount > 0 ? `${reason}, ${whyBack}` : reason));
}

/**
 * Adds a note to the closed register that made a cash sale which was refunded or voided. If the sale was entered twice
 * by mistake, the register was short of just that amount, and the person who decides about the shortage has to know.
 * The note moves no money.
 */
export async function noteRefundAfterClose(work: Work, order: StoredOrder, cashSaleBack: number): Promise<void> {
  if (order.paymentMethod !== 'cash' || !(cashSaleBack > 0)) return;
  const seller = await registerThatSold(work, order);
  if (!seller?.closeTime) return;
  const note = { id: crypto.randomUUID(), amount: 0, reason: `${order.refNumber} refunded or voided`, cashSaleBack };
  await addEntry(work, seller, 'adjustments', newEntry(seller, { ...note, isAutomatic: true }));
}

/**
 * The register that gets the entry of a refund from an e-wallet account that nobody has open: the one that sold, if it
 * still held the account at its close. Otherwise there is none.
 */
function leftBy(seller: StoredRegister | undefined, accountId: string | null): number | undefined {
  const left = seller && currentOpenings(registerRecord(seller));
  return left?.some((account) => account.accountId === accountId) ? seller?.id : undefined;
}

/**
 * Adds entries to the register that sold when the refunded amount of a sale changes, but nobody hands out money. They
 * make up for the change, so the register expects what it did before.
 */
export async function offsetRefundChange(work: Work, order: StoredOrder, released: Money): Promise<void> {
  const moves = releasedBy(await registerThatSold(work, order), order, released);
  await enter(work, moves, () => `Refund ${order.refNumber}, entered on two devices`);
}

interface Move {
  /**
   * Undefined for an e-wallet account that no register holds. The next register that takes over the account enters its
   * balance.
   */
  registerId: number | undefined;
  side: keyof Money;
  accountId: string | null;
  amount: number;
}

function releasedBy(seller: StoredRegister | undefined, order: StoredOrder, { cash, ewallet }: Money): Move[] {
  if (!seller) return [];
  const accountId = order.ewalletAccountSyncId || onlyEwalletAccount(registerRecord(seller));
  return [
    { registerId: seller.id, side: 'cash', accountId: null, amount: cash },
    { registerId: seller.id, side: 'ewallet', accountId, amount: ewallet },
  ];
}

/**
 * Adds up the moves by drawer and e-wallet account, and adds one entry for each sum. It skips sums of 0 and moves
 * without a register.
 */
async function enter(work: Work, moves: Move[], reasonOf: (amount: number) => string): Promise<void> {
  const places = groupedBy(moves, ({ registerId, side, accountId }) => JSON.stringify([registerId, side, accountId]));
  for (const same of places.values()) {
    const [{ registerId, side, accountId }] = same as [Move];
    const amount = toCentavos(sum(same, (move) => move.amount)) / 100;
    if (amount === 0 || !registerId) continue;
    const register = await readRegister(work, registerId);
    const entry = newEntry(register, {
      id: crypto.randomUUID(),
      amount,
      reason: reasonOf(amount),
      isAutomatic: true,
    });
    if (side === 'cash') await addEntry(work, register, 'adjustments', entry);
    else await addEntry(work, register, 'ewalletAdjustments', { ...entry, ewalletAccountSyncId: accountId });
  }
}

/**
 * The register that made a sale. A phone may go on selling after somebody has closed its register on the store server.
 * These sales belong to that register, too.
 */
async function registerThatSold(work: Work, { id }: StoredOrder): Promise<StoredRegister | undefined> {
  const found = await work.db
    .select({ register: t })
    .from(o)
    .innerJoin(t, eq(t.id, registerIdOf(o)))
    .where(eq(o.id, id))
    .get();
  return found?.register;
}

/**
 * Turns the debt payments of customers who are about to be deleted into entries of the registers that took them, open
 * or closed. The payments are deleted with the customers, but the registers still have the money.
 */
export async function keepPaymentsAsEntries(work: Work, condition: SQL | undefined): Promise<void> {
  for (const [registerId, taken] of await paymentsByRegister(work, condition)) {
    let register = await readRegister(work, registerId);
    for (const { id, amount, method, paidAt, name } of taken) {
      const list = method === 'ewallet' ? 'ewalletAdjustments' : 'adjustments';
      const entries = register[list] ?? [];
      if (entries.some((entry) => entry.id === id)) continue;
      const reason = `Debt paid by ${name}`;
      // The entry keeps the time of the payment, because that time decides which e-wallet account has the money.
      const entry = newEntry(register, { id, amount: Number(amount), reason, isAutomatic: true }, paidAt);
      register = { ...register, [list]: [...entries, entry] };
    }
    const { adjustments, ewalletAdjustments } = register;
    await updateRow(work, t, registerId, { adjustments, ewalletAdjustments });
  }
}

/**
 * Removes the entries that `keepPaymentsAsEntries` has made, for customers who are not deleted after all. Their
 * payments are still there and would be added twice.
 */
export async function removePaymentEntries(work: Work, condition: SQL | undefined): Promise<void> {
  for (const [registerId, taken] of await paymentsByRegister(work, condition)) {
    const { adjustments, ewalletAdjustments } = await readRegister(work, registerId);
    const ids = new Set<string | undefined>(taken.map(({ id }) => id));
    const others = (entries: typeof adjustments) => entries?.filter(({ id }) => !ids.has(id));
    await updateRow(work, t, registerId, {
      adjustments: others(adjustments),
      ewalletAdjustments: others(ewalletAdjustments),
    });
  }
}

async function paymentsByRegister(work: Work, condition: SQL | undefined) {
  const payments = await work.db
    .select({
      registerId: t.id,
      id: l.syncId,
      amount: l.amount,
      method: l.paymentMethod,
      paidAt: l.createdAt,
      name: c.name,
    })
    .from(l)
    .innerJoin(c, and(eq(c.id, l.customerId), belongsToAccount(work, c)))
    .innerJoin(t, eq(t.id, registerIdOf(l)))
    .where(and(belongsToAccount(work, l), eq(l.type, 'payment'), condition));
  return groupedBy(payments, ({ registerId }) => registerId);
}
