import { expect, test } from 'vitest';
import { customerDueStatus, overdueEntries } from './customers.ts';

test.each([
  ['2026-12-23T23:59', 'ok'],
  ['2026-12-24T00:01', 'near'],
  // A promise is kept until the end of its day.
  ['2026-12-27T23:59', 'near'],
  ['2026-12-28T00:01', 'overdue'],
])('at %s a debt that is due on the 27th is %s', (now, status) => {
  const customer = { balance: 50, nextDueDate: '2026-12-27T00:00:00.000Z' };
  expect(customerDueStatus(customer, new Date(now))).toBe(status);
  expect(customerDueStatus({ ...customer, balance: 0 }, new Date(now))).toBeUndefined();
});

test('late are the newest purchases that make up the debt, whenever the older ones fell due', () => {
  const entry = (id: number, type: 'charge' | 'payment' | 'refund', amount: number, dueDay?: number) => {
    const dueDate = dueDay ? `2026-12-${String(dueDay).padStart(2, '0')}T00:00:00.000Z` : null;
    return { id, type, amount, orderId: type === 'payment' ? null : id % 10, dueDate };
  };
  const ledger = [
    entry(7, 'payment', 100),
    entry(6, 'charge', 40, 10),
    entry(5, 'charge', 30),
    entry(14, 'refund', 20),
    entry(4, 'charge', 20, 5),
    entry(3, 'charge', 50, 5),
    entry(2, 'charge', 60, 30),
    entry(1, 'charge', 70, 5),
  ];
  const lateOn = (now: string, balance = 150) => [...overdueEntries(ledger, balance, new Date(now))];
  expect(lateOn('2026-12-05T23:59')).toEqual([]);
  expect(lateOn('2026-12-10T12:00')).toEqual([3]);
  expect(lateOn('2026-12-11T12:00')).toEqual([6, 3]);
  expect(lateOn('2026-12-11T12:00', 70)).toEqual([6]);
  expect(lateOn('2026-12-11T12:00', 0)).toEqual([]);
});
