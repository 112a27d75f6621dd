/*
 * Checks the ways a register is closed: by its own cashier, by the next person at the same
 * terminal, and by the owner from the settings. Each test gets a new cashier and register from
 * openRegister, so all can share one shop, owner and manager. sell posts orders straight to the
 * server, which changes the expected cash behind the back of an open dialog. reportsOf then shows
 * what was really stored for that register, and nothing may be stored while a close is refused or
 * still in question.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ClosingReport } from '../src/domain/register/closingReport.ts';
import type { ZReading } from '../src/domain/register/zReading.ts';
import { PASSWORD, type TestBrowser } from '../src/server/testing.ts';
import { enter, loseAnswer, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
let owner: TestBrowser;
let manager: TestBrowser;
beforeAll(async () => {
  open = await openShop();
  owner = await open.shop.signedIn();
  manager = await open.shop.signedIn('manager');
});
afterAll(() => open.close());

test('a cashier counts, a manager signs, and the closing report is stored once although the answer was lost', async () => {
  const { page, cashier, register } = await openRegister();
  // The drawer should now hold 1,000 + 50.25 = 1,050.25, which the count below matches with 1,000
  // + 50 + 0.25.
  await sell(cashier, 50.25);
  await page.getByRole('button', { name: '● Register Open' }).click();
  const dialog = page.getByRole('dialog', { name: 'Close Register' });
  await dialog.getByText('Closing Statement').waitFor();
  await dialog.getByText('Cash Short').first().waitFor();
  await enter(dialog.getByLabel('₱1,000'), '1');
  // Labels match by substring unless `exact` is set, so '₱50' would also find a label like '₱500'.
  await enter(dialog.getByLabel('₱50', { exact: true }), '1');
  await enter(dialog.getByLabel('25¢'), '1');
  await dialog.getByText('Cash — No Variance').first().waitFor();
  // Equals the opening amount of the e-wallet, which no sale here changes.
  await enter(dialog.getByLabel('Actual (₱)'), '300');
  await dialog.getByLabel('Supervisor username').fill(manager.user.username);
  await dialog.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await page.keyboard.press('Enter');
  await dialog.getByText('Authorized by').waitFor();

  // A click beside the dialog closes it, but must discard neither the count nor the signature.
  const clickBeside = async () => {
    // A click that comes too soon is ignored as the second one of a double click.
    await page.mouse.click(5, 400);
    return dialog.count();
  };
  await expect.poll(clickBeside).toBe(0);
  await page.getByRole('button', { name: '● Register Open' }).click();
  await dialog.getByText('Authorized by').waitFor();
  expect(await dialog.getByLabel('Actual (₱)').inputValue()).toBe('300');
  expect(await dialog.getByLabel('₱1,000').inputValue()).toBe('1');

  // The till sells while the drawer is counted, and once more just before the close arrives.
  const close = dialog.getByRole('button', { name: 'Print & Close Register' });
  // Raises the expected cash to 1,060.25 after the count was signed, so the first attempt to close
  // must be refused with the new amount.
  await sell(cashier, 10);
  await close.click();
  await dialog.getByText('the drawer should hold ₱1,060.25 now, not ₱1,050.25').waitFor();
  // Sells after the page has sent its request but before the server receives it. The page can't
  // know of this sale, so only a check on the server can refuse the outdated 1,060.25. `times: 1`
  // lets the later attempt through without another sale.
  await page.route('**/close', (route) => sell(cashier, 5).then(() => route.continue()), { times: 1 });
  await close.click();
  await dialog.getByText('the drawer should hold ₱1,065.25 now, not ₱1,060.25').waitFor();
  expect(await reportsOf(register)).toEqual([]);

  await loseAnswer(page, '**/close');
  await close.click();
  await page.getByRole('button', { name: '○ Open Register' }).waitFor();
  // The receipt is printed from an iframe, so its text is read there and not in the page.
  const paper = await page.frameLocator('iframe').locator('body').innerText();
  // The count stayed at 1,050.25 while 1,065.25 is expected, which leaves the drawer 15.00 short.
  for (const text of ['CLOSING REPORT', '= Expected Cash\n₱1,065.25', 'Short\n₱-15.00']) expect(paper).toContain(text);
  // toMatchObject also compares the length of an array, so a second report from a repeated request
  // would fail here. The report belongs to the cashier, although the manager signed.
  expect(await reportsOf(register)).toMatchObject([
    { userId: cashier.user.id, snapshot: { variance: -15, actualEwallet: 300, supervisorRole: 'manager' } },
  ]);
});

test('the next cashier can take over an open register if its cashier and a supervisor sign', async () => {
  const { cashier, register } = await openRegister();
  const next = await open.shop.signedIn('cashier');
  // The next cashier's login with the first one's device: the same terminal, used by another
  // person.
  const page = await open.pageOf({ cookie: next.cookie, deviceId: cashier.deviceId }, '/');
  await page.getByRole('button', { name: 'Take Over Terminal' }).click();
  const dialog = page.getByRole('dialog', { name: 'Take Over Terminal' });
  // The dialog has two password fields. This one, whose label ends in "'s password", is for the
  // cashier who is relieved, and the exact 'Password' is for the supervisor.
  await dialog.getByLabel(/'s password$/).fill(PASSWORD);
  await enter(dialog.getByLabel('₱1,000'), '1');
  await enter(dialog.getByLabel('Actual (₱)'), '300');
  await dialog.getByLabel('Supervisor username').fill(manager.user.username);
  await dialog.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await dialog.getByRole('button', { name: 'Verify' }).click();
  await dialog.getByText('Authorized by').waitFor();
  // A sale after the signature makes the count of 1,000 outdated. One ₱100 note more brings it to
  // the expected 1,100, and the close then goes through without a second signature.
  await sell(cashier, 100);
  await dialog.getByRole('button', { name: 'Close register' }).click();
  await dialog.getByText('the drawer should hold ₱1,100.00 now, not ₱1,000.00').waitFor();
  await enter(dialog.getByLabel('₱100', { exact: true }), '1');
  await loseAnswer(page, '**/takeover-close');
  await dialog.getByRole('button', { name: 'Close register' }).click();
  await page.getByRole('button', { name: '○ Open Register' }).waitFor();
  // A takeover stores the variance separately for cash and e-wallet, where an ordinary close
  // stores a single number. The report still belongs to the first cashier.
  expect(await reportsOf(register)).toMatchObject([
    { userId: cashier.user.id, snapshot: { variance: { cash: 0, ewallet: 0 }, takeover: { mode: 'takeover' } } },
  ]);
});

test('a takeover asks for no password of a cashier whose login is disabled', async () => {
  const { cashier } = await openRegister();
  const page = await open.pageOf({ cookie: owner.cookie, deviceId: cashier.deviceId }, '/');
  await page.getByRole('button', { name: 'Take Over Terminal' }).click();
  const password = page.getByLabel(/'s password$/);
  await password.waitFor();
  // The login is disabled while the dialog is already open, so the dialog has to replace the
  // password field without being reopened.
  await owner.put(`/api/users/${cashier.user.id}`, { employmentStatus: 'terminated' });
  const isOff = page.getByText('login is disabled. Count the drawer together');
  await isOff.waitFor();
  expect(await password.count()).toBe(0);

  // Once the login works again, the password is asked for even while the list of users still loads.
  await page.getByRole('button', { name: 'Cancel' }).click();
  await owner.put(`/api/users/${cashier.user.id}`, { employmentStatus: 'active' });
  // A handler that neither answers nor continues leaves the request pending, so the list of users
  // never arrives.
  await page.route('**/api/users?*', () => undefined);
  await page.getByRole('button', { name: 'Take Over Terminal' }).click();
  // Waits for whichever of the two appears first. The count below then tells which one it was.
  await password.or(isOff).waitFor();
  expect(await password.count()).toBe(1);
});

test('closing a register without a count asks first, and a typed zero is a count', async () => {
  const { page, cashier, register } = await openRegister();
  const payInOut = page.getByRole('button', { name: 'Pay In/Out' });
  await payInOut.click();
  // Leaves e-wallet chosen in a dialog that is cancelled. The end of this test checks that the
  // choice doesn't outlive the register.
  await page.getByRole('button', { name: '📱 E-Wallet' }).click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  // A second page on the same terminal, so that both dialogs are open for one register at the same
  // time.
  const next = await open.pageOf({ cookie: owner.cookie, deviceId: cashier.deviceId }, '/');
  await next.getByRole('button', { name: 'Take Over Terminal' }).click();
  const takeover = next.getByRole('dialog', { name: 'Take Over Terminal' });
  await takeover.getByLabel(/'s password$/).fill(PASSWORD);
  // Only the e-wallet is filled in. That is no count of the cash, so the takeover must ask as
  // well.
  await enter(takeover.getByLabel('Actual (₱)'), '300');

  await page.getByRole('button', { name: '● Register Open' }).click();
  const dialog = page.getByRole('dialog', { name: 'Close Register' });
  for (const at of [dialog, takeover]) {
    await at.getByLabel('Supervisor username').fill(manager.user.username);
    await at.getByLabel('Password', { exact: true }).fill(PASSWORD);
    await at.getByRole('button', { name: 'Verify' }).click();
    await at.getByText('Authorized by').waitFor();
  }
  for (const [at, till, close] of [
    [dialog, page, 'Close Register (no print)'],
    [dialog, page, 'Print & Close Register'],
    [takeover, next, 'Close register'],
  ] as const) {
    // The second click of a double click must not answer the question that the first one opens.
    await at.getByRole('button', { name: close }).dblclick();
    const question = till.getByRole('dialog', { name: 'Close without counting the cash?' });
    await question.getByText('₱1,000.00 should be in the drawer.').waitFor();
    // Enter must pick the harmless answer: back to counting, with the first field focused and
    // nothing closed.
    await till.keyboard.press('Enter');
    await question.waitFor({ state: 'detached' });
    const first = at.getByLabel('₱1,000');
    // Polls, because the focus may move only after the question has gone.
    await expect.poll(() => first.evaluate((field) => field === document.activeElement)).toBe(true);
  }
  expect(await takeover.getByLabel('Actual (₱)').inputValue()).toBe('300');
  expect(await reportsOf(register)).toEqual([]);
  // The last round of the loop ran in the other page, so the focus in this one is still in its
  // ₱1,000 field, where the zero goes.
  await page.keyboard.type('0');
  await dialog.getByRole('button', { name: 'Close Register (no print)' }).click();
  await page.getByRole('button', { name: '○ Open Register' }).waitFor();
  // Zero counted against 1,000 expected. No question came up this time, because a typed zero
  // differs from an empty field.
  expect(await reportsOf(register)).toMatchObject([{ snapshot: { variance: -1000 } }]);

  // In the next register, Pay In/Out begins with cash again, although e-wallet was chosen in this one.
  await page.getByRole('button', { name: '○ Open Register' }).click();
  await enter(page.getByLabel('Opening Cash'), '500');
  await page.keyboard.press('Enter');
  await payInOut.click();
  await page.getByText('This comes out of the Store Fund.').waitFor();
});

test('no Z-reading is saved without the sales to date, and a second try saves one', async () => {
  const { page, cashier, register } = await openRegister();
  await sell(cashier, 100);
  const readings = async () =>
    (await owner.get('/api/z-readings')).body.filter(({ cashFundId }: ZReading) => cashFundId === register);
  await page.getByRole('button', { name: '● Register Open' }).click();
  const dialog = page.getByRole('dialog', { name: 'Close Register' });
  const context = '**/zreport-context';
  // Only the request for the totals fails. The rest of the server still answers, so a reading
  // without them could have been saved.
  await page.route(context, (route) => route.abort());
  const take = dialog.getByRole('button', { name: 'Z-Report (optional)' });
  await take.click();
  await dialog.getByText("Couldn't load the shop's sales to date").waitFor();
  expect(await readings()).toEqual([]);
  await page.unroute(context);
  await take.click();
  await expect.poll(readings).toMatchObject([{ grossSales: 100 }]);
  // Sales of other tests in the same shop may be part of the grand total, so only its lower limit
  // is certain.
  expect((await readings())[0].grandTotal).toBeGreaterThanOrEqual(100);
});

test('a cashier who is counting a register is notified when the owner closes it', async () => {
  const { page, cashier, register } = await openRegister();
  await page.getByRole('button', { name: '● Register Open' }).click();
  await page.getByRole('dialog', { name: 'Close Register' }).waitFor();

  // The owner works from a page with another device than the till, and closes the register without
  // counting or the cashier's password.
  const settings = await open.pageOf(owner, '/settings');
  const row = settings.getByRole('button', { name: `Close the register of ${cashier.user.fullName}` });
  await row.click();
  const dialog = settings.getByRole('dialog', { name: 'Take Over Terminal' });
  await dialog.getByLabel('Reason').fill('Walked out');
  await dialog.getByLabel('Supervisor username').fill(manager.user.username);
  await dialog.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await dialog.getByRole('button', { name: 'Verify' }).click();
  await dialog.getByRole('button', { name: 'Override close' }).click();
  await row.waitFor({ state: 'detached' });
  // The cashier's page isn't reloaded, so it has to find out by itself that the register was
  // closed elsewhere.
  await page.getByRole('dialog', { name: 'This register is closed' }).waitFor();
  expect(await reportsOf(register)).toMatchObject([{ snapshot: { mode: 'override', reason: 'Walked out' } }]);
});

/** The till of a new cashier, with 1,000 in the drawer and 300 in the e-wallet. */
async function openRegister() {
  const cashier = await open.shop.signedIn('cashier');
  const { deviceId } = cashier;
  // The device id doubles as the account id, so the wallet of one register isn't mistaken for that
  // of another.
  const ewalletAccounts = [{ id: deviceId, label: 'Counter', provider: 'GCash' }];
  await owner.put('/api/settings', { storeName: 'Sampaguita Mart', ewalletAccounts });
  const ewalletOpenings = [{ accountId: deviceId, openAmount: 300 }];
  const opened = await cashier.post('/api/cash-funds/open', { openAmount: 1000, ewalletOpenings, deviceId });
  // A failed opening stops the test here, and not later as a puzzling timeout in the page.
  expect(opened.status).toBe(201);
  return { page: await open.pageOf(cashier, '/'), cashier, register: opened.body.id as number };
}

async function sell({ post, deviceId }: TestBrowser, total: number) {
  const items = [{ productName: 'Rice', quantity: 1, unitPrice: total, subtotal: total }];
  // The customer pays the exact total, so the cash in the drawer grows by just that amount.
  const sold = await post('/api/orders', { deviceId, items, subtotal: total, total, cashReceived: total });
  expect(sold.status).toBe(201);
}

async function reportsOf(register: number): Promise<ClosingReport[]> {
  const reports: ClosingReport[] = (await owner.get('/api/closing-reports')).body;
  return reports.filter(({ cashFundId }) => cashFundId === register);
}
