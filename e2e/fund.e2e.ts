/*
 * Follows the balance of the store fund through entries made by hand and one that a register
 * causes. An owner opens a register, adds money to the fund, moves some of it to the register,
 * overdraws the fund and deletes the automatic entry again. The steps build on one another: 5,000
 * − 1,200 = 3,800, then − 4,000 = −200, and without the 1,200 it is 1,000.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { formatLocalDate } from '../src/domain/dates.ts';
import { enter, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('the store fund takes entries by hand, and shows automatically what registers take from it', async () => {
  const owner = await open.shop.signedIn();
  const { body: fund } = await owner.post('/api/cash-funds/open', { openAmount: 0, deviceId: owner.deviceId });
  const page = await open.pageOf(owner, '/fund');
  await page.getByText('No entries in this range.').waitFor();
  await page.getByRole('button', { name: 'Add one' }).click();
  // Some people type only two digits of the year.
  const [year = '', month = '', day = ''] = formatLocalDate().split('-');
  // Types month, day and two digits of the year, for example 122426 for 2026-12-24. The short
  // pause between the keys lets the field move from one part to the next.
  const typeToday = async () => {
    await page.getByLabel('Date').focus();
    await page.keyboard.type(month + day + year.slice(2), { delay: 90 });
  };
  await typeToday();
  await page.getByLabel('Description').fill('Owner top-up');
  await enter(page.getByLabel('Amount'), '5000');
  // A double click must still save one entry.
  await page.getByRole('button', { name: 'Save Entry' }).dblclick();
  await page.getByText('1 entry').waitFor();

  // What a register takes from the fund appears at once, without a reload.
  await owner.post(`/api/cash-funds/${fund.id}/adjust`, { amount: 1200, reason: 'Change fund' });
  // The locator is looked up anew at each use, so it still finds the row after other entries have
  // been added.
  const payIn = page.getByRole('row', { name: 'Change fund' });
  await payIn.getByText('auto').waitFor();
  await page.getByText('2 entries').waitFor();
  expect(await payIn.innerText()).toContain('₱3,800.00');

  await page.getByRole('button', { name: '+ Add Entry' }).click();
  await page.getByRole('button', { name: 'Cash OUT −' }).click();
  await enter(page.getByLabel('Amount'), '4000');
  await typeToday();
  await page.keyboard.press('Enter');
  await page.getByText('3 entries').waitFor();
  await page.getByText('fund is overdrawn').waitFor();
  // Deleting the automatic entry gives the ₱1,200.00 back to the fund, which lifts it from −200 to
  // 1,000.
  await payIn.getByRole('button', { name: 'Delete entry' }).click();
  await page.getByText('This was auto-posted.').waitFor();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await page.getByText('fund is healthy').waitFor();
  expect((await owner.get('/api/fund/balance')).body).toEqual({ balance: 1000 });
});
