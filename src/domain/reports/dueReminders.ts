/*
 * Turns paydays, deliveries, transfers, requests, payments and bills into reminders of one common
 * shape. Things with a due day are judged by the days left until it, while transfers and payments
 * that await approval are judged by the hours they have waited. Each id starts with its kind, so
 * equal database ids of different kinds don't clash. The builders return unsorted lists, and
 * `sortReminders` can order any mix of them.
 */
import type { AttendanceRequest } from '../attendance/requests.ts';
import { REQUEST_TYPE_LABELS } from '../attendance/requestTexts.ts';
import { daysUntil, formatDay, formatLocalDate } from '../dates.ts';
import { groupedPesos } from '../money.ts';
import { countOf } from '../numbers.ts';
import { computePayPeriod } from '../payroll/payPeriods.ts';
import { duePeriods, nextPeriod, periodDueDate, type RecurringBill } from '../purchasing/recurringBills.ts';
import type { PaySchedule } from '../store/staff.ts';
import type { NotificationItem } from './reminders.ts';

/**
 * Inclusive: something 7 days ahead has a reminder, something 8 days ahead has none.
 */
export const LOOKAHEAD_DAYS = 7;
const HOUR_MS = 3_600_000;

/** Something that waits for approval becomes urgent after a day. */
const waitingSeverity = (since: Date, now: Date): NotificationItem['severity'] =>
  now.getTime() - since.getTime() > 24 * HOUR_MS ? 'urgent' : 'upcoming';

/**
 * Zero days means today and a negative number means past, so both are urgent; tomorrow is 1 and
 * upcoming.
 */
const severityOf = (days: number): NotificationItem['severity'] => (days <= 0 ? 'urgent' : 'upcoming');

/** Reminders of paydays within a week. `schedules` has one entry per person. */
export function paydayReminders(schedules: readonly (PaySchedule | null)[], now: Date): NotificationItem[] {
  // Keyed by the text of the day, because a Map compares Date objects by identity and would keep
  // equal paydays apart.
  const paydays = new Map<string, { date: Date; staff: number }>();
  for (const schedule of schedules) {
    const { payDate } = computePayPeriod(schedule, now);
    const day = formatLocalDate(payDate);
    // Adds one person to the day. A null schedule counts too, on the payday that
    // `computePayPeriod` returns for it.
    paydays.set(day, { date: payDate, staff: (paydays.get(day)?.staff ?? 0) + 1 });
  }
  return [...paydays].flatMap(([day, { date, staff }]): NotificationItem[] => {
    const days = daysUntil(date, now);
    if (days > LOOKAHEAD_DAYS) return [];
    return [
      {
        id: `payroll:${day}`,
        type: 'payroll',
        severity: severityOf(days),
        title: days <= 0 ? 'Payday is today' : `Payday in ${countOf(days, 'day')}`,
        detail: `${staff} staff · ${formatDay(date)}`,
        dueDate: day,
        link: '/attendance',
      },
    ];
  });
}

/**
 * An order has no status here, so callers must leave out those whose goods have arrived. Otherwise
 * a past date keeps producing an urgent reminder.
 */
interface ExpectedDelivery {
  id: number;
  poNumber: string;
  supplier: string;
  expectedDeliveryDate: Date;
}

/** Reminders of expected deliveries. The reminder of a late delivery stays until the goods arrive. */
export function deliveryReminders(orders: readonly ExpectedDelivery[], now: Date): NotificationItem[] {
  return orders.flatMap(({ id, poNumber, supplier, expectedDeliveryDate }): NotificationItem[] => {
    const days = daysUntil(expectedDeliveryDate, now);
    // The negated form also drops an order whose `days` is NaN, which `days > LOOKAHEAD_DAYS`
    // would let through. Negative numbers pass, so late orders stay: -3 becomes "Overdue by 3
    // days".
    if (!(days <= LOOKAHEAD_DAYS)) return [];
    return [
      {
        id: `po:${id}`,
        type: 'po_delivery',
        severity: severityOf(days),
        title:
          (days < 0 && `Overdue by ${countOf(-days, 'day')}`) ||
          (days === 0 && 'Delivery expected today') ||
          `Delivery in ${countOf(days, 'day')}`,
        detail: `PO ${poNumber} · ${supplier}`,
        dueDate: formatLocalDate(expectedDeliveryDate),
        link: '/purchases',
      },
    ];
  });
}

interface ProposedTransfer {
  id: number;
  direction: string;
  from: string | null;
  to: string | null;
  proposedAt: Date;
}

/**
 * Each given transfer has a reminder, however old it is. Its `dueDate` is the day of the proposal,
 * so the longest waiting come first among equally severe ones. A direction other than "request"
 * reads as a proposal to send stock.
 */
export function transferReminders(transfers: readonly ProposedTransfer[], now: Date): NotificationItem[] {
  return transfers.map(({ id, direction, proposedAt, ...branches }) => {
    const { from, to } = { from: branches.from ?? 'Unknown branch', to: branches.to ?? 'Unknown branch' };
    return {
      id: `stock_transfer:${id}`,
      type: 'stock_transfer',
      severity: waitingSeverity(proposedAt, now),
      title: direction === 'request' ? `${to} requested stock from ${from}` : `${from} proposed sending stock to ${to}`,
      detail: `Transfer #${id} — awaiting approval`,
      dueDate: formatLocalDate(proposedAt),
      link: '/transfers',
    };
  });
}

interface WaitingRequest extends Pick<AttendanceRequest, 'id' | 'type' | 'targetDate'> {
  name: string | null;
}

/** Reminders of attendance requests, for the people who decide on them. */
export function requestReminders(requests: readonly WaitingRequest[], now: Date): NotificationItem[] {
  // Severity depends on the day that the request is about, not on how long it has waited: a
  // request for today or a past day is urgent at once.
  return requests.map(({ id, type, targetDate, name }) => ({
    id: `attendance_request:${id}`,
    type: 'attendance_request',
    severity: severityOf(daysUntil(targetDate, now)),
    title: `${name ?? 'Somebody'} asks for ${REQUEST_TYPE_LABELS[type].toLowerCase()}`,
    detail: `${formatDay(targetDate)} — awaiting approval`,
    dueDate: targetDate,
    link: '/attendance',
  }));
}

interface SupplierPayment {
  id: number;
  amount: number;
  supplier: string;
}

/** Reminders of cashiers' payments to suppliers, for the people who approve them. */
export function paymentApprovalReminders(
  payments: readonly (SupplierPayment & { paidByName: string | null; poNumber: string; paidAt: Date })[],
  now: Date,
): NotificationItem[] {
  // After 24 hours the severity changes, and with it the key under which a reminder is cleared, so
  // a payment that was cleared while upcoming shows again as urgent.
  return payments.map(({ id, amount, supplier, paidByName, poNumber, paidAt }) => ({
    id: `supplier_payment:${id}`,
    type: 'supplier_payment',
    severity: waitingSeverity(paidAt, now),
    title: `${paidByName ?? 'A cashier'} paid ${groupedPesos(amount)} to ${supplier}`,
    detail: `PO ${poNumber} — awaiting approval`,
    dueDate: formatLocalDate(paidAt),
    link: '/purchases',
  }));
}

/** Reminders for cashiers to get the money of a rejected payment back, because their drawer is short of it. */
export function rejectedPaymentReminders(
  payments: readonly (SupplierPayment & { rejectedAt: Date })[],
): NotificationItem[] {
  // Needs no `now`, because the severity is fixed. The day of the rejection serves as the due date
  // for sorting.
  return payments.map(({ id, amount, supplier, rejectedAt }) => ({
    id: `rejected_payment:${id}`,
    type: 'rejected_payment',
    severity: 'urgent',
    title: `Get ${groupedPesos(amount)} back from ${supplier}`,
    detail: 'Your payment was rejected',
    dueDate: formatLocalDate(rejectedAt),
    link: '/purchases',
  }));
}

type Bill = Pick<RecurringBill, 'id' | 'name' | 'category' | 'amount' | 'dayOfMonth' | 'lastGeneratedPeriod'> & {
  createdAt: Date;
};

export function billReminders(bills: readonly Bill[], now: Date): NotificationItem[] {
  // A bill with nothing to tell gives undefined, which becomes an empty array that `flatMap`
  // drops.
  return bills.flatMap((bill) => billReminder(bill, now) ?? []);
}

/**
 * Gives at most one reminder per bill. Periods that are already due take precedence over the next
 * one, so several missed periods make one urgent entry with their number.
 */
function billReminder(bill: Bill, now: Date): NotificationItem | undefined {
  const amount = bill.amount.toLocaleString('en-PH', { minimumFractionDigits: 2, maximumFractionDigits: 2 });
  const what = `${bill.name} · ${bill.category} · ₱${amount}`;
  const item = { id: `recurring_bill:${bill.id}`, type: 'recurring_bill', link: '/purchases' } as const;
  const due = duePeriods(bill, now);
  if (due[0]) {
    const date = periodDueDate(due[0], bill.dayOfMonth);
    // The sign is flipped to count days since the due date: due on Dec 5 and seen on Dec 8,
    // `daysUntil` gives -3 and `overdue` is 3.
    const overdue = -daysUntil(date, now);
    return {
      ...item,
      severity: 'urgent',
      title:
        (due.length > 1 && `${due.length} periods overdue`) ||
        (overdue <= 0 && 'Due today') ||
        `Overdue by ${countOf(overdue, 'day')}`,
      detail: `${what} — not yet recorded: press Generate in Purchases → Recurring Bills`,
      dueDate: formatLocalDate(date),
    };
  }
  // Reached when no period is due yet. With expenses up to 2026-11 and `now` on Dec 8, day 10
  // gives "Due in 2 days", while day 20 is 12 days ahead and gives nothing.
  const next = periodDueDate(nextPeriod(bill), bill.dayOfMonth);
  const days = daysUntil(next, now);
  if (days < 0 || days > LOOKAHEAD_DAYS) return undefined;
  return {
    ...item,
    severity: 'upcoming',
    title: days === 0 ? 'Due today' : `Due in ${countOf(days, 'day')}`,
    detail: `${what} — reminder: generate it on the Recurring Bills tab when due`,
    dueDate: formatLocalDate(next),
  };
}

/** Sorts reminders: urgent ones first, then by due date. */
export function sortReminders(items: readonly NotificationItem[]): NotificationItem[] {
  const rank = ({ severity }: NotificationItem) => (severity === 'urgent' ? 0 : 1);
  // Copies first, because `sort` changes its array in place. Equal ranks give 0 and fall through
  // to the dates, whose "YYYY-MM-DD" text sorts in order of time.
  return [...items].sort((one, other) => rank(one) - rank(other) || one.dueDate.localeCompare(other.dueDate));
}
