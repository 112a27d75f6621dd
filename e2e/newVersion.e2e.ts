/*
 * Checks how browsers get from one version of the pages to the next: an open till, a page whose
 * script is gone, and a phone with a service worker. update builds a changed copy of both page
 * folders in a temporary folder and restarts the shared server with them. The server keeps that
 * version for the tests that follow, so each update uses its own number.
 */
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenShop, openPhone, openShop, scan, untilProductsLoaded } from './support.ts';

const folder = mkdtempSync(join(tmpdir(), 'orvek-versions-'));
let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
// The server may still serve pages from this folder, so it is closed before the folder is removed.
afterAll(async () => {
  await open.close();
  rmSync(folder, { recursive: true });
});

/** Restarts the server with pages that carry this number and that browsers take for a new version. */
async function update(version: number) {
  const [pageDir, phonePageDir] = ['page', 'phone'].map((kind) => {
    const pages = join(folder, `${kind}${version}`);
    cpSync(`dist/${kind}`, pages, { recursive: true });
    const [, script = ''] = /src="\/assets\/(index-[^"]+)"/.exec(readFileSync(join(pages, 'index.html'), 'utf8')) ?? [];
    // A new script name makes the page differ as after a real build. The script is copied, not
    // moved, so the old name still exists in the new folder.
    const renamed = `v${version}${script}`;
    cpSync(join(pages, 'assets', script), join(pages, 'assets', renamed));
    const change = (file: string, from: string | RegExp, to: string) =>
      writeFileSync(join(pages, file), readFileSync(join(pages, file), 'utf8').replace(from, to));
    // The tests read this attribute to see which version is running.
    change('index.html', '<html', `<html data-version="${version}"`);
    change('index.html', script, renamed);
    if (kind === 'phone') {
      // The service worker lists the script by name and index.html by revision. Both must change,
      // or the phone would keep its stored page.
      change('sw.js', script, renamed);
      change('sw.js', /(url:"index\.html",revision:")\w+/, `$1${version}`);
    }
    return pages;
  });
  await open.shop.restart({ pageDir, phonePageDir });
}

test('a till that stays on Sell is offered a new version between two sales', async () => {
  const admin = await open.shop.signedIn();
  await admin.post('/api/products', { name: 'Soap', pricePiece: 25, stock: 100, barcodes: ['4801234567890'] });
  await admin.post('/api/cash-funds/open', { openAmount: 500, deviceId: admin.deviceId });
  const page = await open.pageOf(admin, '/');
  await untilProductsLoaded(page);
  await scan(page, '4801234567890');
  await page.getByText('Cart is empty').waitFor({ state: 'detached' });
  // Starts to listen before the update, because the page's request could otherwise be over before
  // anybody waits for it.
  const read = page.waitForResponse((response) => response.url() === `${open.shop.url}/`);
  await update(1);
  await read;
  const offer = page.getByRole('button', { name: 'New version' });
  // The page has read the new version by now, but a sale is in the cart, so it must not offer it
  // yet.
  expect(await offer.isVisible()).toBe(false);
  await page.keyboard.press('Delete');
  await offer.click();
  await page.locator('[data-version="1"]').waitFor();
});

test('a page whose script was removed by an update reloads automatically', async () => {
  const page = await open.newPage();
  const old = readFileSync('dist/page/index.html', 'utf8').replace(/assets\/index-[^"]+/, 'assets/index-OfBefore.js');
  // Only the first load gets the old page, whose script does not exist. The email field can appear
  // only after a reload that reaches the server.
  await page.route(`${open.shop.url}/`, (route) => route.fulfill({ body: old, contentType: 'text/html' }), {
    times: 1,
  });
  await page.goto('/');
  await page.getByLabel('Email Address').waitFor();
});

test('a phone uses a new version from its second start on', async () => {
  const phone = await openPhone(open.shop.phoneUrl);
  // Once a service worker controls the page, the later starts can come from its stored copy.
  await phone.page.waitForFunction(() => navigator.serviceWorker.controller);
  await update(2);
  await phone.restart();
  // Whether the new version is downloaded. It waits for the next start of the page, or already runs.
  const isCopied = async () => {
    const { waiting } = (await navigator.serviceWorker.getRegistration()) ?? {};
    return !!waiting || document.documentElement.dataset.version === '2';
  };
  // A page that is just reloading makes evaluate fail, which counts as not copied yet.
  await expect.poll(() => phone.page.evaluate(isCopied).catch(() => false)).toBe(true);
  await phone.restart();
  await phone.page.locator('[data-version="2"]').waitFor();
  await phone.close();
});
