import { type UserSchedule, WEEKDAYS } from '../../domain/attendance/schedules.ts';
import { formatClockTime, formatLongDay } from '../../domain/dates.ts';
import { html, type Markup } from '../../domain/html.ts';
import type { StaffUser } from '../../domain/store/staff.ts';
import { paperDocument } from './paper.ts';
import { staffPaperStyle } from './staffPaper.ts';

export interface ScheduledPerson {
  person: Pick<StaffUser, 'fullName'>;
  positionName?: string;
  schedules: readonly UserSchedule[];
}

/** The weekly schedules of these people, as a notice to hang up. */
export function weeklySchedulesDocument(people: readonly ScheduledPerson[]): string {
  const now = new Date();
  return paperDocument({
    title: 'Staff Weekly Schedules',
    style: staffPaperStyle + sheetStyle,
    body: html`<header><h1>Staff Weekly Schedule Variants</h1>Generated: ${formatLongDay(now)}, ${formatClockTime(now)}</header>
<p class="key">Days: 0=Sun · 1=Mon · 2=Tue · 3=Wed · 4=Thu · 5=Fri · 6=Sat \u00a0|\u00a0 Lookup order: per-date override → weekly variant → default schedule</p>
<table class="log">
<thead><tr><th>Staff Member</th><th>Position</th><th>Variant</th><th>Days Active</th><th class="c">Morning In</th><th class="c">Morning Out</th><th class="c">Afternoon In</th><th class="c">Afternoon Out</th></tr></thead>
${people.map(rowsOf)}
</table>
<footer>Orvek POS · Staff Schedule Report</footer>`,
  });
}

function rowsOf({ person, positionName, schedules }: ScheduledPerson): Markup {
  const who = html`<td rowspan="${schedules.length || 1}"><b>${person.fullName}</b></td><td rowspan="${schedules.length || 1}">${positionName ?? '—'}</td>`;
  if (schedules.length === 0) {
    return html`<tbody><tr>${who}<td colspan="6" class="none">No weekly schedule variants configured</td></tr></tbody>`;
  }
  return html`<tbody>${schedules.map(
    (schedule, at) => html`<tr>${at === 0 && who}<td>${schedule.name || `Schedule ${schedule.slot}`}</td>
<td>${weekdayListLabel(schedule.daysOfWeek)}</td>${[
      schedule.morningClockIn,
      schedule.morningClockOut,
      schedule.afternoonClockIn,
      schedule.afternoonClockOut,
    ].map((time) => html`<td class="c">${time ?? '—'}</td>`)}</tr>`,
  )}</tbody>`;
}

/** "Mon Wed Fri" */
export const weekdayListLabel = (days: string | null): string =>
  days
    ? days
        .split(',')
        .map((day) => WEEKDAYS[Number(day)] ?? day)
        .join(' ')
    : '—';

const sheetStyle = `
@page { size: A4 landscape; margin: 12mm; }
.log td { padding-block: 3px; vertical-align: top; }
.key { margin: 10px 0; padding: 5px 10px; border: 1px solid #999; border-radius: 4px; font-size: 10px; }
.log .c { text-align: center; }
.none { color: #555; font-style: italic; }
tbody { break-inside: avoid; }
tbody:nth-of-type(even) { background: #f4f4f4; }
`;
