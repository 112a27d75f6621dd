/*
 * Drives two pages of one shop, an owner's promotions screen and a till, and checks that discounts
 * set on the first reach the second. The products and the register are made through the API, while
 * the promotions go through the forms. The till opens after both promotions are saved and stays
 * open while the bundle is disabled. The amount on its Charge button is the proof.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { enter, type OpenShop, openShop, scan, untilProductsLoaded } from './support.ts';

const [COLA, JUICE] = ['4800016000042', '4800016000059'];

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('the till applies promotions and bundles until an owner disables them', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/products', { name: 'Cola', pricePiece: 20, barcodes: [COLA] });
  await owner.post('/api/products', { name: 'Juice', pricePiece: 30, barcodes: [JUICE] });
  await owner.post('/api/cash-funds/open', { openAmount: 0, deviceId: owner.deviceId });
  const page = await open.pageOf(owner, '/promotions');

  await page.getByRole('button', { name: 'Create First Promotion' }).click();
  await enter(page.getByLabel('Minimum Quantity'), '3');
  await page.getByText('When buying 3+: ₱18.00 per piece save ₱2.00 each').waitFor();
  await page.keyboard.press('Enter');
  await page.getByText('Buy 3+ → 10% off → ₱18.00 per piece').waitFor();

  // An empty minimum means two pieces, never every single one.
  await page.getByRole('button', { name: 'Edit Cola' }).click();
  await enter(page.getByLabel('Minimum Quantity'), '');
  await page.keyboard.press('Enter');
  await page.getByText('Buy 2+ → 10% off → ₱18.00 per piece').waitFor();

  await page.getByRole('button', { name: '+ New Promotion' }).click();
  await page.getByRole('button', { name: 'Bundle' }).click();
  await page.getByLabel('Bundle name (optional)').fill('Merienda');
  await page.getByRole('combobox', { name: 'Bundle products' }).focus();
  // The product field has the focus, so both scans go into the bundle.
  await scan(page, COLA!, JUICE!);
  // The product of a single promotion has no effect on a bundle.
  await page.getByRole('button', { name: 'Single product' }).click();
  await page.getByRole('button', { name: 'Clear Cola' }).click();
  await page.getByRole('button', { name: 'Bundle', exact: true }).click();
  await page.getByLabel('Discount Type').selectOption('Flat total for the bundle (₱)');
  await enter(page.getByLabel('Flat total for any 2 items'), '40');
  await page.keyboard.press('Enter');
  await page.getByText('Includes: Cola · Juice').waitFor();

  const till = await open.pageOf(owner, '/');
  await till.getByText('● Register Open').waitFor();
  await untilProductsLoaded(till);
  // Three Colas reach the minimum of two: 3 × ₱18.00 = ₱54.00.
  await scan(till, COLA!, COLA!, COLA!);
  await till.getByRole('button', { name: 'Charge ₱54.00' }).waitFor();
  await till.keyboard.press('F6');
  // After F6 the three Colas no longer count, so this pair alone makes the bundle at its flat
  // ₱40.00.
  await scan(till, COLA!, JUICE!);
  await till.getByRole('button', { name: 'Charge ₱40.00' }).waitFor();

  await page.getByRole('button', { name: 'Disable Merienda' }).click();
  await page.getByText('Disabled', { exact: true }).waitFor();
  // The open till reprices its cart without a reload or a new scan. One Cola is below the minimum
  // of two, so the plain prices remain: 20 + 30 = 50.
  await till.getByRole('button', { name: 'Charge ₱50.00' }).waitFor();
  // The disabled bundle stays in the list, with both of its products.
  expect((await owner.get('/api/promotions')).body).toMatchObject([
    { kind: 'single' },
    { bundleProducts: { length: 2 } },
  ]);
});
