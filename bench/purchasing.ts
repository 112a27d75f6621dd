import { openBenchPage } from './browser.ts';
import { type Figure, median } from './figures.ts';
import { type BenchShop, openBareServer } from './shop.ts';

const LINES = 200;
const RUNS = 30;
const PRODUCTS = Array.from({ length: LINES }, (_, at) => at + 1);

/** The purchases of almost two years, and a large delivery. */
export async function purchasingFigures(shop: BenchShop): Promise<Figure[]> {
  return [...(await listsOfOrders(shop)), await largeDelivery(shop), ...(await screen(shop))];
}

/** How much script it takes to show all orders, and to open the form for a new one. */
async function screen(shop: BenchShop): Promise<Figure[]> {
  const { page, scriptOf, close } = await openBenchPage(shop, '/purchases');
  const showAll = page.getByRole('button', { name: /^All \d/ });
  await showAll.waitFor();
  await page.waitForTimeout(1000);
  const all = await scriptOf(() => showAll.click());
  const drawn = await page.getByRole('article').count();
  const form = await scriptOf(async () => {
    await page.getByRole('button', { name: '+ New PO' }).click();
    await page.getByLabel('Add a product').focus();
  });
  await close();
  const figure = { baseline: 0, unit: 'ms' } as const;
  return [
    { ...figure, name: 'all purchase orders', took: all, against: `of script, ${drawn} drawn`, wanted: '50 ms, 20' },
    { ...figure, name: 'new order with 20,000 products', took: form, against: 'of script', wanted: '100 ms' },
  ];
}

/** The list of orders with all fields, and the brief one, which the screen fetches again after changes. */
async function listsOfOrders({ server, ask }: BenchShop): Promise<Figure[]> {
  const bare = await openBareServer(async () => [
    await server.database.all('SELECT * FROM purchase_orders WHERE orvek_account_id = 2 ORDER BY created_at'),
    await server.database.all(
      'SELECT po_id, paid_by_name, max(paid_at) FROM purchase_order_payments WHERE orvek_account_id = 2 GROUP BY po_id',
    ),
  ]);
  const whole = await median(() => ask('GET', '/api/purchase-orders'), 15);
  const brief = await median(() => ask('GET', '/api/purchase-orders?brief=true'), 15);
  const baseline = await median(() => bare.ask('GET', '/'), 15);
  bare.close();
  const figure = { baseline, unit: 'ms', against: 'two bare statements over HTTP' } as const;
  return [
    { ...figure, name: 'list of 6,500 purchase orders', took: whole, wanted: '2 ×' },
    { ...figure, name: 'the same as the screen shows it', took: brief, wanted: '0.3 ×' },
  ];
}

async function largeDelivery({ server, ask }: BenchShop): Promise<Figure> {
  const line = { productName: 'Product', orderMode: 'retail', quantity: 10, unitCost: 8 };
  const items = PRODUCTS.map((productId) => ({ ...line, productId }));
  // An order stores its deliveries, so each run receives an order of its own.
  const orders: number[] = [];
  while (orders.length < 2 * RUNS) {
    const { text } = await ask('POST', '/api/purchase-orders', { supplier: 'Supplier 1', items });
    orders.push(JSON.parse(text).id);
  }
  const receivedItems = items.map((item) => ({ ...item, receivedQty: 10 }));
  const receive = (run: number) =>
    ask('POST', `/api/purchase-orders/${orders[run]}/receive`, { receivedItems, markComplete: false });

  const bare = await openBareServer(() =>
    server.database.withTransaction(async (tx) => {
      for (const id of PRODUCTS) {
        await tx.run('UPDATE products SET stock = stock + 10, updated_at = updated_at + 1 WHERE id = ?', [id]);
        await tx.run('UPDATE product_branch_stock SET stock = stock + 10 WHERE product_id = ? AND branch_id = 1', [id]);
        await tx.run('UPDATE products SET cost_price = cost_price + 1, last_received_at = ? WHERE id = ?', [0, id]);
      }
      const text = 'UPDATE purchase_orders SET received_items = ?, updated_at = updated_at + 1 WHERE id = ?';
      await tx.run(text, [JSON.stringify(receivedItems), orders[0]]);
    }),
  );
  const took = await median(receive, RUNS);
  const baseline = await median(() => bare.ask('POST', '/'), RUNS);
  bare.close();
  return {
    name: `delivery of ${LINES} lines`,
    took,
    baseline,
    unit: 'ms',
    against: 'its bare statements over HTTP',
    wanted: '3 ×',
  };
}
