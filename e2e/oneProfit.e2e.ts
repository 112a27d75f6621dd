/*
 * Checks that several screens and a printed report agree on the profit, and that it equals a sum
 * made without them. The setup sends the same purchases, sales and refund to two branches, with a
 * different transport expense in each. After each accepted request it books the effect in the
 * Ledger of that branch. The test then looks for the ledgers' profit on the pages, so the setup
 * must be complete before it runs.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { calendarAt } from '../src/domain/dates.ts';
import type { TestBrowser } from '../src/server/testing.ts';
import { type OpenShop, openShop } from './support.ts';

const COST = 10;

/**
 * The money and the bottles of a branch, which this test adds up itself. Both begin at 0, so their value at the end is
 * the profit.
 */
class Ledger {
  money = 0;
  bottles = 0;
  get profit() {
    // Bottles on hand count at cost, so a purchase at cost leaves the profit as it is.
    return this.money + this.bottles * COST;
  }
}

let open: OpenShop;
let owner: TestBrowser;
const [main, second] = [new Ledger(), new Ledger()];
beforeAll(async () => {
  open = await openShop();
  const { shop } = open;
  owner = await shop.signedIn();
  const other = await shop.browser().signIn('owner2@example.com', owner.user.username);
  const { body: bottle } = await owner.post('/api/products', {
    name: 'Cola',
    pricePiece: 15,
    costPrice: COST,
    stock: 0,
  });

  for (const [ledger, till, branchId] of [
    [main, owner, shop.branchIds[0]],
    [second, other, shop.branchIds[1]],
  ] as const) {
    // Stops the setup at the first refused request and shows the server's answer, so that the
    // ledger never books something that was not stored.
    const done = async (path: string, body: object) => {
      const answer = await till.post(path, { deviceId: till.deviceId, ...body });
      expect(answer.status, JSON.stringify(answer.body)).toBeLessThan(300);
      return answer.body;
    };
    const { id: register } = await done('/api/cash-funds/open', { openAmount: 5000, branchId });
    const spend = async (amount: number, category: string) => {
      await done(`/api/cash-funds/${register}/expense`, { amount, category, salesInvoiceNumber: '0' });
      ledger.money -= amount;
    };
    const sell = async (quantity: number, { discount = 0, empties = 0 } = {}) => {
      // For 10 bottles with a discount of 20 and empties of 30, the subtotal is 150 and the total
      // 100.
      const [subtotal, total] = [quantity * 15, quantity * 15 - discount - empties];
      const line = {
        productId: bottle.id,
        productSyncId: bottle.syncId,
        productName: 'Cola',
        quantity,
        unitPrice: 15,
        costPrice: COST,
      };
      // Returned empties are a negative deposit, since the shop gives that money back.
      const items = [{ ...line, subtotal, depositAmount: -empties }];
      ledger.money += total;
      ledger.bottles -= quantity;
      return done('/api/orders', { items, subtotal, discountTotal: discount, total, cashReceived: total });
    };

    // ₱1,000 pays for 100 bottles at COST. The bottles are added in the ledger alone.
    await spend(1000, 'Inventory');
    ledger.bottles += 100;
    await sell(40);
    await sell(10, { discount: 20, empties: 30 });
    const { id, items } = await sell(4);
    const back = { items: [{ orderItemId: items[0].id, qty: 3 }], refundMethod: 'cash' };
    const { refundedValue } = await done(`/api/orders/${id}/refund`, back);
    // This amount comes from the server's answer. For 3 bottles at ₱15 it is 45.
    ledger.money -= refundedValue;
    ledger.bottles += 3;
    await spend(branchId === shop.branchIds[0] ? 80 : 35.5, 'Transport');
  }
});
afterAll(() => open.close());

/**
 * Goes from the label up two levels and looks for the exact amount inside that element, so the
 * same amount elsewhere on the page does not count.
 */
const figure = (page: Page, name: string, amount: string) =>
  page.getByText(name, { exact: true }).first().locator('../..').getByText(amount, { exact: true }).first().waitFor();

test('dashboard, reports, books and printed reports show the same profit, and it is what the shop has gained', async () => {
  const peso = (amount: number) => `₱${amount.toFixed(2)}`;
  const profit = peso(main.profit + second.profit);
  // The first ledger ends with −₱365 and 100 − 40 − 10 − 4 + 3 = 49 bottles: −365 + 490 = 125. The
  // second spent 44.50 less on transport, which gives 169.50.
  expect([main.profit, second.profit]).toEqual([125, 169.5]);

  const dashboard = await open.pageOf(owner, '/dashboard');
  await figure(dashboard, 'Net Profit', profit);
  await dashboard.getByLabel('Branch').selectOption(String(open.shop.branchIds[1]));
  await figure(dashboard, 'Net Profit', peso(second.profit));
  await dashboard.getByLabel('Branch').selectOption('');
  await dashboard.getByRole('button', { name: 'Monthly Report' }).click();
  await dashboard.getByLabel('Year').selectOption(String(calendarAt().year));
  await dashboard.getByLabel('Month', { exact: true }).selectOption(String(calendarAt().month));
  await dashboard.getByRole('button', { name: 'Generate & Print' }).click();
  const paper = dashboard.locator('iframe').last().contentFrame();
  await paper.getByText('= Net Profit').locator('..').getByText(profit).waitFor();
  // One purchase of ₱1,000 for each of the two branches.
  await paper.getByText('STOCK BOUGHT (IN COST OF GOODS) · 2 ENTRIES · −₱2,000.00').waitFor({ state: 'attached' });

  await figure(await open.pageOf(owner, '/reports'), 'Net Profit', profit);

  const books = await open.pageOf(owner, '/books');
  await figure(books, 'Net Income', profit);
  // Each branch sold 54 bottles at ₱15, which is 810, so both together make 1,620. The other lines
  // are twice 20, 45, 30 and 1,000.
  for (const [line, amount] of [
    ['Gross sales', '₱1,620.00'],
    ['Discounts', '–₱40.00'],
    ['Refunds', '–₱90.00'],
    ['Empties returned', '–₱60.00'],
    ['Stock bought (in cost of goods)', '₱2,000.00'],
  ] as const) {
    await figure(books, line, amount);
  }
});
