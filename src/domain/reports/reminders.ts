/**
 * A reminder under the bell: a payday, a delivery, a bill, a request to approve, money to get back, or a wrong clock.
 */
export interface NotificationItem {
  /** "<type>:<key>" */
  id: string;
  type:
    | 'payroll'
    | 'po_delivery'
    | 'stock_transfer'
    | 'recurring_bill'
    | 'attendance_request'
    | 'supplier_payment'
    | 'rejected_payment'
    | 'clock';
  severity: 'urgent' | 'upcoming';
  title: string;
  detail: string;
  /** "YYYY-MM-DD" */
  dueDate: string;
  /** The screen where people can deal with it. */
  link: string;
}

/** The times at which reminders were cleared, in milliseconds, by key. */
export type Dismissals = Readonly<Record<string, number>>;

const NOTIFICATION_DISMISS_KEEP_MS = 60 * 24 * 3_600_000;

/**
 * The key of a cleared reminder. If it becomes urgent or gets another due date, it is a new reminder and shows again.
 */
const dismissKey = ({ id, dueDate, severity }: NotificationItem) => [id, dueDate, severity].join('|');

export function withoutCleared(items: readonly NotificationItem[], dismissals: Dismissals): NotificationItem[] {
  return items.filter((item) => !Object.hasOwn(dismissals, dismissKey(item)));
}

/** Adds reminders to the cleared ones, and removes entries that are too old to matter. */
export function clearReminders(
  items: readonly NotificationItem[],
  dismissals: Dismissals,
  now = Date.now(),
): Dismissals {
  const kept = Object.entries(dismissals).filter(([, at]) => at > now - NOTIFICATION_DISMISS_KEEP_MS);
  return Object.fromEntries([...kept, ...items.map((item) => [dismissKey(item), now] as const)]);
}
