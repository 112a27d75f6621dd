import { afterEach, expect, test, vi } from 'vitest';
import { startTestDevice } from '../testing.ts';
import type { StoredPurchaseOrder } from './purchaseOrderRecords.ts';
import { receivedByBoth } from './receivedDay.ts';

afterEach(() => {
  vi.useRealTimers();
});

/** Counts in so many of the ten that were ordered at ₱10, edits how many are ordered, or presses a button. */
type Deed = number | { order: number } | 'close-partial' | 'mark-complete' | 'reopen';

test.each<[string, [day: string, ...Deed[]][], [day: string, amount: number][]]>([
  [
    'whole, and closed in the next month',
    [
      ['12-28', 10],
      ['01-04', 'close-partial'],
    ],
    [['12-28', 100]],
  ],
  [
    'in two parts',
    [
      ['12-28', 4],
      ['01-04', 6],
    ],
    [['01-04', 100]],
  ],
  ['in part', [['12-28', 4]], []],
  [
    'closed short',
    [
      ['12-28', 4],
      ['12-30', 'close-partial'],
    ],
    [['12-30', 40]],
  ],
  [
    'less, and the order says so now',
    [
      ['12-28', 4],
      ['12-30', { order: 4 }],
      ['01-04', 'close-partial'],
    ],
    [['12-30', 40]],
  ],
  [
    'and more was ordered',
    [
      ['12-28', 10, { order: 15 }],
      ['01-04', 2],
    ],
    [['12-28', 120]],
  ],
  [
    'typed as ten, where six came',
    [
      ['12-28', 10, -10, 6],
      ['01-04', 4],
    ],
    [['01-04', 100]],
  ],
  [
    'by mistake, taken back after the order was put right',
    [
      ['12-28', 10, { order: 15 }, -10],
      ['01-04', 15],
    ],
    [['01-04', 150]],
  ],
  [
    'by mistake, taken back within the month',
    [
      ['12-28', 10, 'close-partial'],
      ['12-29', 'reopen', -4],
      ['12-30', -6],
      ['01-04', 10],
    ],
    [['01-04', 100]],
  ],
  [
    'by mistake, taken back once the month was handed in',
    [
      ['12-28', 10],
      ['01-04', -10, 10],
    ],
    [['12-28', 100]],
  ],
  [
    'broken in part, and replaced in the next month',
    [
      ['12-28', 10],
      ['12-29', -3],
      ['01-04', 3],
    ],
    [['12-28', 100]],
  ],
  [
    'broken, and away',
    [
      ['12-28', 10],
      ['01-04', -3],
    ],
    [['12-28', 70]],
  ],
  [
    'broken, and replaced',
    [
      ['12-28', 10],
      ['01-04', -3],
      ['01-20', 3, 'close-partial'],
    ],
    [['12-28', 100]],
  ],
  [
    'complete, and opened again',
    [
      ['12-28', 10, 'close-partial'],
      ['01-04', 'reopen'],
    ],
    [['12-28', 100]],
  ],
  [
    'closed short, and opened again for the rest',
    [
      ['12-28', 4, 'close-partial', 'reopen'],
      ['01-04', 6],
    ],
    [['12-28', 100]],
  ],
  [
    'not counted in, but closed by a slip',
    [
      ['12-28', 'mark-complete'],
      ['12-29', 'reopen'],
      ['01-04', 10],
    ],
    [['01-04', 100]],
  ],
  [
    'by mistake, taken back, and closed by a slip',
    [
      ['12-28', 10, -10, 'mark-complete'],
      ['12-29', 'reopen'],
      ['01-04', 10],
    ],
    [['01-04', 100]],
  ],
  [
    'not counted in, and so handed in',
    [
      ['12-28', 'mark-complete'],
      ['01-04', 'reopen', 10],
    ],
    [['12-28', 100]],
  ],
])('in the Purchase Book goods that came %s', async (_, story, entries) => {
  const { ask, database } = await startTestDevice();
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-27T09:00:00+08:00') });
  const { id: productId } = (await ask('POST', '/products', { name: 'Soap' })).body;
  const line = { productId, productName: 'Soap', orderMode: 'retail', unitCost: 10 };
  const { id, ...form } = (
    await ask('POST', '/purchase-orders', { supplier: 'Lumbra', items: [{ ...line, quantity: 10 }] })
  ).body;
  const path = `/purchase-orders/${id}`;
  const act = async (deed: Deed) => {
    if (typeof deed === 'number') {
      const receivedItems = [{ ...line, receivedQty: deed }];
      return ask('POST', `${path}/receive`, { receivedItems, markComplete: false });
    }
    if (typeof deed === 'object') return ask('PUT', path, { ...form, items: [{ ...line, quantity: deed.order }] });
    if (deed === 'reopen') return ask('PATCH', `${path}/status`, { status: 'partially_received' });
    if (deed === 'mark-complete') await database.run("UPDATE purchase_orders SET amount_paid = '100'", []);
    return ask('POST', `${path}/${deed}`);
  };
  for (const [day, ...deeds] of story) {
    vi.setSystemTime(new Date(`${day.startsWith('12') ? 2026 : 2027}-${day}T09:00:00+08:00`));
    for (const deed of deeds) expect(await act(deed)).toMatchObject({ status: 200 });
  }
  const { rows } = (await ask('GET', '/books/purchases')).body;
  expect(rows.map(({ date, amount }: { date: string; amount: number }) => [date.slice(5), amount])).toEqual(entries);
});

test.each([
  ['all of it in the same month', '12-29', [10, -5, -5], false],
  ['all of it once the month was handed in', '01-04', [10, -5, -5], true],
  ['only some of it', '12-29', [10, -5, -2], true],
])('of goods that two devices take back apart, %s', (_, day, quantities, keepsDay) => {
  vi.useFakeTimers({ now: new Date(`${day.startsWith('12') ? 2026 : 2027}-${day}T09:00:00+08:00`) });
  const line = { productId: 1, productName: 'Soap', orderMode: 'retail' as const, unitCost: 10 };
  const order = {
    status: 'partially_received',
    items: [{ ...line, quantity: 10 }],
    receivedAt: new Date('2026-12-28T09:00:00+08:00'),
  } as StoredPurchaseOrder;
  const receivedItems = quantities.map((receivedQty) => ({ ...line, receivedQty }));
  const before = { ...order, receivedItems: receivedItems.slice(0, 2) } as StoredPurchaseOrder;
  const { receivedAt } = receivedByBoth(before, { ...order, receivedItems } as StoredPurchaseOrder);
  expect(receivedAt).toEqual(keepsDay ? order.receivedAt : null);
});
