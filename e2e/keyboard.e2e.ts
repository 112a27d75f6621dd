import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

async function press(page: Page, ...buttons: Locator[]) {
  for (const button of buttons) {
    await button.focus();
    await page.keyboard.press('Enter');
  }
}

/** Waits until a screen reader announces the result and this element has the focus. */
async function isDone(page: Page, spoken: string, focused: Locator) {
  await page.locator('[aria-live]').filter({ hasText: spoken }).waitFor({ state: 'attached' });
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
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

  // The Refund button is gone afterwards, so the sale gets the focus.
  const sale = page.getByRole('row', { name: 'S1' });
  await press(page, sale, button('↩ Refund'), button('Confirm Refund ₱5.00'));
  await isDone(page, 'Done: Confirm Refund ₱5.00', sale);

  // After a deletion the next item gets the focus, or the list if it was the last one.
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
    await owner.post('/api/attendance-requests', { type: 'leave', targetDate, leaveKind: 'unpaid' });
  }
  await page.goto('/attendance');
  await page.getByRole('tab', { name: 'Requests' }).click();
  const queue = page.getByRole('table', { name: 'Approvals Queue' });
  await press(page, queue.getByRole('button', { name: 'Approve' }).first());
  await isDone(page, 'Done: Approve', queue.getByRole('row').last());
});
