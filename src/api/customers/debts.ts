import { balanceOf, DEBT_TYPES } from '../../domain/customers/customers.ts';
import type { Work } from '../frame/work.ts';

export interface Debt {
  balance: number;
  nextDueDate: Date | null;
}

export const NO_DEBT: Debt = { balance: 0, nextDueDate: null };

const IS_DEBT = `type IN (${DEBT_TYPES.map((type) => `'${type}'`).join()})`;
/** SQL: what customers owe by the ledger entries that a query selects. */
export const OWED_SQL = `total(CASE WHEN ${IS_DEBT} THEN amount ELSE -amount END)`;

/** Reads what all customers owe, or only one of them, and the earliest due date of purchases that are not paid off. */
export async function readDebts({ sql, orvekAccountId }: Work, customerId?: number): Promise<Map<number, Debt>> {
  const rows =
    customerId === undefined
      ? await sql.all(debtsSql(''), [orvekAccountId])
      : await sql.all(debtsSql('AND customer_id = ?2'), [orvekAccountId, customerId]);
  return new Map(
    rows.map(([id, owed, due]) => {
      const balance = balanceOf(Number(owed));
      return [Number(id), { balance, nextDueDate: balance > 0 && due !== null ? new Date(Number(due)) : null }];
    }),
  );
}

export async function readDebt(work: Work, customerId: number): Promise<Debt> {
  return (await readDebts(work, customerId)).get(customerId) ?? NO_DEBT;
}

/**
 * SQL: what customers owe, and the first due date. A refund or void lowers the purchase to which it belongs, and a
 * payment the oldest ones. So a purchase is paid off if all later ones together cost at least what is owed.
 * Only customers who owe something have a due date. Looking for one in all ledgers takes a second after some years.
 */
export const debtsSql = (whose: string) => `
  WITH
    balance AS (
      SELECT customer_id, ${OWED_SQL} AS owed
      FROM customer_ledger WHERE orvek_account_id = ?1 ${whose} GROUP BY customer_id),
    debtor AS (SELECT customer_id FROM balance WHERE owed > 0.005),
    given_back AS (
      SELECT order_id, sum(amount) AS amount FROM customer_ledger
      WHERE orvek_account_id = ?1 ${whose} AND customer_id IN debtor AND type IN ('refund', 'void')
        AND order_id IS NOT NULL GROUP BY order_id),
    charge AS (
      SELECT customer_id, created_at, due_date, entry.amount - coalesce(given_back.amount, 0) AS cost
      FROM customer_ledger entry LEFT JOIN given_back ON given_back.order_id = entry.order_id AND type = 'charge'
      WHERE orvek_account_id = ?1 ${whose} AND customer_id IN debtor AND ${IS_DEBT}),
    purchase AS (
      SELECT customer_id, due_date, cost,
        sum(cost) OVER (PARTITION BY customer_id ORDER BY created_at DESC ROWS UNBOUNDED PRECEDING) AS cost_since
      FROM charge)
  SELECT balance.customer_id, owed, min(due_date)
  FROM balance LEFT JOIN purchase ON purchase.customer_id = balance.customer_id
    AND due_date IS NOT NULL AND cost > 0.005 AND cost_since - cost < owed - 0.005
  GROUP BY balance.customer_id`;
