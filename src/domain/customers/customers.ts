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
  /** If a sale on credit raises the debt above this amount, the till asks first. Null for no limit. */
  creditLimit: number | null;
  active: boolean;
  /** What the customer owes. Negative if they paid too much. */
  balance: number;
  /** The earliest due date of the purchases that are not paid off. */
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
  /** Identifies a new customer, so that a retry does not add them twice. The screen generates this id. */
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
  /** Only for a new customer. If it is missing, one is generated. */
  referralCode?: string | null;
}

/** One change of a customer's debt. `amount` is never negative; `type` says whether it raises or lowers the debt. */
export interface CustomerLedgerEntry {
  id: number;
  customerId: number;
  type: 'charge' | 'payment' | 'adjustment' | 'refund' | 'void';
  amount: number;
  orderId: number | null;
  /** Only for payments. */
  paymentMethod: 'cash' | 'ewallet' | null;
  ewalletProvider: string | null;
  ewalletRef: string | null;
  dueDate: string | null;
  note: string | null;
  cashierId: number | null;
  cashierName: string | null;
  createdAt: string;
}

/** A ledger entry on the statement of one customer, with the sale that it belongs to. */
export interface CustomerStatementEntry extends CustomerLedgerEntry {
  orderRefNumber: string | null;
  orderVoidedAt: string | null;
}

/** A payment of debt. The cashier who takes the money signs with their own password. */
export interface CustomerPaymentForm {
  /** Identifies the payment, so that a retry records it once. The screen generates this id. */
  syncId?: string;
  amount: number;
  paymentMethod: 'cash' | 'ewallet';
  ewalletProvider?: string | null;
  ewalletRef?: string | null;
  note?: string | null;
  acceptedByCashierId: number;
  cashierPassword: string;
  /** The till that takes the money. */
  deviceId?: string;
}

/**
 * Rounds the sum of a ledger to a balance in whole centavos. Half a centavo or less becomes 0, because that much may be
 * left of a sale after the customer has paid the balance on the screen.
 */
export const balanceOf = (sum: number): number => (Math.abs(sum) < 0.00501 ? 0 : toCentavos(sum) / 100);

/** "₱250.00", or "The shop owes ₱394.00" if the customer paid too much. */
export const balanceText = (balance: number): string =>
  balance < 0 ? `The shop owes ${formatMoney(-balance)}` : formatMoney(balance);

/** What a customer will owe after buying on credit, and whether that is over their limit. */
export function debtAfter({ balance, creditLimit }: Pick<Customer, 'balance' | 'creditLimit'>, amount: number) {
  const centavos = toCentavos(balance) + toCentavos(amount);
  return { debt: centavos / 100, isOverLimit: creditLimit !== null && centavos > toCentavos(creditLimit) };
}

/** The ledger types that raise a debt. All others lower it. */
export const DEBT_TYPES: readonly CustomerLedgerEntry['type'][] = ['charge', 'adjustment'];

/** Whether a customer's next payment is late, or due within three days. */
export function customerDueStatus(
  { balance, nextDueDate }: Pick<Customer, 'balance' | 'nextDueDate'>,
  now = new Date(),
): 'overdue' | 'near' | 'ok' | undefined {
  const left = daysUntil(nextDueDate ?? '', now);
  if (Number.isNaN(left) || balance <= 0) return undefined;
  return left < 0 ? 'overdue' : left <= 3 ? 'near' : 'ok';
}

/**
 * The customers with this phone number, because a new customer may be an old one under a nickname. The last ten digits
 * are compared, so that "0917…" is "+63 917…". A shorter number matches nobody. Nor does one that more than three
 * customers have: somebody made it up for people without a phone.
 */
export function customersWithPhone<C extends Pick<Customer, 'phone'>>(customers: readonly C[], phone: string): C[] {
  const wanted = lastDigits(phone);
  const found = wanted.length < 10 ? [] : customers.filter((customer) => lastDigits(customer.phone) === wanted);
  return found.length > 3 ? [] : found;
}

const lastDigits = (phone: string): string => phone.replace(/\D/g, '').slice(-10);

type Entry = Pick<CustomerLedgerEntry, 'type' | 'amount' | 'orderId'>;

/**
 * The debts that are not paid off, usually purchases on credit. `entries` are all ledger entries of a customer, the
 * newest first. A refund lowers the purchase that it belongs to. Payments pay the oldest debts first, so the newest
 * ones are open, up to the amount that the customer owes.
 */
export function openDebts<E extends Entry>(entries: readonly E[]): E[] {
  const returns = entries.filter(({ type, orderId }) => (type === 'refund' || type === 'void') && orderId !== null);
  const givenBack = groupedBy(returns, ({ orderId }) => orderId);
  let owed = balanceOf(sum(entries, ({ type, amount }) => (DEBT_TYPES.includes(type) ? amount : -amount)));
  return entries.filter(({ type, amount, orderId }) => {
    if (!DEBT_TYPES.includes(type)) return false;
    const back = type === 'charge' ? (givenBack.get(orderId) ?? []) : [];
    const cost = amount - sum(back, (entry) => entry.amount);
    const isOpen = cost > 0.005 && owed > 0.005;
    owed -= cost;
    return isOpen;
  });
}

/** What all customers owe together. A customer who paid too much does not lower it. */
export const totalReceivables = (customers: readonly Pick<Customer, 'balance'>[]): number =>
  customers.reduce((sum, { balance }) => sum + Math.max(0, balance), 0);

/** Whether a text is a day of the year such as "12-23". */
export const isDayOfYear = (text: string): boolean => /^(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])$/.test(text);
