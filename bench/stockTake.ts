import { openBenchPage } from './browser.ts';
import type { Figure } from './figures.ts';
import { type BenchShop, openBareServer } from './shop.ts';

const COUNTED = 5000;

export async function stockTakeFigures(shop: BenchShop): Promise<Figure[]> {
  const { ask, server } = shop;
  const { id } = JSON.parse((await ask('POST', '/api/stock-take-sessions', { name: 'Bench' })).text);
  const { products } = JSON.parse((await ask('GET', `/api/stock-take-sessions/${id}`)).text);
  const counted: { id: number; stock: string }[] = products.slice(0, COUNTED);
  const counts = Object.fromEntries(counted.map(({ id, stock }) => [id, Number(stock) + 1]));
  await ask('PUT', `/api/stock-take-sessions/${id}/counts`, { counts });
  const key = await typeCount(shop, id);
  const took = await timeOf(() => ask('POST', `/api/stock-take-sessions/${id}/commit`));

  const bare = await openBareServer(() =>
    server.database.withTransaction(async (tx) => {
      for (const [at, { id }] of counted.entries()) {
        await tx.run(
          `INSERT INTO stock_adjustments (id, sync_id, orvek_account_id, product_id, delta_qty, reason)
           VALUES (?, ?, 2, ?, 1, 'stock_take')`,
          [6e9 + at, crypto.randomUUID(), id],
        );
        await tx.run('UPDATE products SET stock = stock + 1 WHERE id = ?', [id]);
        await tx.run(
          'UPDATE product_branch_stock SET stock = stock + 1 WHERE orvek_account_id = 2 AND product_id = ?',
          [id],
        );
      }
    }),
  );
  const baseline = await timeOf(() => bare.ask('POST', '/', {}));
  bare.close();
  return [
    {
      name: `commit of ${COUNTED} counted products`,
      took,
      baseline,
      unit: 'ms',
      against: 'its bare statements',
      wanted: '3 ×',
    },
    {
      name: `slowest key of a count among ${products.length} products`,
      took: key.script,
      baseline: 0,
      unit: 'ms',
      against: `of script, ${key.rows} row redrawn`,
      wanted: '16 ms, 1 row',
    },
  ];
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function typeCount(shop: BenchShop, id: number): Promise<{ script: number; rows: number }> {
  const { page, scriptOf, close } = await openBenchPage(shop, `/stock-take/${id}`);
  const field = page.getByLabel(/^Actual count of/).nth(3);
  await field.click();
  await page.waitForTimeout(1000);
  await page.evaluate(() => {
    const rows = new Set<Element | null | undefined>();
    Object.assign(window, { rows });
    const observer = new MutationObserver((changes) => {
      for (const { target } of changes)
        rows.add((target instanceof Element ? target : target.parentElement)?.closest('tr'));
    });
    observer.observe(document.querySelector('tbody')!, {
      subtree: true,
      childList: true,
      characterData: true,
      attributes: true,
    });
  });
  const keys: number[] = [];
  for (const key of '1234') keys.push(await scriptOf(() => page.keyboard.press(key)));
  const rows = await page.evaluate(() => (window as unknown as { rows: Set<unknown> }).rows.size);
  await close();
  return { script: Math.max(...keys), rows };
}
