/*
 * Tests the remittance form, where customers bring cash to send by e-wallet or take cash out, and
 * how it depends on the open register. The first test carries one drawer through a cash-in and a
 * cash-out, so the later amounts build on the earlier ones. The others cover a shift without an
 * e-wallet account and edits of recorded entries. One shop serves all three tests, and its
 * settings start with a single account, which the last test replaces.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { RemittanceTransaction } from '../src/domain/register/remittance.ts';
import { PASSWORD } from '../src/server/testing.ts';
import { enter, loseAnswer, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
  const ewalletAccounts = [{ id: 'counter', label: 'Counter', provider: 'GCash', phoneNumber: '0917 555 4821' }];
  await (await open.shop.signedIn()).put('/api/settings', { storeName: 'Sampaguita Mart', ewalletAccounts });
});
afterAll(() => open.close());

test('a used reference number is refused, and a cash-out of more than the drawer holds needs a supervisor', async () => {
  const cashier = await open.shop.signedIn('cashier');
  const { deviceId } = cashier;
  const ewalletOpenings = [{ accountId: 'counter', openAmount: 5000 }];
  await cashier.post('/api/cash-funds/open', { openAmount: 1000, ewalletOpenings, deviceId });
  const page = await open.pageOf(cashier, '/remittance');
  const start = () => page.getByRole('button', { name: '+ New Transaction' }).click();
  const confirm = page.getByRole('button', { name: 'Confirm & Print Receipt' });

  await start();
  // A customer who pays for a cash-in by e-wallet gets no cash.
  const give = page.getByText('Give customer (cash)');
  await page.getByRole('button', { name: '📱 E-Wallet' }).click();
  await page.getByLabel('Fee included in e-wallet transfer').check();
  // The count is read at once and must be zero, as this line is absent and not just empty.
  expect(await give.count()).toBe(0);
  await page.getByRole('button', { name: 'CASH OUT' }).click();
  await give.waitFor();
  await page.getByRole('button', { name: '💵 Cash' }).click();
  // No amount is entered yet, so the fee is still ₱0.00.
  await page.getByText('The fee of ₱0.00 is paid in cash.').waitFor();
  await page.getByLabel('Fee included in e-wallet transfer').check();
  await give.waitFor();
  // The checked box must not turn a cash-in into an e-wallet payment.
  await page.getByRole('button', { name: 'CASH IN' }).click();
  await page.getByLabel('Recipient Account / Number').fill('0918 555 0177');
  await enter(page.getByLabel('Amount'), '1500');
  // The fee of ₱30 is added to the amount: 1,500 + 30 = 1,530.
  await page.getByText('₱1,530.00').waitFor();
  // The pattern matches the saving of a transaction but not the check of a number, which has a
  // longer path.
  await loseAnswer(page, '**/api/remittance');
  // The space in front is typed on purpose. The stored number at the end of the test has none.
  await page.getByLabel('Reference Number').fill(' 9014882317');
  // The cashier confirms while the number is still being checked, and takes the cash-in for saved.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');
  // Escape must not have closed the form, or the cashier would not see that the save is
  // unconfirmed.
  await page.getByText('The server does not answer.').waitFor();
  // This is both a retry and a double click, yet the stored list at the end holds the cash-in
  // once.
  await confirm.dblclick();
  await confirm.waitFor({ state: 'detached' });
  // The receipt is printed from a frame, so its text is read there and not from the page.
  const paper = await page.frameLocator('iframe').locator('body').innerText();
  for (const text of ['Sampaguita Mart', '[ SEND ]', 'TOTAL COLLECTED\n₱1530.00']) expect(paper).toContain(text);

  // The server would take the same cash-in for a retry, so only the check of the number stops it.
  const payAgain = async () => {
    await start();
    await page.getByLabel('Recipient Account / Number').fill('0918 555 0177');
    await enter(page.getByLabel('Amount'), '1500');
    await page.getByLabel('Reference Number').fill('9014882317');
    await confirm.click();
  };
  // Only the first check of the number fails. The used number must be refused even then, and the
  // second attempt shows the refusal when the check gets through.
  await page.route('**/api/remittance/check-ref*', (route) => route.abort(), { times: 1 });
  await payAgain();
  await page.getByText('This reference number was already used in').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await payAgain();
  await page.getByText('DUPLICATE REFERENCE').waitFor();
  // Escape closes just the notice about the duplicate. The form stays open and is used for the
  // cash-out.
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'CASH OUT' }).click();
  // For a cash-out the money goes to the shop, so the form fills in the number of its own account.
  expect(await page.getByLabel('Recipient Account / Number').inputValue()).toBe('0917 555 4821');
  await enter(page.getByLabel('Amount'), '3000');
  // The fee of ₱60 is paid in cash, so the customer gets less.
  await page.getByText('₱2,940.00', { exact: true }).waitFor();
  await page.getByLabel('Reference Number').fill('5520177');
  await page.getByText('✓ Reference number is valid').waitFor();
  await confirm.click();
  // The drawer holds the opening ₱1,000 and the ₱1,530 collected above, which is ₱2,530.
  await page.getByText('This Cash Out needs ₱2,940.00 but only ₱2,530.00 is available.').waitFor();
  const manager = await open.shop.signedIn('manager');
  await page.getByLabel('Supervisor username').fill(manager.user.username);
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
  // Enter only authorizes the override. The cash-out itself still has to be confirmed, and it
  // stays in the cashier's session.
  await page.keyboard.press('Enter');
  await page.getByText(`Override authorized by ${manager.user.fullName} (manager)`).waitFor();
  await confirm.click();
  await confirm.waitFor({ state: 'detached' });

  await page.getByRole('row').nth(2).waitFor();
  const stored: RemittanceTransaction[] = (await cashier.get('/api/remittance')).body;
  // The newest entry comes first. A cash-out is stored as "receive" and a cash-in as "send", seen
  // from the shop's e-wallet. The array must match in length too, so a third entry would fail the
  // test.
  expect(stored).toMatchObject([
    { direction: 'receive', amount: 3000, serviceFee: 60, notes: expect.stringContaining('Manager override') },
    { direction: 'send', customerPaymentMethod: 'cash', amount: 1500, serviceFee: 30, referenceNumber: '9014882317' },
  ]);
});

test('a register can open with cash only while another shift has the only e-wallet account', async () => {
  const holder = await open.shop.signedIn('cashier');
  const ewalletOpenings = [{ accountId: 'counter', openAmount: 5000 }];
  // This shift takes the only account, which leaves none for the register opened next.
  await holder.post('/api/cash-funds/open', { openAmount: 1000, ewalletOpenings, deviceId: holder.deviceId });
  const page = await open.pageOf(await open.shop.signedIn('cashier'), '/');
  await page.getByRole('button', { name: '○ Open Register' }).click();
  await page.getByText('Cash-only shift.').waitFor();
  await enter(page.getByLabel('Opening Cash'), '500');
  await page.keyboard.press('Enter');
  await page.getByText('Register opened').waitFor();
});

test('an edit of yesterday’s remittance says which shift it changes, and Open Register mentions a register on another device', async () => {
  const owner = await open.shop.signedIn();
  const { deviceId } = owner;
  // The earlier tests do not close their shifts, so this one gets an account of its own that no
  // other shift holds.
  await owner.put('/api/settings', { ewalletAccounts: [{ id: 'office', label: 'Office', provider: 'GCash' }] });
  const ewalletOpenings = [{ accountId: 'office', openAmount: 0 }];
  await owner.post('/api/cash-funds/open', { openAmount: 1000, ewalletOpenings, deviceId });
  const byEwallet = { customerPaymentMethod: 'ewallet', feePaymentMethod: 'ewallet' };
  const sums = { amount: 300, serviceFee: 10 };
  const recorded = { direction: 'receive', platform: 'GCash', recipientAccount: '0917', ...sums, ...byEwallet };
  // Keys that look like integers are listed in ascending order, so 8801 is stored before 8802.
  for (const [referenceNumber, status] of Object.entries({ 8801: 'completed', 8802: 'pending' })) {
    const stored = await owner.post('/api/remittance', { ...recorded, referenceNumber, status, deviceId });
    expect(stored.body).toMatchObject({ status });
  }
  // The times are in milliseconds, so 86400000 moves the entry back by exactly 24 hours.
  const yesterday = `UPDATE remittance_transactions SET created_at = created_at - 86400000 WHERE reference_number = '8801'`;
  await open.shop.database.run(yesterday);
  // The same owner comes with a new device id, so the register opened above belongs to another
  // device.
  const page = await open.pageOf({ ...owner, deviceId: crypto.randomUUID() }, '/remittance');
  await page.getByRole('button', { name: 'Clear', exact: true }).click();
  const edit = page.getByRole('button', { name: 'Edit', exact: true });
  // The second Edit button shows that yesterday's entry is listed too.
  await edit.nth(1).waitFor();
  // The first entry is the newer one, 8802, which is still pending.
  await edit.first().click();
  await page.getByText('This counts as cash paid out now.').waitFor();
  // A cash-in that was entered as a cash-out by mistake was paid in cash.
  await page.getByRole('button', { name: 'CASH IN' }).click();
  await page.getByRole('button', { name: '💵 Cash', pressed: true }).waitFor();
  await page.getByRole('button', { name: 'CASH OUT' }).click();
  // Going to CASH IN and back must restore the recorded choice, a fee paid by e-wallet.
  expect(await page.getByLabel('Fee included in e-wallet transfer').isChecked()).toBe(true);
  await page.getByLabel('Status').selectOption('Completed');
  await page.getByText('This counts as cash paid out now.').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Save Changes' }).click();
  // The last entry is 8801, which now dates from yesterday.
  await edit.last().click();
  await page.getByText('This changes the shift of').waitFor();

  await page.goto('/');
  await page.getByRole('button', { name: '○ Open Register' }).click();
  await page.getByText('You also have a register open on another device').waitFor();
});
