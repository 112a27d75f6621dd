/*
 * Turns an attendance request into one line of text. `requestDetailsText` chooses the form by
 * request type and hands a shift swap to `swapText`, which looks up both people in the given staff
 * list and adds their usual hours. An incomplete pair of times gives no text, so each caller
 * decides whether to show a dash or leave the part out.
 */
import type { StaffUser } from '../store/staff.ts';
import type { AttendanceRequest, RequestType } from './requests.ts';

export const REQUEST_TYPE_LABELS: Record<RequestType, string> = {
  overtime: 'Overtime',
  offset: 'Offset Hours',
  schedule_change: 'Schedule Change',
  shift_swap: 'Shift Swap',
  leave: 'Leave',
};

type Coworker = Pick<
  StaffUser,
  'id' | 'fullName' | 'scheduledClockIn' | 'scheduledClockOut' | 'afternoonClockIn' | 'afternoonClockOut'
>;

/**
 * An id that is not in `staff` gives a text such as "#7", and null gives "#null".
 */
export const staffName = (id: number | null, staff: readonly Pick<StaffUser, 'id' | 'fullName'>[]): string =>
  staff.find((person) => person.id === id)?.fullName ?? `#${id}`;

/** What a request is about, on one line: "1.50h (post) @1.25×" */
export function requestDetailsText(request: AttendanceRequest, staff: readonly Coworker[]): string {
  // Worked out for every type, though only overtime and offset show it. A null counts as zero:
  // "0.00h".
  const hours = `${Number(request.hoursDecimal).toFixed(2)}h`;
  // Null stays null here and adds nothing to the overtime text, so "@" appears only for a
  // multiplier of the request's own.
  const multiplier = request.otMultiplier && ` @${Number(request.otMultiplier).toFixed(2)}×`;
  const { newMorningClockIn, newMorningClockOut, newAfternoonClockIn, newAfternoonClockOut, targetDate } = request;
  switch (request.type) {
    case 'overtime':
      return `${hours} (${request.otMode === 'pre' ? 'pre' : 'post'})${multiplier ?? ''}`;
    case 'offset':
      return hours;
    case 'schedule_change': {
      const morning = span(newMorningClockIn, newMorningClockOut) ?? '—';
      return `morning ${morning}, afternoon ${span(newAfternoonClockIn, newAfternoonClockOut) ?? '—'}`;
    }
    case 'shift_swap':
      return swapText(request, staff);
    case 'leave': {
      const days =
        request.endDate && request.endDate !== targetDate ? `${targetDate} – ${request.endDate}` : targetDate;
      return `${request.leaveKind === 'unpaid' ? 'Unpaid' : 'Paid'} leave · ${days}`;
    }
  }
}

function swapText(request: AttendanceRequest, staff: readonly Coworker[]): string {
  const { requesterUserId, swapWithUserId, swapWithTargetDate, targetDate } = request;
  // Either of them is undefined if `staff` lacks the id.
  const [own, other] = [requesterUserId, swapWithUserId].map((id) => staff.find((person) => person.id === id));
  const name = staffName(swapWithUserId, staff);
  const date = swapWithTargetDate && swapWithTargetDate !== targetDate ? ` (their date: ${swapWithTargetDate})` : '';
  const [ownHours, otherHours] = [usualHours(own), usualHours(other)];
  if (!ownHours && !otherHours) return `swap with ${name}${date}`;
  const firstName = own?.fullName.split(' ')[0] ?? 'requester';
  // `||` is needed because `usualHours` returns an empty string, not null, when no part is
  // complete.
  const hours = `${firstName}: ${ownHours || '—'}, ${name.split(' ')[0]}: ${otherHours || '—'}`;
  return `swap with ${name}${date} · ${hours}`;
}

function usualHours(person?: Coworker): string {
  if (!person) return '';
  const morning = span(person.scheduledClockIn, person.scheduledClockOut);
  return [morning, span(person.afternoonClockIn, person.afternoonClockOut)].filter(Boolean).join(' / ');
}

/** "08:00–12:00" */
const span = (from: string | null, to: string | null) => (from && to ? `${from}–${to}` : undefined);
