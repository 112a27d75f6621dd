import { afterAll, beforeAll, test } from 'vitest';
import type { TestBrowser } from '../src/server/testing.ts';
import { type OpenShop, openShop } from './support.ts';

let open: OpenShop;
let owner: TestBrowser;
beforeAll(async () => {
  open = await openShop();
  owner = await open.shop.signedIn();
  const cashier = await open.shop.signedIn('cashier', { fullName: 'Ana Reyes' });
  const { deviceId } = cashier;
  await cashier.post('/api/cash-funds/open', { openAmount: 1000, deviceId });
  await cashier.post('/api/orders', {
    deviceId,
    items: [{ productName: 'Rice', quantity: 1, unitPrice: 150, subtotal: 150 }],
    subtotal: 150,
    total: 150,
    cashReceived: 150,
  });
});
afterAll(() => open.close());

test('an owner reads what the day brought, and what it brought one branch', async () => {
  const page = await open.pageOf(owner, '/dashboard');
  const sales = page.getByText('Total Gross Sales').locator('..');
  await sales.getByText('₱150.00').waitFor();
  await page.getByRole('button', { name: /^\d\d: ₱150.00$/ }).waitFor();
  await page.getByLabel('Branch').selectOption(String(open.shop.branchIds[1]));
  await sales.getByText('₱0.00').waitFor();
  await page.getByText('No sales data for this period').waitFor();
  await page.getByLabel('Branch').selectOption('');
  await page.getByRole('button', { name: 'Week', exact: true }).click();
  await page.getByText('Daily Revenue').waitFor();
  await sales.getByText('₱150.00').waitFor();
});

test('whoever has nothing to look for here sells instead', async () => {
  const page = await open.pageOf(await open.shop.signedIn('manager'), '/dashboard');
  await page.waitForURL('/');
});
