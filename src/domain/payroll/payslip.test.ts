/*
 * Turns computed pay into payslips and compares their lines and totals with sums that can be
 * checked by hand. The items come from the real pay computation, not from literals, so a change to
 * the pay rules can break these tests as well as a change to the wording. The last test checks the
 * totals of payrolls instead of single lines.
 */
import { expect, test } from 'vitest';
import { payrollTotals } from './monthlyReport.ts';
import type { PayrollItem } from './payroll.ts';
import { payslipOf } from './payslip.ts';
import { clocked, hours, pay, weekly } from './people.fixtures.ts';

/**
 * Flattens each line to its label, its amount with two decimals and its details, so that a test
 * can compare plain texts. The totals stay numbers.
 */
const written = (item: PayrollItem, isRoll = false) => {
  const { earnings, grossPay, deductions, totalDeductions } = payslipOf(item, isRoll);
  const lines = (list: typeof earnings) =>
    list.map(({ label, amount, details = [] }) => [`${label} ${amount.toFixed(2)}`, ...details].join(' | '));
  return { earnings: lines(earnings), grossPay, deductions: lines(deductions), totalDeductions };
};

test('a payslip explains a daily pay line by line', () => {
  // Regular pay is 2 × 640 + 320 + 640 = 2240, and overtime is 2 × 80 × 1.5 = 240. The tax is 5%
  // of these 2480: neither the bonus nor the late deduction changes its base. The absences cost
  // nothing, because a daily rate doesn't pay for missed days in the first place.
  const item = pay({
    person: { payRate: '640' },
    weekly: [weekly('1,2,3,4,5', '08:00-12:00', '13:00-17:00')],
    clocked: clocked('1 08:20-12:00', '1 13:00-17:00', '2 08:10-12:00', '2 13:10-17:00', '3 08:00-12:00'),
    overrides: [{ day: '2026-06-04', isLeave: true, leaveKind: 'paid', ...hours('-') }],
    approved: [{ day: '2026-06-01', type: 'overtime', hours: 2, multiplier: 1.5 }],
    adjustments: [{ id: 1, name: 'Tax', kind: 'deduction', amountType: 'percentage', amount: '5.0000', active: true }],
    periodAdjustments: [{ id: 1, day: '2026-06-09', name: 'Bonus', kind: 'addition', amount: '100.00', note: null }],
  });
  // An hour is 80. 15 + 5 + 5 late minutes are beyond the grace, and each is deducted three times: 75 minutes.
  const sums = { grossPay: 2580, totalDeductions: 224 };
  expect(written(item)).toEqual({
    earnings: [
      'Regular pay 2240.00 | 2 days × ₱640.00/day + 1 half + 1 paid leave',
      'Overtime (2.00h) 240.00',
      'Bonus (Jun 09) 100.00',
    ],
    deductions: [
      'Late (40 min) 100.00 | deducted as 75 min | Jun 01(20) · Jun 02(10) · Jun 02(10)',
      'Absent (7 days) 0.00',
      'Tax (5%) 124.00',
    ],
    ...sums,
  });
  // The roll adds up the late minutes of a day, so the two records of June 2 become "2T 20m". The
  // wider payslip lists them separately.
  expect(written(item, true)).toEqual({
    earnings: [
      'Regular pay (2 full + 1 half + 1 paid leave × ₱640.00) 2240.00',
      'Overtime (2.00h) 240.00',
      'Bonus (Jun 09) 100.00',
    ],
    deductions: ['Late — 40m 100.00 | deducted as 75 min | 1M 20m · 2T 20m', 'Absent (7d) 0.00', 'Tax (5%) 124.00'],
    ...sums,
  });
  expect(item.salary).toBe(2356);
});

test('the overtime line says for how many hours it has only the premium, because the regular pay includes them', () => {
  // Two of the three approved hours lie beyond the schedule and were clocked, so the 1000 already
  // pays them. They add 2 × 30, and the third hour adds the full 130. The missing multiplier means
  // the 1.3 of `RULES`.
  const item = pay({
    person: { payType: 'hourly', payRate: '100' },
    weekly: [weekly('1', '08:00-16:00')],
    clocked: clocked('1 08:00-18:00'),
    approved: [{ day: '2026-06-01', type: 'overtime', hours: 3, multiplier: null }],
  });
  expect(written(item).earnings).toEqual([
    'Regular pay 1000.00 | 10.00 hrs × ₱100.00/hr',
    'Overtime (3.00h) 190.00 | 2.00h: premium only, rest in regular pay',
  ]);
});

test('missed days are deducted from a monthly rate', () => {
  const item = pay({
    person: { payType: 'monthly', payRate: '22000' },
    // Five workdays a week are 10.8625 in a half-month.
    weekly: [weekly('1,2,3,4,5', '08:00-12:00', '13:00-17:00')],
    clocked: clocked(
      ...[1, 2, 3, 4, 5, 8, 9, 10].flatMap((day) => [`${day} 08:00-12:00`, `${day} 13:00-17:00`]),
      '11 08:00-12:00',
    ),
    overrides: [{ day: '2026-06-15', isLeave: true, leaveKind: 'unpaid', ...hours('-') }],
  });
  // A day is worth 22000 / 10.8625 = 2025.32. June 12 and the leave on June 15 cost two of them,
  // and the half day on June 11 costs 1012.66.
  const payslip = written(item);
  expect(payslip).toMatchObject({
    earnings: ['Regular pay 22000.00'],
    deductions: ['Absent (1 day), Unpaid leave (1 day) 4050.63', 'Half-day (1) 1012.66'],
  });
  expect(payslip.grossPay - payslip.totalDeductions).toBeCloseTo(item.salary, 2);
});

test('if somebody joins within the period, the payslip says for how many workdays the monthly rate is', () => {
  // The rate is shared out by the real workdays, 11000 × 6 / 11 = 6000, but the absence on June 15
  // is priced by the average half-month: 11000 / 10.8625 = 1012.66.
  const item = pay({
    person: { payType: 'monthly', payRate: '11000', hireDate: '2026-06-08' },
    weekly: [weekly('1,2,3,4,5', '08:00-17:00')],
    clocked: clocked(...[8, 9, 10, 11, 12].map((day) => `${day} 08:00-17:00`)),
  });
  expect(written(item)).toMatchObject({
    earnings: ['Regular pay 6000.00 | 6 of 11 workdays'],
    deductions: ['Absent (1 day) 1012.66'],
  });
});

test('gross less deductions is what people get, even after an advance that is larger than the pay', () => {
  const hired = { weekly: [weekly('1,2,3,4,5', '08:00-17:00')], clocked: clocked('1 08:30-17:00', '2 08:00-17:00') };
  const [rice, bale] = [
    { id: 1, name: 'Rice', kind: 'addition', amountType: 'fixed', amount: '300', active: true },
    { id: 1, day: '2026-06-05', name: 'Bale', kind: 'deduction', amount: '3000', note: null },
  ] as const;
  const items = [
    pay({ ...hired, person: { payType: 'monthly', payRate: '11000' }, adjustments: [rice] }),
    pay({ ...hired, periodAdjustments: [bale] }),
  ];
  // Each person is checked alone and then both together. One decimal leaves room for the centavos
  // by which rounded parts may differ from their total.
  for (const { gross, deductions, net } of [...items.map((item) => payrollTotals([item])), payrollTotals(items)]) {
    expect(net).toBeCloseTo(gross - deductions, 1);
  }
});
