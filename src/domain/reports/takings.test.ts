import { expect, test } from 'vitest';
import type { DailyRevenue } from './dashboard.ts';
import { hasNoTakings, takingsByDay, takingsByHour } from './takings.ts';

const sold = { revenue: 150, orders: 2, cashRevenue: 100, ewalletRevenue: 50 };

test('the hours of a shift begin with its first hour', () => {
  const hours = takingsByHour([{ ...sold, hour: 1 }], 21);
  expect(hours.labels).toHaveLength(24);
  expect(hours.labels.slice(0, 5)).toEqual(['21', '22', '23', '00', '01']);
  expect([hours.cash[4], hours.ewallet[4]]).toEqual([100, 50]);
  expect(hasNoTakings(hours)).toBe(false);
  expect(hasNoTakings(takingsByHour([]))).toBe(true);
});

test('the axis shows days, or months if there are more than 31 days', () => {
  const days = (count: number) =>
    Array.from({ length: count }, (_, at) => ({ ...sold, date: `2026-${at < 20 ? '11' : '12'}-05` }) as DailyRevenue);
  expect(takingsByDay(days(31)).labels[0]).toBe('Nov 5');
  const { labels, axis } = takingsByDay(days(32));
  expect([labels.at(-1), axis?.at(-1)]).toEqual(['Dec 5', 'Dec']);
});
