import { type ClockedTime, type DayShifts, onItsDay } from '../payroll/clockedTime.ts';

/** When the part of a day ends that a clock-in belongs to, in milliseconds; null where none is still to end. */
export function scheduledEnd(time: ClockedTime, shiftsOn: (day: string) => DayShifts): number | null {
  const { day, minute } = onItsDay(time, shiftsOn);
  const { morning, afternoon } = shiftsOn(day);
  const shift = morning && afternoon ? (minute < morning.end ? morning : afternoon) : (morning ?? afternoon);
  if (!shift || shift.end <= minute) return null;
  return Date.parse(`${day}T00:00+08:00`) + shift.end * 60_000;
}
