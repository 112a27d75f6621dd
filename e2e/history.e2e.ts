/*
 * Tests the sales history and what can be done from it: reprints, refunds, voids, searches and
 * paging. One shop and one owner serve the whole run, and the setup gives them a product, the
 * business details and a refund rule that asks for approval. Tests that need sales sign in a
 * cashier of their own, open a register and sell, mostly through the API, then work in the browser
 * and compare the page, the printed paper and the stored data. A few checks depend on the order,
 * such as the one that expects a single customer.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { CLOCK_TOLERANCE_MS } from '../src/domain/dates.ts';
import { ORDERS_PER_PAGE, type Order } from '../src/domain/sales/orders.ts';
import { PASSWORD, type TestBrowser } from '../src/server/testing.ts';
import { enter, loseAnswer, type OpenShop, openShop, scan, translatePage, untilProductsLoaded } from './support.ts';

/**
 * The barcode of the one product in the shop, which the first test scans to sell it.
 */
const RICE = '4800016000011';

let open: OpenShop;
let owner: TestBrowser;
beforeAll(async () => {
  open = await openShop();
  owner = await open.shop.signedIn();
  await owner.post('/api/products', { name: 'Premium Rice', pricePiece: 50, barcodes: [RICE] });
  const business = { birBusinessName: 'Sampaguita Mart', birAddress: '12 Rizal Street', birTin: '000-123' };
  // Because of this rule, confirming a refund asks for a supervisor's name and password.
  await owner.put('/api/settings', { requireApprovalForRefund: true, ...business });
  // Use a receipt for registered invoices, because shops in the Philippines can't use the standard one.
  await open.shop.database.run("UPDATE pos_settings SET receipt_template = 'bir_vat'");
});
afterAll(() => open.close());

/** The paper that is being printed, once it has this text. */
async function paper(page: Page, text: string): Promise<string> {
  const frame = page.locator('iframe').last().contentFrame();
  await frame.getByText(text).first().waitFor();
  return frame.locator('body').innerText();
}

test('a sale keeps its invoice number on the first print, on copies and when it is voided', async () => {
  const till = await open.shop.signedIn('cashier');
  await till.post('/api/cash-funds/open', { openAmount: 1000, deviceId: till.deviceId });
  const { body: devices } = await owner.get('/api/devices');
  // The owner's routes use the id of the device's row, which isn't the deviceId that the browser
  // knows, so it has to be looked up.
  const { id } = devices.find(({ deviceId }: { deviceId: string }) => deviceId === till.deviceId);
  const page = await open.pageOf(till, '/');
  await page.getByText('● Register Open').waitFor();
  // A scan can only find the product after the list has been loaded.
  await untilProductsLoaded(page);
  async function sell() {
    await scan(page, RICE);
    // Waits until the product is in the cart. F10 pressed too early would find nothing to charge.
    await page.getByRole('button', { name: 'Charge ₱50.00' }).waitFor();
    await page.keyboard.press('F10');
    await page.getByRole('dialog', { name: 'Cash Payment' }).waitFor();
    await page.keyboard.type('50');
    await page.keyboard.press('Enter');
    await page.getByText('Sale Complete!').waitFor();
    // For a moment the dialog ignores Enter and clicks, so that a second press of "Confirm Sale" doesn't close it.
    await page.waitForTimeout(450);
    await page.getByRole('button', { name: 'Print Receipt' }).click();
  }
  // The note is there before the first sale, and until the till is registered.
  const note = page.getByText('BIR fields incomplete (MIN (register this terminal').filter({ visible: true });
  await note.waitFor();
  await sell();
  // The till isn't registered yet, so this receipt has no invoice number and uses none up. That's
  // why the next sale gets number 1.
  expect(await paper(page, 'Thank you')).not.toContain('SI No');
  expect(await note.count()).toBe(1);

  await owner.put(`/api/devices/${id}/bir`, { birMin: 'M-1', birPtuNumber: 'P-1', birSerial: 'S-1' });
  // The note disappears in the open page, without a reload.
  await note.waitFor({ state: 'detached' });
  await sell();
  // The price includes 12% VAT, so the part without it is 50 / 1.12 = 44.64.
  expect(await paper(page, 'SI No: 0000000001')).toContain('VATable Sales\n₱44.64');

  await page.getByRole('link', { name: 'Sales History' }).click();
  // An emptied date no longer limits the list, even while its field has the focus.
  await page.getByLabel('From', { exact: true }).press('Backspace');
  await page.getByRole('button', { name: 'Today', pressed: false }).waitFor();
  await page.locator('.orders-filter-row').getByText('2 orders').waitFor();
  // Row 0 is the header, so row 1 is the newest sale, the one with the invoice number.
  await page.getByRole('row').nth(1).click();
  await page.getByRole('button', { name: 'Reprint' }).click();
  expect(await paper(page, 'REPRINT')).toContain('SI No: 0000000001');

  await page.getByRole('button', { name: 'Void' }).click();
  await page.getByLabel('Reason (optional)').fill('Rung up twice');
  // The second click of a double click must neither void again nor disturb the paper.
  await page.getByRole('button', { name: 'Confirm Void' }).dblclick();
  expect(await paper(page, 'Reason: Rung up twice')).toContain('SI No: 0000000001');
  // Once the sale is voided, it can't be refunded or voided any more.
  await page.getByRole('button', { name: 'Refund' }).waitFor({ state: 'detached' });
  expect(await page.getByRole('button', { name: 'Void' }).count()).toBe(0);
});

test('a refund lowers the debt first, and a retry pays the rest only once', async () => {
  const till = await open.shop.signedIn('cashier');
  await till.post('/api/cash-funds/open', { openAmount: 1000, deviceId: till.deviceId });
  const { body: lorna } = await owner.post('/api/customers', { name: 'Lorna', phone: '0917 555 0101' });
  // Of the ₱500.00, Lorna paid 300 in cash and owes 200.
  const { body: sale } = await till.post('/api/orders', {
    syncId: crypto.randomUUID(),
    total: 500,
    paymentMethod: 'split',
    splitCashAmount: 300,
    splitCreditAmount: 200,
    customerId: lorna.id,
    items: [{ productName: 'Red Onions', quantity: 2.5, unitPrice: 200, subtotal: 500 }],
  });
  const page = await open.pageOf(till, '/orders');
  await page.getByText(sale.refNumber).click();
  await page.getByRole('button', { name: 'Refund' }).click();
  // The dialog starts with the full quantity. Of the 500, 200 cancel the debt, which leaves 300 to
  // pay out.
  await page.getByRole('button', { name: 'Confirm Refund ₱300.00' }).waitFor();
  const quantity = page.getByLabel('Quantity of Red Onions');
  // 25 is more than the 2.5 that were sold, so the field goes back to the highest quantity
  // allowed.
  await enter(quantity, '25');
  await page.keyboard.press('Enter');
  expect(await quantity.inputValue()).toBe('2.5');
  // The dialog has to keep its figures up to date after the page's text has been changed by
  // translatePage too.
  await page.evaluate(translatePage);
  // 1.5 × 200 = 300. The debt takes the first 200, so 100 remains to be paid from the drawer.
  await enter(quantity, '1.5');
  await page.getByText('Total Refund').first().locator('../..').getByText('−₱300.00').waitFor();
  await page.getByText('Deducted from the debt of Lorna').first().waitFor();
  await page.getByText('Paid from your own drawer.').first().waitFor();

  // The answer is lost, and the cashier tries again.
  await loseAnswer(page, '**/refund');
  // The approval is asked for again on the second attempt, so both attempts go through the same
  // steps.
  async function confirm() {
    await page.getByRole('button', { name: 'Confirm Refund ₱100.00' }).click();
    await page.getByLabel('Supervisor username').fill(owner.user.username);
    await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
    await page.getByRole('button', { name: 'Verify' }).click();
    await page.getByRole('button', { name: 'Continue' }).click();
  }
  await confirm();
  await page.getByText('The server does not answer.').waitFor();
  // The first attempt may have reached the server although its answer was lost. The retry must
  // lead to the receipt without paying a second time.
  await confirm();
  expect(await paper(page, 'REFUND RECEIPT')).toContain('1.5× Red Onions');

  await page.getByText('−₱300.00 refunded').waitFor();
  await page.getByRole('button', { name: 'Refund Rcpt' }).click();
  expect(await paper(page, 'REPRINT')).toContain('1.5× Red Onions');
  const stored: Order = (await till.get(`/api/orders/${sale.id}`)).body;
  // A refund that was counted twice would show 600 here, which is more than the sale itself.
  expect(stored).toMatchObject({ refundStatus: 'partial', refundedTotal: 300 });
  // The array must match in length, so Lorna has to be the only customer at this point. The test
  // about Nena adds another and therefore comes later.
  expect((await owner.get('/api/customers')).body).toMatchObject([{ balance: 0 }]);
});

test('voiding a credit sale gives back what was already paid, and says so even after a lost answer', async () => {
  const till = await open.shop.signedIn('cashier');
  const { deviceId, user } = till;
  await till.post('/api/cash-funds/open', { openAmount: 1000, deviceId });
  const { body: nena } = await owner.post('/api/customers', { name: 'Nena', phone: '0917 555 0102' });
  const items = [{ productName: 'Gift Box', quantity: 1, unitPrice: 650, subtotal: 650 }];
  const credit = { total: 650, items, paymentMethod: 'credit', customerId: nena.id };
  const { body: sale } = await till.post('/api/orders', { deviceId, ...credit });
  // A payment needs the cashier's id and password as well.
  const paid = {
    amount: 400,
    paymentMethod: 'cash',
    acceptedByCashierId: user.id,
    cashierPassword: PASSWORD,
    deviceId,
  };
  // Paying 400 of the 650 leaves a debt of 250. Voiding the sale then cancels these 250 and
  // returns the 400.
  await till.post(`/api/customers/${nena.id}/payments`, paid);
  const page = await open.pageOf(till, '/orders');
  await page.getByText(sale.refNumber).click();
  await page.getByRole('button', { name: 'Void' }).click();
  // The labels and amounts are separate elements, so the pattern allows for any white space
  // between them.
  const told = page
    .getByRole('dialog')
    .getByText(/Deducted from the debt of Nena\s*₱250.00\s*Cash to give back\s*₱400.00/)
    .first();
  await told.waitFor();
  await loseAnswer(page, '**/void');
  await page.getByRole('button', { name: 'Confirm Void' }).click();
  await page.getByText('The server does not answer.').waitFor();
  // The sale shows as voided although the answer never arrived, so the page must have asked for
  // its state again.
  await page.getByText('Voided', { exact: true }).first().waitFor();
  // The amounts have to stay as they were before the void. Worked out again from the new debt of
  // zero, they would tell the cashier something else.
  expect(await told.isVisible()).toBe(true);
  expect((await owner.get(`/api/customers/${nena.id}`)).body.balance).toBe(0);
});

test('the first reprint of a sale without a receipt is its invoice, but only on the day of the sale', async () => {
  const till = await open.shop.signedIn('cashier');
  await till.post('/api/cash-funds/open', { openAmount: 1000, deviceId: till.deviceId });
  const { body: devices } = await owner.get('/api/devices');
  const { id } = devices.find(({ deviceId }: { deviceId: string }) => deviceId === till.deviceId);
  await owner.put(`/api/devices/${id}/bir`, { birMin: 'M-2', birPtuNumber: 'P-2', birSerial: 'S-2' });
  const items = [{ productName: 'Mug', quantity: 1, unitPrice: 75, subtotal: 75 }];
  // Sells through the API and prints nothing, so these sales have no invoice number yet.
  const sell = async (): Promise<Order> => (await till.post('/api/orders', { total: 75, items })).body;
  const [yesterdays, todays] = [await sell(), await sell()];
  // One day in milliseconds, 24 × 60 × 60 × 1,000.
  const yesterday = Date.now() - 86_400_000;
  await open.shop.database.run('UPDATE orders SET created_at = ? WHERE id = ?', [yesterday, yesterdays.id]);

  const page = await open.pageOf(till, '/orders');
  await page.getByText(todays.refNumber).click();
  // Two quick clicks must issue one invoice.
  await page.getByRole('button', { name: 'Reprint' }).dblclick();
  expect(await paper(page, 'SI No: 0000000001')).toContain('Reprinted');
  expect((await till.get(`/api/orders/${todays.id}`)).body).toMatchObject({ siNumber: 1, birMin: 'M-2' });
  // The next number is 2. It would be 3 if the double click had used up two.
  expect((await till.post('/api/settings/bir-next-receipt-no')).body.counter).toBe(2);

  // Removes the limits on the dates, because yesterday's sale isn't in the list of today.
  await page.getByRole('button', { name: 'Clear' }).click();
  await page.getByText(yesterdays.refNumber).click();
  await page.getByRole('button', { name: 'Reprint' }).click();
  await page
    .getByText('An invoice can only be issued on the day of the sale. Printing a plain receipt.')
    .first()
    .waitFor();
  expect(await paper(page, 'Thank you')).not.toContain('SI No');
});

test('a cashier finds a colleague’s sale by its receipt number, and sees who can refund it', async () => {
  const bea = await open.shop.signedIn('cashier', { fullName: 'Bea' });
  await bea.post('/api/cash-funds/open', { openAmount: 1000, deviceId: bea.deviceId });
  const items = [{ productName: 'Mug', quantity: 1, unitPrice: 75, subtotal: 75 }];
  const { body: sale } = await bea.post('/api/orders', { total: 75, items });
  const luz = await open.shop.signedIn('cashier');
  // Luz works at the terminal on which Bea's register is open. The sale is therefore from this
  // device but not her own.
  const page = await open.pageOf({ ...luz, deviceId: bea.deviceId }, '/orders');
  await page.getByText('This list shows only your own sales on these dates.').waitFor();
  await page.evaluate(translatePage);
  // The last ten characters of the number are enough to find a sale of somebody else.
  await scan(page, sale.refNumber.slice(-10));
  await page.getByText(sale.refNumber).waitFor();
  // Choosing a period ends the search by number, and the list is limited to her own sales again.
  await page.getByRole('button', { name: 'Today' }).click();
  await page.getByText('Your own sales', { exact: true }).waitFor();
  // A number whose first hyphen arrives as a slash must still find the sale.
  await scan(page, sale.refNumber.replace('-', '/'));
  await page.getByText('Any sale of the shop, by its number').waitFor();
  await page.getByText(sale.refNumber).click();
  await page.getByRole('button', { name: 'Refund' }).click();
  const confirm = page.getByRole('button', { name: 'Confirm Refund ₱75.00' });
  // The refund would be paid in cash from Bea's drawer, so the button tells Luz who can do it.
  await expect.poll(() => confirm.getAttribute('title')).toContain('Only Bea can do this here');
});

test('somebody who scrolls to the end during a refresh sees the older sales, even if they fail to load at first', async () => {
  const till = await open.shop.signedIn('cashier');
  const { deviceId } = till;
  await till.post('/api/cash-funds/open', { openAmount: 1000, deviceId });
  const items = [{ productName: 'Candy', quantity: 1, unitPrice: 1, subtotal: 1 }];
  const sell = () => till.post('/api/orders', { deviceId, total: 1, items });
  // The loop includes its limit and makes one sale more than fits on a page, so there is something
  // older to load.
  for (let sales = 0; sales <= ORDERS_PER_PAGE; sales++) await sell();
  const page = await open.pageOf(till, '/orders');
  const listed = page.getByRole('treegrid', { name: 'Sales' }).locator('tbody');
  await expect.poll(() => listed.getAttribute('data-count')).toBe(`${ORDERS_PER_PAGE}`);

  // Starts as an empty function to satisfy the type. The promise below replaces it at once with
  // its own resolve.
  let finishRefresh = () => {};
  const isScrolled = new Promise<void>((resolve) => {
    finishRefresh = resolve;
  });
  let isOffline = true;
  // Holds back the requests for pages until the test has scrolled. After that, those for older
  // sales (with "before=") fail as long as isOffline is true, and the refresh itself goes through.
  await page.route('**/api/orders/page*', async (route) => {
    await isScrolled;
    const isOlder = route.request().url().includes('before=');
    await (isOlder && isOffline ? route.abort() : route.continue());
  });
  // The listener is set up before the sale that causes the refresh, or the request could be
  // missed.
  const refreshing = page.waitForRequest('**/api/orders/page*');
  await sell();
  await refreshing;
  // The table's parent is the element that scrolls, not the window.
  await listed.evaluate((rows) => rows.closest('table')!.parentElement!.scrollTo(0, rows.scrollHeight));
  // The last row of the first page is drawn, so the list has reached its end while the refresh is
  // still waiting.
  await listed.locator(`[data-index="${ORDERS_PER_PAGE - 1}"]`).waitFor();
  finishRefresh();
  await page.getByText("Couldn't load the older sales.").waitFor();
  isOffline = false;
  await page.getByRole('button', { name: 'Try Again' }).click();
  // One page, the extra sale from the start and the one sold during the test. With 50 on a page,
  // that would be 52, without a gap or a duplicate.
  await expect.poll(() => listed.getAttribute('data-count')).toBe(`${ORDERS_PER_PAGE + 2}`);
});

test('refunding or voiding a sale of another branch says which stock the goods go back to', async () => {
  const [main, annex] = open.shop.branchIds;
  const items = [{ productName: 'Kettle', quantity: 1, unitPrice: 900, subtotal: 900 }];
  async function sellAt(branchId: number) {
    const till = await open.shop.signedIn('cashier');
    const { deviceId } = till;
    await till.post('/api/cash-funds/open', { openAmount: 1000, branchId, deviceId });
    const { body: sale } = await till.post('/api/orders', { deviceId, total: 900, items });
    return { till, sale };
  }
  // The sales are made one after the other. Only the till of the main branch is kept, and its page
  // then looks at both sales.
  const [{ sale: theirs }, { till, sale: own }] = [await sellAt(annex), await sellAt(main)];
  const page = await open.pageOf(till, '/orders');
  const told = page.getByText("Sold at Annex, so the items go back to that branch's stock.").first();
  // Escape leaves the dialog without confirming, so the sales are still intact for the second
  // action.
  for (const action of ['Refund', 'Void']) {
    await page.getByLabel('Search sales').fill(theirs.refNumber);
    await page.getByText(theirs.refNumber).click();
    await page.getByRole('button', { name: action }).click();
    await told.waitFor();
    await page.keyboard.press('Escape');

    await page.getByLabel('Search sales').fill(own.refNumber);
    // Waiting for the response begins before the click that follows. Its total of 1 means that the
    // search found just this sale.
    const answered = page.waitForResponse(/orders\/page.*branchId=/);
    await page.getByText(own.refNumber).click();
    await page.getByRole('button', { name: action }).click();
    expect((await (await answered).json()).total).toBe(1);
    // The dialog has to be drawn before the next line counts, since count() doesn't wait for a
    // sentence to appear.
    await page.getByText('Paid from your own drawer.').first().waitFor();
    expect(await told.count()).toBe(0);
    await page.keyboard.press('Escape');
  }
});

test('a page that is left open over midnight shows the new day', async () => {
  for (const path of ['/orders', '/remittance']) {
    const page = await open.pageOf(owner, path);
    // The page is reloaded after this, so that its scripts start with the fake clock, ten seconds
    // before midnight in the Philippines.
    await page.clock.install({ time: new Date('2026-12-30T23:59:50+08:00') });
    await page.reload();
    const shown = () => Promise.all(['From', 'To'].map((end) => page.getByLabel(end, { exact: true }).inputValue()));
    await expect.poll(shown).toEqual(['2026-12-30', '2026-12-30']);
    // Runs the clock to 00:00:20 on the next day and fires the timers on the way.
    await page.clock.runFor(30_000);
    await expect.poll(shown).toEqual(['2026-12-31', '2026-12-31']);
  }

  const page = await open.pageOf(owner, '/attendance');
  await page.clock.install({ time: new Date('2026-12-30T23:59:50+08:00') });
  await page.reload();
  await page.getByText('2026-12-30 → 2026-12-30').waitFor();
  // The server's clock may be behind, so the page reads everything again at midnight and once more after that.
  for (const wait of [30_000, CLOCK_TOLERANCE_MS]) {
    // The request can be sent while the clock is still running, so the test listens for it first.
    const refreshed = page.waitForRequest('**/api/settings');
    await page.clock.runFor(wait);
    await refreshed;
  }
  await page.getByText('2026-12-31 → 2026-12-31').waitFor();
});

test('each sale shows its amounts in one column, however wide the window is', async () => {
  const till = await open.shop.signedIn('cashier');
  const { deviceId } = till;
  await till.post('/api/cash-funds/open', { openAmount: 1000, deviceId });
  const items = [
    { productName: 'Fan', quantity: 1, unitPrice: 1233.5, subtotal: 1233.5 },
    { productName: 'Candy', quantity: 2, unitPrice: 0.5, subtotal: 1 },
  ];
  await till.post('/api/orders', { deviceId, items, subtotal: 1234.5, total: 1234.5, cashReceived: 1234.5 });
  const page = await open.pageOf(till, '/orders');
  // Playwright refuses to measure when several elements match. A row that repeats its amount in a
  // second place would therefore fail below.
  const amount = page.getByRole('row').getByText('₱1,234.50');
  const endOf = (text: Locator) => text.evaluate((it) => it.getBoundingClientRect().right);
  // The right edge of the amount must lie inside the window, from a laptop's width down to a
  // phone's.
  for (const width of [1366, 820, 390]) {
    await page.setViewportSize({ width, height: 844 });
    await expect.poll(() => endOf(amount)).toBeLessThan(width);
  }
  await amount.click();
  const lineAmount = (text: string) => page.getByText(text, { exact: true }).last();
  // Equal right edges mean that the short and the long amount line up in the same column.
  expect(await endOf(lineAmount('₱1.00'))).toBe(await endOf(lineAmount('₱1,233.50')));
});
