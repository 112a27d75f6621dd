import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenShop, openShop, scan } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('a badge clocks in on the sign-in screen, wherever the cursor stands', async () => {
  const ana = await open.shop.signedIn('cashier', { fullName: 'Ana Reyes', barcode: 'BADGE-7' });
  await ana.post('/api/auth/logout');
  await open.shop.signedIn('cashier', { fullName: 'Ben Cruz', barcode: 'BADGE-8' });
  const page = await open.pageOf(ana, '/');
  const username = page.getByLabel('Username');
  await username.fill('an');
  await page.getByText('No clock-ins yet today.').waitFor();
  // The next one in the row doesn't wait for the answer.
  await scan(page, 'badge-7', 'badge-8');
  await page.getByText('Welcome, Ben Cruz — clocked in at').waitFor();
  await expect.poll(() => page.getByText('→ Clocked In').count()).toBe(2);
  expect(await username.inputValue()).toBe('an');

  // Beside the fields the cursor returns to the clock.
  await page.getByText('Tap your badge').click();
  await scan(page, 'badge-7');
  await page.getByText('Ana Reyes is already clocked in').waitFor();
  await page.getByLabel('Employee barcode').fill('nobody');
  await page.keyboard.press('Enter');
  await page.getByText('Badge not recognized').waitFor();
  await page.context().setOffline(true);
  await scan(page, 'badge-7');
  await page.getByText('Time clock not available').waitFor();
});
