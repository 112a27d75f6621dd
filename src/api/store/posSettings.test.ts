import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestPhone } from '../../phone/testing.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';
import { startTestDevice } from '../testing.ts';
import { readSettings } from './settingsRecord.ts';

const PNG = 'data:image/png;base64,iVBORw0KGgo=';

let shop: TestShop;
let admin: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn();
});
afterAll(() => shop.close());

test('every device that reads the settings is added to the list of devices once', async () => {
  const browsers = await Promise.all([shop.signedIn(), shop.signedIn('cashier'), shop.signedIn('staff')]);
  const answers = await Promise.all(browsers.map((browser) => browser.get('/api/settings')));
  expect(new Set(answers.map(({ body }) => body.id)).size).toBe(1);

  const { body } = await admin.get('/api/settings');
  expect(body).toMatchObject({ storeName: 'LUMBRA POS', vatRate: 12, lateMultiplier: 3, birValidUntil: null });
  const listed = [...browsers, admin].map(({ deviceId: id }) => ({
    id,
    name: `Device ${id.slice(0, 8).toUpperCase()}`,
  }));
  expect(new Set(body.knownDevices)).toEqual(new Set(listed));
});

test('a browser with cached settings gets them again only after a change', async () => {
  const etag = (await admin.get('/api/settings')).headers.get('etag')!;
  const ask = () => admin.get('/api/settings', { 'if-none-match': etag });
  expect((await ask()).status).toBe(304);
  await admin.put('/api/settings', { storeName: 'Tindahan ni Ana' });
  expect((await ask()).body.storeName).toBe('Tindahan ni Ana');
});

test.each([
  [
    { vatRate: 0, remitFeeLow: '12.50' },
    { vatRate: 0, remitFeeLow: 12.5 },
  ],
  [{ expenseCategories: [' Rent ', 'rent', '', 7, 'Ice'] }, { expenseCategories: ['Rent', 'Ice'] }],
  [
    { loyaltyEnabled: true, loyaltyTierGoldThreshold: 499.9 },
    { loyaltyEnabled: 'true', loyaltyTierGoldThreshold: 499 },
  ],
  [
    { lateMultiplier: 0, undertimeMultiplier: 1.256 },
    { lateMultiplier: 0, undertimeMultiplier: 1.26 },
  ],
  [
    { defaultOtMultiplier: '1.5', attendanceGraceMinutes: '' },
    { defaultOtMultiplier: 1.5, attendanceGraceMinutes: 0 },
  ],
  [
    { birTin: '', birOwnerName: ' Ana ', birMin: 'old' },
    { birTin: null, birOwnerName: 'Ana', birMin: null },
  ],
  [
    { scheduleLockEnabled: 1, customLogoBase64: PNG },
    { scheduleLockEnabled: true, customLogoBase64: PNG },
  ],
  [
    { knownDevices: [{ id: 'a', name: ' Front ' }, { id: 'a', name: 'Again' }, { id: 'b' }, null] },
    { knownDevices: [{ id: 'a', name: 'Front' }] },
  ],
  [
    { ewalletAccounts: [{ id: 'w1', label: ' Main ', last4: '12-34-56', qrCodeBase64: PNG }, { provider: 'No name' }] },
    {
      ewalletAccounts: [
        { id: 'w1', label: 'Main', provider: '', last4: '1234', phoneNumber: '', active: true, qrCodeBase64: PNG },
      ],
    },
  ],
])('%j is stored as %j', async (sent, kept) => {
  expect(await admin.put('/api/settings', sent)).toMatchObject({ status: 200, body: kept });
});

const notNegative = (key: string) => `${key} must be a non-negative number.`;
test.each([
  ['vatRate must be a non-negative number ≤ 100.', { vatRate: 1250 }],
  ['vatRate must be a non-negative number ≤ 100.', { vatRate: null }],
  [notNegative('remitFeePerK'), { remitFeePerK: '' }],
  [notNegative('prepaidLoadFeeLow'), { prepaidLoadFeeLow: '5 pesos' }],
  [notNegative('prepaidLoadBreakpoint'), { prepaidLoadBreakpoint: '1e999' }],
  [notNegative('loyaltyRedeemValue'), { loyaltyRedeemValue: -1 }],
  ['loyaltyTierSilverDiscount must be a non-negative number ≤ 100.', { loyaltyTierSilverDiscount: 101 }],
  ['vatType must be one of: inclusive, exclusive', { vatType: 'none' }],
  ['receiptTemplate must be one of: orvek, bir_vat, bir_nonvat', { receiptTemplate: 'ORVEK' }],
  ['storeName must be a text.', { storeName: null }],
  ['lateMultiplier must be a number between 0 and 20.', { lateMultiplier: 20.5 }],
  ['leaveAccrualDaysPerYear must be a whole number between 0 and 90.', { leaveAccrualDaysPerYear: 1.5 }],
  ['At least one expense category is required.', { thirteenthMonthPayoutDay: 0, expenseCategories: [] }],
  ['Logo must be a PNG, JPEG, or WebP image.', { customLogoBase64: `${PNG}" onload="alert(1)` }],
  [
    'QR image for "Main" is too large. Maximum size is 500KB. Please use a smaller image.',
    { ewalletAccounts: [{ label: 'Main', qrCodeBase64: `${PNG}${'A'.repeat(500_000)}` }] },
  ],
])('refuses with "%s" and changes nothing', async (error, sent) => {
  const before = await admin.get('/api/settings');
  const answer = await admin.put('/api/settings', { storeAddress: 'Elsewhere', ...sent });
  expect(answer).toMatchObject({ status: 400, body: { error } });
  expect((await admin.get('/api/settings')).body).toEqual(before.body);
});

test('only admins and managers can change the settings, and only those of their own business', async () => {
  const cashier = await shop.signedIn('cashier');
  expect(await cashier.put('/api/settings', { storeName: 'Mine' })).toMatchObject({
    status: 403,
    body: { error: 'This action requires one of: admin, manager.' },
  });
  const stranger = await shop.stranger();
  await stranger.put('/api/settings', { storeName: 'Elsewhere' });
  expect((await admin.get('/api/settings')).body.storeName).not.toBe('Elsewhere');
});

test('the region of the server decides which receipt templates are allowed', async () => {
  const refusal = "BIR receipt templates aren't available on this deployment.";
  expect((await admin.put('/api/settings', { receiptTemplate: 'bir_vat', lateMultiplier: 99 })).body.error).toBe(
    refusal,
  );

  const philippine = await startTestShop({ deploymentRegion: 'ph' });
  const owner = await philippine.signedIn();
  expect((await owner.get('/api/settings')).body.receiptTemplate).toBe('bir_nonvat');
  expect((await owner.get('/api/orvek/me')).body.deploymentRegion).toBe('ph');
  expect((await owner.put('/api/settings', { receiptTemplate: 'bir_vat' })).status).toBe(200);
  expect((await owner.put('/api/settings', { receiptTemplate: 'orvek' })).body.error).toMatch(
    /^This deployment issues/,
  );

  // A phone doesn't know the region. The server keeps its template, and the phone gets it back.
  const phone = await startTestPhone(philippine.url);
  await phone.ask('POST', '/auth/login', { username: 'admin', password: PASSWORD });
  await phone.ask('PUT', '/settings', { receiptTemplate: 'orvek', storeName: 'By phone' });
  await expect.poll(() => phone.goOnline(true)).toEqual({ ok: true });
  const kept = { receiptTemplate: 'bir_vat', storeName: 'By phone' };
  expect((await owner.get('/api/settings')).body).toMatchObject(kept);
  expect(await phone.ask('GET', '/settings')).toMatchObject(kept);
  await philippine.close();
});

test('only the changed settings of a saved form are sent to other devices', async () => {
  const device = await startTestDevice();
  const form = (await device.ask('GET', '/settings')).body;
  expect(device.takeOutbox()).toMatchObject([
    { op: 'insert', payload: { __posSettingsKind: 'config', vatRate: '12' } },
  ]);

  await device.ask('PUT', '/settings', form);
  expect(device.takeOutbox()).toEqual([]);

  await device.ask('PUT', '/settings', { ...form, vatRate: 3, birTin: '000-111' });
  const [settings, trail] = device.takeOutbox();
  expect(settings).toMatchObject({ tableName: 'pos_settings', op: 'update' });
  expect(settings?.payload).toEqual({
    __posSettingsKind: 'config',
    syncId: settings?.syncId,
    orvekAccountId: 2,
    vatRate: '3',
    birTin: '000-111',
    configUpdatedAt: expect.any(String),
    updatedAt: expect.any(String),
    changes: { vatRate: null, birTin: null },
  });
  expect(trail?.payload).toMatchObject({
    action: 'bir_settings_change',
    beforeValue: { birTin: null },
    afterValue: { birTin: '000-111' },
  });
});

test('a setting that cannot be read has its default', async () => {
  const device = await startTestDevice();
  const read = () =>
    device.write((work) => readSettings(work, 'vatRate', 'lateMultiplier', 'expenseCategories', 'birValidUntil'));
  const usual = await read();
  expect(usual).toEqual({
    vatRate: 12,
    lateMultiplier: 3,
    expenseCategories: ['Utilities', 'Inventory', 'Supplies', 'Repairs', 'Transport', 'Other'],
    birValidUntil: null,
  });
  await device.database.run("UPDATE pos_settings SET vat_rate = '?', late_multiplier = '?', expense_categories = '{}'");
  await device.database.run('UPDATE pos_settings SET bir_valid_until = ?', [Date.UTC(2027, 11, 31)]);
  expect(await read()).toEqual({ ...usual, birValidUntil: '2027-12-31' });
});
