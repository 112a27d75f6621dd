import { calendarAt, formatLocalDate, startOfDay } from '../dates.ts';

/** A monthly bill, such as the rent. For each due month somebody creates a payable expense from it. */
export interface RecurringBill {
  id: number;
  branchId: number | null;
  /** The name of the bill, and of the company to pay. */
  name: string;
  /** The category of the expenses created from it. */
  category: string;
  amount: number;
  /** The day of the month on which the bill is due. In a shorter month, it is due on the last day. */
  dayOfMonth: number;
  active: boolean;
  /** The last month for which an expense was created: "2026-12". */
  lastGeneratedPeriod: string | null;
  notes: string | null;
  /** The number of due months after `lastGeneratedPeriod`, at most 12; 0 if the bill is deactivated. */
  duePeriodsCount: number;
  /** The due date of the first month that `duePeriodsCount` includes. */
  nextDueDate: string | null;
}

export interface RecurringBillForm extends Pick<RecurringBill, 'name' | 'category' | 'amount' | 'dayOfMonth'> {
  /** Identifies the bill, so that a retry does not add it twice. The screen generates this id. */
  syncId?: string;
  branchId?: number | null;
  notes?: string | null;
}

/** A bill has at most this many due months. Older ones are skipped. */
const MAX_CATCHUP_PERIODS = 12;

/** "2026-12" for December, month 11. */
export function periodKey(year: number, month0: number): string {
  return `${year}-${String(month0 + 1).padStart(2, '0')}`;
}

export function parsePeriod(period: string): { year: number; month0: number } {
  const [year = 0, month = 1] = period.split('-').map(Number);
  return { year, month0: month - 1 };
}

export function addPeriod(period: string, months: number): string {
  const { year, month0 } = parsePeriod(period);
  const total = year * 12 + month0 + months;
  return periodKey(Math.floor(total / 12), ((total % 12) + 12) % 12);
}

/** The start of the day on which the bill of a month is due. */
export function periodDueDate(period: string, dayOfMonth: number): Date {
  const { year, month0 } = parsePeriod(period);
  const lastDay = calendarAt(startOfDay(year, month0 + 1, 0)).day;
  return startOfDay(year, month0, Math.min(Math.max(1, dayOfMonth), lastDay));
}

interface BillPeriods extends Pick<RecurringBill, 'dayOfMonth' | 'lastGeneratedPeriod'> {
  createdAt: Date;
}

export const isPeriod = (text: unknown): text is string =>
  typeof text === 'string' && /^\d{4}-(0\d|1[0-2])$/.test(text);

/** The month after `lastGeneratedPeriod`, or else the one in which the bill was added. */
export function nextPeriod({ lastGeneratedPeriod, createdAt }: BillPeriods): string {
  return isPeriod(lastGeneratedPeriod) ? addPeriod(lastGeneratedPeriod, 1) : periodAt(createdAt);
}

function periodAt(date: Date): string {
  const { year, month } = calendarAt(date);
  return periodKey(year, month);
}

/** The due months from `nextPeriod` on, at most the last 12, the oldest first. */
export function duePeriods(bill: BillPeriods, asOf = new Date()): string[] {
  const current = periodAt(asOf);
  const due: string[] = [];
  const next = nextPeriod(bill);
  for (let period = addPeriod(current, -MAX_CATCHUP_PERIODS); period <= current; period = addPeriod(period, 1)) {
    const isDue = period < current || asOf >= periodDueDate(period, bill.dayOfMonth);
    if (isDue && period >= next) due.push(period);
  }
  return due.slice(-MAX_CATCHUP_PERIODS);
}

/** The number of due months of a bill, and its next due date. */
export function billDue(bill: BillPeriods & Pick<RecurringBill, 'active'>) {
  const due = bill.active ? duePeriods(bill) : [];
  return {
    duePeriodsCount: due.length,
    nextDueDate: due[0] ? formatLocalDate(periodDueDate(due[0], bill.dayOfMonth)) : null,
  };
}
