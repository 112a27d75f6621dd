import { html, type Markup } from '../../domain/html.ts';
import { paperDocument, receiptDividerRowHtml, receiptLineHtml, receiptRowHtml, rollDocument } from './paper.ts';
import {
  dailyLog,
  dailyLogOnRoll,
  footStyle,
  missedMinutes,
  paperHead,
  payPeriodText,
  type StaffPaper,
  type StaffPaperSize,
  signatures,
  staffPaperOnRoll,
  staffPaperStyle,
} from './staffPaper.ts';

/** The clocked times of a person, without any amounts of money. */
export function timeRecordDocument(paper: StaffPaper, size: StaffPaperSize): string {
  return size === 'A4'
    ? timeRecordPages([paper])
    : rollDocument('Time Record', rollTimeRecord(paper), size === '58mm' ? 58 : 80);
}

/** Time records on A4, each on a new page. */
export function timeRecordPages(papers: readonly StaffPaper[]): string {
  return paperDocument({
    title: papers.length === 1 ? 'Time Record' : 'Time Records',
    style: staffPaperStyle + recordStyle + papers.map(pagesOfPerson).join(''),
    body: html`${papers.map((paper) => html`<article>${timeRecordBody(paper)}</article>`)}`,
  });
}

const pagesOfPerson = (paper: StaffPaper, at: number) =>
  `article:nth-of-type(${at + 1}) { page: person${at}; }\n${footStyle('Time Record', paper, `person${at}`)}`;

const daysPresent = ({ item }: StaffPaper) =>
  new Set(item.dailyBreakdown.flatMap(({ date, status }) => (status === 'present' ? date : []))).size;

function timeRecordBody(paper: StaffPaper): Markup {
  const { item, positionName } = paper;
  const counts: [string, number][] = [
    ['Days Present:', daysPresent(paper)],
    ['Days Absent:', item.absentInPeriod],
    ['Late (min):', item.lateMinutesInPeriod],
    ['Undertime (min):', item.undertimeMinutesInPeriod],
  ];
  const extras: [string, number][] = [
    ['Overtime (h):', item.otHoursInPeriod],
    ['Paid Leave:', item.paidLeaveCount],
    ['Unpaid Leave:', item.unpaidLeaveCount],
  ];
  return html`${paperHead(paper, 'OFFICIAL TIME RECORD')}
<div class="who"><b>${item.userName}</b><span>Period: ${payPeriodText(item)}</span><span>${positionName || '—'}</span></div>
<div class="counts">${[...counts, ...extras.filter(([, count]) => count > 0)].map(
    ([label, count]) => html`<span><b>${label}</b> ${count}</span>`,
  )}</div>
${dailyLog(item.dailyBreakdown, [
  { name: 'Late(m)', cell: ({ lateMinutes }) => missedMinutes(lateMinutes) },
  { name: 'UT(m)', cell: ({ undertimeMinutes }) => missedMinutes(undertimeMinutes) },
  { name: 'OT(h)', cell: ({ otHours }) => (otHours ? html`<b class="good">${otHours}</b>` : '') },
])}
${signatures('Employee Signature', 'Supervisor / Admin Signature')}`;
}

const recordStyle = `
article + article { break-before: page; }
.days tr td { padding-block: 1.5px; }
.counts { display: flex; flex-wrap: wrap; justify-content: space-between; gap: 4px 16px; margin-top: 10px; }
@media screen { article + article { margin-top: 24px; padding-top: 24px; border-top: 1px dashed #999; } }
`;

function rollTimeRecord(paper: StaffPaper): Markup {
  const { item } = paper;
  const legend = html`${receiptLineHtml('½=Half day')}${receiptDividerRowHtml()}`;
  return staffPaperOnRoll(
    paper,
    'OFFICIAL TIME RECORD',
    html`${receiptDividerRowHtml()}
${receiptRowHtml('Days Present:', String(daysPresent(paper)))}
${receiptRowHtml('Days Absent:', String(item.absentInPeriod))}
${receiptRowHtml('Late (min):', String(item.lateMinutesInPeriod))}
${receiptRowHtml('Undertime (min):', String(item.undertimeMinutesInPeriod))}
${item.otHoursInPeriod > 0 && receiptRowHtml('Overtime (h):', String(item.otHoursInPeriod))}
${receiptDividerRowHtml('solid')}
${dailyLogOnRoll(item.dailyBreakdown, 'DAILY LOG', false)}${item.dailyBreakdown.length > 0 && legend}`,
  );
}
