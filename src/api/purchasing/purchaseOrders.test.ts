/*
 * Exercises the purchase order routes, and those of recurring bills, through requests to a test
 * device, so validation, storage and the answer are checked together. Each test starts on a fresh
 * device and builds its own state: it creates an order, often opens a register or puts money into
 * the fund, and then pays, receives or edits. The order of these requests matters, since an
 * expected payment status follows from the payments recorded before it. Several tables run one
 * scenario with different forms.
 */
import { beforeEach, expect, test } from 'vitest';
import { startTestDevice, type TestDevice } from '../testing.ts';

/**
 * Replaced before each test. The lists compared below hold exactly the orders of one test, so a
 * device that was shared would break them.
 */
let device: TestDevice;
beforeEach(async () => {
  device = await startTestDevice();
});

/**
 * Ten pieces at 100 make a total of 1000, and the payment cases below are chosen around this
 * number.
 */
const item = { productId: 1, productName: 'Soap', quantity: 10, unitCost: 100, orderMode: 'retail' };
/**
 * The details are spread last, so a test can replace the supplier or the items as well as add
 * fields.
 */
const create = (details: object = {}) =>
  device.ask('POST', '/purchase-orders', { supplier: 'Lumbra', items: [item], ...details });
/**
 * Gives just the body. A refused edit therefore shows up as an `error` in it, not as a status.
 */
const edit = async (id: number, form: object) => (await device.ask('PUT', `/purchase-orders/${id}`, form)).body;

// In the third case the part without a type counts as cash and the part of 0 is dropped. 600 + 400
// covers 1000, so the order is paid, and two types become "mixed". `amountPaid` stays 0, because
// parts in the form are a note and not recorded payments. With 999.99 the order is only partial.
// Items that are no list become an empty one, and the charge of -1 is dropped, which leaves a
// total of 5.
test.each([
  [{}, { paymentStatus: 'not_paid', paymentType: null, paymentSplits: [], totalCost: 1000, branchId: null }],
  [
    { paymentStatus: 'on_credit', branchId: '4' },
    { paymentStatus: 'on_credit', branchId: 4 },
  ],
  [
    { paymentSplits: [{ amount: 600 }, { type: 'cheque', amount: '400', reference: '12' }, { amount: 0 }] },
    { paymentStatus: 'paid', paymentType: 'mixed', paymentReference: null, amountPaid: 0 },
  ],
  [
    { paymentSplits: [{ type: 'cheque', amount: 999.99, reference: ' 12 ' }] },
    { paymentStatus: 'partial', paymentType: 'cheque', paymentReference: '12' },
  ],
  [
    { items: 'none', extraCharges: [{ amount: 5 }, { amount: -1 }] },
    { items: [], totalCost: 5 },
  ],
])('an order with %j is stored with %j', async (details, expected) => {
  const { status, body } = await create(details);
  expect(status).toBe(201);
  expect(body).toMatchObject({ status: 'pending', createdByName: 'Ana Reyes', ...expected });
});

// An object is no usable product name. The last case has a quantity and a unit cost that pass on
// their own, but 100,000 × 10,000 is 1,000,000,000, which the check of the total refuses.
test.each([
  [{ items: [{ ...item, productName: { a: 1 } }] }, 'Every line needs the name of its product.'],
  [{ items: [{ ...item, unitCost: 1e8 }] }, /^Unit cost of Soap looks too large/],
  [{ items: [{ ...item, quantity: 1e5, unitCost: 1e4 }] }, /^Order total looks too large/],
])('an order with %j is refused', async (details, error) => {
  const { status, body } = await create(details);
  // A string has to equal the whole message, while a pattern has to match just its start.
  expect([status, body.error]).toEqual([400, typeof error === 'string' ? error : expect.stringMatching(error)]);
});

test('an action is refused if the order has changed since the person saw it', async () => {
  const { id } = (await create()).body;
  // What the screen showed right after the order was created. It is sent unchanged with the later
  // requests, so it grows stale as the order is paid and received.
  const shown = { shownStatus: 'pending', shownPaid: 0 };
  await device.ask('POST', '/fund/entries', { type: 'in', category: 'other', amount: 1000 });
  await device.ask('POST', `/purchase-orders/${id}/payments`, { amount: 500, method: 'fund' });
  const refusal = async (method: string, path: string, body: object = {}) =>
    (await device.ask(method, `/purchase-orders/${id}${path}`, { ...shown, ...body })).body?.error;
  // The status is still pending, so the difference that is reported is the payment: 0 was shown
  // and 500 is paid.
  expect(await refusal('DELETE', '')).toBe('This order has changed: ₱500.00 paid.');
  const receivedItems = [{ ...item, receivedQty: 10 }];
  await device.ask('POST', `/purchase-orders/${id}/receive`, { receivedItems });
  // The status is compared before the amounts. The message therefore names the receipt, although
  // the paid amount differs as well.
  const received = 'This order has changed: Received.';
  expect(await refusal('DELETE', '')).toBe(received);
  for (const status of ['ordered', 'cancelled']) expect(await refusal('PATCH', '/status', { status })).toBe(received);
  for (const act of ['mark-complete', 'close-partial']) expect(await refusal('POST', `/${act}`)).toBe(received);

  // Sends none of the shown values. Values that are left out are not compared, so the cancellation
  // goes through.
  const patch = await device.ask('PATCH', `/purchase-orders/${id}/status`, { status: 'cancelled' });
  expect(patch.body.status).toBe('cancelled');
  // The shown values are stale here too, but the answer names the cancellation.
  expect(await refusal('POST', '/payments', { amount: 10, method: 'fund' })).toBe('Order is cancelled');
});

test('a new order needs a supplier, and a retry adds no second one', async () => {
  expect((await create({ supplier: ' ' })).body).toEqual({ error: 'Supplier is required.' });
  // The requests run one after the other. The second finds the order by its `syncId` and answers
  // with the stored record and the same status, 201.
  const [first, again] = [await create({ syncId: 'one' }), await create({ syncId: 'one' })];
  expect(again).toEqual(first);
  const { body } = await device.ask('GET', '/purchase-orders');
  // A list with exactly one entry proves that the retry stored nothing. The two added fields exist
  // in lists but not in the record of a single order.
  expect(body).toEqual([{ ...first.body, lastPaidByName: null, amountToApprove: 0 }]);
});

test('a brief list leaves out the lines of its orders', async () => {
  const { body: order } = await create();
  const { body: list } = await device.ask('GET', '/purchase-orders?brief=true');
  // Takes out the fields that the answer to a creation lacks. What remains in `shown` must agree
  // with the complete order.
  const [{ itemCount, lastPaidByName, amountToApprove, ...shown }] = list;
  expect([itemCount, lastPaidByName, amountToApprove, shown.items]).toEqual([1, null, 0, undefined]);
  expect(order).toMatchObject(shown);
  // A second order, so that the query by `id` has something to leave out.
  await create();
  const { body: one } = await device.ask('GET', `/purchase-orders?id=${order.id}`);
  expect(one).toEqual([{ ...order, lastPaidByName: null, amountToApprove: 0 }]);
});

test('an order stays marked as paid until an edit says otherwise', async () => {
  const { id } = (await create({ paymentStatus: 'paid', paymentType: 'cheque', paymentReference: '12' })).body;
  // Three forms that say nothing about payment: no field, an empty list of parts, and a status
  // that is no known choice. None of them may reset the stored labels.
  for (const nothing of [{}, { paymentSplits: [] }, { paymentStatus: null }]) {
    const paid = { paymentStatus: 'paid', paymentType: 'cheque', paymentReference: '12' };
    expect(await edit(id, { items: [item], ...nothing })).toMatchObject(paid);
  }
  const unpaid = { paymentStatus: 'not_paid', paymentType: null, paymentReference: null };
  // A stated status replaces the labels as a whole. The type and reference that the form leaves
  // out become null, and the cheque is forgotten.
  expect(await edit(id, { items: [item], paymentStatus: 'not_paid' })).toMatchObject(unpaid);
});

test('an edit keeps branch and supplier if it leaves them out, and all recorded payments', async () => {
  const { id } = (await create({ branchId: 1, notes: 'Call first' })).body;
  // Notes behave differently from branch and supplier: an edit without them clears them.
  expect(await edit(id, { items: [item] })).toMatchObject({ branchId: 1, supplier: 'Lumbra', notes: null });
  await device.ask('POST', '/fund/entries', { type: 'in', category: 'other', amount: 1000 });
  await device.ask('POST', `/purchase-orders/${id}/payments`, { amount: 500, method: 'fund' });
  // Five pieces cost 500, which the recorded payment covers. The order is paid, and the wish for
  // credit and a cheque is ignored.
  const cheaper = { items: [{ ...item, quantity: 5 }], paymentStatus: 'on_credit', paymentType: 'cheque' };
  expect(await edit(id, cheaper)).toMatchObject({ totalCost: 500, paymentStatus: 'paid', paymentType: 'fund' });
  // Back at 1000, the same 500 covers only a part.
  expect(await edit(id, { items: [item] })).toMatchObject({ paymentStatus: 'partial', amountPaid: 500 });
  const paymentSplits = [{ type: 'cheque', amount: 500, reference: '12' }];
  // While a rest is open, the form may note how it will be paid. The parts are stored, but the
  // status still follows from the recorded 500, and a later edit without parts keeps them.
  expect(await edit(id, { items: [item], paymentSplits })).toMatchObject({ paymentStatus: 'partial', paymentSplits });
  expect(await edit(id, { items: [item] })).toMatchObject({ paymentStatus: 'partial', paymentSplits });
});

test('a draft from the register becomes an order with its first lines', async () => {
  await device.ask('POST', '/cash-funds/open', { openAmount: 5000 });
  const { id } = (await device.ask('POST', '/purchase-orders/draft', { amount: 800, supplier: 'Mill' })).body;
  // Without lines the order stays a draft. Its total is 0, which the 800 covers, so it counts as
  // paid.
  expect(await edit(id, {})).toMatchObject({ status: 'draft', totalCost: 0, paymentStatus: 'paid' });
  // The first lines turn the draft into a pending order. Its goods cost 1000 and the register paid
  // 800, hence partial.
  expect(await edit(id, { items: [item] })).toMatchObject({
    status: 'pending',
    amountPaid: 800,
    paymentStatus: 'partial',
    paymentType: 'cash',
  });
});

// A claim of "paid", by status or by parts, holds only if the 800 covers the goods: 10 × 100 is
// too much, 8 × 100 fits exactly. Credit is kept as the form states it.
test.each([
  ['partial', { items: [item], paymentStatus: 'paid' }],
  ['partial', { items: [item], paymentSplits: [{ type: 'cash', amount: 1000 }] }],
  ['paid', { items: [{ ...item, quantity: 8 }], paymentStatus: 'paid' }],
  ['on_credit', { items: [item], paymentStatus: 'on_credit' }],
])('a draft that was paid with ₱800 becomes an order that is %s if it is completed with %j', async (status, form) => {
  await device.ask('POST', '/cash-funds/open', { openAmount: 5000 });
  const { id } = (await device.ask('POST', '/purchase-orders/draft', { amount: 800, supplier: 'Mill' })).body;
  expect(await edit(id, form)).toMatchObject({ amountPaid: 800, paymentStatus: status });
});

test('a bill is not edited as an order, and its payment status follows from its amount', async () => {
  const bill = { amount: 500, category: 'Rent' };
  // Without a payee, the category serves as the supplier.
  const { id, ...stored } = (await device.ask('POST', '/purchase-orders/expense-payable', bill)).body;
  expect(stored).toMatchObject({ supplier: 'Rent', status: 'expense', totalCost: 500, items: [] });
  expect((await edit(id, {})).error).toMatch(/^This is a payable expense/);
  await device.ask('POST', '/fund/entries', { type: 'in', category: 'other', amount: 1000 });
  await device.ask('POST', `/purchase-orders/${id}/payments`, { amount: 300, method: 'fund' });
  // Sends the complete bill each time, with the given fields replaced.
  const change = async (form: object) =>
    (await device.ask('PUT', `/purchase-orders/${id}/expense-payable`, { ...bill, ...form })).body;
  // The recorded 300 covers a bill of 300, but only a part of the 800 below. The payee survives
  // the second change, which doesn't mention it.
  expect(await change({ amount: 300, payee: 'Landlord' })).toMatchObject({
    paymentStatus: 'paid',
    supplier: 'Landlord',
  });
  expect(await change({ amount: 800 })).toMatchObject({ paymentStatus: 'partial', supplier: 'Landlord' });
  expect(await change({ category: '' })).toEqual({ error: 'An expense category is required.' });
});

test('an expense of a register can become an order only once', async () => {
  const fundId = (await device.ask('POST', '/cash-funds/open', { openAmount: 5000 })).body.id;
  const spent = { amount: 1000, category: 'Inventory', salesInvoiceNumber: '77' };
  const { adjustments } = (await device.ask('POST', `/cash-funds/${fundId}/expense`, spent)).body;
  // The time of the expense identifies it within its fund.
  const [{ time: expenseTime }] = adjustments;
  // 10 × 95 is 950, less than the 1000 that was spent. The order counts 950 as paid, not the whole
  // expense.
  const form = { fundId, expenseTime, supplier: 'Mill', items: [{ ...item, unitCost: 95 }] };
  const convert = (details: object = {}) =>
    device.ask('POST', '/purchase-orders/convert-from-expense', { ...form, ...details });
  expect((await convert({ items: [] })).body.error).toBe('Add at least one item to the purchase order.');
  expect((await convert({ expenseTime: 'never' })).body.error).toBe('Source expense not found');

  // Both requests compete for one expense: the first gets it and the other meets a conflict. A
  // retry with the winner's `requestId` repeats its answer instead of a 409.
  const answers = await Promise.all([convert({ requestId: 'one' }), convert({ requestId: 'other' })]);
  expect(answers.map(({ status }) => status)).toEqual([201, 409]);
  expect(await convert({ requestId: 'one' })).toEqual(answers[0]);
  const order = answers[0]!.body;
  expect(order).toMatchObject({ totalCost: 950, amountPaid: 950, paymentStatus: 'paid', paymentReference: 'SI#77' });
  const { body: fund } = await device.ask('GET', `/cash-funds/${fundId}`);
  expect(fund.adjustments).toMatchObject([{ convertedToPoId: order.id, convertedToPoNumber: order.poNumber }]);

  // Deleting the order releases the expense.
  await device.ask('DELETE', `/purchase-orders/${order.id}`);
  const { body: expenses } = await device.ask('GET', '/cash-funds/expenses');
  expect(expenses).toEqual([expect.not.objectContaining({ convertedToPoId: expect.anything() })]);
  expect(expenses).toMatchObject([{ category: 'Inventory', confirmed: true }]);
  // The released expense can be converted again, under a new `requestId`. The further attempt in
  // the next line meets a conflict once more.
  const { status, body: second } = await convert({ requestId: 'two' });
  expect([status, second.amountPaid, (await convert()).status]).toEqual([201, 950, 409]);
});

test('a monthly bill makes one expense for each month that is due', async () => {
  // Due on the first, so one period is due on whichever day of the month the test runs.
  const bill = { name: 'Light', category: 'Utilities', amount: '1200', dayOfMonth: 1, branchId: 1 };
  const { id, ...stored } = (await device.ask('POST', '/recurring-bills', bill)).body;
  expect(stored).toMatchObject({ amount: 1200, active: true, duePeriodsCount: 1 });
  const generate = async () => (await device.ask('POST', `/recurring-bills/${id}/generate`)).body;
  // Of two requests at once, one makes the expense and the other finds nothing left to make.
  const answers = await Promise.all([generate(), generate()]);
  expect(answers.map(({ generated }) => generated.length)).toEqual([1, 0]);
  expect(answers[1].bill).toMatchObject({ duePeriodsCount: 0, nextDueDate: null });
  const { body: orders } = await device.ask('GET', '/purchase-orders?branchId=1');
  expect(orders).toMatchObject([{ supplier: 'Light', expenseCategory: 'Utilities', totalCost: 1200 }]);

  const change = (form: object) => device.ask('PUT', `/recurring-bills/${id}`, form);
  // A blank name keeps the old one, and a day sent as text is stored as a number.
  expect((await change({ name: ' ', dayOfMonth: '15' })).body).toMatchObject({ name: 'Light', dayOfMonth: 15 });
  expect((await change({ dayOfMonth: 2.5 })).body.error).toBe('Day of month must be between 1 and 31.');
  expect((await change({ amount: 1e8 })).status).toBe(400);
  expect((await change({ branchId: 3 })).status).toBe(400);
  await device.ask('PUT', `/recurring-bills/${id}/deactivate`);
  expect(await generate()).toEqual({ error: 'This recurring bill is deactivated.' });
});
