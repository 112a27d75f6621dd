import { expect, test } from 'vitest';
import { parseInstant } from '../dates.ts';
import { customerDueStatus, customersWithPhone } from './customers.ts';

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

test.each([
  ['+63 917-555 0123', ['0917 555 0123']],
  ['917 555 0123', ['0917 555 0123']],
  ['0917 555 0124', []],
  // People type "0917" for somebody without a phone.
  ['0917', []],
  // Or they make up a number. Up to three customers may share one.
  ['09000000000', []],
  ['0918 555 0100', ['09185550100', '09185550100', '09185550100']],
])('customers with the phone number %s: %j', (typed, found) => {
  const phones = ['0917 555 0123', '0917', ...Array(4).fill('09000000000'), ...Array(3).fill('09185550100')];
  const customers = phones.map((phone: string) => ({ phone }));
  expect(customersWithPhone(customers, typed).map(({ phone }) => phone)).toEqual(found);
});
