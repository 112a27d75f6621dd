import { eq } from 'drizzle-orm';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import {
  customersTable,
  loyaltyLedgerTable,
  ordersTable,
  productsTable,
  promotionsTable,
} from '../../database/schema/index.ts';
import { calendarAt, startOfDay } from '../../domain/dates.ts';
import { startTestDevice, type TestDevice } from '../testing.ts';

const [BEN, ANA, FOREIGN] = [1, 2, 3];

let device: TestDevice;
let db: ReturnType<typeof queries>;
beforeEach(async () => {
  device = await startTestDevice();
  db = queries(device.database);
  await db.insert(customersTable).values([
    { id: BEN, syncId: 'ben', orvekAccountId: 2, name: 'Ben', phone: '1', loyaltyPointsBalance: 40 },
    { id: ANA, syncId: 'ana', orvekAccountId: 2, name: 'Ana', phone: '2' },
    { id: FOREIGN, syncId: 'eve', orvekAccountId: 3, name: 'Eve', phone: '3', loyaltyPointsBalance: 40 },
  ]);
  await db.insert(productsTable).values([
    { id: 1, syncId: 'rice', orvekAccountId: 2, name: 'Rice' },
    { id: 2, syncId: 'soap', orvekAccountId: 2, name: 'Soap' },
  ]);
  await programme({ loyaltyEarnPerDollar: 1 });
  await device.ask('POST', '/cash-funds/open', { openAmount: 0 });
});

const programme = (settings: object) => device.ask('PUT', '/settings', { loyaltyEnabled: 'true', ...settings });

function sell(changes: object = {}) {
  const items = [{ productSyncId: 'rice', productName: 'Rice', quantity: 1, unitPrice: 120, subtotal: 120 }];
  return device.ask('POST', '/orders', { total: 99.99, loyaltyCustomerId: BEN, items, ...changes });
}

async function pointsOf(id: number) {
  const customer = await db.select().from(customersTable).where(eq(customersTable.id, id)).get();
  return [customer?.loyaltyPointsBalance, customer?.loyaltyLifetimePoints, customer?.loyaltyTier];
}

const entriesOf = async (id: number) =>
  (await db.select().from(loyaltyLedgerTable).where(eq(loyaltyLedgerTable.customerId, id))).map(
    ({ type, points }) => `${type} ${points}`,
  );

test('a sale redeems and earns points once, and a retry gets the same answer', async () => {
  const sent = { syncId: 'once', loyaltyRedeemPoints: 12.7 };
  const { body } = await sell(sent);
  const loyalty = { pointsEarned: 99, pointsRedeemed: 12, pointsBonus: 0, pointsReferral: 0, balanceAfter: 127 };
  expect(body.loyalty).toEqual({ ...loyalty, customerId: BEN });
  expect((await sell(sent)).body).toEqual(body);
  // The answer names the customer who got the points, even if another one is attached by now.
  expect((await sell({ ...sent, loyaltyCustomerId: ANA })).body).toEqual(body);
  expect(await pointsOf(BEN)).toEqual([127, 99, 'bronze']);
  expect(await entriesOf(BEN)).toEqual(['redeem -12', 'earn 99']);
});

test('more points than there are cannot be redeemed', async () => {
  expect(await sell({ loyaltyRedeemPoints: 50 })).toEqual({
    status: 400,
    body: { error: 'Cannot redeem 50 points — customer only has 40.' },
  });
  expect(await db.select().from(ordersTable)).toEqual([]);
  await programme({ loyaltyEnabled: 'false' });
  expect((await sell({ loyaltyRedeemPoints: 50 })).body.loyalty).toBe(undefined);
  expect(await pointsOf(BEN)).toEqual([40, 0, 'bronze']);
});

test('a customer whose points are below zero can buy, and earns them back', async () => {
  await db.update(customersTable).set({ loyaltyPointsBalance: -40 }).where(eq(customersTable.id, BEN));
  expect((await sell({})).status).toBe(201);
  expect(await pointsOf(BEN)).toEqual([59, 99, 'bronze']);
});

test.each([
  ['nobody', { loyaltyCustomerId: null }],
  ['a customer of another account', { loyaltyCustomerId: FOREIGN }],
  ['a buyer of another account', { customerId: FOREIGN, loyaltyCustomerId: BEN }],
])('%s gets no points', async (_, customer) => {
  const { status, body } = await sell(customer);
  expect([status, body.loyalty]).toEqual([201, undefined]);
  expect(await db.select().from(loyaltyLedgerTable)).toEqual([]);
});

test('if a product has several multipliers, the best active one applies', async () => {
  const promotion = { orvekAccountId: 2, productId: 1, kind: 'multiplier' as const, discountValue: '0' };
  const list = (...syncIds: string[]) => ({ ...promotion, bundleProductSyncIds: JSON.stringify(syncIds) });
  await db.insert(promotionsTable).values([
    { ...list('rice'), pointsMultiplier: '2' },
    { ...list('rice', 'other'), pointsMultiplier: '3' },
    { ...list('soap'), pointsMultiplier: '0.5' },
    { ...list('rice'), pointsMultiplier: '9', active: false },
    { ...promotion, bundleProductSyncIds: 'unreadable', pointsMultiplier: '9' },
  ]);
  const line = (productSyncId: string, subtotal: number) => {
    return { productSyncId, productName: productSyncId, quantity: 1, unitPrice: subtotal, subtotal };
  };
  const items = [line('rice', 10.5), line('soap', 20), line('soap', -7)];
  expect((await sell({ items })).body.loyalty.pointsEarned).toBe(51);
});

test('old points expire once, and the balance never falls below zero', async () => {
  // A month ago was 31 February, which is 3 March.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-31T10:00:00+08:00') });
  onTestFinished(() => void vi.useRealTimers());
  await programme({ loyaltyEarnPerDollar: 0, loyaltyExpiryMonths: 1 });
  const entry = { orvekAccountId: 2, customerId: BEN };
  await db.insert(loyaltyLedgerTable).values([
    { ...entry, syncId: '1', type: 'earn', points: 100, createdAt: new Date('2026-03-03T09:00:00+08:00') },
    { ...entry, syncId: '2', type: 'earn', points: 5, createdAt: new Date('2026-03-03T11:00:00+08:00') },
    { ...entry, syncId: '3', type: 'bonus', points: 70, createdAt: new Date('2020-01-01') },
    { ...entry, syncId: '4', type: 'expire', points: -30 },
  ]);
  expect((await sell()).body.loyalty).toBe(undefined);
  await sell();
  expect((await entriesOf(BEN)).slice(4)).toEqual(['expire -70']);
  expect(await pointsOf(BEN)).toEqual([0, 0, 'bronze']);
});

test.each([
  { tier: 'bronze', earned: 120 },
  { tier: 'silver', earned: 240 },
  { tier: 'gold', earned: 360 },
] as const)(
  'a $tier customer gets the multipliers of that tier and lower ones, from the lines and not from the total',
  async ({ tier, earned }) => {
    // Everybody is gold after this sale, which counts only from the next one on.
    await programme({ loyaltyTierSilverThreshold: 1, loyaltyTierGoldThreshold: 2 });
    await db.update(customersTable).set({ loyaltyTier: tier }).where(eq(customersTable.id, BEN));
    const promotion = { orvekAccountId: 2, productId: 1, kind: 'multiplier' as const, discountValue: '0' };
    await db.insert(promotionsTable).values([
      { ...promotion, bundleProductSyncIds: '["rice"]', pointsMultiplier: '2', loyaltyTierRequirement: 'silver' },
      { ...promotion, bundleProductSyncIds: '["rice"]', pointsMultiplier: '3', loyaltyTierRequirement: 'gold' },
    ]);
    expect((await sell()).body.loyalty.pointsEarned).toBe(earned);
  },
);

// Ben earned 100 points two years ago and 50 today. Points expire after a year.
test.each([
  { past: {}, redeems: 60, expired: ['expire -40'], left: 50 },
  { past: {}, redeems: 120, expired: [], left: 30 },
  { past: { redeem: -60 }, redeems: 0, expired: ['expire -40'], left: 50 },
  { past: { redeem: -60, expire: -40, return: 60 }, redeems: 0, expired: ['expire -60'], left: 50 },
  // Earlier versions let redeemed points expire, too.
  { past: { redeem: -60, expire: -90 }, redeems: 0, expired: [], left: 0 },
])('redeemed points do not expire: $past, then a sale that redeems $redeems', async (ben) => {
  await programme({ loyaltyEarnPerDollar: 0, loyaltyExpiryMonths: 12 });
  const { year, month, day } = calendarAt();
  const twoYearsAgo = startOfDay(year - 2, month, day);
  const past = Object.entries({ earn: 50, ...ben.past }) as ['earn', number][];
  const entry = { orvekAccountId: 2, customerId: BEN };
  await db
    .insert(loyaltyLedgerTable)
    .values([
      { ...entry, syncId: 'old', type: 'earn', points: 100, createdAt: twoYearsAgo },
      ...past.map(([type, points]) => ({ ...entry, syncId: type, type, points })),
    ]);
  const loyaltyPointsBalance = past.reduce((sum, [, points]) => sum + points, 100);
  await db.update(customersTable).set({ loyaltyPointsBalance }).where(eq(customersTable.id, BEN));
  await sell({ loyaltyRedeemPoints: ben.redeems });
  await sell();
  const redeemed = ben.redeems ? [`redeem -${ben.redeems}`] : [];
  expect((await entriesOf(BEN)).slice(1 + past.length)).toEqual([...redeemed, ...ben.expired]);
  expect(await pointsOf(BEN)).toEqual([ben.left, 0, 'bronze']);
});

test('a customer gets the birthday bonus once a year', async () => {
  await programme({ loyaltyEarnPerDollar: 0, loyaltyBirthdayBonusPoints: 100 });
  const month = calendarAt().month + 1;
  const setBirthday = (month: number) => {
    const birthday = `${String(month).padStart(2, '0')}-30`;
    return db.update(customersTable).set({ birthday }).where(eq(customersTable.id, BEN));
  };
  await setBirthday((month % 12) + 1);
  expect((await sell()).body.loyalty).toBe(undefined);
  await setBirthday(month);
  expect((await sell()).body.loyalty).toMatchObject({ pointsBonus: 100, balanceAfter: 140 });
  expect((await sell()).body.loyalty).toBe(undefined);
  await db.update(loyaltyLedgerTable).set({ createdAt: startOfDay(calendarAt().year, 0, 0) });
  expect((await sell()).body.loyalty).toMatchObject({ pointsBonus: 100 });
  expect(await pointsOf(BEN)).toEqual([240, 200, 'silver']);
});

test.each([
  { referrer: ANA, bonus: 25, points: [65, 25, 'bronze'] },
  { referrer: FOREIGN, bonus: undefined, points: [40, 0, 'bronze'] },
  { referrer: 99, bonus: undefined, points: [40, 0, 'bronze'] },
])(
  'the first sale of a customer referred by $referrer gives both $bonus points',
  async ({ referrer, bonus, points }) => {
    await programme({ loyaltyEarnPerDollar: 0, loyaltyReferralBonusPoints: 25 });
    await db.update(customersTable).set({ referredByCustomerId: referrer }).where(eq(customersTable.id, BEN));
    expect((await sell()).body.loyalty?.pointsReferral).toBe(bonus);
    expect((await sell()).body.loyalty).toBe(undefined);
    expect(await pointsOf(BEN)).toEqual(points);
    expect(await pointsOf(ANA)).toEqual([bonus ?? 0, bonus ?? 0, 'bronze']);
    expect(await pointsOf(FOREIGN)).toEqual([40, 0, 'bronze']);
  },
);

test('nobody refers themselves', async () => {
  await programme({ loyaltyReferralBonusPoints: 25 });
  await db.update(customersTable).set({ referredByCustomerId: BEN }).where(eq(customersTable.id, BEN));
  await sell();
  expect(await entriesOf(BEN)).toEqual(['earn 99']);
  expect(await pointsOf(BEN)).toEqual([139, 99, 'bronze']);
});

test('a sale is sent to other devices before the debt and the points that refer to it', async () => {
  device.takeOutbox();
  const { body } = await sell({ syncId: 'sale', customerId: BEN, paymentMethod: 'credit' });
  const entries = device.takeOutbox();
  expect(entries.map(({ tableName, op }) => `${tableName} ${op}`)).toEqual([
    'products stock_delta',
    'product_branch_stock stock_delta',
    'orders insert',
    'customer_ledger insert',
    'loyalty_ledger insert',
  ]);
  const [order, charge, points] = entries.slice(2);
  expect(order).toMatchObject({
    syncId: 'sale',
    payload: {
      order: { id: body.id, syncId: 'sale', orvekAccountId: 2, branchId: 2, total: '99.99', createdAt: body.createdAt },
      items: [{ id: body.items[0].id, orderSyncId: 'sale', productSyncId: 'rice', quantity: '1', unitPrice: '120' }],
    },
  });
  expect(charge).toMatchObject({ payload: { orderSyncId: 'sale', customerId: BEN, type: 'charge', amount: '99.99' } });
  expect(points).toMatchObject({ payload: { orderSyncId: 'sale', customerId: BEN, type: 'earn', points: 99 } });
  expect(device.announced).toEqual(expect.arrayContaining(['sync:orders', 'sync:customers', 'sync:stock']));

  await device.ask('POST', `/orders/${body.id}/bir-receipt`, { siNumber: 7, receiptTemplate: 'bir_vat' });
  expect(device.takeOutbox()).toMatchObject([
    { tableName: 'orders', op: 'update', syncId: 'sale', payload: { order: { siNumber: 7 } } },
  ]);
});
