import { html, type Markup } from '../../domain/html.ts';
import { formatMoney } from '../../domain/money.ts';
import { type Payslip, type PayslipLine, payslipOf } from '../../domain/payroll/payslip.ts';
import { formatPickerDateLabel } from '../../domain/period.ts';
import {
  paperDocument,
  receiptDividerRowHtml,
  receiptHeadingRowHtml,
  receiptLineHtml,
  receiptRowHtml,
  rollDocument,
} from './paper.ts';
import {
  dailyLog,
  dailyLogOnRoll,
  footStyle,
  generatedAt,
  missedMinutes,
  paperHead,
  payPeriodText,
  type StaffPaper,
  type StaffPaperSize,
  signatures,
  staffPaperOnRoll,
  staffPaperStyle,
  totalHours,
} from './staffPaper.ts';

/** The payslip of a person for a pay period. */
export function payslipDocument(paper: StaffPaper, size: StaffPaperSize): string {
  if (size !== 'A4') return rollDocument('Payslip', rollPayslip(paper), size === '58mm' ? 58 : 80);
  return paperDocument({
    title: 'Payslip',
    style: staffPaperStyle + sumsStyle + footStyle('Payslip', paper),
    body: pagePayslip(paper),
  });
}

function pagePayslip(paper: StaffPaper): Markup {
  const { item, positionName } = paper;
  const { earnings, grossPay, deductions, totalDeductions, notDeducted } = payslipOf(item);
  return html`${paperHead(paper, 'PAYSLIP')}
<div class="who"><b>${item.userName}</b><span>Period: ${payPeriodText(item)}</span><span>${positionName || '—'}</span><span>Pay Date: ${formatPickerDateLabel(item.payDateBucket)}</span></div>
<div class="sums">${sums('EARNINGS', earnings, 'Gross Pay', grossPay)}${
    totalDeductions > 0 && sums('DEDUCTIONS', deductions, 'Total Deductions', totalDeductions)
  }</div>
${notDeducted && html`<p>${notDeducted}</p>`}
<div class="net"><span>NET PAY</span><span>${formatMoney(item.salary)}</span></div>
${dailyLog(item.dailyBreakdown, [
  {
    name: 'Hours',
    cell: (entry) => (entry.durationMinutes === undefined ? '' : totalHours([entry])),
    total: totalHours,
  },
  { name: 'Late(m)', cell: ({ lateMinutes }) => missedMinutes(lateMinutes) },
  { name: 'UT(m)', cell: ({ undertimeMinutes }) => missedMinutes(undertimeMinutes) },
])}
${signatures('Received by (employee)', 'Authorized by')}
<footer>Generated ${generatedAt()} · Orvek POS</footer>`;
}

function sums(title: string, lines: readonly PayslipLine[], total: string, amount: number): Markup {
  return html`<section><h2>${title}</h2><table>${lines.map(
    ({ label, details = [], amount }) =>
      html`<tr><td>${label}${details.map((detail) => html`<br><small>${detail}</small>`)}</td><td>${formatMoney(amount)}</td></tr>`,
  )}<tr class="sum"><td>${total}</td><td>${formatMoney(amount)}</td></tr></table></section>`;
}

const sumsStyle = `
.sums { display: grid; grid-template-columns: 1fr 1fr; gap: 0 28px; align-items: start; }
@media screen and (max-width: 480px) { .sums { grid-template-columns: 1fr; } }
.sums td:last-child { padding-left: 12px; text-align: right; white-space: nowrap; }
.sums .sum td { padding-top: 4px; border-top: 1px solid #000; font-weight: 700; }
.net { display: flex; justify-content: space-between; margin-top: 12px; padding: 5px 14px; border-radius: 4px; background: #000; color: #fff; font-size: 20px; font-weight: 700; break-inside: avoid; }
`;

function rollPayslip(paper: StaffPaper): Markup {
  const { item, settings } = paper;
  const entries = item.dailyBreakdown;
  const hours = html`${receiptRowHtml('TOTAL HOURS', `${totalHours(entries)}h`, 'strong')}${receiptDividerRowHtml()}
${receiptLineHtml('½=Half day')}${receiptDividerRowHtml()}`;
  const rows = html`${receiptRowHtml('Pay Date:', formatPickerDateLabel(item.payDateBucket))}
${receiptDividerRowHtml()}${rollSums(payslipOf(item, true))}
${receiptDividerRowHtml('solid')}${receiptRowHtml('NET PAY', formatMoney(item.salary), 'total')}${receiptDividerRowHtml('solid')}
${dailyLogOnRoll(entries, 'DAILY BREAKDOWN', true)}${entries.length > 0 && hours}`;
  return staffPaperOnRoll(paper, 'PAYSLIP', rows, settings?.storeTin);
}

function rollSums({ earnings, grossPay, deductions, totalDeductions, notDeducted }: Payslip): Markup {
  const rows = (lines: readonly PayslipLine[]) =>
    lines.map(
      ({ label, amount, details = [] }) =>
        html`${receiptRowHtml(label, formatMoney(amount))}${details.map((detail) => receiptLineHtml(detail, 'in'))}`,
    );
  return html`${receiptHeadingRowHtml('Earnings')}${rows(earnings)}${receiptDividerRowHtml()}
${receiptRowHtml('Gross Pay', formatMoney(grossPay), 'strong')}${receiptDividerRowHtml()}
${receiptHeadingRowHtml('Deductions')}${deductions.length > 0 ? rows(deductions) : receiptLineHtml('None')}${receiptDividerRowHtml()}
${receiptRowHtml('Total Deductions', formatMoney(totalDeductions), 'strong')}${notDeducted && receiptLineHtml(notDeducted)}`;
}
