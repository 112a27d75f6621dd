import type { Page } from 'playwright-core';
import { openPhone } from '../e2e/support.ts';
import { scriptMeter } from './browser.ts';
import type { Figure } from './figures.ts';
import { LARGE_SHOP } from './largeShop.ts';
import type { BenchShop } from './shop.ts';

/** The till on a phone, with the data of the large shop and without a connection. */
export async function phoneFigures({ server }: BenchShop): Promise<Figure[]> {
  const phone = await openPhone(server.phoneUrl);
  const { context, page } = phone;
  try {
    const email = page.getByLabel('Email Address');
    await email.waitFor();
    const firstStart = await sinceNavigation(page);
    await email.fill(LARGE_SHOP.email);
    await page.getByLabel('Password', { exact: true }).fill(LARGE_SHOP.password);
    await page.getByRole('button', { name: 'Sign In with Orvek' }).click();
    const pulling = performance.now();
    await page.waitForFunction(() => globalThis.__orvekOffline?.getPullState().canSell, null, { timeout: 130_000 });
    const firstSale = performance.now() - pulling;
    await page.waitForFunction(() => globalThis.__orvekOffline?.getPullState().lastSyncedAt, null, {
      timeout: 130_000,
    });
    const firstPull = performance.now() - pulling;

    await page.getByLabel('Username').fill('admin');
    await page.getByLabel('Password', { exact: true }).fill(LARGE_SHOP.password);
    await page.keyboard.press('Enter');
    await page.getByText('Cart is empty').waitFor();
    await context.setOffline(true);
    const reopened: number[] = [];
    for (let run = 0; run < 5; run++) {
      await page.reload();
      await page.getByPlaceholder('Search or scan').fill('no. 19999');
      await page.getByRole('option', { name: 'no. 19999' }).waitFor();
      reopened.push(await sinceNavigation(page));
    }

    const scriptOf = await scriptMeter(page);
    await page.getByPlaceholder('Search or scan').fill('');
    const keys: number[] = [];
    for (const key of 'coffee 12 no. 3') keys.push(await scriptOf(() => page.keyboard.press(key)));

    const against = 'on this machine';
    return [
      {
        name: 'first start, nothing stored yet',
        took: firstStart,
        baseline: 0,
        unit: 'ms',
        against,
        wanted: '4000 ms',
      },
      { name: 'from binding to selling', took: firstSale, baseline: 0, unit: 'ms', against, wanted: '20000 ms' },
      { name: 'first pull of the large shop', took: firstPull, baseline: 0, unit: 'ms', against, wanted: '60000 ms' },
      {
        name: 'opening again until one of 20,000 products is found',
        took: middle(reopened),
        baseline: 0,
        unit: 'ms',
        against: 'without a connection',
        wanted: '2000 ms',
      },
      {
        name: 'slowest key in the search of the till',
        took: Math.max(...keys),
        baseline: 0,
        unit: 'ms',
        against: 'of script',
        wanted: '16 ms',
      },
      {
        name: 'sale of five lines',
        took: middle(await sell(page, 40)),
        baseline: 0,
        unit: 'ms',
        against: 'without a connection',
        wanted: '150 ms',
      },
    ];
  } finally {
    await phone.close();
  }
}

const sinceNavigation = (page: Page) => page.evaluate(() => performance.now());

const middle = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN;

/** Sells through the engine in the page, as the till does, and returns the time of each sale. */
async function sell(page: Page, sales: number): Promise<number[]> {
  await post(page, '/api/cash-funds/open', { openAmount: 1000 });
  const times: number[] = [];
  for (let sale = 0; sale < sales; sale++) {
    const items = Array.from({ length: 5 }, (_, line) => {
      const number = sale * 5 + line + 1;
      const productSyncId = `product-${number}`;
      return { productSyncId, productName: `Product ${number}`, quantity: 1, unitPrice: 10, subtotal: 10 };
    });
    const body = { syncId: crypto.randomUUID(), items, total: 50, cashReceived: 50, changeDue: 0 };
    times.push(await post(page, '/api/orders', body));
  }
  return times;
}

/** Returns the time from the request to the response, measured in the page. */
async function post(page: Page, path: string, body: object): Promise<number> {
  const { status, text, took } = await page.evaluate(
    async ([path, body]) => {
      const deviceId = localStorage.getItem('orvek.deviceId') ?? '';
      const headers = { 'content-type': 'application/json', 'x-orvek-device-id': deviceId };
      const start = performance.now();
      const response = await fetch(path, { method: 'POST', headers, body: JSON.stringify({ deviceId, ...body }) });
      const text = await response.text();
      return { status: response.status, text, took: performance.now() - start };
    },
    [path, body] as const,
  );
  if (status !== 201) throw new Error(`${path} answered ${status}: ${text}`);
  return took;
}
