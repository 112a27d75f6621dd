import { openBenchPage } from './browser.ts';
import type { Figure } from './figures.ts';
import { type BenchShop, DEVICE } from './shop.ts';

const SALES = 1500;

/** The end of a long day: a register that has sold a lot is closed. */
export async function closeFigures(shop: BenchShop): Promise<Figure[]> {
  await sellAllDay(shop);
  const { page, close } = await openBenchPage(shop, '/');
  try {
    const times: number[] = [];
    for (let run = 0; run < 7; run++) {
      await page.reload();
      await page.getByRole('button', { name: '● Register Open' }).waitFor();
      // The dialogs are loaded after the page.
      await page.waitForLoadState('networkidle');
      times.push(await page.evaluate(untilCounted, `${SALES} orders`));
    }
    return [
      {
        name: 'the close shows what the shift has sold',
        took: times.sort((a, b) => a - b)[3]!,
        baseline: 0,
        unit: 'ms',
        against: `with ${SALES} sales`,
        wanted: '300 ms',
      },
    ];
  } finally {
    await close();
  }
}

async function sellAllDay({ server: { database } }: BenchShop) {
  await database.run(
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${SALES})
     INSERT INTO orders (id, sync_id, orvek_account_id, branch_id, ref_number, total, subtotal, payment_method, cashier_id,
         cashier_name, device_id, created_at, updated_at)
       SELECT 6e9 + i, 'close-' || i, 2, 1, 'CLOSE-' || i, '50', '50', 'cash', 1, 'Bench Admin', '${DEVICE}', ?, ? FROM n`,
    [Date.now(), Date.now()],
  );
}

/** In the page: presses the register's button and waits for the figure. */
async function untilCounted(figure: string): Promise<number> {
  const start = performance.now();
  document.querySelector<HTMLElement>('.register-badge')?.click();
  while (!document.querySelector('[role="dialog"]')?.textContent?.includes(figure)) {
    await new Promise(requestAnimationFrame);
  }
  return performance.now() - start;
}
