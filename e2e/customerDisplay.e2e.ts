/*
 * Opens the till and the customer display as two pages of one browser context, like two windows of
 * the same terminal, and checks that the display follows the till. The first test goes through one
 * sale in order, from a closed register to the change, and each step relies on the state left by
 * the one before. The second fills the display of an idle terminal with ads.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { enter, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('the customer sees the cart, pays by QR code, and reads the change', async () => {
  const owner = await open.shop.signedIn();
  // E-wallets save the code in the middle of a picture as tall as a phone.
  const saved = await (await open.newPage({ viewport: { width: 1080, height: 2340 } })).screenshot();
  const qrCodeBase64 = `data:image/png;base64,${saved.toString('base64')}`;
  const wallet = { id: 'w', label: 'Store GCash', provider: 'GCash', qrCodeBase64 };
  await owner.put('/api/settings', { storeName: 'Sampaguita Mart', ewalletAccounts: [wallet] });
  await owner.post('/api/products', { name: 'Premium Rice', pricePiece: 54 });

  const till = await open.pageOf(owner, '/');
  const display = await till.context().newPage();
  await display.goto('/customer-display');
  await display.getByRole('heading', { name: 'Sampaguita Mart' }).waitFor();
  await display.getByText('This Terminal is Temporarily Closed').waitFor();
  const ewalletOpenings = [{ accountId: 'w', openAmount: 0 }];
  // Opened only after the display has shown the closed notice, so the display must notice the
  // change without a reload.
  await owner.post('/api/cash-funds/open', { openAmount: 100, ewalletOpenings, deviceId: owner.deviceId });
  await display.getByText('Waiting for items…').waitFor();
  await display.getByText('This Terminal is Temporarily Closed').waitFor({ state: 'detached' });

  await till.getByRole('combobox').fill('rice');
  await till.keyboard.press('Enter');
  await display.getByText('1 × ₱54.00').waitFor();
  // A second tab, opened behind this one, has an empty cart.
  const second = await till.context().newPage();
  // Set before the app loads, so that the tab takes itself for a hidden one from the start.
  await second.addInitScript(() => Object.defineProperty(document, 'hidden', { value: true }));
  await second.goto('/');
  await second.getByText('● Register Open').waitFor();
  // Gives the empty cart of the second tab time to reach the display. Without the pause, the check
  // below could pass too early.
  await second.waitForTimeout(300);
  await display.getByText('1 × ₱54.00').waitFor();
  await second.close();
  await till.keyboard.press('F11');
  const qrCode = display.getByAltText('Store GCash QR code');
  await qrCode.waitFor();
  expect(await qrCode.evaluate(drawnHeight)).toBeGreaterThan(0.85 * 768);
  await till.keyboard.press('Escape');
  await till.keyboard.press('F10');
  await qrCode.waitFor({ state: 'detached' });
  await enter(till.getByLabel('Cash Received'), '100');
  // 100 received for 54 leaves 46 in change.
  await display.getByText('₱46.00').waitFor();
  await till.keyboard.press('Enter');
  await display.getByText('Sale complete').waitFor();
  await display.getByText('₱46.00').waitFor();
});

/** Runs in the page: the height of the whole picture, which may be smaller than its element. */
async function drawnHeight(picture: Element) {
  const image = picture as HTMLImageElement;
  await image.decode();
  // The picture keeps its proportions inside the element. In a box of 200 × 700, a picture of 1080
  // × 2340 is drawn only 433 high, although the element reports 700.
  return Math.min(image.height, (image.width / image.naturalWidth) * image.naturalHeight);
}

test('an owner puts ads on the customer display', async () => {
  const page = await open.pageOf(await open.shop.signedIn(), '/settings');
  await page.getByRole('button', { name: '+ Add Text Ad' }).click();
  await page.getByLabel('Headline — line 1').fill('Buy 1');
  await page.getByRole('button', { name: 'Create' }).click();
  const picture = { name: 'ad.png', mimeType: 'image/png', buffer: await page.screenshot() };
  await page.getByLabel('Image or video for the customer display').setInputFiles(picture);
  await page.getByText('#2').waitFor();
  // The picture was added last, so this moves it ahead of the text ad.
  await page.getByRole('button', { name: 'Move up' }).last().click();
  await page.getByText('Image', { exact: true }).first().waitFor();

  const display = await page.context().newPage();
  // The clock must be replaced before the page loads, so that the timers of the slides run on it
  // and 12 seconds pass at once.
  await display.clock.install();
  await display.goto('/customer-display');
  await display.getByAltText('Orvek POS').first().waitFor();
  for (let slide = 0; slide < 2; slide++) await display.clock.runFor(6000);
  await display.getByAltText('Ad', { exact: true }).waitFor();
});
