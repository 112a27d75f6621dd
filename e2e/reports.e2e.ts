import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('the reports show the seller’s sales, and a custom report can be exported', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/cash-funds/open', { openAmount: 500, deviceId: owner.deviceId });
  const items = [
    { productName: 'Rice', quantity: 2, unitPrice: 54, costPrice: 40, priceType: 'retail', subtotal: 108 },
  ];
  for (const total of [108, 54]) {
    await owner.post('/api/orders', { total, subtotal: total, cashReceived: total, items });
  }
  const page = await open.pageOf(owner, '/reports');
  await page.getByText('2 transactions').waitFor();
  await page.getByText('100.0% of sales').waitFor();

  await page.getByLabel('Search ref, cashier…').fill('nobody');
  await page.getByText('0 of 2').waitFor();

  await page.getByRole('button', { name: 'Custom Report Builder' }).click();
  await page.getByLabel('Group By').selectOption('Payment Method');
  await page.getByRole('cell', { name: '₱162.00' }).first().waitFor();
  const saved = page.waitForEvent('download');
  await page.getByRole('button', { name: '⬇ Export CSV' }).click();
  const file = await saved;
  expect(file.suggestedFilename()).toMatch(/^orvek-sales-by-method-\d{8}_\d{8}\.csv$/);
  expect(await readFile(await file.path(), 'utf8')).toContain('"Cash","2","162","0","162"\r\n"TOTAL"');
});
