import { afterAll, beforeAll, expect, test } from 'vitest';
import { purchaseOrderPaymentsTable, userBranchScopesTable } from '../../database/schema/index.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';
import { startTestDevice } from '../testing.ts';

let shop: TestShop;
let admin: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn();
});
afterAll(() => shop.close());

test('deleting business data needs the administrator’s password, and keeps the sales', async () => {
  const { deviceId } = admin;
  await admin.post('/api/cash-funds/open', { openAmount: 100, deviceId });
  const { id: customerId } = (await admin.post('/api/customers', { name: 'Lorna', phone: '0917' })).body;
  const items = [{ productName: 'Rice', quantity: 1, unitPrice: 54, subtotal: 54 }];
  await admin.post('/api/orders', { deviceId, total: 54, paymentMethod: 'credit', customerId, items });

  const purge = (by: TestBrowser, password?: string) => by.post('/api/admin/purge-data', { password });
  expect((await purge(await shop.signedIn('manager'), PASSWORD)).body).toEqual({ error: 'Admin access required.' });
  expect(await purge(admin)).toMatchObject({ status: 400, body: { error: 'Password is required.' } });
  expect(await purge(admin, 'wrong')).toMatchObject({ status: 401 });
  expect((await admin.get('/api/customers')).body).toMatchObject([{ balance: 54 }]);

  // If one table can't be emptied, nothing is deleted.
  await shop.database.run(
    "CREATE TRIGGER full BEFORE DELETE ON cash_funds BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  );
  expect((await purge(admin, PASSWORD)).status).toBe(500);
  expect((await admin.get('/api/customers')).body).toMatchObject([{ balance: 54 }]);
  await shop.database.run('DROP TRIGGER full');

  expect((await purge(admin, PASSWORD)).body).toEqual({ ok: true, salesRecordsPreserved: true });
  expect((await admin.get('/api/customers')).body).toMatchObject([{ balance: 0 }]);
  expect((await admin.get('/api/orders')).body).toHaveLength(1);
  expect((await admin.get('/api/admin/diagnose-dashboard')).body).toMatchObject({
    ordersCountInWindow: 1,
    ordersRevenueInWindow: 54,
  });
  const { body: trail } = await admin.get('/api/audit-log?action=purge');
  expect(trail).toMatchObject([{ entityType: 'tenant', entityId: '2', afterValue: { salesRecordsPreserved: true } }]);
  const csv = await admin.get('/api/audit-log/export.csv');
  expect(csv.body).toMatch(/^Date\/Time,User,Action,Entity Type,Entity ID,Before,After\n.*,purge,tenant,2,,"\{""/);
  expect(csv.headers.get('content-disposition')).toBe('attachment; filename="audit-trail-all-to-now.csv"');
  expect((await (await shop.signedIn('multibranch')).get('/api/audit-log')).status).toBe(403);
});

test('business data cannot be deleted on a phone', async () => {
  const phone = await startTestDevice({ fetchHistory: async () => ({ ok: false, reason: 'no connection' }) });
  const { id } = (await phone.ask('POST', '/cash-funds/open', { openAmount: 100 })).body;
  expect(await phone.ask('POST', '/admin/purge-data', { password: PASSWORD })).toMatchObject({
    status: 501,
    body: { error: expect.stringContaining('web app') },
  });
  expect((await phone.ask('GET', `/cash-funds/${id}`)).body).toMatchObject({ id });
});

test('the diagnosis of the mail settings hides their secrets', async () => {
  await shop.restart({ smtpUrl: 'smtps://mailer@example.com:hunter22@mail.example.com', mailFrom: 'shop@example.com' });
  const { body } = await admin.get('/api/admin/diagnose-email');
  expect(body).toMatchObject({
    configured: true,
    smtpHost: 'mail.example.com',
    smtpPort: 465,
    smtpUser: 'maile…@example.com',
    smtpFrom: 'shop…@example.com',
    smtpPasswordLength: 8,
  });
  expect(body).not.toHaveProperty('testSendOk');
  await shop.restart({ smtpUrl: undefined });
  expect((await admin.get('/api/admin/diagnose-email?test=1')).body).toMatchObject({
    configured: false,
    testSendOk: false,
  });
});

test('people get only the reminders for their role', async () => {
  const [from] = shop.branchIds;
  const expectedDeliveryDate = new Date(Date.now() - 2 * 86_400_000).toISOString();
  const delivery = { supplier: 'Northgate', branchId: from, items: [], expectedDeliveryDate };
  expect((await admin.post('/api/purchase-orders', delivery)).status).toBe(201);
  await admin.post('/api/recurring-bills', { name: 'Rent', category: 'Utilities', amount: 500, dayOfMonth: 1 });
  const told = async (role: 'admin' | 'manager' | 'cashier') =>
    (await (await shop.signedIn(role)).get('/api/notifications')).body.map(({ type }: { type: string }) => type).sort();
  expect(await told('cashier')).toEqual(['po_delivery']);
  expect(await told('manager')).toEqual(['po_delivery', 'recurring_bill']);
});

test('requests and payments remind the people who decide on them, and a rejected payment its cashier', async () => {
  const [branchId] = shop.branchIds;
  const told = async (person: TestBrowser) =>
    (await person.get('/api/notifications')).body
      .filter(({ type }: { type: string }) => /request|payment/.test(type))
      .map(({ title }: { title: string }) => title);
  const cashier = await shop.signedIn('cashier', { branchId, fullName: 'Ana' });
  const overseer = await shop.signedIn('multibranch', { branchId, fullName: 'Olga' });
  const stranger = await shop.signedIn('multibranch');
  const manager = await shop.signedIn('manager');
  await shop.db.insert(userBranchScopesTable).values({ orvekAccountId: 2, userId: overseer.user.id, branchId });
  for (const person of [cashier, overseer]) {
    await person.post('/api/attendance-requests', { type: 'offset', targetDate: '2026-12-28', hoursDecimal: 1 });
  }
  await cashier.post('/api/cash-funds/open', { openAmount: 1000, branchId, deviceId: cashier.deviceId });
  const items = [{ productName: 'Soap', quantity: 60, unitCost: 5, orderMode: 'retail' }];
  const order = (await admin.post('/api/purchase-orders', { supplier: 'Lumbra', branchId, items })).body;
  const path = `/api/purchase-orders/${order.id}/payments`;
  const { payment } = (await cashier.post(path, { amount: 300, method: 'cash' })).body;

  const [hours, money] = ['Ana asks for offset hours', 'Ana paid ₱300.00 to Lumbra'];
  expect((await told(admin)).sort()).toEqual([hours, money, 'Olga asks for offset hours']);
  expect([await told(overseer), await told(manager)]).toEqual([[hours], [money]]);
  expect([await told(stranger), await told(cashier)]).toEqual([[], []]);

  await manager.post(`${path}/${payment.id}/reject`);
  expect([await told(manager), await told(cashier)]).toEqual([[], ['Get ₱300.00 back from Lumbra']]);
  const lastWeek = { deletedAt: new Date(Date.now() - 8 * 86_400_000) };
  await shop.db.update(purchaseOrderPaymentsTable).set(lastWeek);
  expect(await told(cashier)).toEqual([]);
});
