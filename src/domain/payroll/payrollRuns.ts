import { shortDayLabel } from '../period.ts';
import type { PayrollItem } from './payroll.ts';

/** A payroll as it was when somebody locked it, whatever changes afterwards. */
export interface PayrollRun {
  id: number;
  /** "Jun 1–Jun 15, 2026" */
  periodLabel: string;
  periodStartBucket: string;
  periodEndBucket: string;
  lockedAt: string;
  lockedByName: string | null;
  totalPayout: number;
  itemCount: number;
}

export interface LockedPayroll extends PayrollRun {
  items: PayrollItem[];
}

/** "Jun 1–Jun 15, 2026", or "Dec 26, 2026–Jan 25, 2027". */
export function periodLabel(from: string, to: string): string {
  const [firstYear, year] = [from.slice(0, 4), to.slice(0, 4)];
  const start = shortDayLabel(from) + (firstYear === year ? '' : `, ${firstYear}`);
  return `${start}–${shortDayLabel(to)}, ${year}`;
}
