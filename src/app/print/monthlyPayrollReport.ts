import { WEEKDAYS } from '../../domain/attendance/schedules.ts';
import { formatClockTime, formatLongDay } from '../../domain/dates.ts';
import { html, type Markup } from '../../domain/html.ts';
import { formatMoney } from '../../domain/money.ts';
import {
  attendanceCounts,
  type PayPeriodGroup,
  payPeriodGroups,
  payrollTotals,
} from '../../domain/payroll/monthlyReport.ts';
import type { DailyBreakdownEntry, PayrollItem, PayrollReport } from '../../domain/payroll/payroll.ts';
import { formatDateRange, shortDayLabel } from '../../domain/period.ts';
import { PAY_TYPE_LABELS } from '../../domain/store/staff.ts';
import { paperDocument } from './paper.ts';
import { endsNextDay, generatedAt, paperHead, type StaffPaper, staffPaperStyle } from './staffPaper.ts';

/** The pay and the clocked time of the staff in the shown pay periods. */
export function monthlyPayrollReport({ items, asOf }: PayrollReport, settings?: StaffPaper['settings']): string {
  const groups = payPeriodGroups(items);
  const [first] = groups;
  const ends = groups.map(({ end }) => end).sort();
  const { gross, deductions, net } = payrollTotals(items);
  const figure = (label: string, amount: string, look = '') =>
    html`<div class="n"><small>${label}</small><br><b class="${look}">${amount}</b></div>`;
  return paperDocument({
    title: 'Attendance & Payroll Report',
    style: staffPaperStyle + reportStyle,
    body: html`${paperHead({ settings }, 'ATTENDANCE & PAYROLL REPORT')}
<p class="range">${first && html`${formatDateRange(first.start, ends.at(-1)!)}<br>`}As of ${formatLongDay(asOf)}</p>
${groups.map(section)}
${
  groups.length > 1 &&
  html`<div class="grand"><div><b>GRAND TOTAL</b><br><small>${items.length} staff · ${groups.length} pay periods</small></div>
${figure('GROSS', formatMoney(gross))}${figure('DEDUCTIONS', orNone(deductions), 'red')}${figure('NET PAY', formatMoney(net), 'net')}</div>`
}
<p class="note">Daily-rate staff are paid per full / half working day — hours beyond the scheduled shift are not added to pay unless approved as overtime (OT). Late minutes are deducted from the daily rate.</p>
<footer>Generated ${generatedAt()} · Orvek POS</footer>`,
  });
}

const orNone = (amount: number) => (amount > 0 ? formatMoney(amount) : '—');

interface Column {
  name: string;
  cell(item: PayrollItem): string | number | Markup;
  /** Whether the column is needed for this person. */
  concerns?(item: PayrollItem): boolean;
}

const COLUMNS: readonly Column[] = [
  { name: 'Present', cell: (item) => attendanceCounts(item).fullDays },
  { name: 'Half', cell: (item) => item.halfDayCount || '—' },
  { name: 'Sched', cell: (item) => attendanceCounts(item).scheduled },
  { name: 'Attend%', cell: attendance },
  {
    name: 'Hours',
    cell: ({ payType, hoursInPeriod }) => (payType === 'hourly' ? hoursInPeriod.toFixed(2) : '—'),
    concerns: ({ payType }) => payType === 'hourly',
  },
  {
    name: 'OT h',
    cell: ({ otHoursInPeriod: hours }) => (hours > 0 ? hours.toFixed(2) : '—'),
    concerns: ({ otHoursInPeriod }) => otHoursInPeriod > 0,
  },
  {
    name: 'Off h',
    cell: ({ offsetHoursInPeriod: hours }) => (hours > 0 ? hours.toFixed(2) : '—'),
    concerns: ({ offsetHoursInPeriod }) => offsetHoursInPeriod > 0,
  },
  { name: 'Holiday', cell: ({ holidayPay }) => orNone(holidayPay), concerns: ({ holidayPay }) => holidayPay > 0 },
  { name: 'Late(m)', cell: ({ lateMinutesInPeriod: late }) => (late > 0 ? html`<b class="red">${late}</b>` : 0) },
  {
    name: 'Absent',
    cell: (item) => {
      const { absent } = attendanceCounts(item);
      return absent > 0 ? html`<b class="red">${absent}</b>` : '—';
    },
  },
];

function attendance(item: PayrollItem): Markup | string {
  const { rate } = attendanceCounts(item);
  if (rate === null) return '—';
  const look = rate >= 1 ? 'good' : rate >= 0.9 ? 'amber' : 'red';
  return html`<b class="${look}">${Math.round(rate * 100)}%</b>`;
}

function section({ label, start, end, items }: PayPeriodGroup): Markup {
  const columns = COLUMNS.filter(({ concerns }) => !concerns || items.some(concerns));
  const { gross, deductions, net } = payrollTotals(items);
  return html`<section>
<div class="bar"><b>${label.toUpperCase()}</b><span>${formatDateRange(start, end)}</span></div>
<table class="log">
<thead><tr><th>Employee</th>${[...columns.map(({ name }) => name), 'Gross', 'Deduct', 'Net Pay'].map(
    (name) => html`<th class="n">${name}</th>`,
  )}</tr></thead>
<tbody>${items.map(
    (item) =>
      html`<tr><td><b>${item.userName}</b><br><small>${PAY_TYPE_LABELS[item.payType]}</small></td>${columns.map(
        ({ cell }) => html`<td class="n">${cell(item)}</td>`,
      )}${payOf(item)}</tr>`,
  )}<tr class="hours"><td class="n" colspan="${columns.length + 1}">Subtotal — ${items.length} staff</td>
<td class="n">${formatMoney(gross)}</td><td class="n">${orNone(deductions)}</td><td class="n">${formatMoney(net)}</td></tr></tbody>
</table>
<h2>DAILY ATTENDANCE DETAIL</h2>
${items.map(attendanceDetail)}
</section>`;
}

function payOf(item: PayrollItem): Markup {
  const { gross, deductions, net } = payrollTotals([item]);
  return html`<td class="n">${formatMoney(gross)}</td><td class="n red">${orNone(deductions)}</td><td class="n"><b>${formatMoney(net)}</b></td>`;
}

function attendanceDetail({ userName, payType, dailyBreakdown }: PayrollItem): Markup {
  const entries = dailyBreakdown
    .filter(({ status }) => status !== 'day_off')
    .sort((one, other) => keyOf(one).localeCompare(keyOf(other)));
  return html`<div class="person"><b>${userName}</b> <small>${PAY_TYPE_LABELS[payType]}</small>${
    entries.length === 0
      ? html`<p>No attendance records in this period.</p>`
      : html`<table class="log">
<thead><tr><th>Date</th><th>Day</th><th>Status</th><th class="n">In</th><th class="n">Out</th><th class="n">Hrs</th><th class="n">Late</th></tr></thead>
<tbody>${entries.map(detailRow)}</tbody>
</table>`
  }</div>`;
}

const keyOf = ({ date, clockIn = '' }: DailyBreakdownEntry) => date + clockIn;

function detailRow(entry: DailyBreakdownEntry): Markup {
  const { date, dayOfWeek, status, clockIn, clockOut, durationMinutes, lateMinutes = 0 } = entry;
  const [text, look] = describeStatus(entry);
  const late = lateMinutes > 0 && status !== 'absent' ? ' · Late' : '';
  const nextDay = clockIn && clockOut && endsNextDay(clockIn, clockOut) && html` <small>+1d</small>`;
  return html`<tr><td>${shortDayLabel(date)}</td><td>${WEEKDAYS[dayOfWeek]}</td><td class="${look}">${text}${late}</td>
<td class="n">${clockIn ? formatClockTime(clockIn) : '—'}</td><td class="n">${clockOut ? formatClockTime(clockOut) : '—'}${nextDay}</td>
<td class="n">${durationMinutes === undefined ? '—' : (durationMinutes / 60).toFixed(2)}</td><td class="n">${lateMinutes > 0 ? `${lateMinutes}m` : '—'}</td></tr>`;
}

function describeStatus({ status, halfDay }: DailyBreakdownEntry): [text: string, look: string] {
  if (status === 'absent') return ['Absent', 'red'];
  if (status === 'in_progress') return ['On duty', ''];
  if (status === 'paid_leave') return ['Paid Leave', ''];
  if (status === 'unpaid_leave') return ['Unpaid Leave', ''];
  return halfDay ? ['Half-day', 'amber'] : ['Present', 'good'];
}

const reportStyle = `
.range { margin: 6px 0 0; text-align: center; }
section { margin-top: 14px; }
.bar { display: flex; justify-content: space-between; padding: 5px 10px; background: #111; color: #fff; break-after: avoid; }
section > .log { font-size: 10px; }
.amber { color: #8a4b00; font-weight: 600; }
.person { margin-top: 8px; font-size: 10px; break-inside: avoid; }
.person table { table-layout: fixed; }
.person p { margin: 2px 0; color: #555; }
.grand { display: grid; grid-template-columns: 1fr repeat(3, auto); gap: 24px; align-items: center; margin-top: 16px; padding: 8px 12px; border: 2px solid #000; break-inside: avoid; }
.grand .n { text-align: right; }
.grand .net { font-size: 15px; }
.note { margin-top: 12px; font-style: italic; }
`;
