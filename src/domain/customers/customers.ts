import type { LoyaltyTier } from '../catalog/promotions.ts';
import { daysUntil } from '../dates.ts';
import { groupedBy } from '../groups.ts';
import { formatMoney, toCentavos } from '../money.ts';
import { sum } from '../numbers.ts';

export interface Customer {
  id: number;
  name: string;
  phone: string;
  email: string | null;
  address: string | null;
  notes: string | null;
  /** Above it the till asks before it sells on credit. Null for none. */
  creditLimit: number | null;
  active: boolean;
  /** What the customer owes; below zero when more was paid than that. */
  balance: number;
  /** When the first charge that is not paid off falls due. */
  nextDueDate: string | null;
  loyaltyPointsBalance: number;
  loyaltyLifetimePoints: number;
  loyaltyTier: LoyaltyTier;
  /** "MM-DD". */
  birthday: string | null;
  referralCode: string | null;
  referredByCustomerId: number | null;
  createdAt: string;
}

export interface CustomerForm {
  /** Made by the screen for a new one: sent again after a lost answer, it is still one customer. */
  syncId?: string;
  name: string;
  phone: string;
  email?: string | null;
  address?: string | null;
  notes?: string | null;
  birthday?: string | null;
  creditLimit?: number | string | null;
  referredByCustomerId?: number | null;
  active?: boolean;
  /** Only of a new customer; without one the shop makes it. */
  referralCode?: string | null;
}

/** One movement of a customer's debt. `amount` is always positive. */
export interface CustomerLedgerEntry {
  id: number;
  customerId: number;
  type: 'charge' | 'payment' | 'adjustment' | 'refund' | 'void';
  amount: number;
  orderId: number | null;
  /** Of a payment. */
  paymentMethod: 'cash' | 'ewallet' | null;
  ewalletProvider: string | null;
  ewalletRef: string | null;
  dueDate: string | null;
  note: string | null;
  cashierId: number | null;
  cashierName: string | null;
  createdAt: string;
}

/** In the ledger of one customer, with the sale that it belongs to. */
export interface CustomerStatementEntry extends CustomerLedgerEntry {
  orderRefNumber: string | null;
  orderVoidedAt: string | null;
}

/** Money that a customer brings. Whoever takes it signs with their own password. */
export interface CustomerPaymentForm {
  /** Made by the screen: sent again after a lost answer, the payment counts once. */
  syncId?: string;
  amount: number;
  paymentMethod: 'cash' | 'ewallet';
  ewalletProvider?: string | null;
  ewalletRef?: string | null;
  note?: string | null;
  acceptedByCashierId: number;
  cashierPassword: string;
  /** The till that takes it. */
  deviceId?: string;
}

/** What a sum of the ledger says in centavos. A payment of the balance shown may leave half a centavo of a sale: nothing. */
export const balanceOf = (sum: number): number => (Math.abs(sum) < 0.00501 ? 0 : toCentavos(sum) / 100);

/** "₱250.00", or "The shop owes ₱394.00" where more was paid than that. */
export const balanceText = (balance: number): string =>
  balance < 0 ? `The shop owes ${formatMoney(-balance)}` : formatMoney(balance);

/** What a customer will owe after buying on credit, and whether that is more than they may. */
export function debtAfter({ balance, creditLimit }: Pick<Customer, 'balance' | 'creditLimit'>, amount: number) {
  const centavos = toCentavos(balance) + toCentavos(amount);
  return { debt: centavos / 100, isOverLimit: creditLimit !== null && centavos > toCentavos(creditLimit) };
}

/** What makes a customer owe more; everything else lowers the debt. */
export const DEBTS: readonly CustomerLedgerEntry['type'][] = ['charge', 'adjustment'];

/** Whether a customer's next payment is late, or due within three days. */
export function customerDueStatus(
  { balance, nextDueDate }: Pick<Customer, 'balance' | 'nextDueDate'>,
  now = new Date(),
): 'overdue' | 'near' | 'ok' | undefined {
  const left = daysUntil(nextDueDate ?? '', now);
  if (Number.isNaN(left) || balance <= 0) return undefined;
  return left < 0 ? 'overdue' : left <= 3 ? 'near' : 'ok';
}

type Entry = Pick<CustomerLedgerEntry, 'type' | 'amount' | 'orderId'>;

/**
 * The purchases that are not paid off, by all entries of their customer, the newest first. What came back takes off the
 * purchase that it belongs to, a payment the oldest ones: the newest are open as long as they cost less than what is owed.
 */
export function openPurchases<E extends Entry>(entries: readonly E[]): E[] {
  const returns = entries.filter(({ type, orderId }) => (type === 'refund' || type === 'void') && orderId !== null);
  const givenBack = groupedBy(returns, ({ orderId }) => orderId);
  let owed = balanceOf(sum(entries, ({ type, amount }) => (DEBTS.includes(type) ? amount : -amount)));
  return entries.filter(({ type, amount, orderId }) => {
    if (!DEBTS.includes(type)) return false;
    const back = type === 'charge' ? (givenBack.get(orderId) ?? []) : [];
    const cost = amount - sum(back, (entry) => entry.amount);
    const isOpen = cost > 0.005 && owed > 0.005;
    owed -= cost;
    return isOpen;
  });
}

/** What all customers owe together; nobody's overpayment lowers it. */
export const totalReceivables = (customers: readonly Pick<Customer, 'balance'>[]): number =>
  customers.reduce((sum, { balance }) => sum + Math.max(0, balance), 0);

export const isBirthday = (text: string): boolean => /^(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])$/.test(text);
