import { debtsSql } from '../src/api/customers/debts.ts';
import { openBenchPage } from './browser.ts';
import { type Figure, median } from './figures.ts';
import { type BenchShop, openBareServer } from './shop.ts';

/** Thousands of customers who owe something: in the list, and at the till when one of them buys on credit. */
export async function customerFigures(shop: BenchShop): Promise<Figure[]> {
  const { database } = shop.server;
  const list = await median(() => shop.ask('GET', '/api/customers'), 20);
  const bareList = await openBareServer(async () => [
    await database.all('SELECT * FROM customers WHERE orvek_account_id = 2 ORDER BY name'),
    await database.all(debtsSql(''), [2]),
  ]);
  const rows = await median(() => bareList.ask('GET', '/'), 20);
  bareList.close();
  return [
    {
      name: 'list of 5,000 customers and what they owe',
      took: list,
      baseline: rows,
      unit: 'ms',
      against: 'its bare statements, 60,000 ledger rows',
      wanted: '2 ×',
    },
    await slowestKey(shop),
    await pickerFigure(shop),
  ];
}

async function slowestKey(shop: BenchShop): Promise<Figure> {
  const { page, scriptOf, close } = await openBenchPage(shop, '/customers');
  const list = page.getByRole('grid', { name: 'Customers' });
  await list.getByRole('row').nth(5).waitFor();
  await page.waitForTimeout(1000);
  await page.getByLabel('Search customers').focus();
  const keys: number[] = [];
  for (const key of 'customer 41') keys.push(await scriptOf(() => page.keyboard.press(key)));
  const drawn = await list.getByRole('row').count();
  await close();
  return {
    name: 'slowest key in the search of customers',
    took: Math.max(...keys),
    baseline: 0,
    unit: 'ms',
    against: `of script, ${drawn} rows drawn`,
    wanted: '16 ms, 40 rows',
  };
}

async function pickerFigure(shop: BenchShop): Promise<Figure> {
  const { page, scriptOf, close } = await openBenchPage(shop, '/');
  await page.getByPlaceholder('Search or scan').waitFor();
  await page.waitForTimeout(2000);
  await page.keyboard.type('4800000000001\n');
  await page.getByRole('button', { name: /^Charge ₱[1-9]/ }).waitFor();
  const opening = async (key: string, what: string) => {
    const times: number[] = [];
    for (let run = 0; run < 7; run++) {
      times.push(
        await scriptOf(async () => {
          await page.keyboard.press(key);
          await page.getByRole('dialog', { name: what }).waitFor();
        }),
      );
      if (key === 'F9') await page.getByRole('option').first().waitFor();
      await page.getByRole('button', { name: 'Cancel' }).click();
      await page.getByRole('dialog').waitFor({ state: 'detached' });
    }
    return times.sort((a, b) => a - b)[3] ?? Number.NaN;
  };
  const cash = await opening('F10', 'Cash Payment');
  const credit = await opening('F9', 'Store Credit');
  await close();
  return {
    name: 'opening a payment with 5,000 to pick from',
    took: credit,
    baseline: cash,
    unit: 'ms',
    against: 'of script for cash',
    wanted: '16 ms more',
  };
}
