import { formatLocalDate } from '../dates.ts';

/** A bill of every month, such as the rent. Somebody turns what is due into payable expenses. */
export interface RecurringBill {
  id: number;
  branchId: number | null;
  /** Also who is paid. */
  name: string;
  /** Of the expenses that it makes. */
  category: string;
  amount: number;
  /** A shorter month has it on its last day. */
  dayOfMonth: number;
  active: boolean;
  /** "2026-12" */
  lastGeneratedPeriod: string | null;
  notes: string | null;
  /** Months that are due and have no expense yet, at most 12. */
  duePeriodsCount: number;
  /** Of the first of them. */
  nextDueDate: string | null;
}

export interface RecurringBillForm extends Pick<RecurringBill, 'name' | 'category' | 'amount' | 'dayOfMonth'> {
  /** Made by the screen: sent again after a lost answer, the bill is there once. */
  syncId?: string;
  branchId?: number | null;
  notes?: string | null;
}

/** What nobody has turned into expenses for longer is given up. */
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

/** The start of the day on which a month's bill falls due. */
export function periodDueDate(period: string, dayOfMonth: number): Date {
  const { year, month0 } = parsePeriod(period);
  const lastDay = new Date(year, month0 + 1, 0).getDate();
  return new Date(year, month0, Math.min(Math.max(1, dayOfMonth), lastDay));
}

interface BillPeriods extends Pick<RecurringBill, 'dayOfMonth' | 'lastGeneratedPeriod'> {
  createdAt: Date;
}

export const isPeriod = (text: unknown): text is string =>
  typeof text === 'string' && /^\d{4}-(0\d|1[0-2])$/.test(text);

/** The first month that has no expense yet. */
export function nextPeriod({ lastGeneratedPeriod, createdAt }: BillPeriods): string {
  return isPeriod(lastGeneratedPeriod) ? addPeriod(lastGeneratedPeriod, 1) : periodOf(createdAt);
}

const periodOf = (date: Date) => periodKey(date.getFullYear(), date.getMonth());

/** The months that are due and have no expense yet, the oldest first. */
export function duePeriods(bill: BillPeriods, asOf = new Date()): string[] {
  const current = periodOf(asOf);
  const due: string[] = [];
  const next = nextPeriod(bill);
  for (let period = addPeriod(current, -MAX_CATCHUP_PERIODS); period <= current; period = addPeriod(period, 1)) {
    const isDue = period < current || asOf >= periodDueDate(period, bill.dayOfMonth);
    if (isDue && period >= next) due.push(period);
  }
  return due.slice(-MAX_CATCHUP_PERIODS);
}

/** How a bill stands today. */
export function billDue(bill: BillPeriods & Pick<RecurringBill, 'active'>) {
  const due = bill.active ? duePeriods(bill) : [];
  return {
    duePeriodsCount: due.length,
    nextDueDate: due[0] ? formatLocalDate(periodDueDate(due[0], bill.dayOfMonth)) : null,
  };
}
