/*
 * Checks in a browser where the focus goes on the shop's pages: after an action by keyboard, after
 * Enter in a table of numbers and after a letter in a list. One shop is opened before the three
 * tests and closed after them, so records that one test stores are still there for the next. Each
 * test stores its data through the API first, then opens a page for the signed-in owner and works
 * on it. press carries out an action button by button, and isDone then waits for its announcement
 * and its focus.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { enter, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

/**
 * The locators are resolved one at a time, so a later button may belong to a dialog that the Enter
 * before it opens.
 */
async function press(page: Page, ...buttons: Locator[]) {
  for (const button of buttons) {
    await button.focus();
    await page.keyboard.press('Enter');
  }
}

/** Waits until a screen reader announces the result and this element has the focus. */
async function isDone(page: Page, spoken: string, focused: Locator) {
  // A live region can be hidden from sight, so it is enough that the element is attached.
  await page.locator('[aria-live]').filter({ hasText: spoken }).waitFor({ state: 'attached' });
  // The focus may move a moment after the announcement, so this asks again until it has arrived.
  await expect.poll(() => focused.evaluate((element) => element === document.activeElement)).toBe(true);
}

test('after an action by keyboard, a screen reader announces the result and the focus stays nearby', async () => {
  const owner = await open.shop.signedIn();
  const { id } = (await owner.post('/api/products', { name: 'Candle', pricePiece: 5, stock: 9 })).body;
  await owner.post('/api/cash-funds/open', { openAmount: 100, deviceId: owner.deviceId });
  const items = [{ productId: id, productName: 'Candle', quantity: 1, unitPrice: 5, subtotal: 5 }];
  await owner.post('/api/orders', { total: 5, paymentMethod: 'cash', cashReceived: 5, items });
  for (const name of ['Drinks', 'Snacks']) await owner.post('/api/categories', { name });
  for (const name of ['North', 'South']) await owner.post('/api/branches', { name });
  const page = await open.pageOf(owner, '/orders');
  // Without exact, 'Delete' would match 'Delete Drinks', too. Playwright ignores exact for a
  // regular expression, so /Categories/ still matches a part of the name.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

  // The Refund button is gone afterwards, so the sale gets the focus.
  const sale = page.getByRole('row', { name: 'S1' });
  await press(page, sale, button('↩ Refund'), button('Confirm Refund ₱5.00'));
  await isDone(page, 'Done: Confirm Refund ₱5.00', sale);

  // After a deletion the next item gets the focus, or the dialog if no item is left.
  await page.goto('/inventory');
  await press(page, button(/Categories/), button('Delete Drinks'), button('Delete'));
  await isDone(page, 'Done: Delete', button('Delete Snacks'));
  await press(page, button('Delete Snacks'), button('Delete'));
  await isDone(page, 'Done: Delete', page.getByRole('dialog', { name: 'Categories' }));
  await page.goto('/settings');
  await press(page, button('Delete North'), button('Delete'));
  await isDone(page, 'Done: Delete', button('Delete South'));

  // The focus skips the next Approve button: a second Enter by mistake must not approve that request, too.
  for (const targetDate of ['2026-12-28', '2026-12-29']) {
    // Two requests are needed, so that an Approve button is left after the first approval.
    await owner.post('/api/attendance-requests', { type: 'leave', targetDate, leaveKind: 'unpaid' });
  }
  await page.goto('/attendance');
  await page.getByRole('tab', { name: 'Requests' }).click();
  const queue = page.getByRole('table', { name: 'Approvals Queue' });
  const approve = queue.getByRole('button', { name: 'Approve' }).first();
  // A dialog that a shortcut opened over the button makes no difference.
  await approve.focus();
  await page.keyboard.press('F8');
  await page.getByRole('dialog').waitFor();
  await page.keyboard.press('Escape');
  await press(page, approve);
  // The focus belongs on the row itself, not on a button inside it.
  await isDone(page, 'Done: Approve', queue.getByRole('row').last());
});

test('in tables of numbers, Enter moves down and the next number replaces the old one', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/cash-funds/open', { openAmount: 100, deviceId: owner.deviceId });
  const names = ['Apple', 'Banana', 'Cherry'];
  const items = names.map((productName) => ({ productName, quantity: 6, unitPrice: 1, subtotal: 6 }));
  const { body: sale } = await owner.post('/api/orders', { total: 18, paymentMethod: 'cash', cashReceived: 18, items });
  const page = await open.pageOf(owner, '/orders');
  const { keyboard } = page;
  // Clicks the first field only. The locator ':focus' is resolved again for each number, so a
  // number lands in the right field only if the Enter before it has moved the focus there.
  async function count(first: Locator, ...numbers: string[]) {
    await first.click();
    for (const number of numbers) {
      await enter(page.locator(':focus'), number);
      await keyboard.press('Enter');
    }
  }

  await page.getByText(sale.refNumber).click();
  await page.getByRole('button', { name: '↩ Refund' }).click();
  // 4 + 1 + 2 = 7 pieces at ₱1 make the ₱7.00 on the confirm button below.
  await count(page.getByLabel('Quantity of Apple'), '4', '1', '2');
  for (const [at, left] of ['4', '1', '2'].entries()) {
    expect(await page.getByLabel(`Quantity of ${names[at]}`).inputValue()).toBe(left);
  }
  // Enter in the last row has confirmed nothing.
  await page.getByRole('button', { name: 'Confirm Refund ₱7.00' }).waitFor();

  await page.goto('/');
  await page.getByRole('button', { name: '● Register Open' }).click();
  // 4 × 1,000 + 1 × 500 + 2 × 200 gives the 4,900 below, so a number in the wrong row would change
  // the total.
  await count(page.getByLabel('₱1,000'), '4', '1', '2');
  await page.getByText('₱4,900.00').first().waitFor();
});

test('after a letter in a list, Tab leads to the field that this choice adds', async () => {
  const owner = await open.shop.signedIn();
  const { user } = await open.shop.signedIn('staff', { fullName: 'Ana Cruz' });
  const page = await open.pageOf(owner, '/users');
  await page.getByRole('row', { name: 'Ana Cruz' }).getByRole('button', { name: 'Edit' }).click();
  const dialog = page.getByRole('dialog');
  // The first key picks an option by its letter, and the spread strings are typed digit by digit.
  // '12152026' fills a date with the month first and is stored as 2026-12-15.
  for (const [list, keys] of [
    ['Pay Type', ['p', 'Tab', ...'95']],
    ['Employment Status', ['t', 'Tab', ...'12152026']],
  ] as const) {
    await dialog.getByLabel(list).focus();
    for (const key of keys) await page.keyboard.press(key, { delay: 90 });
  }
  await dialog.getByRole('button', { name: 'Update' }).click();
  await dialog.waitFor({ state: 'detached' });
  // The edit has just terminated this person, so the list is asked to include such users.
  const { body: users } = await owner.get('/api/users?includeTerminated=true');
  expect(users.find(({ id }: { id: number }) => id === user.id)).toMatchObject({
    payType: 'hourly',
    payRate: '95.00',
    terminatedAt: '2026-12-15T00:00:00.000Z',
  });

  // This field takes the focus when the choice adds it, so Tab must not lead past it.
  await page.goto('/purchases');
  await page.getByRole('button', { name: '+ New PO' }).click();
  await dialog.getByLabel('Supplier').first().focus();
  // '+' picks the choice that adds the Company Name field. If Tab moved on from that field, 'Mill'
  // would end up elsewhere.
  for (const key of ['+', 'Tab', ...'Mill']) await page.keyboard.press(key, { delay: 90 });
  expect(await dialog.getByLabel('Company Name').inputValue()).toBe('Mill');
});
