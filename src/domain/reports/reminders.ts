/** Something that is due: a payday, a delivery, a bill, what waits for a yes, money to get back, a clock to set right. */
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
  /** The screen where it is dealt with. */
  link: string;
}

/** When each reminder was cleared, in milliseconds. */
export type Dismissals = Readonly<Record<string, number>>;

const NOTIFICATION_DISMISS_KEEP_MS = 60 * 24 * 3_600_000;

/** One that gets urgent, or another day, is a new reminder. */
const dismissKey = ({ id, dueDate, severity }: NotificationItem) => [id, dueDate, severity].join('|');

export function notCleared(items: readonly NotificationItem[], dismissals: Dismissals): NotificationItem[] {
  return items.filter((item) => !Object.hasOwn(dismissals, dismissKey(item)));
}

/** The dismissals with these reminders among them, and without those that nobody will be reminded of any more. */
export function cleared(items: readonly NotificationItem[], dismissals: Dismissals, now = Date.now()): Dismissals {
  const kept = Object.entries(dismissals).filter(([, at]) => at > now - NOTIFICATION_DISMISS_KEEP_MS);
  return Object.fromEntries([...kept, ...items.map((item) => [dismissKey(item), now] as const)]);
}
