import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { posSettingsTable } from '../../database/schema/index.ts';
import { toCentavos } from '../../domain/money.ts';
import { sum } from '../../domain/numbers.ts';
import { refundingAccount } from '../../domain/register/moneyBack.ts';
import { type CashFund, currentOpenings, type HeldEwalletAccount } from '../../domain/register/register.ts';
import { compareCount, type RegisterCloseTally, tallyRegister } from '../../domain/register/tally.ts';
import type { Order } from '../../domain/sales/orders.ts';
import { refundOffDebt } from '../../domain/sales/refunds.ts';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

/** `SEED=7 npx vitest run src/api/register/realMoney.test.ts` plays another day. */
const SEED = Number(process.env.SEED ?? 1);
const STEPS = 450;
const ACCOUNTS = ['gcash', 'maya'];

let shop: TestShop;
let owner: TestBrowser;
beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  shop = await startTestShop();
  owner = await shop.signedIn();
  const ewalletAccounts = ACCOUNTS.map((id) => ({ id, label: id, active: true }));
  await shop.db.insert(posSettingsTable).values({ orvekAccountId: 2, syncId: 'settings' }).onConflictDoNothing();
  await owner.put('/api/settings', { ewalletAccounts });
});
afterAll(() => shop.close());

/** Numbers that look random, but are the same for the same `SEED`. */
let state = SEED;
function random(): number {
  state = (state + 0x6d2b79f5) | 0;
  let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
}
const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
const amount = (most: number) => Math.ceil(random() * most * 100) / 100;

interface Till {
  cashier: TestBrowser;
  /** The id of the register that is open on this till. */
  register?: number;
  /** The notes and coins that lie in the drawer, in centavos. */
  cash: number;
  branchId: number;
  /**
   * A debt was paid by e-wallet while several accounts were open, or after a hand-off. The register may not know then
   * which account has the money.
   */
  hasUnnamed?: boolean;
  hasHandedOff?: boolean;
}

/** The money in each e-wallet account, in centavos, whoever has it open. */
const wallets = new Map(ACCOUNTS.map((id) => [id, 0]));
const sales: Order[] = [];
interface Close {
  till: Till;
  cash: number;
}

const closed: Close[] = [];
const story: string[] = [];

test(`a drawer that is counted correctly is never short, and the dashboard agrees with the closes (SEED=${SEED})`, async () => {
  const tills: Till[] = [];
  for (let at = 0; at < 3; at++) {
    tills.push({ cashier: await shop.signedIn('cashier'), cash: 0, branchId: shop.branchIds[at % 2]! });
  }
  const customers = await Promise.all(
    ['Ana', 'Ben', 'Cora'].map(async (name) => (await owner.post('/api/customers', { name, phone: name })).body.id),
  );
  for (let step = 0; step < STEPS; step++) {
    const till = pick(tills);
    if (till.register === undefined) await open(till);
    else await pick(deeds)(till, customers);
  }
  for (const till of tills) if (till.register !== undefined) await close(till);

  // The dashboard agrees with the closes, for the shop as for each branch and cashier.
  const expectedCash = async (query: string) =>
    toCentavos((await owner.get(`/api/dashboard?recentOrders=false&${query}`)).body.expectedCash);
  const of = (condition: (close: Close) => boolean) => sum(closed.filter(condition), ({ cash }) => cash);
  expect(await expectedCash('')).toBe(of(() => true));
  for (const { branchId, cashier } of tills) {
    expect(await expectedCash(`branchId=${branchId}`)).toBe(of((close) => close.till.branchId === branchId));
    expect(await expectedCash(`cashierId=${cashier.user.id}`)).toBe(of((close) => close.till.cashier === cashier));
  }
});

async function ask(by: TestBrowser, path: string, body: object) {
  const answer = await by.post(path, body);
  expect([path, answer.status, answer.body.error]).toEqual([path, expect.closeTo(200, -1), undefined]);
  return answer.body;
}

async function open(till: Till): Promise<void> {
  const { body: held } = await owner.get('/api/cash-funds/held-accounts');
  const free = ACCOUNTS.filter((id) => !held.some((account: HeldEwalletAccount) => account.accountId === id));
  till.cash = toCentavos(amount(2000));
  const { id } = await ask(till.cashier, '/api/cash-funds/open', {
    openAmount: till.cash / 100,
    deviceId: till.cashier.deviceId,
    branchId: till.branchId,
    ewalletOpenings: free
      .filter(() => random() < 0.7)
      .map((accountId) => ({ accountId, openAmount: wallets.get(accountId)! / 100 })),
  });
  till.register = id;
  till.hasUnnamed = till.hasHandedOff = false;
  story.push(`open ${id}`);
}

async function registerOf({ cashier, register }: Till): Promise<CashFund> {
  return (await cashier.get(`/api/cash-funds/${register}`)).body;
}

async function tallyOf(till: Till): Promise<RegisterCloseTally> {
  const { body: takings } = await till.cashier.get(`/api/cash-funds/${till.register}/takings`);
  return tallyRegister({ register: await registerOf(till), ...takings, accounts: [] });
}

/** Closes a register with a count of its real money, and checks that exactly this amount was expected. */
async function close(till: Till): Promise<void> {
  const tally = await tallyOf(till);
  const held = await accountsOf(till);
  const ewalletActuals = Object.fromEntries(held.map((id) => [id, String(wallets.get(id)! / 100)]));
  const { accounts, ewalletVariance } = compareCount(tally, { denomCounts: {}, ewalletActuals });
  const variances = accounts.map(({ variance }) => variance ?? 0);
  expect([toCentavos(tally.expectedCash), ewalletVariance ?? 0, ...variances, story]).toEqual([
    till.cash,
    0,
    ...accounts.map(() => 0),
    story,
  ]);
  closed.push({ till, cash: till.cash });
  const closeAmount = till.cash / 100;
  if (random() < 0.3) {
    await ask(owner, `/api/cash-funds/${till.register}/takeover-close`, {
      closeAmount,
      cashierPassword: PASSWORD,
      supervisorUsername: owner.user.username,
      supervisorPassword: PASSWORD,
      snapshot: {},
      htmlReport: '-',
    });
  } else await ask(till.cashier, `/api/cash-funds/${till.register}/close`, { closeAmount });
  story.push(`close ${till.register}`);
  till.register = undefined;
  await passTime();
}

/**
 * Moves shifts and their takings two seconds into the past. Sales are stored with whole seconds, and in a real shop no
 * shift follows another within the same second.
 */
async function passTime(): Promise<void> {
  for (const table of ['orders', 'customer_ledger', 'remittance_transactions']) {
    await shop.database.run(`UPDATE ${table} SET created_at = created_at - 2000`);
  }
  // Without `openedAt` an account belongs to its register from the start.
  const withoutTime = (list: string) =>
    `${list} = (SELECT json_group_array(json_remove(value, '$.openedAt')) FROM json_each(${list}))`;
  await shop.database.run(`UPDATE cash_funds SET open_time = open_time - 2000, close_time = close_time - 2000,
    ${withoutTime('ewallet_openings')}, ${withoutTime('ewallet_adjustments')}`);
}

async function accountsOf(till: Till): Promise<string[]> {
  return currentOpenings(await registerOf(till)).map(({ accountId }) => accountId);
}

const move = (id: string, centavos: number) => wallets.set(id, wallets.get(id)! + centavos);

async function sell(till: Till, customers: number[]): Promise<void> {
  const accounts = await accountsOf(till);
  const items = Array.from({ length: 1 + Math.floor(random() * 3) }, () => {
    const [quantity, unitPrice] = [pick([1, 2, 3, 0.5, 1.25]), pick([40 / 3, amount(300), 50, 0])];
    const depositAmount = random() < 0.15 ? -amount(30) : undefined;
    return { productName: 'Goods', quantity, unitPrice, subtotal: unitPrice * quantity, depositAmount };
  });
  const empties = items.reduce((sum, { depositAmount = 0 }) => sum + depositAmount, 0);
  const listed = items.reduce((sum, { subtotal }) => sum + subtotal, 0);
  const due = toCentavos(listed * pick([1, 1, 0.8, 0.955, 0]) + empties);
  const methods = due > 0 ? ['cash', 'credit', ...(accounts.length > 0 ? ['ewallet', 'split'] : [])] : ['cash'];
  const paymentMethod = due > 200 ? pick(methods) : 'cash';
  const account = pick(accounts);
  const legs = { cash: paymentMethod === 'cash' ? due : 0, ewallet: paymentMethod === 'ewallet' ? due : 0 };
  if (paymentMethod === 'split') {
    legs.cash = Math.floor(due * 0.3);
    legs.ewallet = Math.floor(due * pick([0.2, 0.7]));
  }
  const order = await ask(till.cashier, '/api/orders', {
    deviceId: till.cashier.deviceId,
    paymentMethod,
    total: due / 100,
    items,
    customerId: pick(customers),
    ewalletAccountSyncId: account,
    ewalletRef: 'ref',
    ...(paymentMethod === 'split' && {
      splitCashAmount: legs.cash / 100,
      splitEwalletAmount: legs.ewallet / 100,
      splitCreditAmount: (due - legs.cash - legs.ewallet) / 100,
    }),
  });
  till.cash += legs.cash;
  if (legs.ewallet) move(account, legs.ewallet);
  sales.push(order);
  story.push(`sale ${order.refNumber} ${paymentMethod} ${due} at ${till.register}`);
}

/** What the buyer owes, in centavos; undefined once they were deleted. */
async function debtOf({ customerId }: Order): Promise<number | undefined> {
  const { status, body } = await owner.get(`/api/customers/${customerId}`);
  return status === 200 ? toCentavos(body.balance) : undefined;
}

/** The e-wallet account that the refund dialog would name. */
async function accountThatPays(till: Till, { ewalletAccountSyncId }: Order): Promise<string | null> {
  const { body: held } = await till.cashier.get(`/api/cash-funds/held-accounts?deviceId=${till.cashier.deviceId}`);
  const isHeld = (id: string) => held.some(({ accountId }: HeldEwalletAccount) => accountId === id);
  return refundingAccount(ewalletAccountSyncId, await registerOf(till), isHeld).accountId;
}

async function refund(till: Till): Promise<void> {
  const sale = pick(sales);
  if (!sale) return;
  const account = await accountThatPays(till, sale);
  const refundMethod = pick(['cash', 'cash', 'none', ...(account ? ['ewallet'] : [])]);
  const { body: before } = await owner.get(`/api/orders/${sale.id}`);
  const debt = await debtOf(sale);
  const items = sale.items.map(({ id, quantity }) => ({ orderItemId: id, qty: pick([0, 1, Number(quantity)]) }));
  const { status, body } = await till.cashier.post(`/api/orders/${sale.id}/refund`, { items, refundMethod });
  if (status !== 200) return;
  const credit = toCentavos(refundOffDebt(before, body.refundedValue, (debt ?? 0) / 100));
  if (debt !== undefined) expect([debt - (await debtOf(sale))!, story]).toEqual([credit, story]);
  const money = toCentavos(body.refundedValue) - credit;
  if (refundMethod === 'cash') till.cash -= money;
  if (refundMethod === 'ewallet') move(account!, -money);
  story.push(`refund ${sale.refNumber} ${refundMethod} ${money} at ${till.register}`);
  // A full refund returns the price of the goods, which includes what the customer paid with empties.
  if (body.refundStatus === 'full') {
    expect([toCentavos(body.refundedTotal), story]).toEqual([toCentavos(sale.total - sale.depositTotal), story]);
  }
}

async function voidSale(till: Till): Promise<void> {
  const sale = pick(sales);
  if (!sale) return;
  const account = await accountThatPays(till, sale);
  const ewallet = sale.paymentMethod === 'ewallet' ? sale.total : (sale.splitEwalletAmount ?? 0);
  if (ewallet && !account) return;
  const credit = refundOffDebt(sale, sale.total, ((await debtOf(sale)) ?? 0) / 100);
  const { status } = await till.cashier.post(`/api/orders/${sale.id}/void`, {});
  if (status !== 200) return;
  till.cash -= toCentavos(sale.total - ewallet - credit);
  if (ewallet) move(account!, -toCentavos(ewallet));
  story.push(`void ${sale.refNumber} at ${till.register}`);
}

async function takeDebt(till: Till, customers: number[]): Promise<void> {
  const accounts = await accountsOf(till);
  const paymentMethod = accounts.length > 0 ? pick(['cash', 'ewallet']) : 'cash';
  const paid = amount(100);
  await ask(till.cashier, `/api/customers/${pick(customers)}/payments`, {
    amount: paid,
    paymentMethod,
    acceptedByCashierId: pick([owner, till.cashier]).user.id,
    cashierPassword: PASSWORD,
    deviceId: till.cashier.deviceId,
  });
  if (paymentMethod === 'cash') till.cash += toCentavos(paid);
  else move(pick(accounts), toCentavos(paid));
  till.hasUnnamed ||= paymentMethod === 'ewallet' && (accounts.length > 1 || till.hasHandedOff);
  story.push(`debt ${paymentMethod} ${paid} at ${till.register}`);
}

async function remit(till: Till): Promise<void> {
  const account = pick(await accountsOf(till));
  if (!account) return;
  const form = {
    direction: pick(['send', 'receive']),
    customerPaymentMethod: pick(['cash', 'cash', 'ewallet']),
    feePaymentMethod: pick(['cash', 'ewallet']),
    status: pick(['completed', 'pending', 'failed', 'cancelled']),
    amount: amount(500),
    serviceFee: pick([0, 10, 15]),
  };
  await ask(till.cashier, '/api/remittance', {
    ...form,
    platform: 'GCash',
    recipientAccount: '0917',
    deviceId: till.cashier.deviceId,
    ewalletAccountSyncId: account,
  });
  story.push(`remittance ${JSON.stringify(form)} at ${till.register}`);
  if (form.status === 'failed' || form.status === 'cancelled') return;
  const sent = form.direction === 'send' ? toCentavos(form.amount) : -toCentavos(form.amount);
  const isPaidByWallet = form.direction === 'send' && form.customerPaymentMethod === 'ewallet';
  const fee = toCentavos(form.serviceFee);
  till.cash += (isPaidByWallet ? 0 : sent) + (form.feePaymentMethod === 'cash' ? fee : 0);
  move(account, (isPaidByWallet ? 0 : -sent) + (form.feePaymentMethod === 'ewallet' ? fee : 0));
}

async function payInOut(till: Till): Promise<void> {
  const moved = pick([-1, 1]) * amount(200);
  await ask(till.cashier, `/api/cash-funds/${till.register}/adjust`, { amount: moved, reason: 'Change' });
  till.cash += toCentavos(moved);
  story.push(`pay ${moved} at ${till.register}`);
}

async function handOff(till: Till): Promise<void> {
  const accountId = pick(await accountsOf(till));
  if (!accountId) return;
  const row = (await tallyOf(till)).ewalletAccounts.find((account) => account.accountId === accountId);
  const handoffBalance = toCentavos(row?.expected ?? 0) / 100;
  if (!till.hasUnnamed) {
    expect([accountId, handoffBalance, story]).toEqual([accountId, wallets.get(accountId)! / 100, story]);
  }
  await ask(till.cashier, `/api/cash-funds/${till.register}/handoff-ewallet-account`, { accountId, handoffBalance });
  till.hasHandedOff = true;
  story.push(`hand off ${accountId} at ${till.register}`);
}

async function dropCustomer(_: Till, customers: number[]): Promise<void> {
  const at = Math.floor(random() * customers.length);
  if ((await owner.delete(`/api/customers/${customers[at]}`)).status !== 204) return;
  story.push(`customer ${customers[at]} deleted`);
  customers[at] = (await owner.post('/api/customers', { name: 'Next', phone: '0917' })).body.id;
}

const deeds: readonly ((till: Till, customers: number[]) => Promise<void>)[] = [
  ...[sell, sell, sell, sell, refund, refund, refund, voidSale],
  ...[takeDebt, remit, payInOut, handOff, dropCustomer, close],
];
