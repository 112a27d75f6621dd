/*
 * Checks the money that goes into and out of the drawer and the e-wallet during a shift, and how
 * the forms for it react to Enter, Escape and lost answers. The setup gives the shop one e-wallet
 * account and one product. The tests then work in the Pay In/Out dialog and on the Sell page, and
 * compare the stored entries through entriesOf. The first test is one long shift in which each
 * amount builds on the steps before it, so its order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CashFund } from '../src/domain/register/register.ts';
import { PASSWORD, type TestBrowser } from '../src/server/testing.ts';
import { enter, loseAnswer, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
  const owner = await open.shop.signedIn();
  const ewalletAccounts = [{ id: 'counter', label: 'Counter', provider: 'GCash', last4: '4821' }];
  await owner.put('/api/settings', { ewalletAccounts });
  await owner.post('/api/products', { name: 'Instant Noodles', pricePiece: 15, barcodes: ['4800016000028'] });
});
afterAll(() => open.close());

test('a shift can open an e-wallet account, sell load from it and hand it off, and retries are applied once', async () => {
  const cashier = await open.shop.signedIn('cashier');
  // The shift starts with cash alone. An empty list of openings leaves the e-wallet account
  // closed, which the first steps below rely on.
  await cashier.post('/api/cash-funds/open', { openAmount: 1000, ewalletOpenings: [], deviceId: cashier.deviceId });
  const page = await open.pageOf(cashier, '/');
  await page.getByTitle('click to open one via Pay In/Out').waitFor();

  // No e-wallet account is open yet, so F11 leads to the Pay In that opens one.
  await page.keyboard.type('noodles');
  await page.getByRole('option', { name: 'Instant Noodles' }).waitFor();
  await page.keyboard.press('Enter');
  await page.keyboard.press('F11');
  await page.getByText('this Pay In opens & funds it').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.keyboard.press('Control+l');
  await page.getByRole('dialog', { name: 'Split Payment' }).getByRole('button', { name: 'E-Wallet' }).click();
  await page.getByText('this Pay In opens & funds it').waitFor();
  await enter(page.getByLabel('Amount'), '300');
  // This must be in place before Enter sends the request.
  await loseAnswer(page, '**/adjust-ewallet');
  await page.keyboard.press('Enter');
  await page.getByText('The server does not answer.').waitFor();
  // The server may have stored the ₱300 already, so the amount is locked and a retry can't send
  // another one.
  expect(await page.getByLabel('Amount').isDisabled()).toBe(true);
  // Even a double click on the retry must not load twice. The list of entries below has the 300
  // once.
  await page.getByRole('button', { name: 'Load E-Wallet' }).dblclick();
  await page.getByText('+₱300.00 loaded to e-wallet').waitFor();

  await page.getByRole('button', { name: '💵 Cash' }).click();
  await page.getByRole('button', { name: '− Pay Out' }).click();
  await page.getByLabel('Reason').fill('Bank deposit');
  // One centavo more than the drawer holds. The ₱300 went to the e-wallet and left the ₱1,000 of
  // cash as it was.
  await enter(page.getByLabel('Amount'), '1000.01');
  await page.keyboard.press('Enter');
  await page.getByText("Can't take ₱1,000.01 — only ₱1,000.00 in the cash drawer.").waitFor();
  await enter(page.getByLabel('Amount'), '1000');
  await page.getByLabel('Reason').fill('Change for GCash');
  // A reason that names GCash brings up a question first, so Enter alone does not record this
  // pay-out.
  await page.keyboard.press('Enter');
  await page.getByText('If you meant to draw down your GCash / e-wallet float').waitFor();
  await page.getByRole('button', { name: 'Record Pay Out' }).click();
  await page.getByText('₱1,000.00 removed from drawer').waitFor();

  // A pay-in that is cancelled after a lost answer and then typed again is stored once.
  const coins = async () => {
    await page.getByRole('button', { name: '+ Pay In' }).click();
    await page.getByLabel('Reason').fill('Coins');
    await enter(page.getByLabel('Amount'), '20');
    await page.keyboard.press('Enter');
  };
  // The pattern ends with /adjust, so it does not catch requests to adjust-ewallet.
  await loseAnswer(page, '**/adjust');
  await coins();
  await page.getByText('The server does not answer.').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Pay In/Out' }).click();
  await coins();
  await page.getByText('₱20.00 added to drawer').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();

  // Used twice with the same number and amount: the first answer is lost, and the second try must
  // not send the load again.
  const load = async () => {
    await page.getByRole('button', { name: 'Load', exact: true }).click();
    await page.getByLabel('Phone Number').fill('0917 555 0142');
    await enter(page.getByLabel('Load Amount'), '50');
    await page.keyboard.press('Enter');
  };
  await loseAnswer(page, '**/prepaid-load');
  await load();
  await page.getByText('The server does not answer.').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await load();
  await page.getByText('Sent ₱50.00 load to 0917 555 0142 (+₱5.00 fee)').waitFor();

  const entries = await entriesOf(cashier);
  // The drawer gets 55 for the load, which is 50 plus the fee of 5, and the e-wallet gives 50.
  // Coins and the load appear once in each list, although both were entered twice.
  expect(entries).toEqual([
    ['Change for GCash', -1000],
    ['Coins', 20],
    ['📱 Load 0917 555 0142', 55],
    ['Opening e-wallet account for this shift', 300],
    ['📱 Load 0917 555 0142', -50],
  ]);

  const manager = await open.shop.signedIn('manager');
  await page.getByRole('button', { name: 'Hand Off' }).click();
  await page.getByLabel('Supervisor username').fill(manager.user.username);
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await page.keyboard.press('Enter');
  await page.getByText(`✓ ${manager.user.fullName} (manager)`).waitFor();
  // 300 loaded minus 50 sent leaves 250.
  await page.getByRole('button', { name: 'Hand Off ₱250.00' }).click();
  await page.getByText('Counter handed off — next cashier opens with ₱250.00').waitFor();
  await page.getByRole('button', { name: 'Hand Off' }).waitFor({ state: 'detached' });
});

test('Enter and Escape in an entry that is edited in place leave the form above it alone', async () => {
  const owner = await open.shop.signedIn();
  const { body: fund } = await owner.post('/api/cash-funds/open', { openAmount: 100, deviceId: owner.deviceId });
  await owner.post(`/api/cash-funds/${fund.id}/adjust`, { amount: 75, reason: 'Coins' });
  const page = await open.pageOf(owner, '/');
  await page.getByRole('button', { name: 'Pay In/Out' }).click();
  const entries = page.getByRole('listitem');
  // These two values stay unsaved in the form above. If a key pressed in the entry reached the
  // form, Enter would store ₱500 and Escape could close the dialog.
  await enter(page.getByLabel('Amount').first(), '500');
  await page.getByLabel('Reason').fill('Bills');
  await entries.getByRole('button', { name: 'Edit' }).click();
  await enter(entries.getByLabel('Amount'), '80');
  // Gives up the 80, after which the entry shows its Edit button again.
  await page.keyboard.press('Escape');
  await entries.getByRole('button', { name: 'Edit' }).click();
  // Some people type the currency first. Like a digit, it replaces the old amount.
  await enter(entries.getByLabel('Amount'), 'P25');
  await page.keyboard.press('Enter');
  await entries.getByText('+₱25.00').waitFor();
  // After saving, the focus is back on the Edit button, so another Enter opens the entry again
  // instead of sending the form.
  await page.keyboard.press('Enter');
  await entries.getByLabel('Amount').waitFor();
  // Neither the 80 that was given up nor the 500 of the form has been stored.
  expect(await entriesOf(owner)).toEqual([['Coins', 25]]);
});

/** The entries of the drawer, then those of the e-wallet. */
async function entriesOf(cashier: TestBrowser) {
  const fund: CashFund = (await cashier.get('/api/cash-funds/current')).body;
  // Reduces each entry to a pair of reason and amount, so that times and ids don't matter in a
  // comparison.
  return [...fund.adjustments, ...fund.ewalletAdjustments].map(({ reason, amount }) => [reason, amount]);
}
