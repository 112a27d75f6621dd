import { eq } from 'drizzle-orm';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  branchesTable,
  cashFundsTable,
  closingReportsTable,
  deviceBranchAssignmentsTable,
} from '../../database/schema/index.ts';
import { shiftStart } from '../../domain/register/register.ts';
import { type Answer, startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
let main: number;
let annex: number;
beforeAll(async () => {
  shop = await startTestShop();
  [main, annex] = shop.branchIds;
});
afterAll(() => shop.close());

const open = (browser: TestBrowser, changes: object = {}) =>
  browser.post('/api/cash-funds/open', { openAmount: 1000, deviceId: browser.deviceId, ...changes });

/** Checks that only one of two requests succeeds, and returns the refusal of the other. */
const conflictOf = async (answers: Promise<Answer>[]) => {
  const [first, second] = (await Promise.all(answers)).sort((a, b) => a.status - b.status);
  expect([first?.status, second?.status]).toEqual([201, 409]);
  return second!.body;
};

test('a register takes over each of its e-wallet accounts once', async () => {
  const cashier = await shop.signedIn('cashier');
  const ewalletOpenings = [
    { accountId: ' open-1 ', openAmount: 500 },
    { accountId: 'open-2', openAmount: 'none' },
    { accountId: 'open-1', openAmount: 7 },
    { accountId: ' ', openAmount: 9 },
  ];
  const { status, body } = await open(cashier, { openAmount: '1000.50', ewalletOpenings, ewalletAccountSyncId: 'old' });
  expect(status).toBe(201);
  expect(body).toMatchObject({
    branchId: main,
    deviceId: cashier.deviceId,
    userId: cashier.user.id,
    date: body.openTime.slice(0, 10),
    openAmount: 1000.5,
    openEwalletAmount: 500,
    closeTime: null,
    adjustments: [],
    ewalletAccountSyncId: 'open-1',
    ewalletOpenings: [
      { accountId: 'open-1', openAmount: 500, openedAt: body.openTime },
      { accountId: 'open-2', openAmount: 0, openedAt: body.openTime },
    ],
  });
  expect((await cashier.get(`/api/cash-funds/current?deviceId=${cashier.deviceId}`)).body).toEqual(body);
  expect((await cashier.get('/api/cash-funds/current?deviceId=other')).body).toBe(null);
  expect((await cashier.get(`/api/cash-funds/${body.id}`)).body).toEqual(body);
  expect((await (await shop.stranger()).get(`/api/cash-funds/${body.id}`)).status).toBe(404);
});

test('only one register can be opened on a device, even if two requests come at the same time', async () => {
  const [ana, ben] = [await shop.signedIn('cashier'), await shop.signedIn('cashier')];
  const others = await conflictOf([open(ana), open(ben, { deviceId: ana.deviceId })]);
  expect(others).toMatchObject({
    error: expect.stringMatching(/^Another cashier \(Staff \d+\) already has an open register on this device\.$/),
    conflictingFund: { userId: expect.any(Number), branchId: main, openTime: expect.any(String) },
  });
  const cleo = await shop.signedIn('cashier');
  expect(await conflictOf([open(cleo), open(cleo)])).toMatchObject({
    error: 'You already have an open register on this device.',
    conflictingFund: { userId: cleo.user.id },
  });
});

test('only one of two registers that open at the same time gets an e-wallet account', async () => {
  const ewalletOpenings = [{ accountId: 'wanted', openAmount: 0 }];
  const tills = [await shop.signedIn('cashier'), await shop.signedIn('cashier')];
  expect(await conflictOf(tills.map((till) => open(till, { ewalletOpenings })))).toMatchObject({
    error: expect.stringMatching(/^That e-wallet account is currently open under Staff/),
    ewalletConflict: { accountId: 'wanted', openTime: expect.any(String) },
  });
});

test.each([
  ['an amount with a digit too many', {}, { openAmount: 1e8 }, 400, /^Opening cash looks too large/],
  ['no amount', {}, { openAmount: undefined }, 400, 'Opening cash must be a number.'],
  ['a branch of somebody else', {}, { branchId: 3 }, 400, 'Selected branch not found.'],
  [
    'another branch than the own',
    { branchId: 1 },
    { branchId: 2 },
    403,
    'You are assigned to a different branch and cannot open a register here.',
  ],
])('%s is refused', async (_, staff, changes, status, error) => {
  const cashier = await shop.signedIn('cashier', staff);
  const answer = await open(cashier, changes);
  expect(answer.status).toBe(status);
  expect(answer.body.error).toMatch(error);
  expect((await cashier.get('/api/cash-funds/current')).body).toBe(null);
});

test('a locked device opens for its branch only, except for administrators', async () => {
  const [cashier, admin] = [await shop.signedIn('cashier', { branchId: annex }), await shop.signedIn('admin')];
  const lock = { orvekAccountId: 2, branchId: main };
  await shop.db.insert(deviceBranchAssignmentsTable).values([
    { ...lock, deviceId: cashier.deviceId },
    { ...lock, deviceId: admin.deviceId },
  ]);
  const [branch] = await shop.db.select().from(branchesTable).where(eq(branchesTable.id, main));
  expect(await open(cashier)).toMatchObject({
    status: 403,
    body: { error: `This device is locked to ${branch!.name} and cannot process transactions for another branch.` },
  });
  expect(await open(admin, { branchId: annex })).toMatchObject({ status: 201, body: { branchId: annex } });
});

test('a cashier whose branch was deleted opens at the main one', async () => {
  const cashier = await shop.signedIn('cashier', { branchId: 99 });
  expect(await open(cashier)).toMatchObject({ status: 201, body: { branchId: main } });
});

test('a sale in the same second in which the register was opened belongs to the shift', async () => {
  const cashier = await shop.signedIn('cashier');
  const { body: register } = await open(cashier);
  const items = [{ productName: 'Soap', unitPrice: 5, quantity: 1, subtotal: 5 }];
  await cashier.post('/api/orders', { paymentMethod: 'cash', total: 5, items });
  const { body: sales } = await cashier.get(`/api/orders?from=${shiftStart(register)}&cashierId=${cashier.user.id}`);
  expect(sales).toHaveLength(1);
});

test('an open register is found by device and by branch', async () => {
  await shop.db.update(cashFundsTable).set({ closeTime: new Date() });
  const [cashier, admin] = [await shop.signedIn('cashier', { branchId: annex }), await shop.signedIn('admin')];
  const found = async (query: string) => (await admin.get(`/api/cash-funds/active-on-device?${query}`)).body?.id;
  expect(await found('')).toBe(undefined);
  const { id } = (await open(cashier, { ewalletOpenings: [{ accountId: 'found', openAmount: 0 }] })).body;
  const { deviceId } = cashier;
  expect(await found('')).toBe(id);
  expect(await found(`deviceId=${deviceId}&branchId=${main}`)).toBe(id);
  expect(await found(`deviceId=other&branchId=${annex}`)).toBe(undefined);
  expect(await found(`branchId=${annex}`)).toBe(id);
  expect(await found(`branchId=${main}`)).toBe(undefined);
  expect(await found('branchId=x')).toBe(undefined);

  const held = async (query: string) => (await admin.get(`/api/cash-funds/held-accounts?${query}`)).body;
  expect(await held('')).toEqual([{ accountId: 'found', userName: cashier.user.fullName, deviceId }]);
  expect(await held(`deviceId=${deviceId}`)).toEqual([]);
  expect((await admin.get('/api/cash-funds/admin/open-registers')).body).toMatchObject([{ id, openAmount: '1000' }]);
  expect((await cashier.get('/api/cash-funds/admin/open-registers')).status).toBe(403);
  expect((await cashier.get('/api/cash-funds/abc')).body).toEqual({ error: 'Invalid fund id' });
});

test('an e-wallet account is taken over with its balance at the last hand-off or close', async () => {
  const wallet = (openAmount: number) => ({ ewalletOpenings: [{ accountId: 'gcash', openAmount }] });
  const [morning, noon, evening] = [
    await shop.signedIn('cashier'),
    await shop.signedIn('cashier'),
    await shop.signedIn('cashier'),
  ];
  const status = async () => (await evening.get('/api/cash-funds/ewallet-account-status?accountId=gcash')).body;
  expect(await status()).toMatchObject({ accountId: 'gcash', handoffBalance: null, handoffSource: null, heldBy: null });

  const first = (await open(morning, wallet(500))).body;
  const handOff = { accountId: 'gcash', handoffBalance: 700 };
  await morning.post(`/api/cash-funds/${first.id}/handoff-ewallet-account`, handOff);
  const { fullName } = morning.user;
  expect(await status()).toMatchObject({ handoffBalance: 700, handoffSource: 'actual', lastCashierName: fullName });

  const second = (await open(noon, wallet(700))).body;
  expect(await status()).toMatchObject({ handoffBalance: 700, heldBy: { userId: noon.user.id } });
  const close = async (fund: { id: number; userId: number; userName: string }, after: number, snapshot: object) => {
    const closedAt = new Date(Date.now() + after);
    await shop.db.update(cashFundsTable).set({ closeTime: closedAt }).where(eq(cashFundsTable.id, fund.id));
    const { id: cashFundId, userId, userName } = fund;
    const report = {
      orvekAccountId: 2,
      branchId: main,
      date: '2026-03-05',
      htmlReport: '',
      syncId: `report-${cashFundId}`,
    };
    await shop.db.insert(closingReportsTable).values({ ...report, cashFundId, userId, userName, closedAt, snapshot });
  };
  const accounts = [
    { accountId: 'maya', expected: 60, actual: 60 },
    { accountId: 'gcash', expected: 839.9999999999999, actual: null },
  ];
  await close(second, 1000, { expectedEwallet: 900, actualEwallet: 60, ewalletAccounts: accounts });
  const afterNoon = {
    handoffBalance: 840,
    handoffSource: 'expected',
    lastCashierName: noon.user.fullName,
    heldBy: null,
  };
  expect(await status()).toMatchObject(afterNoon);
  await close(first, 2000, { expectedEwallet: 3, actualEwallet: 3 });
  expect(await status()).toMatchObject(afterNoon);
});
