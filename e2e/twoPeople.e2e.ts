/*
 * Checks what happens when two members of staff change the same record, one of them on a screen
 * that is out of date. The owner and the manager are signed in once and shared by the tests. The
 * first test relies on live updates between two open pages. The others silence the page's
 * WebSocket, change the record through the manager's API calls, and then save on the page, so the
 * outcome depends on the save alone.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TestBrowser } from '../src/server/testing.ts';
import { enter, type OpenShop, openShop } from './support.ts';

let open: OpenShop;
let owner: TestBrowser;
let manager: TestBrowser;
// The order matters: people can sign in only once the shop is running.
beforeAll(async () => {
  open = await openShop();
  owner = await open.shop.signedIn();
  manager = await open.shop.signedIn('manager');
});
afterAll(() => open.close());

test('two people can edit a customer at the same time, and an edit of a deleted customer is refused', async () => {
  await owner.post('/api/customers', { name: 'Aling Nena', phone: '0916' });
  const [one, other] = await Promise.all([owner, manager].map((staff) => open.pageOf(staff, '/customers')));
  for (const page of [one!, other!]) {
    await page.getByText('Aling Nena').click();
    await page.getByRole('button', { name: 'Edit' }).click();
  }
  // Left unsaved while the other person saves a different field of the same customer.
  await one!.getByLabel('Address').fill('12 Mabini St');
  await enter(other!.getByLabel('Credit Limit'), '500');
  await other!.getByRole('button', { name: 'Save' }).click();
  // The open form takes over the new limit, although it has an unsaved address. Without that,
  // saving it could put the old limit back.
  await expect.poll(() => one!.getByLabel('Credit Limit').inputValue()).toBe('500');
  await one!.getByRole('button', { name: 'Save' }).click();
  await one!.getByText('Address: 12 Mabini St').waitFor();
  const [customer] = (await owner.get('/api/customers')).body;
  expect(customer).toMatchObject({ address: '12 Mabini St', creditLimit: 500 });

  await one!.getByRole('button', { name: 'Edit' }).click();
  // Again unsaved, so the deletion arrives while this form is open with work in it.
  await one!.getByLabel('Notes').fill('Pays on Fridays');
  await other!.getByRole('button', { name: 'Delete' }).click();
  await other!.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await one!.getByText('This customer has been deleted.').waitFor();
  // The form stays usable after the notice, so the server has to refuse the save, and the dialog
  // has to show why.
  await one!.getByRole('button', { name: 'Save' }).click();
  await one!.getByRole('dialog').getByText('Customer has already been deleted').waitFor();
});

test('saving a supplier keeps changes that the screen has not received yet', async () => {
  const { body: supplier } = await owner.post('/api/suppliers', { companyName: 'Sari Trading', leadTimeDays: 3 });
  const page = await open.pageOf(owner, '/inventory');
  // Takes over every WebSocket of the page without connecting it to the server, so no live update
  // arrives. It affects only sockets opened afterwards, which is why the page is reloaded.
  await page.routeWebSocket(/./, () => {});
  await page.reload();
  await page.getByRole('button', { name: 'Suppliers' }).click();
  await page.getByRole('button', { name: 'Edit' }).click();
  await page.getByLabel('Contact Person').fill('Mario');
  // The form still shows a lead time of 3 days and no contact details. If Update wrote back
  // everything on the screen, the 7 and the "0917" would be lost.
  await manager.put(`/api/suppliers/${supplier.id}`, { ...supplier, contactDetails: '0917', leadTimeDays: 7 });
  await page.getByRole('button', { name: 'Update' }).click();
  await page.getByRole('dialog', { name: 'Edit Supplier' }).waitFor({ state: 'detached' });
  const [saved] = (await owner.get('/api/suppliers')).body;
  expect(saved).toMatchObject({ contactPerson: 'Mario', contactDetails: '0917', leadTimeDays: 7 });
});

test('saving a list keeps entries that the screen has not received yet', async () => {
  const { body: product } = await owner.post('/api/products', { name: 'Noodles', barcodes: ['1111'] });
  const { body: branch } = await owner.post('/api/branches', { name: 'Second Store' });
  const { body: third } = await owner.post('/api/branches', { name: 'Third Store' });
  const overseer = { fullName: 'Olga', username: 'olga', password: 'secret', role: 'multibranch' };
  const { body: user } = await owner.post('/api/users', { ...overseer, branchScopeIds: [] });
  const { body: settings } = await owner.get('/api/settings');

  const page = await open.pageOf(owner, '/settings');
  await page.routeWebSocket(/./, () => {});
  await page.reload();
  await page.getByLabel('New category').fill('Ice');
  // Adds the category to the list on the screen only; it is stored with Save Settings, after the
  // manager's change.
  await page.getByLabel('New category').press('Enter');
  await manager.put('/api/settings', { expenseCategories: [...settings.expenseCategories, 'Candles'] });
  await page.getByRole('button', { name: 'Save Settings' }).click();
  await page.getByText('✓ Saved!').waitFor();
  const { expenseCategories } = (await owner.get('/api/settings')).body;
  // Both additions survive, first the one from the screen and then the one it had not received.
  expect(expenseCategories).toEqual([...settings.expenseCategories, 'Ice', 'Candles']);

  // The silenced WebSocket stays in force on the following screens, because it belongs to the page
  // and not to the address.
  await page.goto('/inventory');
  await page.getByText('Noodles').first().waitFor();
  await page.getByRole('button', { name: 'Edit' }).first().click();
  // One barcode per line. Both people start from 1111; the page adds 2222 and the manager 3333,
  // and all three must remain.
  await page.getByLabel('Default Barcodes').fill('1111\n2222');
  await manager.put(`/api/products/${product.id}`, { barcodes: ['1111', '3333'] });
  await page.getByRole('button', { name: 'Update' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect((await owner.get(`/api/products/${product.id}`)).body.barcodes).toEqual(['1111', '2222', '3333']);

  await page.goto('/users');
  await page.getByRole('button', { name: 'Edit olga' }).click();
  await page.getByLabel('Second Store').check();
  // Here the two changes start from an empty list: the form has only Second Store ticked and does
  // not know of Third Store.
  await manager.put(`/api/users/${user.id}`, { branchScopeIds: [third.id] });
  await page.getByRole('button', { name: 'Update' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  const staff = (await owner.get('/api/users')).body;
  expect(staff.find(({ id }: { id: number }) => id === user.id).branchScopeIds.sort()).toEqual([branch.id, third.id]);
});

test('an order that was cancelled in the meantime cannot be paid, and the dialog says why', async () => {
  const { body: order } = await owner.post('/api/purchase-orders', {
    supplier: 'Lumbra Mill',
    items: [{ productName: 'Rice', quantity: 10, unitCost: 50 }],
  });
  const page = await open.pageOf(owner, '/purchases');
  // Without live updates, the list goes on offering Pay after the order is cancelled.
  await page.routeWebSocket(/./, () => {});
  await page.reload();
  await page.getByRole('article', { name: 'Lumbra Mill' }).getByRole('button', { name: 'Pay' }).click();
  await manager.patch(`/api/purchase-orders/${order.id}/status`, { status: 'cancelled' });
  // The whole order is still unpaid: 10 × ₱50.00 = ₱500.00.
  const pay = page.getByRole('button', { name: 'Pay ₱500.00' });
  await pay.click();
  // The list shows the cancellation now.
  await expect.poll(() => pay.getAttribute('title')).toBe('Order is cancelled');
  // `getByText` ignores the button's title, so this finds the reason as visible text in the
  // dialog, and only once.
  expect(await page.getByRole('dialog').getByText('Order is cancelled').count()).toBe(1);
});
