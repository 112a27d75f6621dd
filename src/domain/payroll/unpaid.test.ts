import { expect, test } from 'vitest';
import { clocked, type Given, kinsenas, paid, RULES, recordsOf } from './people.fixtures.ts';
import { unpaidBefore } from './unpaid.ts';

const NOW = new Date('2026-06-16T09:00');
const worked = { clocked: clocked('1 08:00-17:00', '2 08:00-17:00') };
const marked = (handedOut?: number, changed: Given = {}): Given => {
  const records = { ...paid(worked), ...changed };
  const payments = records.payments!.map((payment) => ({ ...payment, kept: { ...payment.kept!, handedOut } }));
  return { ...records, payments };
};
const month = { ...marked().payments![0]!, periodStartBucket: '2026-05-16', periodEndBucket: '2026-06-10' };
const bonus = { id: 1, day: '2026-06-15', name: 'Bonus', kind: 'addition', amount: '50', note: null } as const;

test.each<[string, Given, [from: number, to: number], number | undefined]>([
  ['was paid before the last duty', marked(600), [1, 15], 600],
  ['got all', marked(1200), [1, 15], undefined],
  ['got more than they earned', marked(1300), [1, 15], undefined],
  ['has a raise since', marked(1200, { person: { payRate: '900' } }), [1, 15], undefined],
  ['has a bonus since', marked(1200, { periodAdjustments: [bonus] }), [1, 15], 50],
  ['was paid when nobody noted how much', marked(), [1, 15], undefined],
  ['was never marked', worked, [1, 15], 1200],
  ['is the only one paid so, and was forgotten', worked, [8, 14], 1200],
  ['was never marked, as nobody was', worked, [1, 30], undefined],
  ['was paid by another schedule', { ...worked, payments: [month] }, [1, 15], undefined],
  ['came later', { ...worked, person: { createdAt: NOW } }, [1, 15], undefined],
])('who %s', (_, given, days, amount) => {
  const [from, to] = days.map((date) => `2026-06-${String(date).padStart(2, '0')}`) as [string, string];
  const unpaid = unpaidBefore(recordsOf(given), kinsenas, RULES, NOW, [{ from, to }]);
  expect(unpaid?.amount).toBe(amount);
});
