import { WEEKDAYS } from '../../domain/attendance/schedules.ts';
import { formatClockTime, formatDay, formatLocalDate } from '../../domain/dates.ts';
import { groupedBy } from '../../domain/groups.ts';
import { html, type Markup } from '../../domain/html.ts';
import { sum } from '../../domain/numbers.ts';
import { DAY_STATUS_LABELS, type DailyBreakdownEntry, type PayrollItem } from '../../domain/payroll/payroll.ts';
import { formatDateRange, formatShortDay } from '../../domain/period.ts';
import type { PosSettings } from '../../domain/store/settings.ts';
import { receiptDividerRowHtml, receiptHeadingRowHtml, receiptLineHtml, receiptRowHtml } from './paper.ts';

// Shared parts of the papers for staff: payslips and time records.

export type StaffPaperSize = '58mm' | '80mm' | 'A4';

export const PAPER_SIZE_LABELS: Record<StaffPaperSize, string> = {
  '58mm': '58 mm Thermal (45 mm body)',
  '80mm': '80 mm Thermal (73 mm body)',
  A4: 'A4 (Letter)',
};

/** The person of a staff paper, and the shop. */
export interface StaffPaper {
  item: PayrollItem;
  settings?: Pick<PosSettings, 'storeName' | 'storeAddress' | 'storeTin'>;
  positionName?: string;
}

export const payPeriodText = ({ periodStartBucket, periodEndBucket }: PayrollItem) =>
  formatDateRange(periodStartBucket, periodEndBucket);

/** The time of printing: "Dec 15, 2026, 17:05". */
export const generatedAt = (now = new Date()) => `${formatDay(now)}, ${formatClockTime(now)}`;

export function paperHead({ settings }: Pick<StaffPaper, 'settings'>, title: string): Markup {
  return html`<header>
<h1>${settings?.storeName || 'Orvek POS'}</h1>${settings?.storeAddress && html`<div>${settings.storeAddress}</div>`}
<div class="title">${title}</div>
</header>`;
}

/**
 * CSS that prints a person's name at the foot of each page, in case a page gets lost. If a document has papers of
 * several people, `page` is the name that its CSS gives to the pages of this one.
 */
export function footStyle(title: string, { item }: StaffPaper, page = ''): string {
  const text = `${item.userName} · ${title} · ${payPeriodText(item)}`;
  const quoted = text.replace(/[^\p{L}\p{N} ]/gu, (sign) => `\\${sign.codePointAt(0)?.toString(16)} `);
  return `@page ${page} { @bottom-left { content: "${quoted}"; color: #444; font: 10px Arial, sans-serif; padding: 1mm 0 0 4mm; vertical-align: top; } }\n`;
}

export function signatures(first: string, second: string): Markup {
  const line = (who: string) => html`<div>${who}<br><small>Signature over printed name</small></div>`;
  return html`<div class="signs">${line(first)}${line(second)}</div>`;
}

interface LogColumn {
  name: string;
  cell(entry: DailyBreakdownEntry): string | number | Markup | undefined;
  /** Computes the total of the column, for a day with several times and for the period. Absent if there is none. */
  total?(entries: readonly DailyBreakdownEntry[]): string;
}

/** The daily log, with a row for each entry. */
export function dailyLog(entries: readonly DailyBreakdownEntry[], numbers: readonly LogColumn[]): Markup | '' {
  if (entries.length === 0) return '';
  const isAdded = numbers.some(({ total }) => total);
  const sums = (look: string, label: string, added: readonly DailyBreakdownEntry[]) =>
    html`<tr class="${look}"><td colspan="3">${label}</td>${numbers.map(({ total }) => html`<td class="n">${total?.(added)}</td>`)}</tr>`;
  return html`<h2>DAILY LOG</h2>
<table class="log days">
<thead><tr><th>Date</th><th>Status</th><th>In – Out</th>${numbers.map(({ name }) => html`<th class="n">${name}</th>`)}</tr></thead>
${byDay(entries).map(
  (ofDay) =>
    html`<tbody>${ofDay.map(
      (entry) => html`<tr class="${entry.status}">
<td>${formatShortDay(entry.date)}</td>
<td class="status">${DAY_STATUS_LABELS[entry.status]}${entry.halfDay && entry === ofDay[0] && ' ½'}</td>
<td>${clockTimes(entry)}</td>${numbers.map(({ cell }) => html`<td class="n">${cell(entry)}</td>`)}
</tr>`,
    )}${isAdded && ofDay.length > 1 && sums('sub', 'Subtotal', ofDay)}</tbody>`,
)}${isAdded && html`<tbody>${sums('hours', 'TOTAL HOURS', entries)}</tbody>`}
</table>
<p class="legend">P = Present · ½ = Half-day · A = Absent · PL = Paid Leave · UL = Unpaid Leave</p>`;
}

/** The missed minutes in red. Empty if there are none. */
export const missedMinutes = (minutes?: number) => (minutes ? html`<b class="red">${minutes}</b>` : '');

/** Groups the entries by day. */
const byDay = (entries: readonly DailyBreakdownEntry[]): DailyBreakdownEntry[][] => [
  ...groupedBy(entries, ({ date }) => date).values(),
];

function clockTimes({ clockIn, clockOut }: DailyBreakdownEntry): Markup | string {
  if (!clockIn) return '—';
  if (!clockOut) return `${formatClockTime(clockIn)} – open`;
  return html`${formatClockTime(clockIn)} – ${formatClockTime(clockOut)}${endsNextDay(clockIn, clockOut) && html` <small>+1d</small>`}`;
}

export const endsNextDay = (clockIn: string, clockOut: string): boolean =>
  formatLocalDate(clockIn) !== formatLocalDate(clockOut);

export const totalHours = (entries: readonly DailyBreakdownEntry[]): string =>
  (sum(entries, ({ durationMinutes = 0 }) => durationMinutes) / 60).toFixed(2);

/** A staff paper on receipt paper: the shop, the person, and the given rows. */
export function staffPaperOnRoll(
  { item, settings, positionName }: StaffPaper,
  title: string,
  rows: Markup,
  tin = '',
): Markup {
  return html`<h1>${settings?.storeName || 'Orvek POS'}</h1>${
    settings?.storeAddress && html`<p>${settings.storeAddress}</p>`
  }${tin && html`<p>TIN: ${tin}</p>`}
<div class="rule"></div><p class="title">${title}</p>
<table>
${receiptDividerRowHtml()}
${receiptRowHtml('Employee:', item.userName)}
${receiptRowHtml('Position:', positionName || '—')}
${receiptRowHtml('Period:', payPeriodText(item), 'long')}
${rows}
</table>
<p class="small">${generatedAt()}</p>
<p>Orvek POS</p>`;
}

/** The clocked times on receipt paper, with a line for each day. */
export function dailyLogOnRoll(
  entries: readonly DailyBreakdownEntry[],
  title: string,
  withHours: boolean,
): Markup | '' {
  if (entries.length === 0) return '';
  return html`${receiptHeadingRowHtml(title)}${receiptDividerRowHtml()}${byDay(entries).map((ofDay) => {
    const [{ date, dayOfWeek, status }] = ofDay as [DailyBreakdownEntry];
    const day = `${Number(date.slice(8))} ${WEEKDAYS[dayOfWeek]}`;
    if (status !== 'present') return receiptLineHtml(`${day} ${DAY_STATUS_LABELS[status]}`);
    const half = ofDay.some(({ halfDay }) => halfDay) ? ' ½' : '';
    const times = `${day} ${ofDay.map(shortTimes).join('·')}${half}`;
    return withHours ? receiptRowHtml(times, `(${totalHours(ofDay)}h)`) : receiptLineHtml(times);
  })}${receiptDividerRowHtml()}`;
}

function shortTimes({ clockIn = '', clockOut }: DailyBreakdownEntry): string {
  if (!clockOut) return `${formatClockTime(clockIn)}-open`;
  return `${formatClockTime(clockIn)}-${formatClockTime(clockOut)}${endsNextDay(clockIn, clockOut) ? '+1d' : ''}`;
}

export const staffPaperStyle = `
@page { size: A4; margin: 6mm 6mm 10mm; @bottom-right { content: counter(page) " / " counter(pages); color: #444; font: 10px Arial, sans-serif; padding: 1mm 4mm 0 0; vertical-align: top; } }
* { box-sizing: border-box; }
html { background: #fff; }
body { margin: 0; padding: 4mm 4mm 0; color: #000; font: 11px/1.35 Peso, Inter, Arial, sans-serif; font-variant-numeric: tabular-nums; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
header { padding-bottom: 8px; border-bottom: 2px solid #000; text-align: center; }
h1 { margin: 0; font-size: 16px; }
h2 { break-after: avoid; margin: 12px 0 4px; padding-bottom: 3px; border-bottom: 1px solid #000; font-size: 12px; letter-spacing: 0.06em; }
small { color: #444; font-size: 10px; }
@media screen { body { padding-bottom: 4mm; } }
@media screen and (max-width: 480px) { body { padding-inline: 2mm; } }
.title { margin-top: 4px; font-size: 12px; font-weight: 700; letter-spacing: 0.25em; }
.who { display: grid; grid-template-columns: 1fr auto; gap: 2px 24px; margin-top: 10px; padding: 8px 12px; border: 1px solid #000; border-radius: 4px; }
.who b { font-size: 14px; }
table { width: 100%; border-collapse: collapse; }
td, th { padding: 2px 0; text-align: left; vertical-align: baseline; }
tr { break-inside: avoid; }
.log td, .log th { padding: 1px 8px 1px 0; border-bottom: 1px solid #ccc; line-height: 1.3; }
.log th { border-bottom-color: #000; font-size: 10px; }
.log .n { padding-right: 0; text-align: right; }
.days td { padding-block: 0; border-bottom: 0; line-height: 1.2; }
.days tr:first-child td { padding-top: 1px; }
.days tbody { border-bottom: 1px solid #ccc; break-inside: avoid; }
.days tbody:last-child { border: 0; }
.day_off td { color: #555; }
.absent .status { color: #a31515; font-weight: 700; }
.unpaid_leave .status { color: #8a4b00; font-weight: 700; }
.paid_leave .status { color: #1d4f91; }
.sub td { font-style: italic; }
.hours td { border-bottom: 0; border-top: 1px solid #000; font-weight: 700; }
.red { color: #a31515; font-weight: 600; }
.good { color: #1a6641; font-weight: 600; }
.legend { margin: 4px 0 0; color: #444; font-size: 10px; }
.signs { display: grid; grid-template-columns: 1fr 1fr; gap: 28px; margin-top: 30px; text-align: center; break-inside: avoid; }
.signs div { padding-top: 4px; border-top: 1px solid #000; }
footer { margin-top: 8px; color: #444; font-size: 10px; text-align: right; }
`;
