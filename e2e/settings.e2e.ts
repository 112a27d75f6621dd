/*
 * Drives the settings screen in a real browser against one shop that is opened before the tests
 * and closed after them. The owner's session opens pages and, in the first test, also writes
 * straight to the server, which plays the part of another device. Field values then show what the
 * page kept, and the server's answer shows what was stored. The other cases are a save refused to
 * a cashier and leaving the screen with unsaved text.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TestBrowser } from '../src/server/testing.ts';
import { enter, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
let owner: TestBrowser;
beforeAll(async () => {
  open = await openShop();
  owner = await open.shop.signedIn();
});
afterAll(() => open.close());

test('saving the settings keeps what somebody else has changed in the meantime', async () => {
  const page = await open.pageOf(owner, '/settings');
  const field = (name: string) => page.getByRole('textbox', { name });
  const button = (name: string) => page.getByRole('button', { name });

  await field('Store Name').fill('Tindahan ni Ana');
  await enter(field('VAT Rate (%)'), '0');
  await field('New category').fill('utilities');
  // The duplicate is refused, and the next fill replaces the refused text, so “Rent” is the one
  // category this test adds.
  await page.keyboard.press('Enter');
  await page.getByText('That category already exists.').waitFor();
  await field('New category').fill('Rent');
  await page.keyboard.press('Enter');

  // Each of the two save buttons saves only its own part.
  await button('+ Add e-wallet account').click();
  await field('Account number').last().fill('09175550148');
  await page.getByPlaceholder('Label (e.g. E-Wallet 1)').fill('');
  await button('Save E-Wallet Accounts').click();
  await page.getByText('Save failed: Give each account a name, or remove it.').waitFor();
  await page.getByPlaceholder('Label (e.g. E-Wallet 1)').fill('Counter');
  // This write lands while the page still holds an unsaved account. The save that follows must add
  // that account to “Office” instead of replacing the list, which the last expectation checks.
  await owner.put('/api/settings', { ewalletAccounts: [{ label: 'Office' }] });
  await button('Save E-Wallet Accounts').click();
  await button('✓ Saved!').waitFor();
  await page.getByText('Not saved: Store Information, VAT & Receipt, Expense Categories').waitFor();
  expect(await button('Save Settings').count()).toBe(1);

  // Changes from another device show up, but leave alone what is being typed.
  await owner.put('/api/settings', { storeName: 'LUMBRA', storeContact: '0917 555 0100' });
  // The new contact arrives at a moment the test cannot know, hence the polling. Once it is there,
  // the update has reached the page, so the next line really tests that the typed store name
  // survived it.
  await expect.poll(() => field('Contact').inputValue()).toBe('0917 555 0100');
  expect(await field('Store Name').inputValue()).toBe('Tindahan ni Ana');

  await button('Save Settings').click();
  await page.getByText('Not saved:').waitFor({ state: 'detached' });
  const { body } = await owner.get('/api/settings');
  expect(body).toMatchObject({ storeName: 'Tindahan ni Ana', storeContact: '0917 555 0100', vatRate: 0 });
  expect(body.expenseCategories.at(-1)).toBe('Rent');
  // For arrays, toMatchObject also compares the length, so exactly these two accounts must exist,
  // in this order.
  expect(body.ewalletAccounts).toMatchObject([{ label: 'Office' }, { phoneNumber: '09175550148' }]);
});

test('a refused save keeps what was typed and says why', async () => {
  const page = await open.pageOf(await open.shop.signedIn('cashier'), '/settings');
  await page.getByRole('textbox', { name: 'Store Name' }).fill('Mine');
  await page.getByRole('button', { name: 'Save Settings' }).click();
  await page.getByText('Save failed: This action requires one of: admin, manager.').waitFor();
  expect(await page.getByRole('textbox', { name: 'Store Name' }).inputValue()).toBe('Mine');
});

// The first value of each row only completes the test's title.
test.each([
  ['a phone', { width: 390, height: 844 }],
  ['a small tablet', { width: 820, height: 1180 }],
])('on %s, Settings leads to the staff, but first asks about unsaved changes', async (_, viewport) => {
  const page = await open.pageOf(owner, '/settings', { viewport });
  await page.getByRole('textbox', { name: 'Store Name' }).fill('Not saved');
  await page.getByLabel('Go to').selectOption('Users');
  await page.getByRole('dialog', { name: 'Leave without saving?' }).getByRole('button', { name: 'Leave' }).click();
  const add = page.getByRole('button', { name: '+ Add User' });
  // Focus moves some time after the click on “Leave”, so it is polled.
  await expect.poll(() => add.evaluate((button) => button === document.activeElement)).toBe(true);
});
