/*
 * Runs the reminder builders against one fixed instant, a Tuesday morning at UTC+8, so that the
 * expected day counts follow from the dates in the tables. Results are mostly reduced to severity
 * and title, which is what the rules about dates decide. The sorter gets bare items, because it
 * reads nothing but severity and due date.
 */
import { expect, test } from 'vitest';
import { billReminders, deliveryReminders, paydayReminders, sortReminders, transferReminders } from './dueReminders.ts';

// A Tuesday.
const now = new Date('2026-12-08T10:00:00+08:00');
const told = (items: readonly { severity: string; title: string }[]) =>
  items.map(({ severity, title }) => `${severity}: ${title}`);

test('each payday of the next week has one reminder for all staff', () => {
  // Both `weekly_5` entries fall on Friday, Dec 11 and share one reminder; `daily` falls on today.
  // The paydays of `monthly_20` and null lie beyond the seven days.
  const reminders = paydayReminders(['weekly_5', 'weekly_5', 'daily', 'monthly_20', null], now);
  expect(reminders.map(({ title, detail }) => [title, detail])).toEqual([
    ['Payday in 3 days', '2 staff · Dec 11, 2026'],
    ['Payday is today', '1 staff · Dec 8, 2026'],
  ]);
});

test.each([
  ['2026-11-28', ['urgent: Overdue by 10 days']],
  ['2026-12-07', ['urgent: Overdue by 1 day']],
  ['2026-12-08', ['urgent: Delivery expected today']],
  ['2026-12-09', ['upcoming: Delivery in 1 day']],
  ['2026-12-15', ['upcoming: Delivery in 7 days']],
  ['2026-12-16', []],
])('a delivery that is expected on %s has the reminders %j', (day, reminders) => {
  // The late hour shows that calendar days count: Dec 9 at 23:00 is 37 hours away, but still "in 1
  // day".
  const order = {
    id: 1,
    poNumber: 'PO-1',
    supplier: 'Northgate',
    expectedDeliveryDate: new Date(`${day}T23:00:00+08:00`),
  };
  expect(told(deliveryReminders([order], now))).toEqual(reminders);
});

test('a transfer becomes urgent after a day', () => {
  const transfer = {
    id: 1,
    direction: 'push',
    from: 'Main',
    to: null,
    proposedAt: new Date(now.getTime() - 23 * 3_600_000),
  };
  const old = { ...transfer, direction: 'request', proposedAt: new Date(now.getTime() - 25 * 3_600_000) };
  expect(told(transferReminders([transfer, old], now))).toEqual([
    'upcoming: Main proposed sending stock to Unknown branch',
    'urgent: Unknown branch requested stock from Main',
  ]);
});

// With expenses up to 2026-11, December is the next period, so day 5 is 3 days late on Dec 8.
// Expenses up to 2026-09 leave October, November and December open.
test.each<[number, string, string[]]>([
  [10, '2026-11', ['upcoming: Due in 2 days']],
  [8, '2026-11', ['urgent: Due today']],
  [5, '2026-11', ['urgent: Overdue by 3 days']],
  [5, '2026-09', ['urgent: 3 periods overdue']],
  [20, '2026-11', []],
  [5, '2026-12', []],
])(
  'a bill that is due on day %i, with expenses up to %s, has the reminders %j',
  (dayOfMonth, lastGeneratedPeriod, reminders) => {
    const bill = { id: 1, name: 'Rent', category: 'Utilities', amount: 12500, createdAt: now };
    const [reminder] = billReminders([{ ...bill, dayOfMonth, lastGeneratedPeriod }], now);
    expect(told(reminder ? [reminder] : [])).toEqual(reminders);
    if (reminder) expect(reminder.detail).toContain('Rent · Utilities · ₱12,500.00 — ');
  },
);

test('urgent reminders come first, then the earliest due dates', () => {
  const item = { id: '', type: 'payroll', title: '', detail: '', link: '' } as const;
  const items = [
    { ...item, severity: 'upcoming', dueDate: '2026-12-01' },
    { ...item, severity: 'urgent', dueDate: '2026-12-09' },
    { ...item, severity: 'urgent', dueDate: '2026-12-02' },
  ] as const;
  expect(sortReminders(items)).toEqual([items[2], items[1], items[0]]);
});
