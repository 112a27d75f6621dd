/*
 * Checks things that concern the app as a whole and not one screen's figures: guides, licenses,
 * the price check, keyboard focus and emoji fonts. The tests share one shop but sign in separately
 * and open their own pages. The guide test expects an inventory without products, so it has to run
 * before the price check adds two.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenShop, openShop, scan } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('a screen shows its guide once', async () => {
  const page = await open.pageOf(await open.shop.signedIn(), '/inventory', { tours: true });
  await page.getByRole('button', { name: 'Show me around' }).click();
  await page.getByRole('button', { name: 'Next' }).click();
  await page.getByRole('dialog', { name: 'Search & filter' }).waitFor();
  await page.keyboard.press('Escape');

  await page.reload();
  // Waits for the reloaded screen to finish, because count() below reads the number of dialogs at
  // once.
  await page.getByText('No products found').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
});

test('the About page leads to the licenses of everything that the app contains', async () => {
  const page = await open.pageOf(await open.shop.signedIn('cashier'), '/about');
  // Listening has to begin before the click, or the new tab could open unnoticed.
  const opened = page.waitForEvent('popup');
  await page.getByRole('link', { name: 'their licenses' }).click();
  const notices = await (await opened).locator('body').innerText();
  for (const name of ['react-dom', 'Inter, and Noto Emoji', 'Apache-2.0']) expect(notices).toContain(name);
});

test('Check Price takes one scan after the other', async () => {
  const owner = await open.shop.signedIn();
  const soap = { name: 'Soap', pricePiece: 25, barcodes: ['4800016000017'] };
  const sugar = { name: 'Sugar', pricePiece: 52.5, barcodes: ['4800016000024'] };
  for (const product of [soap, sugar]) await owner.post('/api/products', product);
  const page = await open.pageOf(owner, '/customers');
  await page.getByText('No customers yet').waitFor();
  // The shortcut is pressed on the customers screen, so it has to work outside the till.
  await page.keyboard.press('F8');
  const prices = page.getByRole('dialog', { name: 'Check Price' });
  // The keystrokes of a scan need the field to be there first.
  await prices.getByLabel('Product').waitFor();
  for (const { name, barcodes } of [soap, sugar]) {
    // The second scan follows without clearing the field, so it must replace the first product and
    // not add to its barcode.
    await scan(page, barcodes[0]!);
    await prices.getByText(name, { exact: true }).first().waitFor();
  }
  await page.keyboard.press('F8');
  await prices.waitFor({ state: 'detached' });
});

test('on a laptop with an enlarged screen, no bar covers the focused control', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/cash-funds/open', { openAmount: 0, deviceId: owner.deviceId });
  const page = await open.pageOf(owner, '/', { viewport: { width: 1093, height: 505 } });
  // Asks which element is on top at a point 8 pixels from the left edge and 4 above the bottom
  // edge of the focused control. A bar over it gives another element, and a point outside the
  // window gives null, so both count as out of sight.
  const isInSight = () =>
    page.evaluate(() => {
      const { left, bottom } = document.activeElement!.getBoundingClientRect();
      return document.elementFromPoint(left + 8, bottom - 4) === document.activeElement;
    });
  await page.getByRole('button', { name: '● Register Open' }).click();
  const count = page.getByRole('dialog', { name: 'Close Register' });
  await count.getByText('Closing Statement').waitFor();
  // Focus is set one field earlier, and Tab does the real move, so the browser scrolls as it does
  // for somebody at the keyboard.
  await count.getByLabel('₱50', { exact: true }).focus();
  await page.keyboard.press('Tab');
  expect(await count.getByLabel('₱20', { exact: true }).evaluate((field) => field === document.activeElement)).toBe(
    true,
  );
  expect(await isInSight()).toBe(true);

  await page.goto('/settings');
  await page.getByRole('link', { name: 'Users' }).click();
  // Following the link moves the focus a moment later, hence the polling.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('+ Add User');
  await expect.poll(isInSight).toBe(true);
});

// The number is how many fonts the page should have added: none when emoji appear in colour, one
// when they don't.
test.each([
  ['in colours', 0, 'red'],
  ['as an empty box', 1, 'black'],
])('where the system draws an emoji %s, the page adds %i fonts', async (_, fonts, colour) => {
  const page = await open.newPage();
  await page.addInitScript((drawn) => {
    // Replaces text drawing on a canvas with a square of one colour. The page then sees red
    // pixels, as from a coloured emoji, or black ones, as from an empty box.
    CanvasRenderingContext2D.prototype.fillText = function (_, x, y) {
      this.fillStyle = drawn;
      this.fillRect(x, y - 8, 8, 8);
    };
  }, colour);
  await page.goto('/');
  await page.getByLabel('Email Address').waitFor();
  // Yields the faces registered under this family that cover the character, so the list is empty
  // when the page added none.
  const loaded = await page.evaluate(() => document.fonts.load('16px Pictograms', '📱'));
  expect(loaded).toHaveLength(fonts);
});
