/*
 * Checks when a cleared reminder stays hidden and when it shows again.
 */
import { expect, test } from 'vitest';
import { clearReminders, type NotificationItem, withoutCleared } from './reminders.ts';

const DAY = 86_400_000;
const bill: NotificationItem = {
  id: 'recurring_bill:7',
  type: 'recurring_bill',
  severity: 'upcoming',
  title: 'Rent',
  detail: 'due in 2 days',
  dueDate: '2026-12-25',
  link: '/purchases',
};

test.each([
  ['stays hidden', bill, 0, 0],
  ['comes back when it is overdue', { ...bill, severity: 'urgent' as const }, 0, 1],
  ['comes back for the next month', { ...bill, dueDate: '2027-01-25' }, 0, 1],
  ['is still hidden after 59 days', bill, 59, 0],
  ['comes back after 61 days', bill, 61, 1],
])('a cleared reminder %s', (_, now, daysLater, shown) => {
  // Clears the bill at time 0. The second call adds nothing and just drops entries that are 60
  // days old or more, so day 59 keeps it and day 61 does not.
  const before = clearReminders([bill], {}, 0);
  expect(withoutCleared([now], clearReminders([], before, daysLater * DAY))).toHaveLength(shown);
});
