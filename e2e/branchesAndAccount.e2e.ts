import { afterAll, beforeAll, expect, test } from 'vitest';
import { PASSWORD } from '../src/server/testing.ts';
import { enter, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('an owner can add a branch, lock a till to it while the till is in use, and remove the till', async () => {
  const [owner, cashier] = [await open.shop.signedIn(), await open.shop.signedIn('cashier')];
  const till = await open.pageOf(cashier, '/');
  await till
    .getByRole('button', { name: /Open Register/ })
    .first()
    .waitFor();

  const page = await open.pageOf(owner, '/settings');
  const branches = page.getByRole('region', { name: 'Branches / Stores' });
  await branches.getByRole('button', { name: '+ Add Branch' }).click();
  await page.getByLabel('Branch Name').fill('San Roque');
  await page.keyboard.press('Enter');
  await branches.getByRole('cell', { name: 'San Roque', exact: true }).waitFor();

  const devices = page.getByRole('region', { name: 'Devices', exact: true });
  const row = devices.getByRole('listitem').filter({ hasText: cashier.deviceId.slice(0, 8) });
  await row.getByRole('button', { name: 'Name this device' }).click();
  await page.keyboard.type('Front counter');
  await page.keyboard.press('Enter');
  await row.getByText('Front counter').waitFor();
  await row.getByLabel('Lock this device to one branch').selectOption('San Roque');
  await till
    .getByRole('button', { name: /Open Register/ })
    .first()
    .click();
  await till.getByText('This device is locked to San Roque.').waitFor();

  await row.getByRole('button', { name: 'Remove' }).click();
  const question = page.getByRole('dialog', { name: 'Remove this device?' });
  await question.getByText('Front counter').waitFor();
  await question.getByRole('button', { name: 'Remove' }).click();
  await row.waitFor({ state: 'detached' });
  await till.getByText('Sign in with your Orvek account').or(till.getByLabel('Email Address')).first().waitFor();
});

test('a cashier who is moved to another branch opens the register there, unless that branch is inactive', async () => {
  const { shop } = open;
  const [owner, cashier] = [await shop.signedIn(), await shop.signedIn('cashier')];
  const { id } = (await owner.post('/api/branches', { name: 'Market stall' })).body;
  await owner.put(`/api/branches/${id}`, { active: false });
  const page = await open.pageOf(cashier, '/');
  const opener = page.getByRole('button', { name: /Open Register/ }).first();
  await opener.waitFor();
  await owner.put(`/api/users/${cashier.user.id}`, { branchId: id });
  const dialog = page.getByRole('dialog', { name: 'Open Register' });
  await expect
    .poll(async () => {
      await opener.click();
      const text = await dialog.innerText();
      await page.keyboard.press('Escape');
      return text;
    })
    .toContain('Market stall is inactive. An admin must make it active, or assign you to another branch.');

  await owner.put(`/api/branches/${id}`, { active: true });
  await opener.click();
  await enter(dialog.getByLabel(/Opening Cash/), '500');
  await page.keyboard.press('Enter');
  await page.getByText('Register opened').waitFor();
});

test('an owner can export all data', async () => {
  const page = await open.pageOf(await open.shop.signedIn(), '/settings');
  const download = page.waitForEvent('download');
  await page.getByRole('button', { name: 'Export Everything (ZIP)' }).click();
  expect((await download).suggestedFilename()).toMatch(/^orvek-export-.*\.zip$/);
  await page.getByText('✓ Downloaded orvek-export-').waitFor();
});

test('an owner can delete the account and register again with the same email', async () => {
  const email = 'dina@example.com';
  const owner = open.shop.browser();
  const account = { email, password: PASSWORD, fullName: 'Dina', businessName: 'Dina’s' };
  const { posAdminUsername: username, posAdminPassword: password } = (await owner.post('/api/orvek/register', account))
    .body;
  await owner.post('/api/auth/login', { username, password });
  await owner.post('/api/orvek/account/mark-welcome-seen');
  const page = await open.pageOf(owner, '/settings');
  // Mark this browser as one on which somebody has signed in to the account.
  await page.evaluate(() => localStorage.setItem('orvek_bound', '1'));
  await page.getByRole('tab', { name: 'Delete Account' }).click();
  await page.getByLabel(`Type your email ${email} to confirm`).fill(email);
  await page.getByLabel('Orvek Account Password').fill('wrong');
  const act = page.getByRole('button', { name: 'Permanently Delete Account' });
  await act.click();
  await act.last().click();
  await page.getByText('The current password is wrong.').waitFor();
  await page.keyboard.press('Escape');
  await page.getByLabel('Orvek Account Password').fill(PASSWORD);
  await act.click();
  await act.last().click();
  await page.waitForURL('/');
  await page.getByRole('button', { name: 'No account yet? Create one' }).waitFor();
  expect((await open.shop.browser().post('/api/orvek/register', account)).status).toBe(201);
});
