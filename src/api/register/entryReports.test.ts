import { expect, test } from 'vitest';
import { cashFundsTable, purchaseOrderPaymentsTable, purchaseOrdersTable } from '../../database/schema/index.ts';
import { insertRow } from '../frame/changes.ts';
import { startTestDevice } from '../testing.ts';

test('a report has the entries that were made on its day, even if the register was open for several days', async () => {
  const { ask, write } = await startTestDevice();
  const load = { reason: '📱 Load 0917' };
  await write(async (work) => {
    const register = { branchId: 2, userId: 2, userName: 'Ana Reyes', date: '2026-12-23', openAmount: '0' };
    await insertRow(work, cashFundsTable, {
      ...register,
      openTime: new Date('2026-12-22T08:00+08:00'),
      closeTime: new Date('2026-12-24T01:00+08:00'),
      adjustments: [
        { time: '2026-12-22T15:59:59.999Z', amount: -1, type: 'expense', category: 'Too early' },
        { time: '2026-12-22T16:00:00.000Z', amount: -50, type: 'expense', category: ' ' },
        { time: 'unreadable', amount: -7, type: 'expense' },
        { time: '2026-12-23T02:00:00.000Z', amount: 105, ...load },
        { time: '2026-12-23T03:00:00.000Z', amount: -20 },
      ],
      ewalletAdjustments: [
        { time: '2026-12-23T02:00:00.001Z', amount: -100, ...load },
        { time: '2026-12-23T15:59:59.999Z', amount: -250, type: 'handoff' },
      ],
    });
    const order = { poNumber: '1', supplier: 'Power company', expenseCategory: 'Utilities', branchId: 2 };
    const { id: poId } = await insertRow(work, purchaseOrdersTable, order);
    for (const [amount, status, method] of [
      ['80', 'approved', 'fund'],
      ['9', 'pending', 'fund'],
      ['3', null, 'cash'],
    ] as const) {
      const paidAt = new Date('2026-12-23T12:00+08:00');
      await insertRow(work, purchaseOrderPaymentsTable, { poId, amount, status, method, paidAt });
    }
  });
  const read = async (report: string) =>
    (await ask('GET', `/cash-funds/${report}?from=2026-12-23&to=2026-12-23&cashierId=everybody`)).body;

  expect(await read('expenses')).toMatchObject([{ category: 'Uncategorised', amount: 50, confirmed: true }]);
  expect(await read('pay-in-out')).toMatchObject([
    { amount: -250, reason: '', medium: 'ewallet' },
    { amount: -20, medium: 'cash' },
  ]);
  expect(await read('prepaid-loads')).toMatchObject([{ phone: '0917', amount: 105, paymentMethod: 'cash' }]);
  expect(await read('expenses-summary')).toEqual({
    total: 130,
    count: 2,
    byCategory: [
      { category: 'Utilities', amount: 80 },
      { category: 'Uncategorised', amount: 50 },
    ],
  });
});
