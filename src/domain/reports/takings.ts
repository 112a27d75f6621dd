import { shortDayLabel } from '../period.ts';
import type { PaidPart } from '../sales/orders.ts';
import type { DailyRevenue, HourlyRevenue } from './dashboard.ts';

/** What a chart of takings shows: an amount of each kind for each label. */
export interface Takings extends Record<PaidPart, number[]> {
  labels: string[];
  /** What the axis has instead of the labels, where those are too many. */
  axis?: string[];
}

/** All hours of one day, or of a shift: then they begin with its first one and go on past midnight. */
export function takingsByHour(sold: readonly HourlyRevenue[], firstHour = 0): Takings {
  const hours = Array.from({ length: 24 }, (_, at) => (firstHour + at) % 24);
  const found = new Map(sold.map((each) => [each.hour, each]));
  return {
    labels: hours.map((hour) => String(hour).padStart(2, '0')),
    cash: hours.map((hour) => found.get(hour)?.cashRevenue ?? 0),
    ewallet: hours.map((hour) => found.get(hour)?.ewalletRevenue ?? 0),
  };
}

/** The days that sold something. More than a month of them are told by their months. */
export function takingsByDay(days: readonly DailyRevenue[]): Takings {
  const labels = days.map(({ date }) => shortDayLabel(date));
  return {
    labels,
    axis: days.length > 31 ? labels.map((label) => label.slice(0, 3)) : undefined,
    cash: days.map(({ cashRevenue }) => cashRevenue),
    ewallet: days.map(({ ewalletRevenue }) => ewalletRevenue),
  };
}

export const isNothingTaken = ({ labels, axis, ...taken }: Takings): boolean =>
  Object.values(taken)
    .flat()
    .every((amount) => amount === 0);
