import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('the owner reads the profit of the month and exports its books', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/cash-funds/open', { openAmount: 0, deviceId: owner.deviceId });
  const items = [
    { productName: 'Rice', quantity: 2, unitPrice: 54, costPrice: 40, priceType: 'retail', subtotal: 108 },
  ];
  await owner.post('/api/orders', { total: 108, subtotal: 108, cashReceived: 108, items });
  const page = await open.pageOf(owner, '/books');
  await page.getByText('25.9% gross margin').waitFor();

  const paper = page.waitForFunction(() => document.querySelector('iframe')?.srcdoc);
  await page.getByRole('button', { name: 'Export PDF' }).click();
  expect(await (await paper).jsonValue()).toContain('Income Statement');

  await page.getByRole('tab', { name: 'Sales Book' }).click();
  await page.getByText('1 sale').waitFor();
  const saved = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Export CSV' }).click();
  // The exported file begins with the byte order mark, by which spreadsheets recognise the encoding.
  expect(await readFile(await (await saved).path(), 'utf8')).toMatch(
    /^\uFEFFSales Book.*TOTAL,,,,0.00,0.00,0.00,0.00,108.00/s,
  );

  await page.getByRole('button', { name: 'Previous month' }).click();
  await page.getByText('No completed sales in this period.').waitFor();
});
