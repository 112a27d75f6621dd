/*
 * Checks the figures of the dashboard, the sales behind them, the Z-readings and the loyalty
 * summary on a running shop. The tests share one shop and its database, which is started once and
 * closed at the end, so they depend on what earlier ones left behind. The first needs a shop
 * without sales, and later ones keep apart by using new cashiers, their own dates or kinds of data
 * that no earlier test entered. A new test with attendance, debts or e-wallet money can therefore
 * change the sums expected elsewhere.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { cashFundsTable, ordersTable } from '../../database/schema/index.ts';
import { todayLocalDate } from '../../domain/dates.ts';
import { Z_NUMBER_PLACEHOLDER, type ZReadingRequest } from '../../domain/register/zReading.ts';
import type { DashboardOrder } from '../../domain/reports/dashboard.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
let manager: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  manager = await shop.signedIn('manager');
});
afterAll(() => shop.close());

test('a reading has the sum of all sales, and two readings never share a number', async () => {
  // Read again after each step, because the numbers must come from what is stored at that moment.
  const context = () => manager.get('/api/dashboard/zreport-context').then(({ body }) => body);
  expect(await context()).toMatchObject({ grandTotal: 0, lifetimeOrderCount: 0, zCounter: 1, dataSource: 'local' });

  const { deviceId } = manager;
  const register = await manager.post('/api/cash-funds/open', { openAmount: 100, deviceId });
  const sell = (total: number) =>
    manager.post('/api/orders', {
      deviceId,
      items: [{ productName: 'Rice', quantity: 1, unitPrice: total, subtotal: total }],
      subtotal: total,
      total,
      cashReceived: total,
    });
  // One sale is refunded in full and the other voided, to show that the two are treated
  // differently.
  const [first, voided] = [await sell(50.25), await sell(70)];
  // The manager's own session is not used as approval here: refund and void carry the name and
  // password of a second user.
  const signed = { supervisorUsername: (await shop.signedIn()).user.username, supervisorPassword: PASSWORD };
  await manager.post(`/api/orders/${first.body.id}/refund`, { full: true, refundMethod: 'cash', ...signed });
  await manager.post(`/api/orders/${voided.body.id}/void`, { reason: 'Wrong', ...signed });
  // The refunded sale stays in the grand total, and its 50.25 is listed as a refund beside it. The
  // voided 70 is neither added nor counted.
  expect(await context()).toMatchObject({ grandTotal: 50.25, lifetimeOrderCount: 1, lifetimeRefunds: 50.25 });

  const reading = {
    cashFundId: register.body.id,
    htmlReport: `<p>${Z_NUMBER_PLACEHOLDER}</p>`,
  } satisfies ZReadingRequest;
  // Both requests are sent at once, so they compete for the next number. Which one gets it first
  // is open, so the results are sorted before comparing.
  const stored = await Promise.all([1, 2].map(() => manager.post('/api/z-readings', reading)));
  expect(stored.map(({ body }) => body.htmlReport).sort()).toEqual(['<p>Z-000001</p>', '<p>Z-000002</p>']);
  const [main] = shop.branchIds;
  // The request names no branch, yet both readings must be stored with the main one.
  expect(stored.map(({ body }) => body.branchId)).toEqual([main, main]);
  // The counter is the number the next reading will get.
  expect(await context()).toMatchObject({ zCounter: 3 });
});

test('the dashboard adds up the sales of a day, for sellers only their own', async () => {
  const [ana, ben] = [await shop.signedIn('cashier'), await shop.signedIn('cashier')];
  const category = (await manager.post('/api/categories', { name: 'Noodles' })).body;
  const product = { name: 'Noodles', pricePiece: 10, categoryId: category.id, stock: 500 };
  const { id: productId } = (await manager.post('/api/products', product)).body;
  const customer = (await manager.post('/api/customers', { name: 'Lorna', phone: '0917' })).body;
  // The line has its own cost of 5 per piece, which the profits below are worked out from.
  const line = { productId, productName: 'Noodles', quantity: 1, unitPrice: 120, costPrice: 5, subtotal: 120 };
  const sell = (seller: TestBrowser, sale: object, item: object = line) =>
    seller.post('/api/orders', { deviceId: seller.deviceId, total: 120, subtotal: 120, items: [item], ...sale });
  for (const { post, deviceId } of [ana, ben]) await post('/api/cash-funds/open', { openAmount: 500, deviceId });
  await sell(ana, { cashReceived: 120 });
  // Half a unit costs 2.50, so this sale has a profit of 117.50.
  await sell(ana, { paymentMethod: 'credit', customerId: customer.id }, { ...line, quantity: 0.5 });
  const split = { paymentMethod: 'split', splitCashAmount: 100, splitCreditAmount: 20, customerId: customer.id };
  // Two packs of 12 are 24 pieces and cost 24 × 5 = 120. That equals the price, so the profit is
  // 0. With 2 pieces instead of 24 it would be 110.
  await sell(ben, split, { ...line, priceType: 'wholesale', packsPerUnit: 12, quantity: 2 });

  const read = async (by: TestBrowser, query = '') => (await by.get(`/api/dashboard?${query}`)).body;
  const ids = { ana: ana.user.id, ben: ben.user.id };
  const yesterday = new Date(Date.now() - 86_400_000);
  // A closed shift of Ana from the day before. Its 300 must not appear in her expected cash of
  // today.
  const shift = { userId: ids.ana, userName: 'Ana', branchId: 2, openAmount: '300', openTime: yesterday };
  const closed = { orvekAccountId: 2, syncId: 'yesterday', date: '2026-01-01', closeTime: yesterday };
  await shop.db.insert(cashFundsTable).values({ ...shift, ...closed });
  // Ben's register has 500 opening + 100 cash from the split sale = 600. The receivables are 140,
  // because they ignore the cashier filter: 120 from Ana's credit sale and 20 from Ben's.
  expect(await read(manager, `cashierId=${ids.ben}`)).toMatchObject({
    totalRevenue: 120,
    totalProfit: 0,
    cashRevenue: 100,
    creditRevenue: 20,
    creditOrders: 1,
    expectedCash: 600,
    topProducts: [{ productName: 'Noodles', totalQty: 24, totalProfit: 0 }],
    recentOrders: [{ total: 120, splitCashAmount: 100, cashReceived: null, createdAt: expect.any(String) }],
    outstandingReceivables: 140,
    dataSource: 'local',
  });
  const today = todayLocalDate();
  // Ana asks for Ben's figures and must get her own instead.
  const own = await read(ana, `cashierId=${ids.ben}&from=${today}&to=${today}&recentOrders=false`);
  // Her cash is 500 + 120 = 620, since the credit sale brought none. Her profit is 115 + 117.50 =
  // 232.50.
  expect(own).toMatchObject({
    totalOrders: 2,
    creditRevenue: 120,
    expectedCash: 620,
    utangPaymentsTotal: 0,
    userSales: [{ cashierId: ids.ana, totalOrders: 2, totalProfit: 232.5 }],
  });
  expect(own.hourlyRevenue).toHaveLength(1);
  // The list is left out of the answer, not sent empty.
  expect(own).not.toHaveProperty('recentOrders');

  const { body: sold } = await manager.get(`/api/dashboard/product-sales?cashierId=${ids.ben}`);
  expect(sold).toEqual([
    {
      productId,
      productName: 'Noodles',
      category: 'Noodles',
      qtySold: 24,
      refundedQty: 0,
      revenue: 120,
      cost: 120,
      profit: 0,
      marginPct: 0,
    },
  ]);
  // A cashier may see the dashboard, but not the sales by product. Staff may not see the dashboard
  // either.
  expect((await ana.get('/api/dashboard/product-sales')).status).toBe(403);
  expect((await shop.signedIn('staff').then((staff) => staff.get('/api/dashboard'))).status).toBe(403);
});

test('the sales behind the figures can be filtered and read by page', async () => {
  const ana = await shop.signedIn('cashier', { fullName: 'Ana Reyes' });
  const sale = { orvekAccountId: 2, branchId: 1, cashierId: ana.user.id, cashierName: 'Ana Reyes' };
  const at = (time: string) => new Date(`2026-03-${time}:00+08:00`);
  // The rows are not in order of time by chance: A-1 is the newest. At 00:10 on 5 March in the
  // shop it is still 4 March in UTC. A-4 is voided and must not be listed or counted.
  await shop.db.insert(ordersTable).values([
    { ...sale, syncId: 'l1', refNumber: 'A-1', total: '1', paymentMethod: 'cash', createdAt: at('05T00:10') },
    { ...sale, syncId: 'l2', refNumber: 'A-2', total: '2', paymentMethod: 'split', createdAt: at('04T23:50') },
    { ...sale, syncId: 'l3', refNumber: 'A-3', total: '3', customerName: 'LORNA PEÑA', createdAt: at('03T09:00') },
    { ...sale, syncId: 'l4', refNumber: 'A-4', total: '4', voidedAt: new Date(), createdAt: at('03T08:00') },
  ]);
  // Gives the count and the numbers of the sales as one text, such as `3 A-1 A-2 A-3`. The dates
  // in March keep out the sales of other tests.
  const listed = async (query: string, by = manager) => {
    const { orders, total } = (await by.get(`/api/dashboard/orders?from=2026-03-01&to=2026-03-31&${query}`)).body;
    return [total, ...orders.map((order: DashboardOrder) => order.refNumber)].join(' ');
  };
  // The results are stored by query, so a failure shows which filter is wrong.
  const found = Object.fromEntries(
    await Promise.all(
      [
        '',
        'method=split',
        'cashier=Ana Reyes&search=a-1',
        'search= peña',
        'search=reyes&most=1',
        // The shop's day, not the day in UTC.
        'day=2026-03-05',
        'day=2026-03-04&method=cash',
        'most=2&skip=2',
        // The last page, if the list has become shorter.
        'most=2&skip=4',
      ].map(async (query) => [query, await listed(query)]),
    ),
  );
  // The count covers the whole list even if a page shows one sale. The search ignores spaces at
  // the ends and the case of letters, including `Ñ`, and also looks at the cashier's name. On 4
  // March there is no cash sale: a day in UTC would wrongly find A-1.
  expect(found).toEqual({
    '': '3 A-1 A-2 A-3',
    'method=split': '1 A-2',
    'cashier=Ana Reyes&search=a-1': '1 A-1',
    'search= peña': '1 A-3',
    'search=reyes&most=1': '3 A-1',
    'day=2026-03-05': '1 A-1',
    'day=2026-03-04&method=cash': '0',
    'most=2&skip=2': '3 A-3',
    'most=2&skip=4': '3 A-3',
  });
  // A different cashier asks for Ana's sales and gets none, because the filter can't reach past
  // the cashier's own.
  expect(await listed(`cashierId=${ana.user.id}`, await shop.signedIn('cashier'))).toBe('0');
});

test('a debt payment by e-wallet is added to an e-wallet account only if the register had exactly one at that time', async () => {
  const owner = await shop.signedIn();
  const ids = ['one', 'two', 'three', 'closed', 'left', 'next'];
  await owner.put('/api/settings', { ewalletAccounts: ids.map((id) => ({ id, label: id, provider: 'Lawin' })) });
  const { id } = (await owner.post('/api/customers', { name: 'Debtor', phone: '0919' })).body;
  // In each round a new cashier opens a register with these accounts, 100 in each, and then takes
  // one payment.
  for (const [accounts, amount] of [
    [['one'], 30],
    [['two', 'three'], 5],
    [['closed'], 15],
    [['left'], 20],
  ] as const) {
    const { post, user, deviceId } = await shop.signedIn('cashier');
    const ewalletOpenings = accounts.map((accountId) => ({ accountId, openAmount: 100 }));
    const { body: fund } = await post('/api/cash-funds/open', { openAmount: 0, ewalletOpenings, deviceId });
    if (accounts[0] === 'closed') {
      // The register is closed on the store server, but the phone doesn't know that yet.
      expect((await owner.post(`/api/cash-funds/${fund.id}/force-close`)).status).toBe(200);
      // Moves the closing back, so that the payment clearly comes after it. The payment must still
      // go to the account of that register.
      await shop.database.run('UPDATE cash_funds SET close_time = close_time - 2000 WHERE id = ?', [fund.id]);
    }
    const signed = { acceptedByCashierId: user.id, cashierPassword: PASSWORD };
    const payment = { amount, paymentMethod: 'ewallet', ewalletRef: '1', deviceId, ...signed };
    expect((await post(`/api/customers/${id}/payments`, payment)).status).toBeLessThan(300);
    // The other registers are done after the payment. Only this one changes its accounts later.
    if (accounts[0] !== 'left') continue;
    // The clock goes forward, so the handoff and the new account are later than the payment. At
    // the time of the payment the register had one account, and `next` must not make that unclear
    // afterwards.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2000 });
    await post(`/api/cash-funds/${fund.id}/handoff-ewallet-account`, { accountId: 'left', handoffBalance: 110 });
    await post(`/api/cash-funds/${fund.id}/adjust-ewallet`, { amount: 50, ewalletAccountSyncId: 'next' });
    vi.useRealTimers();
  }
  const { ewalletByAccount } = (await owner.get('/api/dashboard')).body;
  // With two accounts the payment of 5 can't be assigned and stays under null, while `two` and
  // `three` keep their 100. `left` has 100 + 20 - 110 = 10, and `next` has just the 50 of the
  // adjustment.
  expect(ewalletByAccount).toEqual([
    { accountId: null, balance: 5 },
    { accountId: 'one', balance: 130 },
    { accountId: 'two', balance: 100 },
    { accountId: 'three', balance: 100 },
    { accountId: 'closed', balance: 115 },
    { accountId: 'left', balance: 10 },
    { accountId: 'next', balance: 50 },
  ]);
});

test('the labor cost of a day includes people who left the job that evening, each in their own branch', async () => {
  const owner = await shop.signedIn();
  const [main, annex] = shop.branchIds;
  const leaving = await shop.signedIn('cashier', { payType: 'daily', payRate: '700', branchId: main });
  const staying = await shop.signedIn('cashier', { payType: 'daily', payRate: '500', branchId: annex });
  for (const { post } of [leaving, staying]) expect((await post('/api/attendance/clock-in')).status).toBe(201);
  // Leaving comes after the clock-in, so this day has already been worked and its 700 must stay in
  // the cost.
  expect((await owner.put(`/api/users/${leaving.user.id}`, { employmentStatus: 'terminated' })).status).toBe(200);
  const costAt = async (branchId: number | '') =>
    (await owner.get(`/api/dashboard?branchId=${branchId}`)).body.totalLaborCost;
  // An empty branch id means the whole shop: 700 + 500 = 1200. The attendance summary below has to
  // arrive at the same sum.
  expect([await costAt(''), await costAt(main), await costAt(annex)]).toEqual([1200, 700, 500]);
  expect((await owner.get('/api/attendance/summary')).body).toMatchObject({ laborCostToday: 1200 });
});

test('an invalid day is refused, instead of showing an empty report', async () => {
  const owner = await shop.signedIn();
  const paths = ['dashboard', 'dashboard/orders', 'books/report', 'books/sales/export.csv', 'cash-funds/expenses'];
  // The last day is valid, because 2028 is a leap year. It shows that the check refuses wrong days
  // and not 29 February as such. The one ending in `T` checks that the form of a moment doesn't
  // get around it.
  const days = ['from=garbage', 'to=2026-13-45', 'from=2026-02-30', 'to=2026-02-30T', 'from=2028-02-29'];
  for (const path of paths) {
    // `Promise.all` keeps the order of the days, so each status can be compared by position.
    // `path` is shown if the check fails.
    const answers = await Promise.all(days.map((day) => owner.get(`/api/${path}?${day}`)));
    expect(
      answers.map(({ status }) => status),
      path,
    ).toEqual([400, 400, 400, 400, 200]);
  }
  // Lists of sales are empty for an invalid day.
  expect((await owner.get('/api/orders?from=2026-02-30')).body).toEqual([]);
});

test('the loyalty summary adds up points by type', async () => {
  const owner = await shop.signedIn();
  const { id } = (await owner.post('/api/customers', { name: 'Regular', phone: '0918' })).body;
  // The balance is set to 90 although the entries below add up to 105, so the test can tell which
  // of the two a figure comes from.
  await shop.database.run(
    "UPDATE customers SET loyalty_points_balance = 90, loyalty_lifetime_points = 150, loyalty_tier = 'silver' WHERE id = ?",
    [id],
  );
  for (const [type, points] of Object.entries({
    earn: 120,
    bonus: 20,
    referral: 10,
    redeem: -50,
    return: 15,
    expire: -10,
  })) {
    const columns = 'sync_id, orvek_account_id, customer_id, type, points';
    // The type also serves as sync id, which works because each type is entered once.
    await shop.database.run(`INSERT INTO loyalty_ledger (${columns}) VALUES (?, 2, ?, ?, ?)`, [type, id, type, points]);
  }
  // Bonus and referral are added together, 20 + 10 = 30. Points that were redeemed or expired are
  // shown without their minus sign, but lower the net change: 120 + 30 - 50 + 15 - 10 = 105.
  expect((await owner.get('/api/dashboard/loyalty')).body).toMatchObject({
    outstandingPoints: 90,
    period: { earned: 120, bonus: 30, redeemed: 50, returned: 15, expired: 10, netChange: 105, earnCount: 1 },
    tierCounts: { silver: 1, gold: 0 },
    topEarners: [{ name: 'Regular', lifetimePoints: 150, pointsBalance: 90, tier: 'silver' }],
  });
});
