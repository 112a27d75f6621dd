/*
 * Drives the stock-take screens in a real browser and checks the outcome on the page or through
 * the API. The tests run in order on one shop, so the products of earlier tests still exist in
 * later ones. The first test relies on running first: it expects exact totals such as "3/3" and a
 * product list of three. Later tests add products with names of their own and open their own
 * session, so they must not assume how many products a session shows.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { enter, type OpenShop, openShop, scan } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('two people can count at the same time, and the differences are committed once', async () => {
  const owner = await open.shop.signedIn();
  for (const [name, stock, barcode] of [
    ['Rice <1kg>', 20, '4801234567876'],
    ['Soap', 5, '4801234567890'],
    ['Vinegar', 8, '4801234567883'],
  ] as const) {
    // At a cost of 10 each, the counts 18, 5 and 9 below differ by −2, 0 and +1. That makes 2
    // adjustments, and without their signs they total 20 + 10 = ₱30.00, as the dialog must say.
    await owner.post('/api/products', { name, stock, costPrice: 10, barcodes: [barcode] });
  }
  const office = await open.pageOf(owner, '/stock-take');
  await office.getByRole('button', { name: '+ Start New Session' }).click();
  await office.getByLabel('Session name').fill('Christmas count');
  await office.getByRole('button', { name: 'Start Session' }).click();
  const count = (name: string) => `Actual count of ${name}`;
  await office.getByLabel(count('Soap')).waitFor();
  const phone = await open.pageOf(await open.shop.signedIn('manager'), new URL(office.url()).pathname, {
    viewport: { width: 390, height: 844 },
  });

  // Start waiting before the click, because a window that opens before anyone listens would be
  // missed.
  const sheet = office.waitForEvent('popup');
  await office.getByRole('button', { name: 'Print Sheet' }).click();
  await (await sheet).getByRole('cell', { name: 'Rice <1kg>' }).waitFor();

  // Enter leads to the next product.
  await enter(office.getByLabel(count('Rice <1kg>')), '18');
  await office.keyboard.press('Enter');
  // These keys go to whichever field has the focus, so the 5 reaches Soap only if Enter moved
  // there. It equals the stock: Soap is counted, but needs no adjustment.
  await office.keyboard.type('5');
  // A scan leads to its own product, and leaves the counts alone.
  await scan(office, '4801234567883');
  await office.getByText('1/3 shown').waitFor();
  // Gives null if no field has the focus, because the active element is then the body, which has
  // no label.
  const focused = () => office.evaluate(() => document.activeElement?.getAttribute('aria-label'));
  expect(await focused()).toBe(count('Vinegar'));
  // After an unknown barcode no field has the focus, so its count cannot replace that of the product before.
  await scan(office, '4801234567999');
  await office.getByText('No product found for "4801234567999".').waitFor();
  expect(await focused()).toBeNull();
  await enter(phone.getByLabel(count('Vinegar')), '9');
  // The manager leaves the page before the count is saved automatically.
  await phone.getByRole('link', { name: 'All sessions' }).click();
  // The list can show 3/3 only if leaving the page sent the 9 that was still unsaved.
  await phone.getByText('3/3 (100%)').waitFor();
  // The office page gets the phone's count without a reload. `exact` keeps longer texts such as
  // "3/3 shown" from matching.
  await office.getByText('3/3', { exact: true }).waitFor();

  await office.getByRole('button', { name: '2. Review & Commit' }).click();
  await office.getByRole('row', { name: 'Rice <1kg> 20 18 −2' }).waitFor();
  await office.getByRole('button', { name: 'Commit 2 adjustments' }).click();
  const question = office.getByRole('dialog', { name: 'Commit 2 variance adjustment(s) totalling ₱30.00?' });
  await question.getByText(/updates stock of \w/).waitFor();
  await question.getByRole('button', { name: 'Commit' }).click();
  await office.getByText(/^Committed on/).waitFor();
  // The stock is 18 by now, but a committed session still shows the figures it was committed with.
  await office.getByRole('row', { name: 'Rice <1kg> 20 18 −2' }).waitFor();
  await office.getByRole('button', { name: '1. Count' }).click();
  expect(await office.getByLabel(count('Soap')).isDisabled()).toBe(true);
  const stocks = (await owner.get('/api/products')).body.map(({ stock }: { stock: number }) => stock);
  // Applied twice, the differences would give 16 and 10 instead of 18 and 9.
  expect(stocks).toEqual([18, 5, 9]);
});

test('a recount that finds the same number counts from now on, even if the next product is scanned at once', async () => {
  const owner = await open.shop.signedIn();
  for (const [name, barcode] of [
    ['Matches', '4801234567845'],
    ['Salt', '4801234567852'],
  ]) {
    await owner.post('/api/products', { name, stock: 5, barcodes: [barcode] });
  }
  const { id } = (await owner.post('/api/stock-take-sessions', { name: 'Counter' })).body;
  // Reads the count that the server has stored, not what the page shows. Counts are keyed by
  // product id, so the name is looked up first.
  const readCount = async () => {
    const { session, products } = (await owner.get(`/api/stock-take-sessions/${id}`)).body;
    return session.counts[products.find(({ name }: { name: string }) => name === 'Matches').id];
  };
  const page = await open.pageOf(owner, `/stock-take/${id}`);
  const matches = page.getByLabel('Actual count of Matches');
  const saved = () => page.waitForResponse((response) => response.request().method() === 'PUT');
  // `saved()` comes first in the list, so it already listens when the typing triggers the save.
  await Promise.all([saved(), enter(matches, '4')]);
  const first = await readCount();
  await scan(page, '4801234567845');
  // Listen now and await after the next scan: the save may be answered while that scan is still
  // running, and a later listener would wait for a response that has already passed.
  const recounted = saved();
  await enter(matches, '4');
  await scan(page, '4801234567852');
  await recounted;
  // The quantity is 4 both times, so only a later `countedAt` proves that the second count was
  // stored.
  expect(await readCount()).toMatchObject({ qty: 4, countedAt: expect.toSatisfy((at) => at > first.countedAt) });
});

test('after Enter, the next number replaces the count, even if a search left only one field', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/products', { name: 'Bleach', stock: 30 });
  const { id } = (await owner.post('/api/stock-take-sessions', { name: 'Shelf and storeroom' })).body;
  const page = await open.pageOf(owner, `/stock-take/${id}`);
  await page.getByLabel('Search products').fill('bleach');
  // The total is left open, because the products of the tests above are in this session too.
  await page.getByText(/^1\/\d+ shown$/).waitFor();
  const bleach = page.getByLabel('Actual count of Bleach');
  await enter(bleach, '12');
  await page.keyboard.press('Enter');
  // Typed without `enter()`, which would select the old count itself and hide a failure. If Enter
  // had left the 12 unselected, the field would hold both numbers, such as "1219". The delay
  // matches the speed at which `enter()` types.
  await page.keyboard.type('19', { delay: 90 });
  expect(await bleach.inputValue()).toBe('19');
});

test('without a connection, counts stay on the screen and nothing can be committed', async () => {
  const owner = await open.shop.signedIn();
  await owner.post('/api/products', { name: 'Candle', stock: 4 });
  const { id } = (await owner.post('/api/stock-take-sessions', { name: 'Back room' })).body;
  const page = await open.pageOf(owner, `/stock-take/${id}`);
  const candles = page.getByLabel('Actual count of Candle');
  await candles.waitFor();
  // Only after the field is there, because the page cannot load its session offline. This cuts off
  // the browser alone; the server keeps running.
  await page.context().setOffline(true);
  await enter(candles, '3');
  await page.getByRole('button', { name: '2. Review & Commit' }).click();
  // The unsent 3 against a stock of 4 already counts as an adjustment. The uncounted products of
  // earlier tests do not.
  await page.getByRole('button', { name: 'Commit 1 adjustment' }).click();
  await page.getByText('Your count is kept here and will be sent again.').waitFor();
  // `count()` does not wait, so this check means something only after the message above has
  // appeared.
  expect(await page.getByRole('dialog').count()).toBe(0);
  await page.context().setOffline(false);
  // Nobody clicks anything here: the warning goes away by itself once the page is online again.
  // Only then does the same button lead to the dialog.
  await page.getByRole('alert').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Commit 1 adjustment' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Commit' }).click();
  await page.getByText(/^Committed on/).waitFor();
});
