/*
 * Follows purchase orders, expenses and bills through the browser, from ordering to receiving,
 * paying, completing and reopening. Most tests prepare their data through the API, act on the
 * purchases page, and then check either the page or what the server stored. Several change an
 * order through the API while a dialog is open, or press Enter more often than needed, to show
 * that nothing is overwritten, paid or completed by accident. The tests share one shop and leave
 * their orders in it. The first one reads counts such as "Complete 1", so it has to run before the
 * others add orders.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ListedOrder } from '../src/domain/purchasing/purchaseOrders.ts';
import { enter, loseAnswer, type OpenShop, openShop, scan } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('goods can be ordered, received at a higher cost, paid and completed', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/cash-funds/open', { openAmount: 5000, deviceId: owner.deviceId });
  const { body: supplier } = await owner.post('/api/suppliers', { companyName: 'Bayview Bottlers' });
  const product = { supplierId: supplier.id, costPrice: 10, pricePiece: 13, stock: 10, expiresAt: '2096-01-05' };
  const barcodes = ['4801234567890'];
  // An inactive product has the same barcode as the active Soda. Neither the scan nor "Add all
  // from supplier" may pick it.
  await owner.post('/api/products', { ...product, name: 'Soda, old bottle', barcodes, active: false });
  const { body: soda } = await owner.post('/api/products', { ...product, name: 'Soda', barcodes });
  await owner.post('/api/products', { ...product, name: 'Water' });
  const page = await open.pageOf(owner, '/purchases');

  await page.getByRole('button', { name: '+ New PO' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('Supplier').first().selectOption('Bayview Bottlers');
  await dialog.getByRole('button', { name: '+ Add all from supplier' }).click();
  await scan(page, '4801234567890');
  // Adding all gives one Soda and one Water, and the scan adds a second Soda to the same line: 3
  // pieces × ₱10 = ₱30.00.
  await dialog.getByText('2 items · Subtotal ₱30.00').waitFor();
  await enter(dialog.getByLabel('Unit cost Soda'), '12');
  await dialog.getByRole('button', { name: 'Remove Water' }).click();
  await dialog.getByRole('button', { name: 'Create PO' }).click();
  await dialog.waitFor({ state: 'detached' });

  const order = page.getByRole('article', { name: 'Bayview Bottlers' });
  await order.getByText('Not Paid').waitFor();
  await order.getByRole('button', { name: 'Receive' }).click();
  // The proposed price keeps the old ratio of price to cost: 13 / 10 = 1.3, and 12 × 1.3 = 15.6.
  expect(await dialog.getByLabel('New Price Soda').inputValue()).toBe('15.6');
  for (const told of ['now ₱13.00', 'old stock Jan 5, 2096']) await dialog.getByText(told).waitFor();
  // The new goods expire a year later than the old stock. That difference is what brings up the
  // choice to keep the earlier date.
  await enter(dialog.getByLabel('Expires Soda'), '2097-01-05');
  await dialog.getByLabel('Old stock expires Jan 5, 2096: keep that date').waitFor();
  await dialog.getByRole('button', { name: 'Save Receive' }).click();
  await order.getByText('Partially Received').waitFor();
  // The stock is the old 10 plus the 2 received. The product keeps the 2096 date, because the
  // pieces that expire first are still on the shelf.
  expect((await owner.get(`/api/products/${soda.id}`)).body).toMatchObject({
    stock: 12,
    pricePiece: 15.6,
    expiresAt: expect.stringMatching(/^2096/),
  });

  await order.getByRole('button', { name: 'Pay' }).click();
  // The second click must not reach anything below the dialog.
  await page.evaluate(() => {
    // The detail of a click event is its count within a multiple click, so the attribute holds the
    // count of the last click that reached the body.
    document.body.addEventListener('click', ({ detail }) => document.body.setAttribute('data-heard', String(detail)));
  });
  await dialog.getByRole('button', { name: 'Cancel' }).dblclick();
  // A value of 1 means the first click arrived and the second did not. A second click that got
  // through would have written 2.
  expect(await page.locator('body').getAttribute('data-heard')).toBe('1');
  await order.getByRole('button', { name: 'Pay' }).click();
  // The order owes 2 × ₱12 = ₱24.00. Both amounts are higher, but the advice differs: ₱1.00 too
  // much points to the received goods, ₱0.01 too much to a charge.
  for (const [amount, way] of [
    ['25', 'correct the received goods with Receive.'],
    ['24.01', 'add the difference as a charge with Edit.'],
  ] as const) {
    await enter(dialog.getByLabel('Pay Amount'), amount);
    await dialog.getByText(`If the bill shows this amount, ${way}`).waitFor();
  }
  await enter(dialog.getByLabel('Pay Amount'), '24');
  await dialog.getByRole('button', { name: 'Pay ₱24.00' }).click();
  await order.getByText('Fully paid').waitFor();
  // The answer gets lost: the order has moved to another list already, but the question stays open.
  await loseAnswer(page, '**/mark-complete');
  await order.getByRole('button', { name: 'Complete' }).click();
  await dialog.getByRole('button', { name: 'Complete' }).click();
  // The order has left the current list, so the server did complete it although its answer was
  // lost.
  await page.getByText('No orders match these filters').waitFor();
  await dialog.getByText('The server does not answer').waitFor();
  // Asking again for an order that is already complete must succeed and close the dialog, not end
  // in an error.
  await dialog.getByRole('button', { name: 'Complete' }).click();
  await dialog.waitFor({ state: 'detached' });
  await page.getByText('No orders match these filters').waitFor();
  await page.getByRole('button', { name: 'Complete 1' }).click();
  await order.getByRole('button', { name: 'Bayview Bottlers' }).click();
  await order.getByText('Payment History — 1 payment').waitFor();
  // The bill does not match, so the order is opened again.
  await order.getByRole('button', { name: 'Reopen' }).click();
  await dialog.getByRole('button', { name: 'Reopen' }).click();
  await page.getByRole('button', { name: 'Needs Attention 1' }).click();
  await order.getByRole('button', { name: 'Receive' }).click();
  // Reopening keeps what was received, so the form still knows about the 2 pieces.
  await dialog.getByText(/^2 received/).waitFor();
});

test('an expense of a cashier can become a paid order, and a recurring bill an order to pay', async () => {
  const owner = await open.shop.signedIn();
  const cashier = await open.shop.signedIn('cashier');
  const { body: fund } = await cashier.post('/api/cash-funds/open', { openAmount: 900, deviceId: cashier.deviceId });
  await owner.post('/api/suppliers', { companyName: 'Ice House' });
  await owner.post('/api/products', { name: 'Tube ice', costPrice: 50 });
  // The text is doubled to make it long enough to wrap on a narrow screen. Its first words also
  // serve to find the row.
  const note =
    'Two bags for the freezer, one for the fish, and the fare of the boy who brought them in the morning. '.repeat(2);
  const expense = { amount: 100, recipient: 'Ice House', note, unconfirmed: true };
  await cashier.post(`/api/cash-funds/${fund.id}/expense`, expense);
  const page = await open.pageOf(owner, '/purchases');
  const dialog = page.getByRole('dialog');

  await page.getByRole('tab', { name: 'Expenses' }).click();
  await page.setViewportSize({ width: 820, height: 1180 });
  const row = page.getByRole('row', { name: 'Two bags' });
  // A scroll height above the client height would mean that the long note spills out of its row at
  // tablet width.
  expect(await row.evaluate(({ scrollHeight, clientHeight }) => scrollHeight - clientHeight)).toBeLessThanOrEqual(0);
  await page.setViewportSize({ width: 1366, height: 768 });
  await page.getByRole('button', { name: 'Review & confirm' }).click();
  await dialog.getByLabel('Add a product').fill('tube');
  await dialog.getByRole('listbox').getByText('Tube ice').click();
  // Two bags at ₱50 equal the expense of ₱100, so the order can be converted as fully paid.
  await enter(dialog.getByLabel('Quantity Tube ice'), '2');
  await dialog.getByRole('button', { name: 'Convert to PO (paid)' }).click();
  // Once converted, the expense must be gone from the list of those still to confirm.
  await page.getByText('No expenses match').waitFor();

  await page.getByRole('tab', { name: 'Recurring Bills' }).click();
  await page.getByRole('button', { name: '+ Add Recurring Bill' }).click();
  await dialog.getByLabel('Name').fill('Store Rent');
  await dialog.getByLabel('Category').fill('Rent');
  await enter(dialog.getByLabel('Amount'), '15000');
  await dialog.getByRole('button', { name: 'Add Bill' }).click();
  // The double click must create one bill only. With two "Store Rent" articles the locator below
  // would be ambiguous, and Playwright would fail the wait.
  await page.getByRole('button', { name: 'Generate' }).dblclick();
  await page.getByRole('tab', { name: 'Purchase Orders' }).click();
  await page.getByRole('article', { name: 'Ice House' }).getByText('Fully paid').waitFor();
  const rent = page.getByRole('article', { name: 'Store Rent' });
  await rent.getByText('₱15,000.00').waitFor();

  // The rent was 1,500, and that is what the landlord got: 15,000 was typed by mistake.
  await owner.post('/api/fund/entries', { type: 'in', category: 'other', amount: 20_000 });
  const bills: ListedOrder[] = (await owner.get('/api/purchase-orders?brief=true')).body;
  const { id } = bills.find(({ supplier }) => supplier === 'Store Rent')!;
  // The payment comes from the fund, which the entry of ₱20,000 above has filled far enough for
  // ₱15,000.
  await owner.post(`/api/purchase-orders/${id}/payments`, { amount: 15_000, method: 'fund' });
  // A paid bill need not be in the list shown so far, so the test switches to the one with all
  // orders.
  await page.getByRole('button', { name: /^All \d/ }).click();
  await rent.getByText('Fully paid').waitFor();
  await rent.getByRole('button', { name: 'Edit' }).click();
  await enter(dialog.getByLabel('Amount'), '1500');
  // Paid ₱15,000 less the corrected bill of ₱1,500 leaves ₱13,500. The form warns before saving,
  // and the order keeps showing the excess afterwards.
  const excess = '₱13,500.00 more was paid than the bill says.';
  await dialog.getByText(`${excess} If less was paid, open the bill, void the payment and pay again.`).waitFor();
  await dialog.getByRole('button', { name: 'Save Changes' }).click();
  await rent.getByText(excess).waitFor();
});

test('Escape in a form that had to load returns the focus to its button', async () => {
  const owner = await open.shop.signedIn();
  const { body: salt } = await owner.post('/api/products', { name: 'Salt' });
  const line = { productId: salt.id, productName: 'Salt', quantity: 10, unitCost: 5, orderMode: 'retail' };
  await owner.post('/api/purchase-orders', { supplier: 'Salt Beds', items: [line], branchId: 1 });
  const page = await open.pageOf(owner, '/');
  // The promise below replaces this empty function at once, because its executor runs
  // synchronously. Calling load() later therefore releases the held requests.
  let load = () => {};
  const isLoading = new Promise<void>((resolve) => (load = resolve));
  // Requests for products wait until load() is called. The route is set before the page is opened
  // again, so that the receive form cannot find its products loaded already.
  await page.route(/\/api\/products/, (route) => isLoading.then(() => route.continue()));
  await page.goto('/purchases');
  await page.getByRole('tab', { name: 'Purchase Orders' }).click();
  const receive = page.getByRole('article', { name: 'Salt Beds' }).getByRole('button', { name: 'Receive' });
  await receive.press('Enter');
  // The Cancel button shows that the dialog is open while the products are still held back. Only
  // then may they load, or the slow case would not be tested.
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).waitFor();
  load();
  await page.getByLabel('Received Salt').waitFor();
  await page.keyboard.press('Escape');
  // The focus may return a moment after the key press, so the check is repeated until it holds.
  await expect.poll(() => receive.evaluate((button) => button === document.activeElement)).toBe(true);
});

test('two people can work on one order without undoing each other’s edits or receiving goods twice', async () => {
  const [owner, manager] = [await open.shop.signedIn(), await open.shop.signedIn('manager')];
  const { body: rice } = await owner.post('/api/products', {
    name: 'Rice',
    costPrice: 50,
    pricePiece: 60,
    reorderPoint: 5,
  });
  const line = { productId: rice.id, productName: 'Rice', quantity: 10, unitCost: 50, orderMode: 'retail' };
  const form = { supplier: 'Lumbra Mill', items: [line], branchId: 1 };
  const path = `/api/purchase-orders/${(await owner.post('/api/purchase-orders', form)).body.id}`;
  const page = await open.pageOf(manager, '/purchases', { viewport: { width: 390, height: 844 } });
  const order = page.getByRole('article', { name: 'Lumbra Mill' });
  const dialog = page.getByRole('dialog');
  // On a phone the suggestions begin closed, because they would fill the screen.
  await page.getByRole('button', { name: 'Reorder Suggestions', expanded: false }).waitFor();

  await order.getByRole('button', { name: 'Edit' }).click();
  await dialog.getByLabel('Contact / Phone').fill('0917-123-4567');
  // The owner saves while the manager's form is open with the older order. The manager's save may
  // send on only what the manager changed, or the note "Gate 2" would be lost.
  await owner.put(path, { ...form, notes: 'Gate 2' });
  await dialog.getByRole('button', { name: 'Save Changes' }).click();
  await dialog.waitFor({ state: 'detached' });
  // The order is read back by the last part of its path, which is its id.
  const [edited] = (await owner.get(`/api/purchase-orders?id=${path.split('/').at(-1)}`)).body;
  expect(edited).toMatchObject({ notes: 'Gate 2', supplierContact: '0917-123-4567' });

  await order.getByRole('button', { name: 'Receive' }).click();
  await dialog.getByText('The goods go to Annex.').waitFor();
  // The owner records 4 of the 10 pieces while the manager's form still proposes all of them.
  await owner.post(`${path}/receive`, { receivedItems: [{ ...line, receivedQty: 4 }], markComplete: false });
  await dialog.getByRole('button', { name: 'Save Receive' }).click();
  // The save is held back instead of adding 10 more pieces. The form stays open and now proposes
  // the rest: 10 − 4 = 6.
  await dialog.getByText('Another delivery was just recorded').waitFor();
  await dialog.getByText(/^4 received/).waitFor();
  expect(await dialog.getByLabel('Received Rice').inputValue()).toBe('6');
  await enter(dialog.getByLabel('Received Rice'), '5');
  // The wrong cost is entered on purpose, for the correction that follows.
  await enter(dialog.getByLabel('Unit Cost Rice'), '500');
  await dialog.getByRole('button', { name: 'Save Receive' }).click();
  await dialog.waitFor({ state: 'detached' });
  // The cost was a mistake: the goods are taken out again, and received at the right cost.
  for (const [quantity, cost] of [
    ['-5', '500'],
    ['5', '50'],
  ] as const) {
    // The negative quantity takes out the 5 pieces received at ₱500, and the second round receives
    // them again at ₱50.
    await order.getByRole('button', { name: 'Receive' }).click();
    await enter(dialog.getByLabel('Received Rice'), quantity);
    // The cost is checked as the form proposes it, before anything is typed. It is ₱500 while the
    // wrong delivery counts, and ₱50 again once that is taken out.
    expect(await dialog.getByLabel('Unit Cost Rice').inputValue()).toBe(cost);
    await dialog.getByRole('button', { name: 'Save Receive' }).click();
    await dialog.waitFor({ state: 'detached' });
  }

  await order.getByRole('button', { name: 'Cancel order' }).click();
  // What is owed follows the goods received, not those ordered: 4 × ₱50 + 5 × ₱50 = ₱450.00. Such
  // an order can be closed but not cancelled.
  await order.getByText('Its goods were received, and ₱450.00 is still owed.').waitFor();
  await order.getByRole('button', { name: 'Close' }).click();
  await dialog.getByText('The received goods cost ₱450.00 in total.').waitFor();
  // The status changes while the question is open, so the answer must report the change instead of
  // closing an order in another state.
  await owner.patch(`${path}/status`, { status: 'ordered' });
  await dialog.getByRole('button', { name: 'Close' }).click();
  await dialog.getByText('This order has changed: Ordered.').waitFor();
});

test('more presses of Enter after a payment pay neither the rest nor the next order', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/cash-funds/open', { openAmount: 9000, deviceId: owner.deviceId });
  const bill = { category: 'Repairs', amount: 4750.5 };
  for (const payee of ['Roofer', 'Painter']) {
    await owner.post('/api/purchase-orders/expense-payable', { ...bill, payee });
  }
  const page = await open.pageOf(owner, '/purchases');
  // The sums are read from the server, because a payment made by accident need not show on the
  // page yet.
  const paid = async () => {
    const { body } = await owner.get('/api/purchase-orders?brief=true');
    return ['Roofer', 'Painter'].map((payee) => body.find((each: ListedOrder) => each.supplier === payee).amountPaid);
  };
  // The first round pays a part and leaves ₱750.50, the second pays that rest. Only Roofer's sum
  // may grow.
  for (const [amount, sums] of [
    ['4000', [4000, 0]],
    ['750.5', [4750.5, 0]],
  ] as const) {
    await page.getByRole('article', { name: 'Roofer' }).getByRole('button', { name: 'Pay' }).click();
    await enter(page.getByRole('dialog').getByLabel('Pay Amount'), amount);
    await page.keyboard.press('Enter');
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    // Two further presses would be enough to open a payment dialog and confirm it.
    for (const _ of [2, 3]) {
      await page.keyboard.press('Enter');
      // The pause gives an unwanted payment time to reach the server before the sums are compared.
      await page.waitForTimeout(500);
    }
    expect(await paid()).toEqual(sums);
  }
});

test('more presses of Enter after completing an order complete no other one', async () => {
  const owner = await open.shop.signedIn();
  const { body: product } = await owner.post('/api/products', { name: 'Nails' });
  const line = { productId: product.id, productName: 'Nails', quantity: 10, unitCost: 10, orderMode: 'retail' };
  await owner.post('/api/cash-funds/open', { openAmount: 900, deviceId: owner.deviceId });
  for (const supplier of ['Smith', 'Forge']) {
    const { body: order } = await owner.post('/api/purchase-orders', { supplier, items: [line] });
    const path = `/api/purchase-orders/${order.id}`;
    // Both orders are received in part, 4 of 10, so both offer "Complete" and either could be hit
    // by a stray key.
    const receivedItems = [{ ...line, orderedQty: 10, receivedQty: 4 }];
    await owner.post(`${path}/receive`, { receivedItems, markComplete: false });
    await owner.post(`${path}/payments`, { amount: 100, method: 'cash' });
  }
  const page = await open.pageOf(owner, '/purchases');
  await page.getByRole('article', { name: 'Forge' }).getByRole('button', { name: 'Complete' }).focus();
  // Completing takes one press to ask and one to confirm, so four presses could finish both orders
  // if the focus moved on to the next button.
  for (const _ of [1, 2, 3, 4]) {
    await page.keyboard.press('Enter');
    await page.waitForTimeout(500);
  }
  const { body: orders } = await owner.get('/api/purchase-orders?brief=true');
  const statusOf = (supplier: string) => orders.find((each: ListedOrder) => each.supplier === supplier).status;
  // Forge was completed as asked, while Smith keeps the status it had before.
  expect(['Forge', 'Smith'].map(statusOf)).toEqual(['received', 'partially_received']);
});

test('when an edited expense leaves the list, more presses of Enter order nothing', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/cash-funds/open', { openAmount: 900, deviceId: owner.deviceId });
  const bill = { category: 'Repairs', amount: 500, payee: 'Plumber' };
  const { body: expense } = await owner.post('/api/purchase-orders/expense-payable', bill);
  await owner.post(`/api/purchase-orders/${expense.id}/payments`, { amount: 100, method: 'cash' });
  await owner.post('/api/purchase-orders', { supplier: 'Sawmill', items: [] });
  const page = await open.pageOf(owner, '/purchases');
  // Plumber was entered just before Sawmill, so with the oldest first Sawmill is the order that
  // follows it.
  await page.getByLabel('Sort').selectOption('Sort: oldest first');
  const editOf = (supplier: string) =>
    page.getByRole('article', { name: supplier }).getByRole('button', { name: 'Edit', exact: true });
  // The form is opened and saved by keyboard alone, as the test is about where the focus goes.
  await editOf('Plumber').press('Enter');
  // ₱100 has been paid already, so lowering the bill from ₱500 to ₱100 settles it and takes it off
  // the list.
  await enter(page.getByRole('dialog').getByLabel('Amount'), '100');
  await page.keyboard.press('Enter');
  await editOf('Plumber').waitFor({ state: 'detached' });
  // The next order also has an "Order" button, which needs no confirmation. The focus must not move there.
  await expect.poll(() => editOf('Sawmill').evaluate((button) => button === document.activeElement)).toBe(true);
});

test('a cheque noted on an order is not proposed as a new payment, and a wrong "Paid" can be undone', async () => {
  const [manager, cashier] = [await open.shop.signedIn('manager'), await open.shop.signedIn('cashier')];
  const items = [{ productId: 1, productName: 'Flour', quantity: 10, unitCost: 1100, orderMode: 'retail' }];
  // The order costs 10 × ₱1,100 = ₱11,000, and the noted cheque covers ₱10,000 of it.
  const paymentSplits = [{ type: 'cheque', amount: 10000, reference: '0012345' }];
  const { body: order } = await manager.post('/api/purchase-orders', { supplier: 'Flour Mill', items, paymentSplits });
  const till = await open.pageOf(cashier, '/purchases');
  const atTill = till.getByRole('article', { name: 'Flour Mill' });
  await atTill.getByRole('button', { name: 'Pay' }).click();
  await till.getByText('Noted on this order: Cheque — ₱10,000.00 (0012345).').waitFor();
  // The field stays empty, because a proposed amount could be confirmed by mistake and record the
  // cheque a second time.
  expect(await till.getByLabel('Pay Amount').inputValue()).toBe('');
  await till.getByRole('button', { name: 'Cancel', exact: true }).click();
  await atTill.getByRole('button', { name: 'Edit' }).click();
  await till.getByText('Only an admin or manager can change what is noted here.').waitFor();

  // This marks the order as paid without recording a payment, which is the mistake to be undone
  // below.
  await manager.put(`/api/purchase-orders/${order.id}`, { items, paymentStatus: 'paid' });
  const page = await open.pageOf(manager, '/purchases');
  await page.getByRole('article', { name: 'Flour Mill' }).getByRole('button', { name: 'Edit' }).click();
  await page.getByRole('button', { name: 'Mark as not paid' }).click();
  await page.getByRole('button', { name: 'Save Changes' }).click();
  await page.getByRole('article', { name: 'Flour Mill' }).getByText('Not Paid').waitFor();

  // Noted payments that covered the order can be edited again once it costs more.
  await manager.put(`/api/purchase-orders/${order.id}`, { items, paymentSplits: [{ type: 'cheque', amount: 11000 }] });
  // The note was changed through the API, so the page has to load the order anew.
  await page.reload();
  await page.getByRole('article', { name: 'Flour Mill' }).getByRole('button', { name: 'Edit' }).click();
  const part = page.getByLabel('Amount', { exact: true });
  // The noted ₱11,000 covers the whole order, which locks the amount.
  expect(await part.isDisabled()).toBe(true);
  // Eleven pieces cost ₱12,100, which is ₱1,100 more than noted, so the amount opens up again.
  await enter(page.getByLabel('Quantity Flour'), '11');
  // Waiting for this message comes first, because isEnabled reads the state at once and does not
  // wait for it to change.
  await page.getByText('The order costs more than the payments noted here.').waitFor();
  expect(await part.isEnabled()).toBe(true);
});
