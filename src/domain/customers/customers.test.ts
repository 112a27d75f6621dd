import { expect, test } from 'vitest';
import { customerDueStatus, isOverdue } from './customers.ts';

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

const [SECOND, FIFTH, TENTH] = ['2026-12-02T00:00:00.000Z', '2026-12-05T00:00:00.000Z', '2026-12-10T00:00:00.000Z'];

test.each([
  ['is late once its day is over', FIFTH, FIFTH, null, true],
  ['before the next one that is due is paid', SECOND, FIFTH, null, false],
  ['of a customer who owes nothing is paid', FIFTH, null, null, false],
  ['that was voided is owed by nobody', FIFTH, SECOND, SECOND, false],
  ['is not late before its day is over', TENTH, FIFTH, null, false],
])('a purchase on credit %s', (_, dueDate, nextDueDate, orderVoidedAt, isLate) => {
  const now = new Date('2026-12-10T12:00');
  expect(isOverdue({ type: 'charge', dueDate, orderVoidedAt }, nextDueDate, now)).toBe(isLate);
});
