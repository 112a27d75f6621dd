import { calendarAt, formatLocalDate, startOfDay } from '../dates.ts';
import { roundToHundredths } from '../numbers.ts';

export const MAX_LEAVE_NOTE = 500;

/** The paid leave of one person, in days. */
export interface LeaveBalance {
  userId: number;
  /** The days earned by length of service. */
  autoAccrued: number;
  /** The days that were granted or corrected by hand, less the days that were taken. */
  ledgerTotal: number;
  balance: number;
  /** The day from which the person has served long enough to earn leave. */
  eligibleSince: string | null;
  /** Only sent in a list of balances. */
  userName?: string;
}

export interface LeaveLedgerEntry {
  id: number;
  userId: number;
  relatedRequestId: number | null;
  type: 'grant' | 'adjustment' | 'usage';
  /** Decimal text; negative for leave that was taken. */
  days: string;
  note: string | null;
  createdByName: string | null;
  createdAt: string;
}

/** How a shop grants paid leave. */
export interface LeaveRules {
  daysPerYear: number;
  minServiceMonths: number;
}

/**
 * The paid leave that somebody has earned by length of service: days for each whole year, once they have served the
 * minimum.
 */
export function computeAutoAccrued(start: Date, asOf: Date, { daysPerYear, minServiceMonths }: LeaveRules): number {
  const [first, today] = [calendarAt(start), calendarAt(asOf)];
  const begun = (today.year - first.year) * 12 + today.month - first.month;
  const months = today.day < first.day ? begun - 1 : begun;
  return months < minServiceMonths ? 0 : Math.floor(months / 12) * Math.max(0, daysPerYear);
}

/** `start` is the first day of service, `ledger` the sum of what is in the person's ledger. */
export function leaveBalance(userId: number, start: Date | null, ledger: number, rules: LeaveRules): LeaveBalance {
  const autoAccrued = start ? computeAutoAccrued(start, new Date(), rules) : 0;
  const { minServiceMonths } = rules;
  return {
    userId,
    autoAccrued,
    ledgerTotal: roundToHundredths(ledger),
    balance: roundToHundredths(autoAccrued + ledger),
    eligibleSince: start && monthsLater(start, minServiceMonths),
  };
}

function monthsLater(start: Date, months: number): string {
  const { year, month, day } = calendarAt(start);
  return formatLocalDate(startOfDay(year, month + months, day));
}
