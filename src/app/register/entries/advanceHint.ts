import { soundsLikeAdvance } from '../../../domain/register/entries.ts';

/** What is told of money that was paid out: an advance is in nobody's payslip by that. */
export const withAdvanceHint = (done: string, reason: string): string =>
  soundsLikeAdvance(reason)
    ? `${done}. If it is an advance on pay, an admin also deducts it under Attendance → Payroll → Pay Adjustments.`
    : done;
