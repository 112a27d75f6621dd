/*
 * Checks the form for receiving goods, from filling in its rows through typed changes to the lines
 * and prices that are sent. Cases build a product map and an order from the two helpers below,
 * pass them to `deliveryRows`, and give the resulting rows to the function under test. The selling
 * price rules and the check for goods counted twice run for real here, so a change to either can
 * break these cases too. Only the clock is replaced, and only for the expiry dates.
 */
import { expect, test, vi } from 'vitest';
import type { ProductRecord } from '../catalog/products.ts';
import {
  changeDeliveryRow,
  costChanges,
  deliveryRows,
  deliveryTotals,
  oldExpiry,
  priceUpdates,
  receivedLines,
  setReceivedQuantity,
} from './deliveryForm.ts';
import type { PurchaseOrder } from './purchaseOrders.ts';
import { receivedTooMany } from './receivedGoods.ts';
import { markupText, priceState } from './sellingPrices.ts';

/**
 * Product 1 costs 10 and sells for 13, a markup of 30%. The ordered cost of 12 below therefore
 * proposes 12 × 1.3 = 15.6, the number that many cases expect.
 */
const products = (details: object) =>
  new Map([[1, { id: 1, costPrice: 10, pricePiece: 13, ...details } as ProductRecord]]);
/**
 * `line` changes the single ordered line, `details` the order around it.
 */
const order = (line: object, details: object = {}) =>
  ({
    items: [{ productId: 1, productName: 'Soap', quantity: 6, unitCost: 12, orderMode: 'retail', ...line }],
    discountAmount: 0,
    discountType: 'amount',
    discountPropagateToCost: true,
    extraCharges: [],
    extraChargesPropagateToCost: true,
    ...details,
  }) as unknown as PurchaseOrder;

// A case at 240 with 24 pieces costs 10 a piece. Against the old cost of 8 that gives 13 × 10 / 8
// = 16.25. A rise of 0.004 is too small to count, and an old cost of 0 has no markup that could be
// kept.
test.each([
  ['goes up with the cost', { unitCost: 12 }, {}, 15.6],
  ['stays for the same cost', { unitCost: 10.004 }, {}, 13],
  [
    'follows the cost of a piece in a case',
    { unitCost: 240, orderMode: 'wholesale', packsPerUnit: 24 },
    { costPrice: 8 },
    16.25,
  ],
  ['stays if the old cost is unknown', {}, { costPrice: 0 }, 13],
])('the price %s', (_, line, product, price) => {
  expect(deliveryRows(order(line), products(product))[0]!.newPricePiece).toBe(price);
});

test('a product in two lines has one new price, whichever line it is typed in', () => {
  const piece = order({}).items[0]!;
  // 264 / 24 is 11 a piece, which alone would propose 14.3. Both rows are expected to follow the
  // 12 of the single piece instead.
  const box = { ...piece, unitCost: 264, orderMode: 'wholesale' as const, packsPerUnit: 24 };
  const both = { items: [piece, box], receivedItems: null };
  const rows = deliveryRows(both, products({}));
  expect(rows.map(({ newPricePiece }) => newPricePiece)).toEqual([15.6, 15.6]);
  const changes = { typedPrices: { newPricePiece: 16 }, receivedQty: 1 };
  // The typed price reaches both rows, but the received quantity stays with the row that was
  // changed.
  expect(changeDeliveryRow(both, products({}), rows, 0, changes)).toMatchObject([
    { newPricePiece: 16, receivedQty: 1 },
    { newPricePiece: 16, receivedQty: 6 },
  ]);
});

test('a proposed price follows each change of the typed cost, until somebody types a price', () => {
  const known = products({ priceWholesale: 100 });
  const slip = order({ unitCost: 100 });
  // Reassigned after each change, so that every step starts from the rows that the step before has
  // left, typed prices included.
  let rows = deliveryRows(slip, known);
  const prices = (changes: object) => {
    rows = changeDeliveryRow(slip, known, rows, 0, changes);
    return [rows[0]!.newPricePiece, rows[0]!.newPriceWholesale];
  };
  // The cost rises tenfold from 10 to 100, and so do both prices.
  expect([rows[0]!.newPricePiece, rows[0]!.newPriceWholesale]).toEqual([130, 1000]);
  // Somebody types the cost 120 key by key.
  expect([1, 12, 120].map((unitCost) => prices({ unitCost }))).toEqual([
    [13, 100],
    [15.6, 120],
    [130, 1000],
  ]);
  // Only the typed price is fixed. The wholesale price remains a proposal and falls back to 100
  // once the cost is 10 again.
  expect(prices({ typedPrices: { newPricePiece: 14 } })).toEqual([14, 1000]);
  expect(prices({ unitCost: 10 })).toEqual([14, 100]);
});

test('the form for a second delivery has the missing quantity, and proposes no new price', () => {
  const before = { productId: 1, orderMode: 'retail', receivedQty: 4, receivedAt: '2026-12-24T00:28:00Z' };
  // 4 of 6 have come, so 2 are missing. The cost of 12 is above 11, but goods of this product are
  // here from the earlier delivery, so its price counts as decided.
  const [row] = deliveryRows(order({}, { receivedItems: [before] }), products({ costPrice: 11, pricePiece: 15.6 }));
  expect(row).toMatchObject({ orderedQty: 6, receivedQty: 2, newPricePiece: 15.6 });
});

// What is left is counted in pieces over all units: 4 - 4 = 0 and 24 - 24 = 0 leave nothing, so a
// price is proposed again, while 24 - 3 = 21 leave the price at 13.
test.each([
  ['proposes a price for its cost after all goods were taken out again', [4, -4], 0, 15.6],
  ['does so if a case came, and its pieces were taken out', [-24], 1, 15.6],
  ['proposes none while a part of a case is here', [-3], 1, 13],
])('the next delivery %s', (_, pieces, cases, price) => {
  const lines = pieces.map((receivedQty) => ({ productId: 1, orderMode: 'retail', receivedQty, unitCost: 10 }));
  const ofCases = { ...lines[0], orderMode: 'wholesale', packsPerUnit: 24, receivedQty: cases, unitCost: 240 };
  const [row] = deliveryRows(order({}, { receivedItems: [ofCases, ...lines] }), products({ pricedCost: 10 }));
  expect(row!.newPricePiece).toBe(price);
});

test('received goods without an ordered line have a row, and their product is not filled in twice', () => {
  const box = { productId: 1, productName: 'Soap', orderMode: 'wholesale', packsPerUnit: 24, unitCost: 240 };
  const tea = { productId: 2, productName: 'Tea', orderMode: 'retail', unitCost: 5 };
  // Three cases of soap are here, while the order now asks for 72 single pieces. The tea was taken
  // out completely, so it gets no row.
  const receivedItems = [
    ...[2, 1].map((receivedQty) => ({ ...box, receivedQty, receivedAt: `${receivedQty}` })),
    ...[4, -4].map((receivedQty) => ({ ...tea, receivedQty, receivedAt: `${receivedQty}` })),
  ];
  const changed = order({ quantity: 72 }, { receivedItems });
  const rows = deliveryRows(changed, products({}));
  expect(rows.map((row) => [row.orderMode, row.orderedQty, row.receivedQty])).toEqual([
    ['retail', 72, 0],
    ['wholesale', 0, 0],
  ]);
  // The ordered line is sent even with 0; the row without an ordered line is dropped until it has
  // a quantity, which may be negative.
  expect(receivedLines(changed, rows, products({}))).toHaveLength(1);
  const back = rows.with(1, { ...rows[1]!, receivedQty: -3 });
  expect(receivedLines(changed, back, products({}))[1]).toMatchObject({ ...box, receivedQty: -3 });
  // Entering the pieces as well would record the goods twice.
  const twice = { ...changed, receivedItems: [...receivedItems, { ...changed.items[0]!, receivedQty: 72 }] as never };
  expect([changed, twice].map(receivedTooMany)).toEqual([[], [{ name: 'Soap', came: 144, ordered: 72 }]]);
});

// The old stock expires on 2027-01-03 unless a case says otherwise. 2027-01-10 is exactly 7 days
// later, and the form offers to keep the old date only beyond that. Goods that expire today are
// not past yet.
test.each<[string, object, string | null, object | undefined]>([
  ['much earlier', {}, '2027-06-01', { isPast: false, canStay: true }],
  ['a few days earlier', {}, '2027-01-10', { isPast: false, canStay: false }],
  ['before today', { expiresAt: '2026-12-27T00:00:00.000Z' }, '2027-06-01', { isPast: true, canStay: false }],
  ['today', { expiresAt: '2026-12-28T00:00:00.000Z' }, '2027-06-01', { isPast: false, canStay: true }],
  ['soon, but is sold out', { stock: 0 }, '2027-06-01', undefined],
  ['soon, while the new goods never do', {}, null, { isPast: false, canStay: false }],
])('the question about old stock that expires %s', (_, details, expiresAt, expected) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-28T20:00:00+08:00') });
  const known = products({ stock: 4, expiresAt: '2027-01-03T00:00:00.000Z', ...details });
  const row = { ...deliveryRows(order({}), known)[0]!, expiresAt };
  const old = oldExpiry(row, known.get(1));
  // Without an answer the old date is kept wherever it can stay; an explicit false gives it up.
  const keeps = [undefined, false].map(
    (keepsOldExpiry) => receivedLines(order({}), [{ ...row, keepsOldExpiry }], known)[0]!.keepsOldExpiry ?? false,
  );
  // Comes before the checks, so that a failing one doesn't leave the fake date to later tests.
  vi.useRealTimers();
  expect(old).toEqual(expected && expect.objectContaining(expected));
  expect(keeps).toEqual([old?.canStay ?? false, false]);
});

test('a negative quantity takes goods out at the price at which they were received', () => {
  const ordered = order({});
  const [row] = deliveryRows(ordered, products({}));
  const came = [{ ...row!, receivedQty: 6, unitCost: 1.2 }];
  const back = setReceivedQuantity(row!, -6, ordered.items[0]!, came);
  expect(back).toMatchObject({ receivedQty: -6, unitCost: 1.2 });
  // Starts from `back`, because the ordered price of 12 returns only when the quantity was
  // negative before.
  expect(setReceivedQuantity(back, 6, ordered.items[0]!, came)).toMatchObject({ receivedQty: 6, unitCost: 12 });
});

test('only changed prices are sent', () => {
  // The cost equals the ordered 12, so the form proposes the prices that the product already has,
  // and there is nothing to send.
  const known = products({ costPrice: 12, priceWholesale: 300 });
  const [row] = deliveryRows(order({}), known);
  expect(priceUpdates([row!], known)).toBeUndefined();
  const typed = [{ ...row!, newPricePiece: 14, newPriceWholesale: 0 }];
  // The wholesale price was cleared to 0, so it is left out. `toEqual` treats a property that is
  // undefined like a missing one.
  expect(priceUpdates(typed, known)).toEqual([{ productId: 1, newPricePiece: 14 }]);
});

test('a price shows its markup, and whether the markup is kept', () => {
  const product = products({}).get(1);
  expect([markupText(15.6, 12), markupText(9, 12), markupText(5, 0)]).toEqual(['+30% markup', '-25% markup', '']);
  // 15.6 on 12 is the same 30% as 13 on 10. Leaving 13 for a cost of 12 gives that markup up, so
  // it counts as new although the number is the same.
  expect([priceState(15.6, 13, product, 12), priceState(13, 13, product, 12), priceState(13, 13, product, 10)]).toEqual(
    ['kept', 'new', 'unchanged'],
  );
  // The price was already raised for this cost, which the average has not reached yet.
  const raised = products({ costPrice: 11, pricePiece: 15.6, pricedCost: 12 }).get(1);
  // The markup is measured from `pricedCost`, not from the average of 11: 15.6 / 12 = 1.3, and 15
  // × 1.3 = 19.5.
  expect([priceState(15.6, 15.6, raised, 12), priceState(19.5, 15.6, raised, 15)]).toEqual(['unchanged', 'kept']);
});

test('returned empties lower the deposit', () => {
  const [row] = deliveryRows(order({ quantity: 10, unitCost: 5 }), products({ isContainerDeposit: true }));
  // 10 containers came and 12 went back, so (10 - 12) × 5 = -10. Nothing counts as goods, because
  // the only row is a deposit.
  expect(deliveryTotals([{ ...row!, emptiesReturned: 12 }])).toEqual({ goods: 0, deposit: -10 });
});

test('a discount can make up for a higher price, so that the cost stays', () => {
  // 10 × 11 less the discount of 10 is 100, or 10 a piece, the cost that the product has already.
  // The reason names the discount even when no row changes.
  const less = order({ quantity: 10, unitCost: 11 }, { discountAmount: 10 });
  const rows = deliveryRows(less, products({}));
  expect(costChanges(less, rows, products({}))).toEqual({ count: 0, reason: 'supplier discount' });
  expect(costChanges(less, [{ ...rows[0]!, unitCost: 12 }], products({})).count).toBe(1);
  expect(costChanges(order({}), rows, products({}))).toEqual({ count: 1, reason: 'the new unit prices' });
});
