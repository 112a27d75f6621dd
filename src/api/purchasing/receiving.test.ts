/*
 * Tests the receiving of goods through the requests of a test device, from the first delivery to
 * the closed order. Small helpers create a product, order it, receive it and read it back, and the
 * tests compare stock, average cost, selling price, order total and status with amounts worked out
 * by hand. Later tests cover corrections, retries, closed branches, approval and closing. They
 * share the variable `device`, which gets a new device before each test, so no stock or order
 * carries over.
 */
import { beforeEach, expect, test } from 'vitest';
import {
  changeDeliveryRow,
  type DeliveryRow,
  deliveryRows,
  priceUpdates,
  setReceivedQuantity,
} from '../../domain/purchasing/deliveryForm.ts';
import type { PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import { startTestDevice, type TestDevice } from '../testing.ts';

let device: TestDevice;
beforeEach(async () => {
  device = await startTestDevice();
});

/**
 * Unless a test says otherwise, a product starts with 10 pieces at 90, which together are worth
 * 900. Most of the expected averages below build on this amount.
 */
const newProduct = async (form: object = {}) =>
  (await device.ask('POST', '/products', { name: 'Soap', stock: 10, costPrice: 90, ...form })).body.id as number;

interface Line {
  productId: number;
  quantity?: number;
  unitCost?: number;
  orderMode?: string;
  packsPerUnit?: number;
}

/**
 * A plain line is 10 pieces at 100, so an order with just this line costs 1000.
 */
const line = (details: Line) => ({ productName: 'Soap', quantity: 10, unitCost: 100, orderMode: 'retail', ...details });

async function order(items: Line[], details: object = {}) {
  const form = { supplier: 'Lumbra', items: items.map(line), ...details };
  return (await device.ask('POST', '/purchase-orders', form)).body;
}

/**
 * Leaves the order open unless `details` says otherwise. It returns the whole answer, because some
 * tests expect a refusal.
 */
const receive = (id: number, lines: object[], details: object = {}) =>
  device.ask('POST', `/purchase-orders/${id}/receive`, { receivedItems: lines, markComplete: false, ...details });

const product = async (id: number) => (await device.ask('GET', `/products/${id}`)).body;

// The lines come to 2000. Less 10 percent and plus 100 for freight, that makes 1900, so goods at
// the ordered price cost 95 percent of it.
test('goods enter the stock at their cost after discount and charges', async () => {
  const [a, b] = [await newProduct({ pricePiece: 130 }), await newProduct({ stock: 0, costPrice: 0 })];
  const { id } = await order([{ productId: a }, { productId: b, quantity: 5, unitCost: 200 }], {
    branchId: 1,
    discountAmount: 10,
    discountType: 'percent',
    extraCharges: [{ label: 'Freight', amount: 100 }],
  });
  // Empties the outbox of what the setup has queued, so that the list below holds only the changes
  // of the delivery.
  device.takeOutbox();
  // One quantity is text, as a form may send it. The second line has a billed price of 1 although
  // 200 was ordered.
  const lines = [
    { ...line({ productId: a }), receivedQty: '10', expiresAt: '2027-05-01' },
    { ...line({ productId: b }), receivedQty: 4, unitCost: 1 },
  ];
  const { status, body } = await receive(id, lines, { priceUpdates: [{ productId: a, newPricePiece: 130 }] });
  // One piece of the second product is still missing, so the order keeps its ordered total and has
  // no received day.
  expect([status, body.status, body.totalCost, body.receivedAt]).toEqual([200, 'partially_received', 1900, null]);
  // 10 pieces at 90 and 10 at 95.
  expect(await product(a)).toMatchObject({ stock: 20, costPrice: 92.5, expiresAt: '2027-05-01T00:00:00.000Z' });
  // The discount is taken from the billed price, but the freight follows the ordered one: 1 less
  // 10 percent is 0.9, and 5 percent of 200 is 10, together 10.9.
  expect(await product(b)).toMatchObject({ stock: 4, costPrice: 10.9 });

  // The positions used below depend on this order: two stock changes for each line, then the
  // purchase order, then the products. Entry 1 is the branch stock of the first product and entry
  // 5 its update.
  const sent = device.takeOutbox();
  expect(sent.map(({ tableName, op }) => `${tableName} ${op}`)).toEqual([
    ...['products stock_delta', 'product_branch_stock stock_delta'],
    ...['products stock_delta', 'product_branch_stock stock_delta'],
    ...['purchase_orders update', 'products update', 'products update'],
  ]);
  expect(sent[1]!.payload).toMatchObject({ delta: 10, reason: 'po_receive', branchSyncId: 'branch-1' });
  // Stock travels as a difference. A full number in this update would overwrite what other devices
  // have sold or received meanwhile.
  expect(sent[5]!.payload).not.toHaveProperty('stock');
  // An unchanged price is not sent on, because another device may have changed it.
  expect(sent[5]!.payload).not.toHaveProperty('changes.pricePiece');
});

// Freight of 955 on 100 pieces adds 9.55 to each, so 95.5 becomes 105.05. A discount of 5 percent
// gives 90.725. The last number of a row is the ordered price, where it should differ from the
// average cost.
test.each<[string, object, number, ordered?: number]>([
  ['freight', { extraCharges: [{ label: 'Freight', amount: 955 }] }, 105.05],
  [
    'freight, and a discount that is not passed on',
    { extraCharges: [{ label: 'Freight', amount: 955 }], discountAmount: 500, discountPropagateToCost: false },
    105.05,
  ],
  ['a discount', { discountAmount: 5, discountType: 'percent' }, 90.725],
  ['no price on the order', { discountAmount: 5, discountType: 'percent' }, 90.725, 0],
])('goods with %s get the same cost from each equal delivery', async (_, details, cost, ordered) => {
  const productId = await newProduct({ stock: 0, costPrice: 95.5 });
  // With a price of 0, the order needs another line that costs something, or the discount would
  // have no amount to refer to.
  const others = ordered === 0 ? [{ productId: await newProduct() }] : [];
  // Three rounds, because the average cost of one becomes the ordered price of the next. In the
  // second round the order says 105.05, but freight is still 9.55 a piece, and 95.5 + 9.55 gives
  // 105.05 again. A share that grew with the ordered price would drift.
  for (const _ of [1, 2, 3]) {
    // The order form fills in the average cost.
    const unitCost = ordered ?? (await product(productId)).costPrice;
    const { id } = await order([{ productId, quantity: 100, unitCost }, ...others], details);
    // The first price is a typing mistake, so the goods are taken out again.
    for (const [receivedQty, unitCost] of [[100, 955], [-100], [100, 95.5]]) {
      // The middle step sends no price. The goods must leave at the 955 they came with, or the
      // average would keep a part of it.
      await receive(id, [{ productId, receivedQty, unitCost }]);
    }
    expect((await product(productId)).costPrice).toBeCloseTo(cost, 3);
  }
});

// After the title come the product, the ordered line, the received quantity, the returned empties,
// and the expected stock and cost. Two cases are 48 pieces at 20, so 900 + 960 over 58 pieces is
// 32.069. Empties count only for a container deposit: 4 received and 10 returned take 6 from the
// stock of 10. Taking out 4 at 500 would leave a value below zero, so the cost stays at 90.
test.each([
  ['in cases of 24', {}, { quantity: 2, unitCost: 480, orderMode: 'wholesale', packsPerUnit: 24 }, 2, 0, 58, 32.069],
  ['into negative stock', { stock: -3 }, { unitCost: 60 }, 10, 0, 7, 60],
  ['in exchange for as many empties', { isContainerDeposit: true }, {}, 10, 10, 10, 90],
  ['in exchange for more empties', { isContainerDeposit: true }, { unitCost: 90 }, 4, 10, 4, 90],
  ['without returnable empties', {}, { unitCost: 90 }, 4, 10, 14, 90],
  ['with a negative average cost', { isContainerDeposit: true }, { unitCost: 500 }, 0, 4, 6, 90],
  ['with a quantity that is not a number', {}, {}, 'x', 0, 10, 90],
])(
  'a delivery %s gives the right stock and cost',
  async (_, form, ordered, receivedQty, emptiesReturned, stock, cost) => {
    const productId = await newProduct(form);
    const { id } = await order([{ productId, ...ordered }]);
    await receive(id, [{ ...line({ productId, ...ordered }), receivedQty, emptiesReturned }]);
    const received = await product(productId);
    expect([received.stock, received.costPrice]).toEqual([stock, expect.closeTo(cost, 3)]);
  },
);

// The same product is ordered by the piece and by the case. Half of 80 for ten pieces is 4 each,
// whereas the line for single pieces would give 6.
test('a case takes its cost from its own line, and a given cost replaces the average', async () => {
  const productId = await newProduct({ stock: 0, pricePiece: 15, packsPerUnit: 10 });
  const byCase = { productId, orderMode: 'wholesale', packsPerUnit: 10, quantity: 1, unitCost: 80 };
  const { id } = await order([{ productId, unitCost: 12 }, byCase], { discountAmount: 50, discountType: 'percent' });
  // Two entries for one product are combined. The 0 in the second one is not taken as a price, so
  // the 16 of the first one stays.
  await receive(id, [{ ...line(byCase), receivedQty: 1 }], {
    priceUpdates: [
      { productId, newPricePiece: 16 },
      { productId, newPricePiece: 0, newPriceWholesale: 95 },
    ],
  });
  expect(await product(productId)).toMatchObject({ stock: 10, costPrice: 4, pricePiece: 16, priceWholesale: 95 });
  // A given cost of 0 is a real value and replaces the average, unlike a selling price of 0.
  await receive(id, [{ ...line({ productId }), receivedQty: 1 }], { costUpdates: [{ productId, newCostPrice: 0 }] });
  expect(await product(productId)).toMatchObject({ stock: 11, costPrice: 0 });
});

/**
 * One step is either an edit in Inventory, a new order with its delivery, or a further delivery. A
 * step with `unitCost` opens a new order, and one without it goes on with the last.
 */
type Step = Partial<Line> & {
  /** What somebody types in Inventory instead of receiving goods. */
  shelf?: { costPrice?: number; pricePiece?: number };
  /** Pieces that are received for the order of the step before, or taken out again. */
  more?: number;
  /**
   * The price on the bill, if it differs from the ordered one.
   */
  typedCost?: number;
  /**
   * The selling price that the person enters in the delivery dialog, in place of the proposed one.
   */
  typedPrice?: number;
  discountAmount?: number;
};
const costs = (...costs: number[]): Step[] => costs.map((unitCost) => ({ unitCost }));
const discounted = { unitCost: 10, discountAmount: 10 };
const byTheCase = { orderMode: 'wholesale', packsPerUnit: 24, quantity: 1 };

// Each row lists the steps and the selling price after each of them. The product starts at cost 10
// and price 13, so a cost of 12 gives 13 × 12 / 10 = 15.6. If 13 is kept for goods at 12, that
// price now stands for 12, and a cost of 15 later gives 13 × 15 / 12 = 16.25. If only the bill
// says 12, the average becomes 11, and the next order at 12 gives 13 × 12 / 11 = 14.18.
test.each<[string, Step[], number[], start?: object]>([
  ['rises once when the supplier does', costs(12, 12, 12, 12), [15.6, 15.6, 15.6, 15.6]],
  ['rises again with the next higher cost', costs(12, 15), [15.6, 19.5]],
  ['stays as it was typed in Inventory', [...costs(12), { shelf: { pricePiece: 16 } }, ...costs(12)], [15.6, 16, 16]],
  ['stays when a lower cost goes back up', costs(12, 10, 12), [15.6, 15.6, 15.6]],
  [
    'stays while the cost is no higher than the one for which it was set',
    costs(8, 7, 8, 7, 9, 10),
    [13, 13, 13, 13, 13, 13],
  ],
  [
    'rises only if the cost exceeds the one for which it was set',
    costs(8, 7, 8, 7, 9),
    [13, 13, 13, 13, 14.63],
    { costPrice: 8 },
  ],
  ['stays with a standing discount', [discounted, discounted, discounted], [13, 13, 13]],
  ['stays for the rest of an order', [{ unitCost: 12, more: 4 }, { more: 6 }, ...costs(12)], [15.6, 15.6, 15.6]],
  [
    'follows the cost of one piece if goods come by the case',
    [288, 288, 264, 360].map((unitCost) => ({ ...byTheCase, unitCost })),
    [15.6, 15.6, 15.6, 19.5],
  ],
  ['that was refused is not proposed again', [{ unitCost: 12, typedPrice: 13 }, ...costs(12, 15)], [13, 13, 16.25]],
  [
    'rises only with the next order if the bill was higher than the order',
    [{ unitCost: 10, typedCost: 12 }, ...costs(12)],
    [13, 14.18],
  ],
  ['ignores a typing mistake in the order', [{ unitCost: 100, typedCost: 10 }, ...costs(12)], [13, 15.6]],
  [
    'is set again after all goods were taken out',
    [...costs(100), { more: -10 }, { more: 10, typedCost: 10, typedPrice: 13 }, ...costs(12)],
    [130, 130, 13, 15.6],
  ],
  [
    'rises again after a typing mistake was corrected in Inventory',
    [...costs(100), { shelf: { costPrice: 10, pricePiece: 13 } }, ...costs(12)],
    [130, 13, 15.6],
  ],
  [
    'rises again once it was lowered in Inventory for cheaper goods',
    [...costs(14, 8, 8), { shelf: { pricePiece: 13 } }, ...costs(14)],
    [18.2, 18.2, 18.2, 13, 18.2],
  ],
  [
    'rises with the next order if only the rest of the last one cost more',
    [{ unitCost: 12, more: 4, typedCost: 10 }, { more: 6 }, ...costs(12)],
    [13, 13, 14.72],
  ],
  [
    'stays if the goods of a later order are taken out again',
    [...costs(12, 12), { more: -10 }, ...costs(12)],
    [15.6, 15.6, 15.6, 15.6],
  ],
  [
    'stays if only the true cost is typed in Inventory',
    [{ ...discounted, unitCost: 12 }, { shelf: { costPrice: 10.8 } }, { ...discounted, unitCost: 12 }],
    [15.6, 15.6, 15.6],
  ],
  ['stays if a few pieces are taken out again', [...costs(12), { more: -1 }, ...costs(12)], [15.6, 15.6, 15.6]],
])('a selling price %s', async (_, steps, prices, start) => {
  const productId = await newProduct({ costPrice: 10, pricePiece: 13, ...start });
  // Outlives the step, because a later step with `more` receives goods for the same order.
  let opened: PurchaseOrder;
  const after: number[] = [];
  for (const { shelf, more, typedCost, typedPrice, discountAmount, ...ordered } of steps) {
    if (shelf) await device.ask('PUT', `/products/${productId}`, shelf);
    else {
      if (ordered.unitCost)
        opened = await order([{ productId, ...ordered }], { discountAmount, discountType: 'percent' });
      // The same steps as in the delivery dialog.
      const known = new Map([[productId, await product(productId)]]);
      // The rows are built from the product as it is before this delivery, since a new price is
      // proposed by comparison with it.
      let rows = deliveryRows(opened!, known);
      // Row 0 is enough, because these orders have a single line.
      const change = (changes: Partial<DeliveryRow>) => {
        rows = changeDeliveryRow(opened, known, rows, 0, changes);
      };
      // A negative number takes pieces out again. The earlier deliveries are passed along because
      // the row belongs to an order that may already have some of its goods.
      if (more) change(setReceivedQuantity(rows[0]!, more, opened!.items[0]!, opened!.receivedItems ?? []));
      if (typedCost) change({ unitCost: typedCost });
      if (typedPrice) change({ typedPrices: { newPricePiece: typedPrice } });
      // Keeps the answer, so that the next step sees the goods that have arrived by now.
      opened = (await receive(opened!.id, rows, { priceUpdates: priceUpdates(rows, known) })).body;
    }
    after.push((await product(productId)).pricePiece);
  }
  expect(after).toEqual(prices);
});

// The written date wins over the shelf life of 400 days, and keeping the old date wins over both.
test('new goods replace the expiry date, unless the person keeps that of older pieces', async () => {
  const productId = await newProduct({ expiresAt: '2027-01-03', shelfLifeDays: 400 });
  const { id } = await order([{ productId }]);
  const came = { productId, receivedQty: 5, expiresAt: '2028-05-01' };
  // The delivery that keeps the old date has to come first, because the second one replaces that
  // date.
  for (const [keepsOldExpiry, expiresAt] of [
    [true, '2027-01-03'],
    [undefined, '2028-05-01'],
  ]) {
    await receive(id, [{ ...came, keepsOldExpiry }]);
    expect((await product(productId)).expiresAt).toBe(`${expiresAt}T00:00:00.000Z`);
  }
});

// The request gives neither mode nor pack size. Taken from the order, 2 cases make 48 pieces at
// 480 / 24 = 20. Read as single pieces, they would be 2 at 480.
test('goods are received in the ordered unit if the request names none', async () => {
  const productId = await newProduct({ stock: 0, costPrice: 0 });
  const { id } = await order([{ productId, quantity: 2, unitCost: 480, orderMode: 'wholesale', packsPerUnit: 24 }]);
  const { body } = await receive(id, [{ productId, receivedQty: 2, unitCost: 480 }]);
  expect(body.receivedItems).toMatchObject([{ orderMode: 'wholesale', packsPerUnit: 24 }]);
  expect(await product(productId)).toMatchObject({ stock: 48, costPrice: 20 });
});

// Discount and freight count in full, however much arrived: 5 pieces give 500 - 100 + 50 = 450,
// and all ten give 950.
test('a completed order costs what all its deliveries brought', async () => {
  const productId = await newProduct();
  const discounted = { discountAmount: 100, extraCharges: [{ label: 'Freight', amount: 50 }] };
  const half = [{ ...line({ productId }), receivedQty: 5 }];
  const once = await order([{ productId }], discounted);
  // The undefined value replaces the false of `receive` and is not sent at all, and a delivery
  // without it closes the order.
  const complete = { markComplete: undefined, requestId: 'one' };
  // The same `requestId` makes the second request a retry. It gets the same answer, and the stock
  // rises by 5 only once, to 15.
  for (const _ of [1, 2]) {
    const { body } = await receive(once.id, half, complete);
    expect(body).toMatchObject({ status: 'received', totalCost: 450, receivedByName: 'Ana Reyes' });
  }
  expect((await product(productId)).stock).toBe(15);
  expect((await receive(once.id, half)).body).toEqual({ error: 'Already received' });

  const twice = await order([{ productId }], discounted);
  await receive(twice.id, half);
  expect((await receive(twice.id, half, { markComplete: true })).body).toMatchObject({ totalCost: 950 });
  expect((await receive(twice.id, null as never)).status).toBe(400);
});

// `knownArrivals` says how many deliveries the sender has seen. If the order has more, someone
// else may have recorded the same goods.
test('the second person who records the same delivery is warned, and a closed order costs what was received', async () => {
  const productId = await newProduct();
  const { id, totalCost } = await order([{ productId }]);
  const came = (receivedQty: number, details: object) =>
    receive(id, [{ ...line({ productId }), receivedQty }], details);
  expect(totalCost).toBe(1000);
  // The second one is a retry.
  for (const _ of [1, 2]) expect((await came(4, { knownArrivals: 0, requestId: 'a' })).status).toBe(200);
  // Another `requestId` with the same count of 0 is not a retry, so it meets the first delivery
  // and is refused.
  const second = await came(4, { knownArrivals: 0, requestId: 'b' });
  expect([second.status, second.body.error]).toEqual([409, expect.stringMatching(/^Another delivery/)]);
  // The refused request has stored nothing, so its `requestId` can be used again once the sender
  // knows of the first delivery.
  const { body } = await came(2, { knownArrivals: 1, requestId: 'b' });
  expect(body.receivedItems.map((arrival: { receivedQty: number }) => arrival.receivedQty)).toEqual([4, 2]);
  expect((await product(productId)).stock).toBe(16);

  // Closing the order drops the 4 missing pieces: 6 at 100 cost 600.
  const closed = (await device.ask('POST', `/purchase-orders/${id}/close-partial`)).body;
  expect(closed).toMatchObject({ status: 'received', totalCost: 600 });
  const { status, receivedItems, ...form } = closed;
  const noted = await device.ask('PUT', `/purchase-orders/${id}`, { ...form, notes: 'Rest comes from the mill' });
  expect(noted.body.totalCost).toBe(600);
  // A changed price in the order applies to goods that have already arrived: 6 at 90 cost 540.
  const corrected = { ...form, items: [line({ productId, quantity: 6, unitCost: 90 })] };
  expect((await device.ask('PUT', `/purchase-orders/${id}`, corrected)).body.totalCost).toBe(540);
});

// The goods come at 110 though 100 was ordered. The order keeps its 1000 while pieces are missing,
// and costs 1100 once all ten are there.
test('an order costs what was received once nothing is missing, even after an edit', async () => {
  const productId = await newProduct();
  const { id, status, ...form } = await order([{ productId }]);
  const path = `/purchase-orders/${id}`;
  const came = async (receivedQty: number) =>
    (await receive(id, [{ ...line({ productId, unitCost: 110 }), receivedQty }])).body.totalCost;
  const edited = async (details: object = {}) =>
    (await device.ask('PUT', path, { ...form, notes: 'By the gate', ...details })).body.totalCost;
  const lines = (quantity: number, unitCost: number) => ({ items: [line({ productId, quantity, unitCost })] });

  expect([await came(6), await edited(), await came(4), await edited()]).toEqual([1000, 1000, 1100, 1100]);
  // With 12 ordered, two pieces are missing again, so the total is 12 × 100. Going back to 10
  // completes the order, and the received price of 110 counts once more.
  expect([await edited(lines(12, 100)), await edited(lines(10, 100))]).toEqual([1200, 1100]);
  // The supplier has lowered the price.
  expect(await edited(lines(10, 105))).toBe(1050);
  await device.ask('POST', '/fund/entries', { type: 'in', category: 'other', amount: 1050 });
  const { body } = await device.ask('POST', `${path}/payments`, { amount: 1050, method: 'fund' });
  expect(body.purchaseOrder.paymentStatus).toBe('paid');
  // Completing the order must keep the corrected total, or an order that was just paid in full
  // would owe something again.
  const complete = await device.ask('POST', `${path}/mark-complete`);
  expect(complete.body).toMatchObject({ totalCost: 1050, paymentStatus: 'paid', status: 'received' });
});

// Six pieces at the ordered price cost 600. The 1000 that were paid stay on record, and the order
// counts as paid although more was paid than it costs.
test.each(['mark-complete', 'close-partial'])(
  'an order that was paid in advance costs what was received: %s',
  async (end) => {
    const productId = await newProduct();
    const { id } = await order([{ productId }]);
    await device.ask('POST', '/fund/entries', { type: 'in', category: 'other', amount: 1000 });
    await device.ask('POST', `/purchase-orders/${id}/payments`, { amount: 1000, method: 'fund' });
    await receive(id, [{ productId, receivedQty: 6 }]);
    const { body } = await device.ask('POST', `/purchase-orders/${id}/${end}`);
    expect(body).toMatchObject({ status: 'received', totalCost: 600, amountPaid: 1000, paymentStatus: 'paid' });
  },
);

// A correction without a price must undo the average cost exactly, so it has to use the price of
// the earlier delivery and not that of the order.
test('goods that were entered by mistake are taken out again at the price they were entered with', async () => {
  const productId = await newProduct();
  const { id } = await order([{ productId, quantity: 100, unitCost: 40 }]);
  const came = async (receivedQty: number, unitCost?: number) => {
    const { body } = await receive(id, [{ productId, receivedQty, unitCost }]);
    const { stock, costPrice } = await product(productId);
    return [body.totalCost, stock, costPrice];
  };
  // 100 pieces typed at 4 instead of 40 give (900 + 400) / 110 = 11.8182. Taken out at 4, they
  // leave the first 10 pieces at 90.
  expect(await came(100, 4)).toEqual([400, 110, 11.8182]);
  expect(await came(-100)).toEqual([4000, 10, expect.closeTo(90, 2)]);
  // The order is not complete, but 60 pieces at 400 already come to 24000, more than the 4000 that
  // were ordered, and the total follows them.
  expect(await came(60, 400)).toEqual([24000, 70, expect.closeTo(355.71, 2)]);
  expect(await came(-60)).toEqual([4000, 10, expect.closeTo(90, 2)]);
  // After the correction, goods without a price come at the ordered 40 again: (900 + 2400) / 70 =
  // 47.14.
  expect(await came(60)).toEqual([4000, 70, expect.closeTo(47.14, 2)]);
  expect(await came(40, 42)).toEqual([4080, 110, expect.closeTo(45.27, 2)]);
});

test('a completed order can be reopened, corrected and paid as billed', async () => {
  const productId = await newProduct();
  const { id } = await order([{ productId }]);
  const path = `/purchase-orders/${id}`;
  await device.ask('POST', '/fund/entries', { type: 'in', category: 'other', amount: 1000 });
  const pay = (amount: number) => device.ask('POST', `${path}/payments`, { amount, method: 'fund' });
  // Typed at 10 instead of 100, so the whole order seems to cost 100 and can be completed with
  // that payment.
  await receive(id, [{ productId, receivedQty: 10, unitCost: 10 }]);
  await pay(100);
  await device.ask('POST', `${path}/mark-complete`);
  expect((await receive(id, [{ productId, receivedQty: -10 }])).body.error).toBe('Already received');

  await device.ask('PATCH', `${path}/status`, { status: 'partially_received' });
  // The pieces leave at the 10 they came with and return at the ordered 100. The total rises to
  // 1000, of which 900 is still to be paid, and the cost becomes (900 + 1000) / 20 = 95.
  for (const receivedQty of [-10, 10]) await receive(id, [{ productId, receivedQty }]);
  expect((await pay(900)).body.purchaseOrder).toMatchObject({ totalCost: 1000, paymentStatus: 'paid' });
  const { body } = await device.ask('POST', `${path}/mark-complete`);
  expect(body).toMatchObject({ status: 'received', totalCost: 1000 });
  expect(await product(productId)).toMatchObject({ stock: 20, costPrice: 95 });
});

// The last two values are the answer to the cashier who cancels and the answer to the manager who
// then closes the order. Without a payment, cancelling works, and closing is refused afterwards.
// With 100 paid, it is the other way round.
test.each([
  ['can be cancelled by anybody', 0, 'cancelled', /^Only ordered, pending/],
  [
    'cannot be cancelled by a cashier if something was paid',
    100,
    /^Its goods were taken out of stock again, but ₱100.00 was paid/,
    /^received$/,
  ],
])('an order whose goods were received by mistake and taken out again %s', async (_, amount, cancelled, closed) => {
  const productId = await newProduct();
  const { id } = await order([{ productId }], { extraCharges: [{ label: 'Freight', amount: 50 }] });
  const path = `/purchase-orders/${id}`;
  await device.ask('POST', '/fund/entries', { type: 'in', category: 'other', amount: 100 });
  await device.ask('POST', `${path}/payments`, { amount, method: 'fund' });
  // Changes the role of the person on the device before the request, and returns the error or, if
  // there is none, the new status.
  const told = async (role: string, method: string, path: string, form?: object) => {
    await device.database.run('UPDATE pos_users SET role = ? WHERE id = 2', [role]);
    const { body } = await device.ask(method, path, form);
    return body.error ?? body.status;
  };
  const cancel = () => told('cashier', 'PATCH', `${path}/status`, { status: 'cancelled' });
  await receive(id, [{ productId, receivedQty: 10 }]);
  // While the goods are still in the stock, cancelling is refused for another reason: they have to
  // be paid.
  expect(await cancel()).toMatch(/is still owed/);
  await receive(id, [{ productId, receivedQty: -10 }]);
  expect(await cancel()).toMatch(cancelled);
  expect(await told('manager', 'POST', `${path}/close-partial`)).toMatch(closed);
});

// The branch is settled at the delivery and not when the order is made, and is then stored in the
// order.
test('an order without a branch gets that of the person who receives its goods', async () => {
  const productId = await newProduct({ stock: 0 });
  const [, annex] = device.branchIds;
  await device.database.run('UPDATE pos_users SET branch_id = ? WHERE id = 2', [annex]);
  const { id, branchId } = await order([{ productId }]);
  expect(branchId).toBeNull();
  expect((await receive(id, [{ ...line({ productId }), receivedQty: 3 }])).body.branchId).toBe(annex);
  const shelves = 'SELECT branch_id, stock FROM product_branch_stock WHERE product_id = ? AND stock <> 0';
  expect(await device.database.all(shelves, [productId])).toEqual([[annex, '3']]);
});

// The order keeps naming its closed branch, although new goods go elsewhere.
test('goods for a closed branch go to the default one, but are taken out of the closed one first', async () => {
  const productId = await newProduct({ stock: 0 });
  const [main, annex] = device.branchIds;
  const { id } = await order([{ productId }], { branchId: annex });
  // Returns the stock of each branch that is not at zero. The database gives these amounts as
  // text.
  const count = async (receivedQty: number) => {
    expect((await receive(id, [{ ...line({ productId }), receivedQty }])).body.branchId).toBe(annex);
    const shelves = 'SELECT branch_id, stock FROM product_branch_stock WHERE product_id = ? AND stock <> 0';
    return Object.fromEntries(await device.database.all(shelves, [productId]));
  };
  expect(await count(6)).toEqual({ [annex!]: '6' });
  await device.ask('PUT', `/branches/${annex}`, { active: false });
  expect(await count(3)).toEqual({ [annex!]: '6', [main!]: '3' });
  expect(await count(-4)).toEqual({ [annex!]: '2', [main!]: '3' });
  // The closed branch has only 2 of the 4 pieces left. The other 2 come from the default branch,
  // which goes from 3 to 1.
  expect(await count(-4)).toEqual({ [main!]: '1' });
});

// The payment stays on record while the total is 0, and the total returns once the order is open
// again.
test('a cancelled order costs nothing if all its goods were taken out again', async () => {
  const productId = await newProduct();
  const { id } = await order([{ productId }]);
  await device.ask('POST', '/fund/entries', { type: 'in', category: 'other', amount: 1000 });
  await device.ask('POST', `/purchase-orders/${id}/payments`, { amount: 1000, method: 'fund' });
  for (const receivedQty of [10, -10]) await receive(id, [{ ...line({ productId }), receivedQty }]);
  const change = (status: string) => device.ask('PATCH', `/purchase-orders/${id}/status`, { status });
  expect((await change('cancelled')).body).toMatchObject({ totalCost: 0, amountPaid: 1000 });
  expect((await change('ordered')).body.totalCost).toBe(1000);
});

// Both lines count towards the total, 2 × 100 each, although the second product has no stock to
// add to.
test('received goods of a deleted product are marked, and still have to be paid', async () => {
  const [kept, gone] = [await newProduct(), await newProduct()];
  const { id } = await order([{ productId: kept }, { productId: gone }]);
  await device.ask('DELETE', `/products/${gone}`);
  const lines = [kept, gone].map((productId) => ({ ...line({ productId }), receivedQty: 2 }));
  const { body } = await receive(id, lines, { markComplete: true });
  expect(body).toMatchObject({ totalCost: 400, receivedItems: [{ productId: kept }, { isDeleted: true }] });
  expect(body.receivedItems[0]).not.toHaveProperty('isDeleted');
});

// The draft has an amount but no lines, so there is nothing that a delivery could be matched with.
test('a draft cannot be received before it has lines', async () => {
  await device.ask('POST', '/cash-funds/open', { openAmount: 5000 });
  const { id } = (await device.ask('POST', '/purchase-orders/draft', { amount: 800, supplier: 'Mill' })).body;
  expect((await receive(id, [])).body.error).toMatch(/^Add items first/);
});

// Submitting changes no stock. Only the approval does, and a rejection clears the goods but leaves
// its reason in the notes.
test('a submitted delivery is received when it is approved, and only once', async () => {
  const productId = await newProduct();
  const { id } = await order([{ productId }]);
  const path = `/purchase-orders/${id}`;
  const submission = { receivedItems: [{ ...line({ productId }), receivedQty: 3 }], notes: ' By the gate ' };
  const { body } = await device.ask('POST', `${path}/receive-pending`, submission);
  expect(body).toMatchObject({ pendingReceiveByName: 'Ana Reyes', pendingReceiveNotes: 'By the gate' });
  const rejected = await device.ask('POST', `${path}/reject-receive`, { reason: 'Wrong box' });
  expect(rejected.body).toMatchObject({ pendingReceiveItems: null, pendingReceiveNotes: 'REJECTED: Wrong box' });
  expect((await product(productId)).stock).toBe(10);

  await device.ask('POST', `${path}/receive-pending`, submission);
  // A time that differs from that of the waiting submission means that the person has decided
  // about another delivery. Approving and rejecting are both refused then.
  const other = { submittedAt: new Date(0).toISOString() };
  for (const decision of ['approve-receive', 'reject-receive']) {
    expect((await device.ask('POST', `${path}/${decision}`, other)).body.error).toMatch(/^Another delivery was/);
  }
  const [{ pendingReceiveAt: submittedAt }] = (await device.ask('GET', `/purchase-orders?id=${id}`)).body;
  const approve = () => device.ask('POST', `${path}/approve-receive`, { markComplete: false, submittedAt });
  // Both approvals are sent before either is answered. The first one clears the pending goods, so
  // the second finds none, and the stock rises by 3 only once.
  const answers = await Promise.all([approve(), approve()]);
  expect(answers.map(({ status }) => status)).toEqual([200, 400]);
  expect(answers[1]!.body.error).toBe('No pending receive to approve.');
  expect((await product(productId)).stock).toBe(13);
});

test('an order can be closed before it is paid, but not completed', async () => {
  const productId = await newProduct();
  const open = await order([{ productId }]);
  const act = async (id: number, what: string) => {
    const { body } = await device.ask('POST', `/purchase-orders/${id}/${what}`);
    return body.error ?? body.status;
  };
  expect(await act(open.id, 'mark-complete')).toBe('Pay in full before marking this PO as complete.');
  // Nothing has arrived, so closing the order cancels it.
  expect(await act(open.id, 'close-partial')).toBe('cancelled');
  expect(await act(open.id, 'mark-complete')).toBe('Order is cancelled');
  const partial = await order([{ productId }]);
  // A delivery without lines still makes the order partially received. Closing it then gives
  // `received` and not `cancelled`.
  await receive(partial.id, []);
  expect(await act(partial.id, 'close-partial')).toBe('received');
  expect(await act(partial.id, 'close-partial')).toMatch(/^Only ordered, pending/);
  // An order that costs nothing has nothing left to pay, so it can be completed at once.
  const free = await order([{ productId, unitCost: 0 }]);
  expect(await act(free.id, 'mark-complete')).toBe('received');
});
