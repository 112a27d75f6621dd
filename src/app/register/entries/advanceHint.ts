import { soundsLikeAdvance } from '../../../domain/register/entries.ts';

/** What is paid out here is in nobody's payslip. */
export const advanceHint = (reason: string) =>
  soundsLikeAdvance(reason) &&
  'If it is an advance on pay, an admin also deducts it under Attendance → Payroll → Pay Adjustments.';
