import { soundsLikeAdvance } from '../../../domain/register/entries.ts';

/**
 * Adds a hint to the message after a pay-out that looks like an advance on pay: paying it out does not deduct it from
 * the payslip.
 */
export const withAdvanceHint = (done: string, reason: string): string =>
  soundsLikeAdvance(reason)
    ? `${done}. If this is a cash advance, an admin must deduct it under Attendance → Payroll → Pay Adjustments.`
    : done;
