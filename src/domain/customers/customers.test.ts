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

const charge = { type: 'charge', amount: 100, orderId: 1 } as const;

test.each([
  ['is late once its day is over', FIFTH, FIFTH, null, true],
  ['before the next one that is due is paid', SECOND, FIFTH, null, false],
  ['of a customer who owes nothing is paid', FIFTH, null, null, false],
  ['that was voided is owed by nobody', FIFTH, SECOND, SECOND, false],
  ['is not late before its day is over', TENTH, FIFTH, null, false],
])('a purchase on credit %s', (_, dueDate, nextDueDate, orderVoidedAt, isLate) => {
  const now = new Date('2026-12-10T12:00');
  expect(isOverdue({ ...charge, dueDate, orderVoidedAt }, [], nextDueDate, now)).toBe(isLate);
});

test('a purchase on credit is late until all of it has come back', () => {
  const late = { ...charge, dueDate: FIFTH, orderVoidedAt: null };
  const refund = (orderId: number, amount: number) => ({ type: 'refund', orderId, amount }) as const;
  const isLate = (...refunds: ReturnType<typeof refund>[]) =>
    isOverdue(late, refunds, SECOND, new Date('2026-12-10T12:00'));
  expect(isLate(refund(1, 60), refund(2, 40))).toBe(true);
  expect(isLate(refund(1, 60), refund(1, 40))).toBe(false);
});
