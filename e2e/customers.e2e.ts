import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Customer } from '../src/domain/customers/customers.ts';
import { PASSWORD, type TestBrowser } from '../src/server/testing.ts';
import { enter, loseAnswer, type OpenShop, openShop, scan } from './support.ts';

const RICE = '4800016000011';

let open: OpenShop;
let owner: TestBrowser;
beforeAll(async () => {
  open = await openShop();
  owner = await open.shop.signedIn();
  await owner.post('/api/products', { name: 'Premium Rice', pricePiece: 54.25, barcodes: [RICE] });
  await owner.put('/api/settings', { loyaltyEnabled: 'true', loyaltyEarnPerDollar: 1, loyaltyRedeemValue: 0.5 });
  await owner.post('/api/cash-funds/open', { openAmount: 500, deviceId: owner.deviceId });
});
afterAll(() => open.close());

test('a sale on credit needs no mouse, and the customer can pay all of it later', async () => {
  await owner.post('/api/customers', { name: 'Aling Nena', phone: '0916 555 0123' });
  const page = await till();
  await enter(page.getByLabel('Disc %'), '10');
  await scan(page, RICE);
  await page.keyboard.press('Escape');
  await page.keyboard.press('F9');
  // The list of customers has opened automatically: Escape closes it together with the payment.
  await page.getByRole('option', { name: 'Aling Nena' }).waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.keyboard.press('F9');
  await page.getByRole('dialog', { name: 'Store Credit' }).waitFor();
  // One Tab leads from the open list of customers to the next button.
  await page.getByRole('option', { name: 'Aling Nena' }).waitFor();
  await page.keyboard.press('Tab');
  await page.locator('button:focus', { hasText: 'Cancel' }).waitFor();
  await page.keyboard.press('Shift+Tab');
  // A scan into the customer search buys nothing and charges nobody.
  await scan(page, RICE);
  await page.getByText('Finish or cancel the payment, then scan again').waitFor();
  // An Enter before a customer is named charges nobody either.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await typeSlowly(page, 'Mang Ben');
  await page.getByText('No customer named "Mang Ben" — add them now?').waitFor();
  await page.keyboard.press('Enter');
  // He has the phone number of another customer. Enter doesn't add him, because he may be the same person.
  // So many digits would count as a scan if they came faster.
  await page.setViewportSize({ width: 1093, height: 505 });
  await page.keyboard.type('+639165550123', { delay: 100 });
  await page.keyboard.press('Enter');
  await page.getByText('This phone number belongs to Aling Nena.').waitFor();
  const add = page.getByRole('button', { name: '+ Add "Mang Ben" as new customer' });
  expect(await add.evaluate(isInSight)).toBe(true);
  await page.setViewportSize({ width: 1366, height: 768 });
  await add.click();
  await page.getByText('After this sale: ₱48.83').waitFor();
  // A scan into the search keeps the chosen customer, also while the list is open and the field is empty.
  await page.getByRole('combobox', { name: 'Customer (search' }).click();
  await page.getByRole('option', { name: 'Aling Nena' }).waitFor();
  await scan(page, RICE);
  await page.getByText('After this sale: ₱48.83').waitFor();
  await scan(page, RICE);
  await page.getByText('After this sale: ₱48.83').waitFor();
  // Somebody who types another name and deletes it again has chosen nobody.
  await typeSlowly(page, 'Al');
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Backspace');
  await page.getByRole('option', { name: 'Aling Nena' }).waitFor();
  expect(await page.getByText('After this sale').count()).toBe(0);
  await scan(page, RICE);
  expect(await page.getByText('After this sale').count()).toBe(0);
  await typeSlowly(page, 'Mang Ben');
  await page.keyboard.press('Enter');
  await page.getByText('After this sale: ₱48.83').waitFor();
  // A scan doesn't bring back a customer who was removed.
  await page.getByRole('button', { name: 'Change customer' }).click();
  await scan(page, RICE);
  await page.getByRole('option', { name: 'Mang Ben' }).waitFor();
  expect(await page.getByText('After this sale').count()).toBe(0);
  await typeSlowly(page, 'Mang Ben');
  await page.keyboard.press('Enter');
  await page.getByText('After this sale: ₱48.83').waitFor();
  // When the payment dialog is opened again, it shows the chosen customer, and no list covers it.
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.keyboard.press('F9');
  await page.getByText('After this sale: ₱48.83').waitFor();
  expect(await page.getByRole('option').count()).toBe(0);
  await page.keyboard.press('Enter');
  await page.getByText('Sale Complete!').waitFor();
  expect(await customer('Mang Ben')).toMatchObject({
    balance: 48.83,
    phone: '+639165550123',
    loyaltyPointsBalance: 48,
  });

  await page.goto('/customers');
  await page.getByText('Mang Ben').click();
  const recordPayment = page.getByRole('button', { name: 'Record Payment' });
  await recordPayment.click();
  await enter(page.getByLabel('Amount'), '100');
  const tooMuch = '₱51.17 more than the customer owes. If you give it back as change, enter ₱48.83.';
  await page.getByRole('paragraph').filter({ hasText: tooMuch }).waitFor();
  await page.keyboard.press('Escape');
  await recordPayment.click();
  await page.getByLabel('Cashier Accepting').selectOption({ label: 'Staff 1 (admin)' });
  // A scanned code must not become a part of the password.
  const password = page.getByLabel('Cashier Password');
  await password.focus();
  await scan(page, RICE);
  expect(await password.inputValue()).toBe('');
  await password.fill(PASSWORD);
  // The answer is lost, and the balance already includes the payment. The retry must not add a second payment.
  await loseAnswer(page, '**/payments');
  await page.keyboard.press('Enter');
  await page.getByText('The server does not answer.').waitFor();
  await page.getByText('Total Receivables: ₱0.00').waitFor();
  expect(await page.getByLabel('Amount').inputValue()).toBe('48.83');
  await recordPayment.last().click();
  await page.getByText('Payment of ₱48.83 recorded. Print receipt?').waitFor();
  await page.getByRole('button', { name: 'No Receipt' }).click();
  await page.getByText('Total Receivables: ₱0.00').waitFor();
  await page.getByRole('button', { name: 'Delete', exact: true }).waitFor();
  expect((await customer('Mang Ben')).balance).toBe(0);
});

test('points can pay part of a sale, and credit over the limit has to be confirmed', async () => {
  await owner.post('/api/customers', { name: 'Lorna', phone: '0918', creditLimit: 50 });
  const page = await till();
  await scan(page, RICE, RICE);
  await page.getByRole('button', { name: 'Loyalty Points' }).click();
  await typeSlowly(page, 'lorna');
  await page.keyboard.press('Enter');
  await page.getByText('0 points · earning on this sale').waitFor();
  await page.keyboard.press('F10');
  await enter(page.getByLabel('Cash Received'), '108.50');
  await page.keyboard.press('Enter');
  await page.getByText('+108 earned · balance 108').waitFor();
  await page.keyboard.press('Escape');

  await scan(page, RICE, RICE);
  await page.getByRole('button', { name: 'Loyalty Points' }).click();
  await typeSlowly(page, 'lorna');
  await page.keyboard.press('Enter');
  // Her cart is held while she fetches something, and still has her name when it is recalled.
  await page.keyboard.press('F5');
  await page.getByText('108 points').waitFor({ state: 'detached' });
  await page.keyboard.press('F5');
  await page.getByRole('dialog', { name: 'Held Orders' }).waitFor();
  await page.keyboard.press('Enter');
  await enter(page.getByLabel('Redeem:'), '9');
  await page.getByText('Loyalty redeem (9 pts)').waitFor();
  await page.keyboard.press('Enter');
  await page.keyboard.press('Control+l');
  await enter(page.getByLabel('Cash (₱)'), '4');
  await enter(page.getByLabel('Credit (₱)'), '100');
  // The field moves up when its list opens, so the second click could pick a customer. Escape closes only the list.
  await page.getByLabel('Customer (search').click({ clickCount: 2, delay: 60, position: { x: 20, y: 32 } });
  await page.getByRole('option').first().waitFor();
  await page.keyboard.press('Escape');
  await page.getByText('✓ Fully allocated').waitFor();
  await page.getByLabel('Customer (search').fill('lorna');
  await page.keyboard.press('Enter');
  await page.getByText('⚠ over limit').waitFor();
  await page.keyboard.press('Enter');
  await page
    .getByText("Lorna's credit balance will go from ₱0.00 to ₱100.00 — over the ₱50.00 credit limit.")
    .waitFor();
  // The answer is lost, and the new balance already includes the sale. The retry must not ask about the limit again.
  await loseAnswer(page, '**/api/orders');
  const balances = page.waitForResponse('**/api/customers');
  await page.getByRole('button', { name: 'Proceed' }).click();
  await page.getByText('The server does not answer.').waitFor();
  await balances;
  await page.getByText('After this sale: ₱100.00').waitFor();
  await page.keyboard.press('Enter');
  await page.getByText('Split: ₱4.00 cash + ₱100.00 utang').waitFor();
  expect(await customer('Lorna')).toMatchObject({ balance: 100, loyaltyPointsBalance: 108 - 9 + 104 });
});

async function till(): Promise<Page> {
  const page = await open.pageOf(owner, '/');
  await page.getByText('● Register Open').waitFor();
  await page.getByText('Cart is empty').waitFor();
  return page;
}

test('a referral code is applied without a lookup, and never to the next customer', async () => {
  const { body: ana } = await owner.post('/api/customers', { name: 'Ana Cruz', phone: '0918' });
  const page = await open.pageOf(owner, '/customers');
  const add = () => page.getByRole('button', { name: '+ New Customer' }).click();
  const dialog = page.getByRole('dialog');
  const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click();
  await add();
  await dialog.getByLabel('Referred by').fill(ana.referralCode);
  let answer = () => {};
  const isHeld = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/by-code/*', (route) => isHeld.then(() => route.continue()), { times: 1 });
  const late = page.waitForResponse('**/by-code/*');
  await press('Cancel');
  answer();
  await late;
  await add();
  await dialog.getByLabel('Name').fill('Rey Santos');
  await dialog.getByLabel('Phone').fill('0917');
  expect(await dialog.getByText('Referred by Ana Cruz').count()).toBe(0);
  await dialog.getByLabel('Referred by').fill(ana.referralCode);
  await press('Save');
  await dialog.waitFor({ state: 'detached' });
  expect(await customer('Rey Santos')).toMatchObject({ referredByCustomerId: ana.id });
});

test('a new customer with a known phone number is saved by the button, and not by Enter', async () => {
  await owner.post('/api/customers', { name: 'Tita Baby', phone: '0919 555 0111' });
  const page = await open.pageOf(owner, '/customers');
  await page.getByRole('button', { name: '+ New Customer' }).click();
  await page.getByLabel('Name').fill('Baby Reyes');
  await page.getByLabel('Phone').fill('+63 919 555 0111');
  await page.keyboard.press('Enter');
  const notice = 'This phone number belongs to Tita Baby. If it is the same person, press Cancel. If not, press Save.';
  await page.getByText(notice).waitFor();
  // The answer is lost, and the list already includes the new customer. The notice must not name them.
  await loseAnswer(page, '**/api/customers');
  const save = page.getByRole('button', { name: 'Save', exact: true });
  await save.click();
  await page.getByText('The server does not answer.').waitFor();
  await page.getByText('Baby Reyes', { exact: true }).waitFor();
  await page.getByText(notice).waitFor();
  await save.click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
});

/** Whether nothing covers the middle of an element, and it is not scrolled out of sight. */
function isInSight(element: Element): boolean {
  const { x, y, width, height } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}

/** Types at a person's speed, because the page takes faster keys for a scan. */
const typeSlowly = (page: Page, text: string) => page.keyboard.type(text, { delay: 60 });

async function customer(name: string): Promise<Customer> {
  const { body } = await owner.get('/api/customers');
  return body.find((each: Customer) => each.name === name);
}
