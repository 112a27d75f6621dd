import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { formatLocalDate } from '../src/domain/dates.ts';
import type { TestBrowser } from '../src/server/testing.ts';
import { enter, type OpenShop, openShop, scan, scanWith, untilProductsLoaded } from './support.ts';

/** Barcodes that look like the numbers and dates people type. */
const [SOAP, EGGS, RICE] = ['123', '7', '96385074'] as const;
const NAILS = '4.5 kg';

const ENTER = { lastKeys: ['Enter'] } as const;
const TWO_ENTERS = { lastKeys: ['Enter', 'Enter'] } as const;
const TAB = { lastKeys: ['Tab'] } as const;
const SLOW = { msPerKey: 60 };
const STUMBLING = { msHeldUp: 400 };

let open: OpenShop;
let owner: TestBrowser;
beforeAll(async () => {
  open = await openShop();
  owner = await open.shop.signedIn();
  await owner.post('/api/cash-funds/open', { openAmount: 5000, deviceId: owner.deviceId });
  await owner.post('/api/products', { name: 'Soap', pricePiece: 20, stock: 98, barcodes: [SOAP] });
  await owner.post('/api/products', { name: 'Eggs', pricePiece: 9, stock: 98, barcodes: [EGGS] });
  await owner.post('/api/products', { name: 'Rice', pricePiece: 54, stock: 98, barcodes: [RICE] });
  await owner.post('/api/products', { name: 'Nails', pricePiece: 80, stock: 98, barcodes: [NAILS] });
  const { body: product } = await owner.post('/api/products', { name: 'Soda', costPrice: 10 });
  const items = [{ productId: product.id, productName: 'Soda', orderedQty: 5, unitCost: 10 }];
  const { body: order } = await owner.post('/api/purchase-orders', { supplier: 'Mill', items });
  const receivedItems = [{ ...items[0], receivedQty: 5 }];
  await owner.post(`/api/purchase-orders/${order.id}/receive`, { receivedItems, markComplete: false });
  await owner.post('/api/stock-take-sessions', { name: 'Christmas count' });
});
afterAll(() => open.close());

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().click();

/** Where somebody is typing while a scan arrives. */
const places: Record<string, { path: string; go(page: Page): Promise<Locator>; typed: string }> = {
  'the quantity of a stock adjustment': {
    path: '/inventory',
    async go(page) {
      await press(page, /Adjust/);
      return page.getByRole('dialog').getByLabel('Quantity');
    },
    typed: '2',
  },
  'the payment of a supplier': {
    path: '/purchases',
    async go(page) {
      await press(page, /^Pay$/);
      return page.getByRole('dialog').getByLabel('Pay Amount');
    },
    typed: '45',
  },
  'goods taken out of a delivery': {
    path: '/purchases',
    async go(page) {
      await press(page, /^Receive$/);
      return page.getByRole('dialog').getByLabel('Received Soda');
    },
    typed: '-5',
  },
  'the count of a shelf': {
    path: '/stock-take',
    async go(page) {
      await page.getByText('Christmas count').click();
      return page.getByLabel('Actual count of Eggs');
    },
    typed: '498',
  },
  'a fee in the settings': {
    path: '/settings',
    go: async (page) => page.getByLabel('Fee per ₱1,000'),
    typed: '10',
  },
  'the discount of a sale': { path: '/', go: async (page) => page.getByLabel('Disc %'), typed: '5' },
};

test.each([
  ['the quantity of a stock adjustment', SOAP, ENTER],
  ['the quantity of a stock adjustment', EGGS, TAB],
  ['the payment of a supplier', SOAP, TWO_ENTERS],
  ['the payment of a supplier', '1234567', SLOW],
  ['the payment of a supplier', RICE, STUMBLING],
  ['goods taken out of a delivery', SOAP, ENTER],
  ['the count of a shelf', EGGS, ENTER],
  ['a fee in the settings', RICE, TAB],
  ['the discount of a sale', RICE, TAB],
] as const)('%s keeps its value after a scan of %s, %o', async (place, barcode, scanner) => {
  const { path, go, typed } = places[place]!;
  const page = await open.pageOf(owner, path);
  const barcodes = page.waitForResponse('**/short-barcodes');
  const field = await go(page);
  await enter(field, typed);
  await barcodes;
  const dialogs = await page.getByRole('dialog').count();
  await scanWith(scanner, page, barcode);
  await expect.poll(() => field.inputValue()).toBe(typed);
  expect(await page.getByRole('dialog').count()).toBe(dialogs);
  // The field takes typed keys again afterwards.
  await field.press('End');
  await page.keyboard.type('1');
  expect(await field.inputValue()).toBe(`${typed}1`);
});

test('a scan presses no button and changes no chosen day', async () => {
  const page = await open.pageOf(owner, '/inventory');
  const barcodes = page.waitForResponse('**/short-barcodes');
  await press(page, /Adjust/);
  await barcodes;
  const dialog = page.getByRole('dialog');
  await enter(dialog.getByLabel('Quantity'), '2');
  for (const [button, barcode] of [
    ['Record', SOAP],
    // The space in this barcode would press the button.
    ['Cancel', NAILS],
  ] as const) {
    await dialog.getByRole('button', { name: button }).focus();
    await scan(page, barcode);
    await page.getByText('That was a barcode. Nothing was changed.').waitFor();
    expect(await dialog.count()).toBe(1);
  }

  await page.goto('/dashboard');
  await press(page, /^All Transactions/);
  const day = page.getByLabel('Day').first();
  const shown = () => page.getByLabel('From').first().inputValue();
  await enter(day, '2025-12-23');
  await expect.poll(shown).toBe('2025-12-23');
  await day.blur();
  await day.focus();
  await scan(page, RICE);
  await page.getByText('That was a barcode. Nothing was changed.').waitFor();
  expect([await day.inputValue(), await shown()]).toEqual(['2025-12-23', '2025-12-23']);
  // Keys that a person types do change the day.
  await day.blur();
  await day.focus();
  await page.keyboard.type('11');
  await expect.poll(shown).toBe('2025-11-23');
});

test('a fund entry gets the day that was typed, and never one from a scan', async () => {
  // The date field still begins with the month. On Windows, too, its order can differ from the browser's language.
  const page = await open.pageOf(owner, '/fund', { locale: 'en-GB' });
  const today = formatLocalDate();
  const type = (keys: string) => page.keyboard.type(keys, { delay: 90 });
  const save = () => press(page, 'Save Entry');
  const typeWithPause = async (keys: string, rest: string) => {
    await type(keys);
    await page.waitForTimeout(700);
    await type(rest);
  };
  const typeCorrected = (keys: string, rest: string, key = 'Backspace') =>
    type(keys)
      .then(() => page.keyboard.press(key))
      .then(() => type(rest));
  const ways: [enterDay: () => Promise<void>, day: string][] = [
    [() => type('122325\n'), '2025-12-23'],
    [() => type('12222025').then(save), '2025-12-22'],
    [() => type('2/1/2025\n'), '2025-02-01'],
    [() => type('12/3/25').then(save), '2025-12-03'],
    [() => typeCorrected('1/3', '4/2025\n'), '2025-01-04'],
    // After a complete day, Backspace clears the year.
    [() => typeCorrected('12/25', '2025\n'), '2025-12-25'],
    [() => typeCorrected('1/15', '2025\n'), '2025-01-15'],
    [() => typeCorrected('1/16/', '2025\n'), '2025-01-16'],
    // Backspace has cleared the year, so the 6 is not the end of 2026.
    [() => typeCorrected('10/27/2029', '6\n').then(() => type('10/27/2025\n')), '2025-10-27'],
    // A second Enter doesn't save what the first one refused.
    [() => type('31/12/2025\n\n12/31/2025\n'), '2025-12-31'],
    // Somebody corrects the day.
    [() => typeCorrected('10/27/05', '3\n', 'ArrowLeft'), '2005-10-03'],
    // Somebody pauses within the year.
    [() => typeWithPause('11062', '5\n'), '2025-11-06'],
    [() => typeWithPause('05260', '6\n'), '2006-05-26'],
    // Somebody types almost as fast as a scanner.
    [() => scanWith({ lastKeys: [], msPerKey: 65 }, page, '2/5/2025').then(save), '2025-02-05'],
    // Day and year only.
    [() => page.keyboard.press('ArrowRight').then(() => type('1/25\n')), `2025${today.slice(4, 8)}01`],
    // Month and year stay as they are.
    [() => page.keyboard.press('Tab').then(() => type('07\n')), `${today.slice(0, 8)}07`],
    [() => scan(page, RICE).then(save), today],
    [() => scan(page, '1-5-2025').then(save), today],
    [() => scanWith({ ...TAB, ...STUMBLING }, page, RICE).then(save), today],
  ];
  for (const [enterDay] of ways) {
    await press(page, '+ Add Entry');
    const dialog = page.getByRole('dialog');
    await enter(dialog.getByLabel('Amount'), '50');
    await dialog.getByLabel('Date').focus();
    await enterDay();
    await dialog.waitFor({ state: 'detached' });
  }
  const { entries } = (await owner.get('/api/fund/entries')).body;
  const days = entries.map(({ date }: { date: string }) => date);
  expect(days.sort()).toEqual(ways.map(([, day]) => day).sort());
});

test('the 00 key of a number pad is not taken for a scanner', async () => {
  const page = await open.pageOf(owner, '/customers');
  const search = page.getByRole('searchbox').first();
  await search.pressSequentially('0917', { delay: 120 });
  await scanWith({ lastKeys: [] }, page, '00');
  await page.keyboard.type('12345', { delay: 120 });
  await page.keyboard.press('Enter');
  expect(await search.inputValue()).toBe('09170012345');
  await search.fill('');
  await search.pressSequentially('1', { delay: 120 });
  for (const zeros of ['00', '00']) await scanWith({ lastKeys: [] }, page, zeros);
  await scanWith({ msHeldUp: 110, heldUpAfter: 2 }, page, '00');
  expect(await search.inputValue()).toBe('1000000');
});

test('each barcode scanned into a new product gets its own line, whatever key ends the scan', async () => {
  const page = await open.pageOf(owner, '/inventory');
  await press(page, '+ Add Product');
  const field = page.getByRole('dialog').getByLabel('Default Barcodes');
  await field.fill('4800016000028');
  await field.click();
  await scan(page, '555');
  await scanWith(TAB, page, '4800016000011');
  expect(await field.inputValue()).toBe('4800016000028\n555\n4800016000011\n');
});

test('an unknown barcode finds no product whose barcode only contains it', async () => {
  const page = await open.pageOf(owner, '/');
  await untilProductsLoaded(page);
  const unknown = RICE.slice(1, 5);
  const refusal = page.getByText(`No product found for "${unknown}".`);
  await scan(page, unknown);
  await refusal.waitFor();
  await page.getByText(`No products match "${unknown}".`).waitFor();
  // The text in the search still comes from the scan, so Enter must not add a product whose barcode only contains it.
  await page.keyboard.press('Enter');
  await page.getByText('Cart is empty').waitFor();
  // Leading zeros of a barcode make no difference.
  await scan(page, `00${RICE}`);
  await page.getByRole('list', { name: 'Cart' }).getByText('Rice').waitFor();
  await page.keyboard.press('F8');
  await scan(page, unknown);
  await page.getByText('No products match').waitFor();

  await page.goto('/inventory');
  await press(page, 'Report Loss');
  const dialog = page.getByRole('dialog');
  await scan(page, unknown);
  await refusal.waitFor();
  await scan(page, RICE);
  await dialog.getByText('Impact:').first().waitFor();
});

test('a scanner that ends with Tab works at the till, even while a search text is typed', async () => {
  const page = await open.pageOf(owner, '/');
  const cart = page.getByRole('list', { name: 'Cart' });
  await untilProductsLoaded(page);
  await page.getByLabel('Search or scan barcode').fill('hal');
  await scanWith({ ...TAB, ...STUMBLING }, page, RICE);
  await cart.getByText('Rice').waitFor();
  await scanWith(TAB, page, SOAP, EGGS);
  await cart.getByText('Eggs').waitFor();

  // The second click leaves the cursor in the field for the amount.
  await page.getByRole('button', { name: 'Charge ₱83.00' }).dblclick();
  await page.keyboard.type('500');
  await page.keyboard.press('Enter');
  await page.getByText('Sale Complete!').waitFor();
  // For a moment the dialog ignores Enter and clicks, so that a second press of "Confirm Sale" doesn't close it.
  await page.waitForTimeout(450);
  await press(page, /Print Receipt/);
  await page.locator('iframe').waitFor({ state: 'attached' });
  for (let tab = 0; tab < 30; tab++) {
    await page.keyboard.press('Tab');
    expect(await page.evaluate(() => document.activeElement?.tagName)).not.toBe('IFRAME');
  }
});

test('a list that saves at once reacts to typed keys, but not to a scan', async () => {
  const { body: branch } = await owner.post('/api/branches', { name: '4 Corners' });
  await owner.post('/api/branches', { name: `${RICE[0]} Sisters` });
  const page = await open.pageOf(owner, '/settings');
  const saved: unknown[] = [];
  page.on('request', (request) => request.method() === 'PUT' && saved.push(request.postDataJSON()));
  const list = page.getByLabel('Lock this device to one branch').first();
  await list.focus();
  await scan(page, RICE);
  await scanWith({ ...TAB, ...STUMBLING }, page, RICE);
  expect(await list.inputValue()).toBe('');
  // A browser joins keys that are typed within a second to one word.
  await page.waitForTimeout(1000);
  await page.keyboard.press('4', { delay: 90 });
  await expect.poll(() => saved).toEqual([{ branchId: branch.id }]);
});
