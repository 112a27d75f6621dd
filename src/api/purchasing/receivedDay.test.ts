/*
 * Checks on which day, and with which amount, an order enters the Purchase Book. The first test
 * plays short stories against a test device: it sets the clock to a day, sends the deeds of that
 * day as requests and finally reads the book. The second test skips the device and calls
 * `receivedAfterMerge` directly with two states of one order. Both tests replace the clock,
 * because the rules compare the received day with the present one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { startTestDevice } from '../testing.ts';
import type { StoredPurchaseOrder } from './purchaseOrderRecords.ts';
import { receivedAfterMerge } from './receivedDay.ts';

// Runs even if an expectation fails, so that the faked date of one story does not reach the next
// one.
afterEach(() => {
  vi.useRealTimers();
});

/**
 * What somebody does with an order of ten pieces at ₱10: receives this many, changes the ordered quantity, or presses a
 * button.
 */
type Deed = number | { order: number } | 'close-partial' | 'mark-complete' | 'reopen';

// Each row has a title, the days with their deeds, and the expected rows of the book. For example,
// 4 pieces on 12-28 and 6 on 01-04 complete the order only in January, so all 100 pesos belong to
// 01-04. If 10 came on 12-28 and 3 went back on 01-04, the day stays and only the amount falls to
// 70. An order that is still incomplete gives an empty list.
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
    'in part, and the order was closed',
    [
      ['12-28', 4],
      ['12-30', 'close-partial'],
    ],
    [['12-30', 40]],
  ],
  [
    'in part, and the ordered quantity was lowered to that',
    [
      ['12-28', 4],
      ['12-30', { order: 4 }],
      ['01-04', 'close-partial'],
    ],
    [['12-30', 40]],
  ],
  [
    'whole, before more was ordered',
    [
      ['12-28', 10, { order: 15 }],
      ['01-04', 2],
    ],
    [['12-28', 120]],
  ],
  [
    'as six, but first typed as ten',
    [
      ['12-28', 10, -10, 6],
      ['01-04', 4],
    ],
    [['01-04', 100]],
  ],
  [
    'by mistake, and taken out after the order was corrected',
    [
      ['12-28', 10, { order: 15 }, -10],
      ['01-04', 15],
    ],
    [['01-04', 150]],
  ],
  [
    'by mistake, and taken out within the month',
    [
      ['12-28', 10, 'close-partial'],
      ['12-29', 'reopen', -4],
      ['12-30', -6],
      ['01-04', 10],
    ],
    [['01-04', 100]],
  ],
  [
    'by mistake, and taken out after the month was handed in',
    [
      ['12-28', 10],
      ['01-04', -10, 10],
    ],
    [['12-28', 100]],
  ],
  [
    'and taken out after the month was handed in, then again after the order was closed',
    [
      ['12-28', 10],
      ['01-04', -10, 'close-partial', 'reopen', 10],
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
    'broken in part, and returned in the next month',
    [
      ['12-28', 10],
      ['01-04', -3],
    ],
    [['12-28', 70]],
  ],
  [
    'broken in part, and returned and replaced in the next month',
    [
      ['12-28', 10],
      ['01-04', -3],
      ['01-20', 3, 'close-partial'],
    ],
    [['12-28', 100]],
  ],
  [
    'whole, and the order was reopened',
    [
      ['12-28', 10, 'close-partial'],
      ['01-04', 'reopen'],
    ],
    [['12-28', 100]],
  ],
  [
    'in part, and the closed order was reopened for the rest',
    [
      ['12-28', 4, 'close-partial', 'reopen'],
      ['01-04', 6],
    ],
    [['12-28', 100]],
  ],
  [
    'after the order was completed by mistake',
    [
      ['12-28', 'mark-complete'],
      ['12-29', 'reopen'],
      ['01-04', 10],
    ],
    [['01-04', 100]],
  ],
  [
    'by mistake, and again after the order was completed by mistake',
    [
      ['12-28', 10, -10, 'mark-complete'],
      ['12-29', 'reopen'],
      ['01-04', 10],
    ],
    [['01-04', 100]],
  ],
  [
    'after the order was completed and the month handed in',
    [
      ['12-28', 'mark-complete'],
      ['01-04', 'reopen', 10],
    ],
    [['12-28', 100]],
  ],
])('the Purchase Book has the right day and amount for goods that were received %s', async (_, story, entries) => {
  const { ask, database } = await startTestDevice();
  // Only `Date` is faked. Real timers keep running, so that waiting for the device cannot hang.
  // The clock starts one day before the earliest day of the stories.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-27T09:00:00+08:00') });
  const { id: productId } = (await ask('POST', '/products', { name: 'Soap' })).body;
  const line = { productId, productName: 'Soap', orderMode: 'retail', unitCost: 10 };
  const { id, ...form } = (
    await ask('POST', '/purchase-orders', { supplier: 'Lumbra', items: [{ ...line, quantity: 10 }] })
  ).body;
  const path = `/purchase-orders/${id}`;
  const act = async (deed: Deed) => {
    // A delivery never closes the order here, because `markComplete` is false. That leaves closing
    // to the deeds that are named for it.
    if (typeof deed === 'number') {
      const receivedItems = [{ ...line, receivedQty: deed }];
      return ask('POST', `${path}/receive`, { receivedItems, markComplete: false });
    }
    if (typeof deed === 'object') return ask('PUT', path, { ...form, items: [{ ...line, quantity: deed.order }] });
    if (deed === 'reopen') return ask('PATCH', `${path}/status`, { status: 'partially_received' });
    // An order must be paid in full before it can be completed. The ten pieces at ₱10 cost 100,
    // which is written straight into the table, so that no payment has to be part of the story.
    if (deed === 'mark-complete') await database.run("UPDATE purchase_orders SET amount_paid = '100'", []);
    // The two deeds that are left are spelled like the last part of their path.
    return ask('POST', `${path}/${deed}`);
  };
  for (const [day, ...deeds] of story) {
    // December belongs to 2026 and January to 2027. Nine in the morning at +08:00 is one o'clock
    // in UTC, so both have the same calendar day.
    vi.setSystemTime(new Date(`${day.startsWith('12') ? 2026 : 2027}-${day}T09:00:00+08:00`));
    // A refused deed fails here, and not later as a puzzling difference in the book.
    for (const deed of deeds) expect(await act(deed)).toMatchObject({ status: 200 });
  }
  const { rows } = (await ask('GET', '/books/purchases')).body;
  // Cuts the year off the date and compares the whole list, so an unexpected second row fails too.
  expect(rows.map(({ date, amount }: { date: string; amount: number }) => [date.slice(5), amount])).toEqual(entries);
});

test.each([
  ['all of it in the same month', '12-29', [10, -5, -5], false],
  ['all of it once the month was handed in', '01-04', [10, -5, -5], true],
  ['only some of it', '12-29', [10, -5, -2], true],
])(
  'an order loses its received day only if two devices take out all of it within the month: %s',
  (_, day, quantities, keepsDay) => {
    vi.useFakeTimers({ now: new Date(`${day.startsWith('12') ? 2026 : 2027}-${day}T09:00:00+08:00`) });
    const line = { productId: 1, productName: 'Soap', orderMode: 'retail' as const, unitCost: 10 };
    // The status must not be `received`: `receivedAfterMerge` treats such an order as done and
    // keeps its day, whatever was taken out.
    const order = {
      status: 'partially_received',
      items: [{ ...line, quantity: 10 }],
      receivedAt: new Date('2026-12-28T09:00:00+08:00'),
    } as StoredPurchaseOrder;
    const receivedItems = quantities.map((receivedQty) => ({ ...line, receivedQty }));
    // This side knows the first two lines, so 5 of the 10 pieces are left. The third line comes
    // from the other device: with -5 nothing is left, with -2 there are still 3 pieces.
    const before = { ...order, receivedItems: receivedItems.slice(0, 2) } as StoredPurchaseOrder;
    const { receivedAt } = receivedAfterMerge(before, { ...order, receivedItems } as StoredPurchaseOrder);
    expect(receivedAt).toEqual(keepsDay ? order.receivedAt : null);
  },
);
