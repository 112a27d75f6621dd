import type { Page } from 'playwright-core';
import { openBenchPage } from './browser.ts';
import type { Figure } from './figures.ts';
import type { BenchShop } from './shop.ts';

const ROWS = 2000;

/** Adds products to the shop, so run it after all benchmarks that depend on their number. */
export async function inventoryFigures(shop: BenchShop): Promise<Figure[]> {
  const { page, scriptOf, close } = await openBenchPage(shop, '/inventory');
  const rows = page.getByRole('row');
  await rows.nth(5).waitFor();
  await page.waitForTimeout(1000);
  await page.getByLabel('Search products').focus();
  const keys: number[] = [];
  for (const key of 'coffee 12 no. 3') keys.push(await scriptOf(() => page.keyboard.press(key)));
  const drawn = await rows.count();
  const imported = await importProducts(page);
  const sent = await sendProducts(page);
  await close();
  return [
    {
      name: 'slowest key in the search of 20,000 products',
      took: Math.max(...keys),
      baseline: 0,
      unit: 'ms',
      against: `of script, ${drawn} rows drawn`,
      wanted: '16 ms, 40 rows',
    },
    {
      name: `import of ${ROWS} rows`,
      took: imported,
      baseline: sent,
      unit: 'ms',
      against: 'bare requests of a browser',
      wanted: '2 ×',
    },
  ];
}

async function importProducts(page: Page): Promise<number> {
  const lines = Array.from({ length: ROWS }, (_, row) => `Imported ${row},1`);
  const file = { name: 'list.csv', mimeType: 'text/csv', buffer: Buffer.from(`name,pricePiece\n${lines.join('\n')}`) };
  await page.getByRole('button', { name: 'Import CSV' }).click();
  await page.getByRole('dialog').locator('input[type=file]').setInputFiles(file);
  const start = performance.now();
  await page.getByRole('button', { name: `Import ${ROWS} Products` }).click();
  await page.getByText(`Import complete — ${ROWS} imported.`).waitFor({ timeout: 120_000 });
  return performance.now() - start;
}

/** Sends the same number of products from a page without the app, to compare the import with. */
async function sendProducts(page: Page): Promise<number> {
  await page.goto('/orvek-icon.png');
  return page.evaluate(async (rows) => {
    const start = performance.now();
    const headers = { 'content-type': 'application/json' };
    for (let row = 0; row < rows; row++) {
      const body = JSON.stringify({ name: `Sent ${row}`, pricePiece: 1 });
      await (await fetch('/api/products', { method: 'POST', headers, body })).json();
    }
    return performance.now() - start;
  }, ROWS);
}
