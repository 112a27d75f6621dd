import { afterAll, beforeAll, expect, test } from 'vitest';
import { ordersTable } from '../../database/schema/index.ts';
import { startTestPhone } from '../../phone/testing.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
let owner: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const draw = (browser: TestBrowser) => browser.post('/api/settings/bir-next-receipt-no');

async function register(deviceId: string, registration: object) {
  const { body } = await owner.get('/api/devices');
  const { id } = body.find((device: { deviceId: string }) => device.deviceId === deviceId);
  expect((await owner.put(`/api/devices/${id}/bir`, registration)).status).toBe(200);
}

const REGISTRATION = { birMin: 'MIN-1', birPtuNumber: 'PTU-1', birSerial: 'SN-1', birValidUntil: '2027-12-31' };

test('fifty invoices at the same time get fifty numbers without a gap', async () => {
  const till = await shop.signedIn('cashier');
  expect((await draw(till)).body.error).toMatch(/^This terminal is not registered/);
  await register(till.deviceId, REGISTRATION);
  expect((await till.get('/api/devices/my-bir-terminal')).body).toEqual({ ...REGISTRATION, active: true });

  const drawn = await Promise.all(Array.from({ length: 50 }, () => draw(till)));
  const numbers = drawn.map(({ body }) => body.counter).sort((a, b) => a - b);
  expect(numbers).toEqual(Array.from({ length: 50 }, (_, at) => at + 1));

  await register(till.deviceId, { active: false });
  expect((await draw(till)).status).toBe(400);
  await register(till.deviceId, { active: true });
  expect((await draw(till)).body).toEqual({ counter: 51, min: 'MIN-1', ptuNumber: 'PTU-1', serial: 'SN-1' });
});

test('only one device takes over the BIR registration that older versions kept in the settings', async () => {
  const [first, second] = [await shop.signedIn('cashier'), await shop.signedIn('cashier')];
  const { database } = shop;
  await owner.get('/api/settings');
  await database.run("UPDATE pos_settings SET bir_min = 'M', bir_ptu_number = 'P', bir_receipt_counter = 57");
  expect((await draw(first)).status).toBe(400);
  await database.run("UPDATE pos_settings SET bir_serial = 'S'");
  // If an administrator has given the number to a device, no other can take it over.
  const given = await shop.signedIn('cashier');
  await register(given.deviceId, { ...REGISTRATION, birMin: 'M' });
  expect((await draw(first)).status).toBe(400);
  await register(given.deviceId, { birMin: null });
  const answers = await Promise.all([draw(first), draw(second)]);
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 400]);
  expect(answers.find(({ status }) => status === 200)?.body).toMatchObject({ counter: 58, min: 'M' });
  const adopter = answers[0]?.status === 200 ? first : second;
  expect((await draw(adopter)).body.counter).toBe(59);
});

test('a phone numbers its invoices without a connection, and never repeats a number', async () => {
  const phone = await startTestPhone(shop.url);
  await phone.ask('POST', '/auth/login', { username: 'admin', password: PASSWORD });
  await register(phone.id, { ...REGISTRATION, birMin: 'MIN-2' });
  await phone.goOnline(true);
  await phone.goOnline(false);
  const number = async () => (await phone.ask('POST', '/settings/bir-next-receipt-no')).counter;
  expect([await number(), await number()]).toEqual([1, 2]);

  await register(phone.id, { birSerial: 'SN-2' });
  await phone.goOnline(true);
  const counter = 'SELECT bir_receipt_counter, bir_serial FROM bir_terminals WHERE device_id = ?';
  for (const { database } of [shop, phone]) expect(await database.all(counter, [phone.id])).toEqual([[2, 'SN-2']]);
  expect(await number()).toBe(3);

  // Another till is given up, and the phone continues its numbers.
  const till = await shop.signedIn('cashier');
  await register(till.deviceId, { ...REGISTRATION, birMin: 'MIN-3' });
  for (let drawn = 0; drawn < 5; drawn++) await draw(till);
  await register(phone.id, { birMin: 'MIN-3' });
  await phone.goOnline(true);
  await phone.goOnline(false);
  expect(await number()).toBe(6);
});

test('a sale has only one invoice number, even if several devices ask for it', async () => {
  const tills = [await shop.signedIn('cashier'), await shop.signedIn('cashier')];
  const [till] = tills as [TestBrowser];
  for (const [at, { deviceId }] of tills.entries()) await register(deviceId, { ...REGISTRATION, birMin: `MIN-T${at}` });
  await till.post('/api/cash-funds/open', { openAmount: 0, deviceId: till.deviceId });
  const phone = await startTestPhone(shop.url);
  await phone.ask('POST', '/auth/login', { username: 'admin', password: PASSWORD });
  await register(phone.id, { ...REGISTRATION, birMin: 'MIN-T2' });
  await phone.ask('POST', '/cash-funds/open', { openAmount: 0, deviceId: phone.id });

  const sale = () => ({
    syncId: crypto.randomUUID(),
    total: 5,
    items: [{ productName: 'Soap', quantity: 1, unitPrice: 5, subtotal: 5 }],
  });
  const { id } = (await till.post('/api/orders', sale())).body;
  const invoice = { receiptTemplate: 'bir_vat' };
  const number = (browser: TestBrowser, id: number) => browser.post(`/api/orders/${id}/invoice`, invoice);
  const answers = await Promise.all([...tills, ...tills].map((browser) => number(browser, id)));
  const [{ body: first }] = answers as [(typeof answers)[0]];
  expect(first).toMatchObject({ siNumber: 1, birReceiptTemplate: 'bir_vat', birPtuNumber: 'PTU-1' });
  for (const { body } of answers) expect(body).toEqual(first);
  expect((await till.get(`/api/orders/${id}`)).body).toMatchObject(first);

  // A voided sale gets no number.
  const { id: returned } = (await till.post('/api/orders', sale())).body;
  await till.post(`/api/orders/${returned}/void`);
  expect((await number(till, returned)).status).toBe(409);

  // A phone numbers its own sales, also without a connection.
  await phone.goOnline(true);
  await phone.goOnline(false);
  const { id: own } = await phone.ask('POST', '/orders', sale());
  const numbered = await phone.ask('POST', `/orders/${own}/invoice`, invoice);
  expect(numbered).toMatchObject({ siNumber: 1, birMin: 'MIN-T2' });
  const { id: unknown } = (await till.post('/api/orders', sale())).body;
  await phone.goOnline(true);
  expect((await number(till, own)).body).toEqual(numbered);
  await expect(phone.ask('POST', `/orders/${unknown}/invoice`, invoice)).rejects.toMatchObject({
    actual: [409, 'Only the device that made this sale can issue its invoice.'],
  });
});

test('a device with the MIN of an earlier one continues its invoice numbers', async () => {
  const machine = { ...REGISTRATION, birMin: 'MIN-4' };
  const tills = [await shop.signedIn('cashier'), await shop.signedIn('cashier')];
  const drawn = [];
  for (const till of tills) {
    await register(till.deviceId, machine);
    drawn.push((await draw(till)).body.counter, (await draw(till)).body.counter);
  }
  expect(drawn).toEqual([1, 2, 3, 4]);

  // The number of another machine is only known from a sale.
  await shop.db.insert(ordersTable).values({
    orvekAccountId: 2,
    branchId: 1,
    syncId: 'old',
    refNumber: 'old',
    total: '5',
    siNumber: 88,
    birMin: 'MIN-5',
  });
  await register(tills[0]!.deviceId, { birMin: 'MIN-5' });
  expect((await draw(tills[0]!)).body).toMatchObject({ counter: 89, min: 'MIN-5' });
});
