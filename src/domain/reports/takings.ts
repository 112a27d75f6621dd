import { shortDayLabel } from '../period.ts';
import type { PaidPart } from '../sales/orders.ts';
import type { DailyRevenue, HourlyRevenue } from './dashboard.ts';

/** The data of a sales chart: the cash and e-wallet amounts for each label. */
export interface Takings extends Record<PaidPart, number[]> {
  labels: string[];
  /** Shorter labels for the axis. They are only set if there are too many labels. */
  axis?: string[];
}

/** The takings of a day by hour. For a shift, pass its first hour: the list begins there and goes on past midnight. */
export function takingsByHour(sold: readonly HourlyRevenue[], firstHour = 0): Takings {
  const hours = Array.from({ length: 24 }, (_, at) => (firstHour + at) % 24);
  const found = new Map(sold.map((each) => [each.hour, each]));
  return {
    labels: hours.map((hour) => String(hour).padStart(2, '0')),
    cash: hours.map((hour) => found.get(hour)?.cashRevenue ?? 0),
    ewallet: hours.map((hour) => found.get(hour)?.ewalletRevenue ?? 0),
  };
}

/** The takings of each day with sales. With more than 31 days, the axis shows months. */
export function takingsByDay(days: readonly DailyRevenue[]): Takings {
  const labels = days.map(({ date }) => shortDayLabel(date));
  return {
    labels,
    axis: days.length > 31 ? labels.map((label) => label.slice(0, 3)) : undefined,
    cash: days.map(({ cashRevenue }) => cashRevenue),
    ewallet: days.map(({ ewalletRevenue }) => ewalletRevenue),
  };
}

export const hasNoTakings = ({ labels, axis, ...taken }: Takings): boolean =>
  Object.values(taken)
    .flat()
    .every((amount) => amount === 0);
