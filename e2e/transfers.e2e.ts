/*
 * Follows stock transfers between two branches through the dialogs of the people involved, and
 * compares the result with the stock on the server. Some tests hold back or overtake a request
 * with `page.route`, so that the page acts on something that is out of date at exactly the right
 * moment. The tests share one shop and run in order. The first leaves its transfer received, so
 * later tests find no other transfer waiting for approval.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TestBrowser } from '../src/server/testing.ts';
import { enter, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

/**
 * Looks up the till by its `deviceId`, because the address of the lock needs the id of the
 * device's record. The till must already be in the owner's list of devices; otherwise reading
 * `device.id` throws.
 */
async function lockTo(owner: TestBrowser, till: TestBrowser, branchId: number) {
  const { body } = await owner.get('/api/devices');
  const device = body.find(({ deviceId }: { deviceId: string }) => deviceId === till.deviceId);
  await owner.put(`/api/devices/${device.id}/branch`, { branchId });
}

test('a branch asks for stock, the owner approves, and less arrives than was sent', async () => {
  const owner = await open.shop.signedIn();
  const annex = await open.shop.signedIn('manager');
  const branches = (await owner.get('/api/branches')).body;
  const idOf = (name: string) => branches.find((branch: { name: string }) => branch.name === name).id;
  // 24 pieces make a case, so the 2 cases requested below are 48 pieces, more than the 30 in
  // stock.
  const cola = { name: 'Cola', stock: 30, costPrice: 10, packsPerUnit: 24, wholesaleUnit: 'case' };
  const { id: productId } = (await owner.post('/api/products', cola)).body;
  await lockTo(owner, annex, idOf('Annex'));

  // Delay the response that says to which branch this device is locked, until the dialog is open.
  const page = await open.pageOf(annex, '/');
  // Only a placeholder: the promise runs its callback at once, so `answer` is the real `resolve`
  // before anything can call it.
  let answer = () => {};
  const dialogIsOpen = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Set up on another page before `/transfers` is opened, so that its first request is already
  // held. Once the promise is resolved, later requests pass without delay.
  await page.route('**/api/devices/my-branch-lock', async (route) => {
    await dialogIsOpen;
    await route.continue();
  });
  await page.goto('/transfers');
  await page.getByRole('button', { name: '+ Request Stock' }).click();
  const request = page.getByRole('dialog', { name: 'Request Stock' });
  // Deliberately the wrong branch: the lock, when it arrives, has to replace this choice with
  // Annex.
  await request.getByLabel('To Branch').selectOption('🏪 Main');
  answer();
  await request.getByLabel('To Branch (your branch)').waitFor();
  await request.getByText('This device is locked to this branch.').waitFor();
  expect(await request.getByLabel('To Branch').inputValue()).toBe(String(idOf('Annex')));
  await request.getByLabel('From Branch').selectOption('🏪 Main');
  await request.getByLabel('Logistics / Transporter').fill('Mang Lorenzo');
  await request.getByRole('combobox', { name: 'Add Products' }).fill('cola');
  await page.keyboard.press('Enter');
  await request.getByRole('button', { name: 'Wholesale (per case, ×24)' }).click();
  await enter(request.getByLabel('Qty of Cola'), '2');
  // This is only a warning. The request can still be sent, since the stock may change before the
  // transfer leaves.
  await request.getByText('⚠ Only 30 currently at the source branch').waitFor();
  await request.getByText('= 48 units').waitFor();
  await request.getByRole('button', { name: 'Send Request' }).click();
  await request.waitFor({ state: 'detached' });

  const office = await open.pageOf(owner, '/transfers');
  await office.getByRole('button', { name: 'Approve' }).click();
  // `exact`, because "Send" alone would also match the "+ Send Stock" button.
  await office.getByRole('button', { name: 'Send', exact: true }).click();
  const send = office.getByRole('dialog', { name: 'Send Transfer #1' });
  await send.getByRole('button', { name: 'Confirm Send' }).click();
  // The refusal leaves the dialog open and the transfer unsent, so the same button works after the
  // stock is corrected: 30 + 20 = 50 covers the 48.
  await send.getByText('• Cola: need 48, only 30 at source').waitFor();
  await owner.post('/api/stock-adjustments', { productId, deltaQty: 20, reason: 'correction', branchId: idOf('Main') });
  await send.getByRole('button', { name: 'Confirm Send' }).click();
  await send.waitFor({ state: 'detached' });

  // The other branch's page updates automatically.
  await page.getByRole('button', { name: 'Receive' }).click();
  // The manager types the 2 cases of the request into a field for pieces. The dialog says what would be missing.
  await enter(page.getByLabel('Received of Cola'), '2');
  await page.getByText('Missing: 46 × Cola').waitFor();
  // The cursor is still in the field, so `enter()` selects the 2 first and the 46 replaces it.
  await enter(page.getByLabel('Received of Cola'), '46');
  await page.getByRole('button', { name: 'Confirm Receive' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await page.getByText('1 item · 48 units').click();
  // The amount follows what was sent, 48 × ₱10.00 = ₱480.00, not the 46 that arrived.
  await page.getByRole('row', { name: 'Cola 2 cases (48 units) 46 ₱10.00 ₱480.00', exact: true }).waitFor();
  const { branches: shelves } = (await owner.get(`/api/products/${productId}/branch-stock`)).body;
  // Main keeps 50 − 48 = 2, and Annex gains only the 46 received. The 2 missing pieces are in
  // neither stock.
  expect(shelves).toEqual([
    { branchId: idOf('Main'), stock: 2 },
    { branchId: idOf('Annex'), stock: 46 },
  ]);
});

test('approving a transfer that was cancelled in the meantime says so', async () => {
  const owner = await open.shop.signedIn();
  const [from, to] = (await owner.get('/api/branches')).body;
  const { id: productId } = (await owner.post('/api/products', { name: 'Soap' })).body;
  const items = [{ productId, qtyRequested: 1 }];
  const form = { fromBranchId: from.id, toBranchId: to.id, items, logisticsName: 'Jun' };
  const { id } = (await owner.post('/api/stock-transfers', form)).body;
  const page = await open.pageOf(owner, '/transfers');
  // Cancels the transfer after the click but before the approval reaches the server. Cancelled any
  // earlier, the button might be gone before it could be clicked.
  await page.route('**/approve', async (route) => {
    await owner.post(`/api/stock-transfers/${id}/cancel`);
    await route.continue();
  });
  await page.getByRole('button', { name: 'Approve' }).click();
  await page.getByText('Transfer is cancelled, not proposed — cannot approve.').waitFor();
  await page.getByRole('button', { name: 'OK' }).click();
  // After the refusal the page must show the new state, not offer the same approval again.
  expect(await page.getByRole('button', { name: 'Approve' }).count()).toBe(0);
});

test('a product that the other branch does not sell can be removed from a refused proposal', async () => {
  const owner = await open.shop.signedIn();
  const [from, to] = (await owner.get('/api/branches')).body;
  // Lists only the sending branch, so the receiving branch does not sell the Lantern. The Candle
  // has no such rule and is accepted.
  const branchOverrides = [{ branchId: from.id, mode: 'include' }];
  await owner.post('/api/products', { name: 'Candle' });
  const { id } = (await owner.post('/api/products', { name: 'Lantern' })).body;
  await owner.put(`/api/products/${id}`, { branchOverrides });
  const page = await open.pageOf(owner, '/transfers');
  await page.getByRole('button', { name: '+ Send Stock' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabel('From Branch').selectOption(String(from.id));
  await dialog.getByLabel('To Branch').selectOption(String(to.id));
  await dialog.getByLabel('Logistics / Transporter').fill('Jun');
  for (const name of ['Candle', 'Lantern']) {
    await dialog.getByRole('combobox', { name: 'Add Products' }).fill(name);
    await page.keyboard.press('Enter');
  }
  await dialog.getByRole('button', { name: 'Propose Transfer' }).click();
  // The refusal names the product and keeps the form as it was, so removing that one line is
  // enough to propose the rest.
  await dialog.getByText('• Lantern').waitFor();
  await dialog.getByRole('button', { name: 'Remove Lantern' }).click();
  await dialog.getByRole('button', { name: 'Propose Transfer' }).click();
  await dialog.waitFor({ state: 'detached' });
});
