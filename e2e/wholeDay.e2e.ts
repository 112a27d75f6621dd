/*
 * Plays one day of a shop through the browser and checks that its figures agree. The requests at
 * the start create the owner, a cashier, goods, a promotion and a customer. The cashier's page
 * then takes two cash sales, a sale on credit and a debt payment, and closes the drawer short. The
 * owner's page reads the same amounts in the dashboard, the books and the payroll. Each step
 * builds on the sums before it, so a changed price or quantity shifts most of the expected figures
 * below.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PASSWORD } from '../src/server/testing.ts';
import { enter, type OpenShop, openShop, scan } from './support.ts';

const NOODLES = '4800016000028';
const SOAP = '4800016000066';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('a day from the badge to the pay: drawer, dashboard, books and payroll agree', async () => {
  const { shop } = open;
  const owner = await shop.signedIn('admin', { fullName: 'Carmen Cruz' });
  const hired = { createdAt: new Date('2026-01-01'), payType: 'daily', payRate: '600', paySchedule: 'daily' } as const;
  const ana = await shop.signedIn('cashier', { fullName: 'Ana Reyes', barcode: 'BADGE-7', ...hired });
  // The till page opens below with this session. Ended here, it starts at the sign-in form, where
  // the badge is scanned and the password typed.
  await ana.post('/api/auth/logout');
  const goods = { costPrice: 10, stock: 50 };
  const noodles = { ...goods, name: 'Instant Noodles', pricePiece: 15.25, barcodes: [NOODLES] };
  const { body: product } = await owner.post('/api/products', noodles);
  await owner.post('/api/products', { ...goods, name: 'Soap', pricePiece: 25, barcodes: [SOAP] });
  // Five cost 68.625, but the customer pays a whole number of centavos. The totals of the day must add up the paid
  // amounts.
  await owner.post('/api/promotions', { productId: product.id, minQty: 5, discountType: 'percent', discountValue: 10 });
  await owner.post('/api/customers', { name: 'Lorna', phone: '0917 555 0101' });

  const till = await open.pageOf(ana, '/');
  await till.getByText('No clock-ins yet today.').waitFor();
  // The badge was saved as BADGE-7, so this also checks that a scan is matched without regard to
  // case.
  await scan(till, 'badge-7');
  await till.getByText('Welcome, Ana Reyes').waitFor();
  await till.getByLabel('Username').fill(ana.user.username);
  await till.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await till.keyboard.press('Enter');
  await till.getByRole('button', { name: '○ Open Register' }).click();
  await enter(till.getByLabel('Opening Cash'), '1000');
  await till.keyboard.press('Enter');
  await till.getByText('Register opened').waitFor();

  // Five pieces at 15.25 are 76.25, less 10 percent 68.625, charged as 68.63. Two such sales make
  // 137.26, while adding the unrounded amounts would give 137.25.
  for (let customer = 0; customer < 2; customer++) {
    await scan(till, `5*${NOODLES}`);
    await till.getByRole('button', { name: 'Charge ₱68.63' }).click();
    await enter(till.getByLabel('Cash Received'), '100');
    await confirmSale(till);
  }
  // One soap does not reach a promotion. It goes on Lorna's account without cash, so the 25.00
  // counts as a sale but not as money in the drawer.
  await scan(till, SOAP);
  await till.getByRole('button', { name: 'Charge ₱25.00' }).waitFor();
  await till.keyboard.press('F9');
  await till.getByRole('combobox', { name: 'Customer' }).fill('lorna');
  await till.getByRole('option', { name: 'Lorna' }).click();
  await confirmSale(till);

  await till.getByRole('link', { name: 'Customers' }).click();
  await till.getByText('Lorna').click();
  await till.getByRole('button', { name: 'Record Payment' }).click();
  // The button that opens the dialog and the one that confirms it have the same name, so the steps
  // below search only inside the dialog.
  const payment = till.getByRole('dialog');
  await enter(payment.getByLabel('Amount'), '20');
  await payment.getByLabel('Cashier Accepting').selectOption('Ana Reyes (cashier)');
  await payment.getByLabel('Cashier Password').fill(PASSWORD);
  await payment.getByRole('button', { name: 'Record Payment' }).click();
  await till.getByText('Payment of ₱20.00 recorded.').waitFor();
  await till.getByRole('button', { name: 'No Receipt' }).click();

  // The drawer should hold 1,000.00 + 137.26 + 20.00, and 100.01 is missing.
  await till.getByRole('link', { name: 'Sell' }).click();
  await till.getByRole('button', { name: '● Register Open' }).click();
  const close = till.getByRole('dialog', { name: 'Close Register' });
  await close.getByText('₱1,157.26').first().waitFor();
  await close.getByText('+₱20.00 debts paid').waitFor();
  // Counting does not wait for anything to appear. It proves that these lines are absent only
  // because the waits above have already seen the dialog with its figures.
  expect(await close.getByText(/refunds|remittances|by e-wallet/).count()).toBe(0);
  // The counted money is 1,000 + 50 + 5 + 2 × 1 + 0.25 = 1,057.25, which is 100.01 less than the
  // expected 1,157.26.
  for (const [piece, count] of [
    ['₱1,000', '1'],
    ['₱50', '1'],
    ['₱5', '1'],
    ['₱1', '2'],
    ['25¢', '1'],
  ] as const) {
    await enter(close.getByLabel(piece, { exact: true }), count);
  }
  await close.getByText('−₱100.01').first().waitFor();
  await close.getByLabel('Supervisor username').fill(owner.user.username);
  await close.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await close.getByRole('button', { name: 'Verify' }).click();
  await close.getByText('Authorized by').waitFor();
  await close.getByRole('button', { name: 'Close Register (no print)' }).click();
  await till.getByRole('button', { name: '○ Open Register' }).waitFor();

  const office = await open.pageOf(owner, '/dashboard');
  // Goes from a label two elements up, to the part of the page that holds both the label and its
  // amount. A change in the nesting of these elements breaks this.
  const figure = (label: string) => office.getByText(label, { exact: true }).first().locator('../..');
  await figure('Cash Payments').getByText('₱137.26').waitFor();
  await figure('Expected Cash').getByText('₱1,157.26').waitFor();
  // Lorna bought for 25.00 and paid back 20.00.
  await figure('Outstanding (Total)').getByText('₱5.00').waitFor();
  await office.getByRole('link', { name: 'Books' }).click();
  await office.getByRole('tab', { name: 'Sales Book' }).click();
  // Sales are 137.26 in cash and 25.00 on credit. The debt payment of 20.00 must not be added, as
  // its sale is already counted.
  await office.getByRole('row', { name: /^Total.*₱162\.26$/ }).waitFor();

  await office.getByRole('link', { name: 'Attendance' }).click();
  await office.getByRole('tab', { name: 'Requests' }).click();
  // The shortage from closing the register is waiting here. It lowers the pay only after it has
  // been proposed as a deduction and then approved.
  await office.getByRole('button', { name: '→ Propose Deduction' }).click();
  await office.getByRole('dialog').getByRole('button', { name: 'Propose Deduction' }).click();
  await office.getByRole('button', { name: 'Approve', exact: true }).click();
  await office.getByText('Deduction approved').waitFor();
  await office.getByRole('tab', { name: 'Payroll' }).click();
  const payroll = office.getByRole('region', { name: 'Payroll' });
  // One day at 600.00 less the missing 100.01.
  await payroll.getByRole('row', { name: 'Ana Reyes' }).getByText('₱499.99').waitFor();
  // Both products began with 50 pieces: two sales of five noodles leave 40, and one soap leaves
  // 49. The match also fixes the number and order of the products.
  expect((await owner.get('/api/products')).body).toMatchObject([{ stock: 40 }, { stock: 49 }]);
});

/**
 * Confirms the sale and returns only when the closing dialog has left the page, so that the next
 * scan or click does not meet it.
 */
async function confirmSale(till: Page) {
  await till.getByRole('button', { name: 'Confirm Sale' }).click();
  const complete = till.getByRole('dialog', { name: 'Sale Complete!' });
  await complete.waitFor();
  // The cashier reads the change before closing the dialog.
  await till.waitForTimeout(450);
  await till.keyboard.press('Escape');
  await complete.waitFor({ state: 'detached' });
}
