import { WEEKDAYS } from '../attendance/schedules.ts';
import { formatMoney } from '../money.ts';
import { countOf, roundToHundredths } from '../numbers.ts';
import { formatShortDay } from '../period.ts';
import type { AdjustmentLine, DailyBreakdownEntry, PayrollItem, PeriodAdjustmentLine } from './payroll.ts';

/** The lines of a payslip and their totals. Most amounts are those of the payroll. */
export interface Payslip {
  earnings: PayslipLine[];
  grossPay: number;
  deductions: PayslipLine[];
  totalDeductions: number;
  /** A note from payday on, if the pay could not cover an advance or another adjustment. */
  notDeducted?: string;
}

export interface PayslipLine {
  label: string;
  amount: number;
  /** Printed small, below the line. */
  details?: string[];
}

/** Builds the payslip of a payroll item. On a paper roll (`isRoll`) the texts are shorter. */
export function payslipOf(item: PayrollItem, isRoll = false): Payslip {
  const deducted = item.lateDeductionAmount + item.undertimeDeductionAmount + item.absentDeductionAmount;
  const regular = regularPay(item, isRoll);
  const extras = item.otPay + item.offsetPay + item.holidayPay;
  return {
    earnings: [
      regular,
      ...overtimeLine(item),
      ...lineOf(item.offsetHoursInPeriod > 0, `Offset (${item.offsetHoursInPeriod.toFixed(2)}h)`, item.offsetPay),
      ...holidayLines(item),
      ...adjustmentLines(item, 'addition'),
    ],
    grossPay: regular.amount + extras + item.adjustmentAdditionsTotal + item.periodAdjustmentAdditionsTotal,
    deductions: [
      ...missedLine(item, isRoll, 'Late', 'late'),
      ...missedLine(item, isRoll, 'Undertime', 'undertime'),
      ...lineOf(
        item.absentInPeriod > 0 || item.absentDeductionAmount > 0,
        absence(item, isRoll),
        item.absentDeductionAmount,
      ),
      ...lineOf(item.halfDayDeductionAmount > 0, `Half-day (${item.halfDayCount})`, item.halfDayDeductionAmount),
      ...adjustmentLines(item, 'deduction'),
    ],
    totalDeductions:
      deducted + item.halfDayDeductionAmount + item.adjustmentDeductionsTotal + item.periodAdjustmentDeductionsTotal,
    ...(item.notDeducted > 0 && {
      notDeducted: `Deductions were higher than the pay: ${formatMoney(item.notDeducted)} not deducted.`,
    }),
  };
}

const lineOf = (isThere: boolean, label: string, amount: number): PayslipLine[] => (isThere ? [{ label, amount }] : []);

/** A monthly rate is shown before the missed days are deducted, because they have lines of their own. */
function regularPay(item: PayrollItem, isRoll: boolean): PayslipLine {
  const { payType, payRate, isFlexibleHours, daysInPeriod, halfDayCount, paidLeaveCount, grossSalary } = item;
  const { partOfPeriod: part } = item;
  if (payType === 'monthly' && !isFlexibleHours) {
    const amount = grossSalary + item.absentDeductionAmount + item.halfDayDeductionAmount;
    // The sum of three rounded amounts may differ from the rate by a centavo. Somebody who has joined or left within
    // the period may get less.
    const isWhole = Math.abs(amount - payRate) < 0.02;
    return {
      label: 'Regular pay',
      amount: isWhole ? payRate : amount,
      ...(part && { details: [`${part.workdays} of ${part.of} workdays`] }),
    };
  }
  const credited = item.flexCreditedHoursInPeriod ?? 0;
  const [hours, hourly] = isFlexibleHours
    ? [credited, credited > 0 ? grossSalary / credited : 0]
    : [item.hoursInPeriod, payRate];
  const fullDays = Math.max(0, daysInPeriod - halfDayCount);
  const isDaily = payType === 'daily' && !isFlexibleHours;
  // The amount includes paid leave, so the calculation must name it.
  const leave = paidLeaveCount > 0 ? ` + ${paidLeaveCount} paid leave` : '';
  if (isRoll) {
    const basis = (isDaily ? `${fullDays} full + ${halfDayCount} half` : `${hours.toFixed(2)}h`) + leave;
    return { label: `Regular pay (${basis} × ${formatMoney(hourly)})`, amount: grossSalary };
  }
  const halfDays = halfDayCount > 0 ? ` + ${halfDayCount} half` : '';
  const detail = isDaily
    ? `${countOf(fullDays, 'day')} × ${formatMoney(payRate)}/day${halfDays}`
    : `${hours.toFixed(2)} hrs × ${formatMoney(hourly)}/hr`;
  return { label: 'Regular pay', amount: grossSalary, details: [detail + leave] };
}

/**
 * The regular pay may already include overtime that was clocked. Then the line says so, because the premium alone would
 * seem too little.
 */
function overtimeLine({ otHoursInPeriod: hours, otHoursInGross = 0, otPay: amount }: PayrollItem): PayslipLine[] {
  if (hours <= 0) return [];
  const details = otHoursInGross > 0 && [`${otHoursInGross.toFixed(2)}h: premium only, rest in regular pay`];
  return [{ label: `Overtime (${hours.toFixed(2)}h)`, amount, ...(details && { details }) }];
}

function holidayLines({ holidayBreakdown }: PayrollItem): PayslipLine[] {
  return holidayBreakdown.map(({ date, name, multiplier, amount }) => ({
    label: `Holiday — ${name} (${holidayBreakdown.length > 1 ? `${date}, ` : ''}${multiplier}×)`,
    amount,
  }));
}

function adjustmentLines(item: PayrollItem, kind: AdjustmentLine['kind']): PayslipLine[] {
  const isWanted = (line: AdjustmentLine | PeriodAdjustmentLine) => line.kind === kind;
  return [
    ...item.adjustments.filter(isWanted).map(({ name, amountType, amount, computedAmount }) => ({
      label: amountType === 'percentage' ? `${name} (${amount}%)` : name,
      amount: computedAmount,
    })),
    ...item.periodAdjustments.filter(isWanted).map(({ name, effectiveDate, amount }) => ({
      label: `${name} (${formatShortDay(effectiveDate)})`,
      amount,
    })),
  ];
}

function missedLine(item: PayrollItem, isRoll: boolean, name: string, kind: 'late' | 'undertime'): PayslipLine[] {
  const minutes = item[`${kind}MinutesInPeriod`];
  const amount = item[`${kind}DeductionAmount`];
  if (amount <= 0) return [];
  const deducted = roundToHundredths(item[`${kind}DeductionMinutes`]);
  const basis = deducted === minutes ? [] : [`deducted as ${deducted} min`];
  const field = `${kind}Minutes` as const;
  const missed = item.dailyBreakdown.filter((entry) => Number(entry[field]) > 0);
  if (isRoll) return [{ label: `${name} — ${minutes}m`, amount, details: [...basis, missedByDay(missed, field)] }];
  const texts = missed.map((entry) => `${formatShortDay(entry.date)}(${entry[field]})`);
  const details = Array.from({ length: Math.ceil(texts.length / 4) }, (_, at) =>
    texts.slice(at * 4, at * 4 + 4).join(' · '),
  );
  return [{ label: `${name} (${minutes} min)`, amount, details: [...basis, ...details] }];
}

/** "3T 12m · 10T 15m" */
function missedByDay(missed: readonly DailyBreakdownEntry[], field: 'lateMinutes' | 'undertimeMinutes'): string {
  const days = new Map<string, number>();
  for (const entry of missed) {
    const day = `${Number(entry.date.slice(8))}${WEEKDAYS[entry.dayOfWeek]?.[0]}`;
    days.set(day, (days.get(day) ?? 0) + Number(entry[field]));
  }
  return [...days].map(([day, minutes]) => `${day} ${minutes}m`).join(' · ');
}

/** Names the absences and the days of unpaid leave, which are deducted together. */
function absence({ absentInPeriod, unpaidLeaveCount, absentDeductionAmount }: PayrollItem, isRoll: boolean): string {
  const written = (count: number) => (isRoll ? `${count}d` : countOf(count, 'day'));
  const absent = absentInPeriod > 0 && `Absent (${written(absentInPeriod)})`;
  const onLeave = unpaidLeaveCount > 0 && absentDeductionAmount > 0 && `Unpaid leave (${written(unpaidLeaveCount)})`;
  return [absent, onLeave].filter(Boolean).join(', ');
}
