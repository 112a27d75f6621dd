import { eq } from 'drizzle-orm';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { auditLogTable } from '../database/schema/index.ts';
import type { PairedDevice } from '../domain/store/devices.ts';
import { startTestShop, type TestBrowser, type TestShop } from './testing.ts';

let shop: TestShop;
let owner: TestBrowser;
let till: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
});
beforeEach(async () => {
  till = await shop.signedIn('cashier');
});
afterAll(() => shop.close());

async function entryOf({ deviceId }: TestBrowser): Promise<PairedDevice | undefined> {
  const { body } = await owner.get('/api/devices');
  return body.find((device: PairedDevice) => device.deviceId === deviceId);
}

const change = async (what: string, body: object) =>
  owner.put(`/api/devices/${(await entryOf(till))?.id}/${what}`, body);

test('a browser that signs in is listed, and asks to sign in again once it is removed', async () => {
  const device = await entryOf(till);
  expect(device).toMatchObject({ platform: 'web', label: null, branchId: null, birMin: null });
  await shop.restart();
  expect((await owner.delete(`/api/devices/${device?.id}`)).body).toEqual({ ok: true });
  expect(await entryOf(till)).toBeUndefined();
  expect((await owner.get(`/api/devices?deviceId=${till.deviceId}`)).body).toMatchObject([{ id: device?.id }]);
  expect((await till.get('/api/orvek/me')).status).toBe(401);
  expect((await owner.get('/api/orvek/me')).status).toBe(200);

  await till.signIn('owner2@example.com', till.user.username);
  expect(await entryOf(till)).toMatchObject({ id: device?.id });
});

test('a device has the same name among the devices and in the settings', async () => {
  const knownAs = async () => {
    const { knownDevices } = (await owner.get('/api/settings')).body;
    return knownDevices.find(({ id }: { id: string }) => id === till.deviceId)?.name;
  };
  expect((await change('label', { label: `  ${'Front '.repeat(20)}` })).body.label).toHaveLength(59);
  await change('label', { label: ' Front counter ' });
  expect([(await entryOf(till))?.label, await knownAs()]).toEqual(['Front counter', 'Front counter']);
  await owner.put('/api/settings', { knownDevices: [{ id: till.deviceId, name: 'Back door' }] });
  expect((await entryOf(till))?.label).toBe('Back door');
  await change('label', { label: ' ' });
  const shortId = till.deviceId.slice(0, 8).toUpperCase();
  expect([(await entryOf(till))?.label, await knownAs()]).toEqual([null, `Device ${shortId}`]);
  expect(await change('label', { label: 5 })).toMatchObject({ status: 400, body: { error: 'label must be a string' } });
});

test('the list of devices shows who opened the last register of each', async () => {
  expect((await entryOf(till))?.lastCashier).toBeNull();
  const [branchId] = shop.branchIds;
  const { deviceId, user } = till;
  expect((await till.post('/api/cash-funds/open', { openAmount: 0, branchId, deviceId })).status).toBe(201);
  expect((await entryOf(till))?.lastCashier).toBe(user.fullName);
  expect((await entryOf(owner))?.lastCashier).toBeNull();
});

test('a device can be locked to a branch, and unlocked again', async () => {
  const [main, second] = shop.branchIds;
  const lock = async () => (await till.get('/api/devices/my-branch-lock')).body;
  for (const branchId of [main, second]) {
    expect((await change('branch', { branchId })).body).toEqual({ ok: true, branchId });
    expect(await lock()).toEqual({ branchId, branchName: (await entryOf(till))?.branchName });
  }
  const refused = await till.post('/api/cash-funds/open', { branchId: main, openAmount: 100 });
  expect(refused.body.error).toMatch(/^This device is locked to /);
  expect((await change('branch', { branchId: 999 })).body.error).toBe('Branch not found');
  await change('branch', {});
  expect(await lock()).toEqual({ branchId: null, branchName: null });
});

test('changes of a tax registration are logged, and leave the invoice counter alone', async () => {
  const registration = {
    birMin: ` ${'1'.repeat(40)}`,
    birPtuNumber: 'PTU-1',
    birSerial: 'S1',
    birValidUntil: '2027-01-31',
  };
  const { terminal } = (await change('bir', registration)).body;
  expect(terminal).toMatchObject({
    birMin: '1'.repeat(32),
    birValidUntil: '2027-01-31',
    active: true,
    birReceiptCounter: 0,
  });
  await change('bir', { active: false, birSerial: '', birReceiptCounter: 9 });
  expect(await entryOf(till)).toMatchObject({
    birPtuNumber: 'PTU-1',
    birSerial: null,
    birValidUntil: '2027-01-31',
    birActive: false,
    birReceiptCounter: 0,
  });
  expect((await change('bir', { birValidUntil: 'soon' })).body.error).toBe('birValidUntil must be a valid date.');
  const trail = await shop.db
    .select()
    .from(auditLogTable)
    .where(eq(auditLogTable.entityId, String(terminal.id)));
  expect(trail.map(({ beforeValue, afterValue }) => [beforeValue, afterValue])).toMatchObject([
    [null, { birMin: '1'.repeat(32) }],
    [
      { active: true, birSerial: 'S1' },
      { active: false, birSerial: null },
    ],
  ]);
});

test('nobody can see or remove the devices of another business', async () => {
  const stranger = await shop.stranger();
  const id = (await entryOf(till))?.id;
  expect((await stranger.get('/api/devices')).body).toHaveLength(1);
  expect(await stranger.delete(`/api/devices/${id}`)).toMatchObject({
    status: 404,
    body: { error: 'Device not found' },
  });
  expect((await till.get('/api/devices')).status).toBe(403);
  expect((await owner.delete('/api/devices/x')).body.error).toBe('Invalid device id');
});
