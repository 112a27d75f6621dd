import { expect, test } from 'vitest';
import type { DashboardOrder } from './dashboard.ts';
import { EVERY_TRANSACTION, filterTransactions, type TransactionFilter } from './transactions.ts';

const orders = [
  { refNumber: 'A-1', paymentMethod: 'cash', cashierName: 'Ana Reyes', createdAt: '2026-12-22T16:30:00.000Z' },
  { refNumber: 'A-2', paymentMethod: 'split', customerName: 'Lorna Peña', createdAt: '2026-12-22T15:30:00.000Z' },
] as Partial<DashboardOrder>[] as DashboardOrder[];

test.each<[Partial<TransactionFilter>, string[]]>([
  [{}, ['A-1', 'A-2']],
  [{ method: 'cash' }, ['A-1']],
  [{ cashier: 'Ana Reyes' }, ['A-1']],
  [{ search: ' pena' }, ['A-2']],
  // The day of the shop, not that of the instant.
  [{ day: '2026-12-23' }, ['A-1']],
  [{ day: '2026-12-22', method: 'cash' }, []],
])('%o leaves %j', (filter, found) => {
  const left = filterTransactions(orders, { ...EVERY_TRANSACTION, ...filter });
  expect(left.map(({ refNumber }) => refNumber)).toEqual(found);
});
