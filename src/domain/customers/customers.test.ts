import { expect, test } from 'vitest';
import { parseInstant } from '../dates.ts';
import { customerDueStatus } from './customers.ts';

test.each([
  ['2026-12-23T23:59', 'ok'],
  ['2026-12-24T00:01', 'near'],
  // A debt is not overdue before the end of its due date.
  ['2026-12-27T23:59', 'near'],
  ['2026-12-28T00:01', 'overdue'],
])('at %s a debt that is due on the 27th is %s', (now, status) => {
  const customer = { balance: 50, nextDueDate: '2026-12-27T00:00:00.000Z' };
  expect(customerDueStatus(customer, parseInstant(now))).toBe(status);
  expect(customerDueStatus({ ...customer, balance: 0 }, parseInstant(now))).toBeUndefined();
});
