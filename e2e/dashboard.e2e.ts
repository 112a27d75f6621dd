/*
 * Drives the owner's dashboard in a real browser against one shop that the tests share. The setup
 * signs in an owner and a cashier, and the cashier records one sale, one expense, one remittance
 * and one closing report through the API. The tests then compare the tiles, lists and printed
 * papers with those few amounts. Their order matters: corrections made in one test remain for the
 * next, and the shortage has to be settled before a later test deletes the business data. Tests
 * that need many or old sales insert them directly into the database.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { cashFundsTable, ordersTable } from '../src/database/schema/index.ts';
import { PASSWORD, type TestBrowser } from '../src/server/testing.ts';
import { enter, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
let owner: TestBrowser;
let cashier: TestBrowser;
beforeAll(async () => {
  open = await openShop();
  owner = await open.shop.signedIn();
  // The account has to exist before the register opens, because the opening amount below refers to
  // it by the id "counter".
  await owner.put('/api/settings', { ewalletAccounts: [{ id: 'counter', label: 'Counter', provider: 'GCash' }] });
  cashier = await open.shop.signedIn('cashier', { fullName: 'Ana Reyes' });
  const { deviceId } = cashier;
  const ewalletOpenings = [{ accountId: 'counter', openAmount: 5000 }];
  const register = await cashier.post('/api/cash-funds/open', { openAmount: 1000, ewalletOpenings, deviceId });
  await cashier.post('/api/orders', {
    deviceId,
    items: [{ productName: 'Rice', quantity: 1, unitPrice: 150, subtotal: 150 }],
    subtotal: 150,
    total: 150,
    cashReceived: 150,
  });
  // The expense tile starts from this ₱80.00, and the second test corrects it to ₱95.00.
  const expense = { id: crypto.randomUUID(), amount: 80, category: 'Transport', salesInvoiceNumber: '0' };
  await cashier.post(`/api/cash-funds/${register.body.id}/expense`, expense);
  // Sending ₱500.00 takes the e-wallet from its opening ₱5,000.00 down to ₱4,500.00. The fee of
  // ₱10.00 is paid in cash, so it doesn't change that figure.
  await cashier.post('/api/remittance', {
    direction: 'send',
    customerPaymentMethod: 'cash',
    feePaymentMethod: 'cash',
    platform: 'GCash',
    recipientAccount: '0918 555 0177',
    referenceNumber: '9014882317',
    amount: 500,
    serviceFee: 10,
    deviceId,
  });
  // The negative variance makes this report a shortage of ₱50.25, which the phone test later marks
  // as paid.
  const report = { cashFundId: register.body.id, htmlReport: '-', snapshot: { variance: -50.25 } };
  await cashier.post('/api/closing-reports', report);
});
afterAll(() => open.close());

test('an owner sees the sales of the day, of all branches or of one', async () => {
  const page = await open.pageOf(owner, '/dashboard');
  // Two steps up from the label is the whole tile. Looking for the amount inside it keeps the same
  // amount elsewhere on the page from matching.
  const sales = page.getByText('Total Gross Sales').locator('../..');
  await sales.getByText('₱150.00').waitFor();
  // The anchors demand a name of two digits, a colon and the amount, so this finds the bar of one
  // hour and not the tile.
  await page.getByRole('button', { name: /^\d\d: ₱150.00$/ }).waitFor();
  await page.getByLabel('Branch', { exact: true }).selectOption(String(open.shop.branchIds[1]));
  // The only sale so far belongs to another branch, so this one shows zero and an empty chart.
  await sales.getByText('₱0.00').waitFor();
  await page.getByText('No sales data for this period').waitFor();
  await page.getByLabel('Branch', { exact: true }).selectOption('');
  await page.getByRole('button', { name: 'Week', exact: true }).click();
  await page.getByText('Daily Revenue').waitFor();
  await sales.getByText('₱150.00').waitFor();
});

test('an owner corrects what the registers recorded, and the figures follow', async () => {
  const page = await open.pageOf(owner, '/dashboard');
  // Waits until the tile with this label shows the amount. The amounts of expenses begin with a
  // true minus sign (−), not with a hyphen, and a hyphen here would never match.
  const tile = (label: string, amount: string) => page.getByText(label).locator('../..').getByText(amount).waitFor();
  const section = (title: RegExp) => page.getByRole('button', { name: title }).first();
  await tile('Other Expenses', '−₱80.00');
  await section(/Expenses/).click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  await enter(page.getByLabel('Amount'), '95');
  // An empty invoice number is refused with a hint and the form stays open. The zero entered next
  // is a valid answer, so the second Enter saves the ₱95.00.
  await page.getByLabel('SI #').fill('');
  await page.keyboard.press('Enter');
  await page.getByText('Enter 0 if there is no invoice.').waitFor();
  await page.getByLabel('SI #').fill('0');
  await page.keyboard.press('Enter');
  await tile('Other Expenses', '−₱95.00');
  // A second click closes the list again. Otherwise its "Edit" button could match together with
  // the one of the remittances, and Playwright refuses to click when a locator finds several
  // elements.
  await section(/Expenses/).click();

  await tile('Expected E-Wallet', '₱4,500.00');
  await section(/Remittances/).click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  // Amount and status change in one save. With the new amount alone the e-wallet would fall to
  // 5,000 − 700 = ₱4,300.00, so the ₱5,000.00 below shows that the status counts.
  await enter(page.getByLabel('Amount'), '700');
  await page.getByLabel('Status').selectOption('Cancelled');
  await page.getByRole('button', { name: 'Save Changes' }).click();
  // A cancelled remittance moved no money.
  await tile('Expected E-Wallet', '₱5,000.00');
  // An array in toMatchObject must have the same length, so this also checks that the correction
  // changed the one remittance and added no second one.
  expect((await owner.get('/api/remittance')).body).toMatchObject([{ serviceFee: 10, status: 'cancelled' }]);

  const { id } = (await cashier.get('/api/cash-funds/current')).body;
  // Paying from the account "counter" makes this expense lower the e-wallet and not the cash:
  // 5,000 − 20 = ₱4,980.00.
  const byEwallet = { paymentMethod: 'ewallet', referenceNumber: '9014', ewalletAccountSyncId: 'counter' };
  await cashier.post(`/api/cash-funds/${id}/expense`, {
    amount: 20,
    category: 'Internet',
    salesInvoiceNumber: '0',
    ...byEwallet,
  });
  await section(/Expenses/).click();
  // There are two expenses now, so the button has to be looked up within the row of the new one.
  await page
    .getByRole('row', { name: /Internet/ })
    .getByRole('button', { name: 'Edit' })
    .click();
  // The correction replaces the old amount: 5,000 − 30 = ₱4,970.00, not 4,980 − 30.
  await enter(page.getByLabel('Amount'), '30');
  await page.keyboard.press('Enter');
  await tile('Expected E-Wallet', '₱4,970.00');
});

test('on a phone, a shortage is listed until it is marked as paid', async () => {
  const page = await open.pageOf(owner, '/dashboard', { viewport: { width: 390, height: 844 } });
  await page.getByRole('button', { name: /All Transactions/ }).click();
  await page.getByRole('button', { name: /Review/ }).click();
  // One list is open at a time.
  await page.getByRole('button', { name: /All Transactions/, expanded: false }).waitFor();
  await page.getByRole('button', { name: 'Mark Paid' }).click();
  // The dialog's button has the same name as the one that opened it, so the search is limited to
  // the dialog.
  await page.getByRole('dialog').getByRole('button', { name: 'Mark Paid' }).click();
  await page.getByText('✓ All clear').waitFor();
});

test('an owner can print the filtered sales, and deleting business data keeps all sales', async () => {
  const page = await open.pageOf(owner, '/dashboard');
  // A frame locator is resolved again at each use, so it can be made before anything is printed,
  // and it follows the newest iframe when a second paper replaces the first.
  const paper = page.locator('iframe').last().contentFrame();
  // Matches the cashier Ana Reyes although the case differs, so the sale of ₱150.00 stays in the
  // filtered total.
  await page.getByLabel('Search ref, cashier…').fill('ana');
  await page.getByRole('button', { name: '🖨 Print', exact: true }).click();
  // "attached" is enough here, because the line has to be in the paper but need not be visible.
  await paper.getByText('Filters — search: "ana"').waitFor({ state: 'attached' });
  await paper.getByRole('row', { name: 'GRAND TOTAL ₱150.00' }).waitFor();
  await page.getByRole('button', { name: 'Print Report' }).click();
  await paper.getByText('TRANSACTIONS (1)').waitFor();

  // Deleting asks for two proofs in turn: the owner's own password, then the exact phrase. The
  // phrase is asked for only after the password was entered.
  await page.getByRole('button', { name: 'Delete Data' }).click();
  await page.getByLabel('Enter your own account password').fill(PASSWORD);
  await page.keyboard.press('Enter');
  await page.getByText('Type exactly "DELETE ALL DATA" to confirm.').waitFor();
  await page.getByLabel('DELETE ALL DATA').fill('DELETE ALL DATA');
  await page.keyboard.press('Enter');
  await page.getByText('Business data has been permanently deleted.').waitFor();
  await page.getByRole('button', { name: 'OK' }).click();
  // The remittance is gone from its tile, while the next line still finds the ₱150.00 of sales.
  await page.getByText('0 txns · 0 sent / 0 rcv').waitFor();
  await page.getByText('Total Gross Sales').locator('../..').getByText('₱150.00').waitFor();
});

test('a long list of sales has pages, and a search begins with the first one', async () => {
  // The sales go straight into the table with a fixed day in the past, so they stay out of today's
  // figures that other tests read.
  const sale = { orvekAccountId: 2, branchId: 1, total: '5', createdAt: new Date('2025-03-05T09:00+08:00') };
  const sales = Array.from({ length: 52 }, (_, at) => ({ ...sale, syncId: `old-${at}`, refNumber: `OLD-${at}` }));
  await open.shop.db.insert(ordersTable).values(sales);
  const page = await open.pageOf(owner, '/dashboard');
  await page.getByRole('button', { name: /All Transactions/ }).click();
  // Picking a day outside the period makes it the period.
  await enter(page.getByLabel('Day').first(), '2025-03-05');
  await page.getByRole('button', { name: 'Last page' }).click();
  // The sale inserted first is on the last page, so the list begins with the newest one, OLD-51.
  await page.getByRole('row', { name: /OLD-0 / }).waitFor();
  await page.getByLabel('Search ref, cashier…').fill('old');
  // The search matches all 52 sales, so there are still three pages, but the view has to jump from
  // the last page back to the first. Three pages for 52 rows mean 18 to 25 rows on a page.
  await page.getByText('Page 1 of 3').waitFor();
  await page.getByRole('row', { name: /OLD-51 / }).waitFor();
  // A later search does not change the period back to the picked day.
  const today = page.getByRole('button', { name: 'Today', exact: true });
  await today.click();
  // Shortening "old" to "ol" makes this a new search, which must leave the chosen period alone.
  await page.getByLabel('Search ref, cashier…').fill('ol');
  expect(await today.getAttribute('aria-pressed')).toBe('true');
});

test('people without the right to see the dashboard are sent to the till', async () => {
  const page = await open.pageOf(await open.shop.signedIn('manager'), '/dashboard');
  await page.waitForURL('/');
});

test('an overseer of some branches sees only these, and reports say which figures they leave out', async () => {
  const { shop } = open;
  const [owner, overseer] = [await shop.signedIn(), await shop.signedIn('multibranch')];
  for (const name of ['Market', 'Pier']) await owner.post('/api/branches', { name });
  const { body } = await owner.get('/api/branches');
  // The overseer gets the ids of all branches except Pier. This happens before the page opens, so
  // the page starts with the limited list.
  const branchScopeIds = body
    .filter(({ name }: { name: string }) => name !== 'Pier')
    .map(({ id }: { id: number }) => id);
  await owner.put(`/api/users/${overseer.user.id}`, { branchScopeIds });
  const page = await open.pageOf(overseer, '/dashboard');
  // The options of a closed select don't count as visible, so the test waits for the option to be
  // attached.
  await page.getByLabel('Branch', { exact: true }).getByText('Market').waitFor({ state: 'attached' });
  expect(await page.getByLabel('Branch', { exact: true }).innerText()).not.toContain('Pier');
  await page.getByText('see Books').first().waitFor();

  await page.getByRole('button', { name: 'Monthly Report' }).click();
  // Polling begins before the click and ends with the first srcdoc that isn't empty. The result is
  // a handle to a string in the page, hence jsonValue below.
  const paper = page.waitForFunction(() => document.querySelector('iframe')?.srcdoc);
  await page.getByRole('button', { name: 'Generate & Print' }).click();
  expect(await (await paper).jsonValue()).toContain('EXPENSES</h2><p>— see Books');
  await page.getByRole('link', { name: 'Books' }).click();
  await page.getByRole('tab', { name: 'Z-Readings' }).waitFor();
  // count() doesn't wait. The tab "Z-Readings" was awaited first, so the tabs are drawn by the
  // time a missing one is counted.
  expect(await page.getByRole('tab', { name: 'Audit Trail' }).count()).toBe(0);

  // The bell leaves out reminders that lead to a screen which the overseer may not open.
  const items = [{ productName: 'Soap', quantity: 1, unitCost: 5, orderMode: 'retail' }];
  // A delivery expected today falls within the seven days that the bell looks ahead, so a reminder
  // is due.
  const order = { supplier: 'Lumbra', items, expectedDeliveryDate: new Date().toISOString() };
  await owner.post('/api/purchase-orders', order);
  // The API does give the overseer this reminder. It's the bell in the page that leaves it out, as
  // the lines below show.
  expect((await overseer.get('/api/notifications')).body).toMatchObject([{ link: '/purchases' }]);
  await page.reload();
  await page.getByTitle('Notifications').click();
  await page.getByText('Nothing due in the next 7 days.').waitFor();
});

test('a dashboard shows the time of its figures and updates them when somebody returns to it', async () => {
  // Starts on a blank page, so that the fake clock is in place before the scripts of the dashboard
  // read the time.
  const page = await open.pageOf(owner, 'about:blank');
  await page.clock.install({ time: new Date('2026-12-24T14:05:00+08:00') });
  await page.goto('/dashboard');
  await page.getByText('As of 2:05 PM').waitFor();
  // Sends the focus event that a window gets when somebody comes back to it.
  const look = () => page.evaluate(() => window.dispatchEvent(new Event('focus')));
  // The format is minutes and seconds. The clock goes from 14:05:00 to 14:05:30, and later by 45
  // minutes to 14:50:30, which the page shows as 2:50 PM.
  await page.clock.fastForward('00:30');
  await look();
  await page.getByText('As of 2:05 PM').waitFor();
  await page.clock.fastForward('45:00');
  await look();
  await page.getByText('As of 2:50 PM').waitFor();
});

test('on a phone, a section stays in view when opening it closes the one above', async () => {
  const place = { orvekAccountId: 2, branchId: 1 };
  // Both lists need to be much longer than a phone's screen, or closing one wouldn't move the
  // other noticeably.
  const many = Array.from({ length: 25 }, (_, at) => at);
  const sale = { ...place, total: '5', createdAt: new Date() };
  await open.shop.db
    .insert(ordersTable)
    .values(many.map((at) => ({ ...sale, syncId: `new-${at}`, refNumber: `NEW-${at}` })));
  // Each expense is one millisecond older than the one before, so no two share a time.
  const adjustments = many.map((at) => ({
    time: new Date(Date.now() - at).toISOString(),
    amount: -5,
    type: 'expense' as const,
  }));
  const register = { ...place, syncId: 'spent', userId: owner.user.id, userName: 'Ana', date: '2026-12-24' };
  await open.shop.db.insert(cashFundsTable).values({ ...register, openTime: new Date(0), adjustments });

  const page = await open.pageOf(owner, '/dashboard', { viewport: { width: 390, height: 844 } });
  // Accepts 20 to 29 entries, since sales from earlier tests can add to the 25 new ones.
  await page
    .getByText(/^2\d entries/)
    .first()
    .waitFor();
  await page.getByRole('button', { name: /All Transactions/ }).click();
  // The long list has to be drawn before the next section is opened. Only then does closing it
  // shift the page.
  await page.getByText('NEW-24').waitFor();
  const expenses = page.getByRole('button', { name: /➖ Expenses/ });
  await expenses.click();
  // The position is measured from the top of the viewport, so a title that was scrolled out above
  // would have a negative y.
  const { y } = (await expenses.boundingBox())!;
  // The app's top bar must not hide the title of the section.
  expect(y).toBeGreaterThan(55);
});
