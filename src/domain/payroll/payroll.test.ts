/*
 * Walks back through payrolls from June 25, feeding each day that `previousPayrollDay` returns
 * into the next pay computation, and checks every stop on the way.
 */
import { expect, test } from 'vitest';
import { instantOn } from '../dates.ts';
import type { StaffUser } from '../store/staff.ts';
import { computePay } from './computePay.ts';
import { computePayPeriod } from './payPeriods.ts';
import { previousPayrollDay } from './payroll.ts';
import { RULES, recordsOf } from './people.fixtures.ts';

const MONTHLY = { id: 1, paySchedule: 'monthly_last' } as const;
const LEFT = { id: 2, employmentStatus: 'terminated', terminatedAt: instantOn('2026-06-10') } as const;

// In the weekly case, the person who left has no pay on June 25, so their last day, June 10, wins
// over May 31. From there, their week begins on June 7, which is later than June 1 and gives June
// 6.
test.each([
  ['weekly_6', ['2026-06-10', '2026-06-06', '2026-05-31']],
  ['monthly_last', ['2026-05-31', '2026-04-30', '2026-03-31']],
] as const)('going back from June 25 reaches the last pay of somebody who left on June 10: %s', (paySchedule, days) => {
  const staff = [MONTHLY, { ...LEFT, paySchedule }].map((person) => recordsOf({ person }));
  let day = '2026-06-25';
  const opened = days.map(() => {
    const at = instantOn(day);
    const items = staff.flatMap(
      (records) => computePay(records, computePayPeriod(records.person.paySchedule, at), RULES, at) ?? [],
    );
    const people = staff.map(({ person }) => person as unknown as StaffUser);
    day = previousPayrollDay(day, { from: items[0]!.periodStartBucket, items, staff: people });
    return day;
  });
  expect(opened).toEqual(days);
});
