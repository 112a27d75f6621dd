import { balanceOf, isDebt } from '../../domain/customers/customers.ts';
import { toCentavos } from '../../domain/money.ts';
import type { Work } from '../frame/work.ts';

export interface Debt {
  balance: number;
  nextDueDate: Date | null;
}

export const NO_DEBT: Debt = { balance: 0, nextDueDate: null };

/** What each customer owes, or one of them, and when the oldest charge that is not paid off falls due. */
export async function readDebts(work: Work, customerId?: number): Promise<Map<number, Debt>> {
  const { sql, orvekAccountId } = work;
  const one = customerId === undefined ? '' : 'AND customer_id = ?2';
  const sums = await sql.all(
    `SELECT customer_id, total(CASE WHEN type IN ('charge', 'adjustment') THEN amount ELSE -amount END)
     FROM customer_ledger WHERE orvek_account_id = ?1 ${one} GROUP BY customer_id`,
    customerId === undefined ? [orvekAccountId] : [orvekAccountId, customerId],
  );
  const balances = new Map(sums.map(([id, sum]) => [Number(id), balanceOf(Number(sum))]));
  const dueDates = await nextDueDates(
    work,
    [...balances].filter(([, balance]) => balance > 0).map(([id]) => id),
  );
  return new Map([...balances].map(([id, balance]) => [id, { balance, nextDueDate: dueDates.get(id) ?? null }]));
}

export async function readDebt(work: Work, customerId: number): Promise<Debt> {
  return (await readDebts(work, customerId)).get(customerId) ?? NO_DEBT;
}

interface Purchase {
  owed: number;
  due: Date | null;
}

/** A refund or void takes off the charge of its own sale, a payment the oldest charges. */
async function nextDueDates({ sql, orvekAccountId }: Work, customerIds: number[]): Promise<Map<number, Date | null>> {
  const rows = await sql.all(
    `SELECT customer_id, type, amount, order_id, due_date FROM customer_ledger
     WHERE orvek_account_id = ?1 AND customer_id IN (SELECT value FROM json_each(?2))
     ORDER BY customer_id, created_at`,
    [orvekAccountId, JSON.stringify(customerIds)],
  );
  const accounts = new Map<number, { paid: number; purchases: Map<unknown, Purchase> }>();
  for (const [at, [customerId, type, amount, orderId, dueDate]] of rows.entries()) {
    const account = accounts.get(Number(customerId)) ?? { paid: 0, purchases: new Map() };
    accounts.set(Number(customerId), account);
    const name = orderId ?? `entry ${at}`;
    const purchase = account.purchases.get(name);
    if (isDebt(type as 'charge')) {
      const due = dueDate === null ? null : new Date(Number(dueDate));
      account.purchases.set(name, { owed: (purchase?.owed ?? 0) + Number(amount), due });
    } else if (purchase) purchase.owed -= Number(amount);
    else account.paid += Number(amount);
  }
  return new Map([...accounts].map(([id, { paid, purchases }]) => [id, firstUnpaid(paid, [...purchases.values()])]));
}

function firstUnpaid(paid: number, purchases: Purchase[]): Date | null {
  let left = paid;
  for (const { owed, due } of purchases) {
    left -= owed;
    if (due && owed > 0 && toCentavos(left) < 0) return due;
  }
  return null;
}
