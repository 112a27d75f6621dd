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
  const page = await open.pageOf(ana, '/');
  const username = page.getByLabel('Username');
  await username.fill('an');
  await page.getByText('No clock-ins yet today.').waitFor();
  await scan(page, 'badge-7');
  await page.getByText('Welcome, Ana Reyes — clocked in at').waitFor();
  await page.getByText('→ Clocked In').waitFor();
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
