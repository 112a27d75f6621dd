import { expect, onTestFinished, test, vi } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import { customerLedgerTable, userBranchScopesTable, usersTable } from '../../database/schema/index.ts';
import { startTestDevice } from '../testing.ts';
import type { CloudFetchResult } from './host.ts';
import { LOCAL_TZ_NAME, localDateString } from './localDays.ts';

const DAY = 86_400_000;
const daysAgo = (days: number) => new Date(Date.now() - days * DAY);
const dayAgo = (days: number) => localDateString(daysAgo(days), LOCAL_TZ_NAME);

async function startPhone(answer: CloudFetchResult = { ok: true, data: ['old'] }, historyFrom?: number) {
  // Chrome 109 and iOS 16 don't have this property.
  vi.spyOn(URLSearchParams.prototype, 'size', 'get').mockReturnValue(undefined!);
  onTestFinished(() => void vi.restoreAllMocks());
  const asked: string[] = [];
  const fetchHistory = async (path: string, _: number, headers = {}) => {
    asked.push(path);
    expect(headers).toEqual({ 'x-orvek-tz': LOCAL_TZ_NAME });
    return answer;
  };
  return { asked, device: await startTestDevice({ fetchHistory, historyFrom }) };
}

const OUT_OF_REACH = { ok: false, reason: 'out of reach' } as const;

test.each([
  ['does not ask the server for days that it has', 2, +daysAgo(10), undefined, 'local'],
  ['asks the server for older days', 30, +daysAgo(10), undefined, 'cloud'],
  [
    'lists its own sales if the server is out of reach',
    30,
    +daysAgo(10),
    OUT_OF_REACH,
    'local-partial-cloud-unreachable',
  ],
  ['does not ask the server if it has the whole history', 30, 0, undefined, 'local'],
  ['asks the server for yesterday during its first sync', 1, undefined, undefined, 'cloud'],
  ['does not ask the server for today during its first sync', 0, undefined, undefined, 'local'],
])('a phone %s', async (_, from, historyFrom, answer, source) => {
  const { asked, device } = await startPhone(answer, historyFrom);
  const since = daysAgo(from).toISOString();
  const { body } = await device.ask('GET', `/orders?from=${since}&cashierId=7&branchId=2`);
  expect(asked).toEqual(
    source === 'local' ? [] : [`/api/sync/orders?from=${encodeURIComponent(since)}&cashierId=7&branchId=2`],
  );
  expect(body).toEqual(source === 'cloud' ? ['old'] : []);
});

test.each([
  ['the credit payments of an older register', '/customers/ledger/all', '/api/sync/customer-ledger', 'deviceId=till'],
  ['what sold best in a year', '/dashboard/product-sales', '/api/sync/product-sales', 'cashierId=7'],
  ['what was voided long ago', '/audit-log', '/api/sync/audit-log', 'action=void'],
])('a phone without the older days gets %s from the server', async (_, path, onServer, filter) => {
  const { asked, device } = await startPhone();
  const { body } = await device.ask('GET', `${path}?from=${dayAgo(2)}&${filter}`);
  expect([asked, body]).toEqual([[`${onServer}?from=${dayAgo(2)}&${filter}`], ['old']]);
});

test.each([
  ['no branch', [], []],
  ['another branch', [1], ['/api/sync/orders/5?branchIds=1']],
])('a sale that only the server has is not shown to somebody who oversees %s', async (_, overseen, expected) => {
  const { asked, device } = await startPhone({ ok: false, reason: 'responded 404' });
  const db = queries(device.database);
  await db.update(usersTable).set({ role: 'multibranch' });
  for (const branchId of overseen) {
    await db.insert(userBranchScopesTable).values({ orvekAccountId: 2, userId: 2, branchId, syncId: 'scope' });
  }
  for (const query of ['', '?branchId=2', '?branchId=1']) {
    expect((await device.ask('GET', `/orders/5${query}`)).status).toBe(404);
  }
  expect(new Set(asked)).toEqual(new Set(expected));
});

test('a phone lists its own stock takes, and older ones from the server', async () => {
  const old = { id: 1, syncId: 'old', name: 'In spring', startedAt: '2026-04-01T00:00:00.000Z' };
  const data = [old];
  const { asked, device } = await startPhone({ ok: true, data });
  const { body: here } = await device.ask('POST', '/stock-take-sessions', { name: 'Today' });
  data.push({ ...here, id: 2 });
  const list = async (query: string) =>
    (await device.ask('GET', `/stock-take-sessions${query}`)).body.map(({ name }: typeof old) => name);
  expect(await list('')).toEqual(['Today', 'In spring']);
  expect(await list('?status=open')).toEqual(['Today']);
  expect((await device.ask('GET', `/stock-take-sessions/${here.id}`)).body.session.name).toBe('Today');
  expect((await device.ask('GET', '/stock-take-sessions/1')).body).toEqual(data);
  expect(asked).toEqual(['/api/sync/stock-take-sessions?', '/api/sync/stock-take-sessions/1?']);
});

test('an older debt gets the number of its sale from the server', async () => {
  const { asked, device } = await startPhone({ ok: true, data: [{ id: 7, orderRefNumber: '260401-1' }] });
  const { body: lorna } = await device.ask('POST', '/customers', { name: 'Lorna', phone: '-' });
  const customerId = lorna.id;
  const entry = { orvekAccountId: 2, customerId, amount: '5' };
  await queries(device.database)
    .insert(customerLedgerTable)
    .values([
      { ...entry, id: 7, syncId: 'charge', type: 'charge', createdAt: daysAgo(200) },
      { ...entry, id: 8, syncId: 'payment', type: 'payment', createdAt: daysAgo(100) },
    ]);
  const { body } = await device.ask('GET', `/customers/${customerId}/ledger`);
  expect(body).toMatchObject([
    { id: 8, orderRefNumber: null },
    { id: 7, orderRefNumber: '260401-1', amount: 5 },
  ]);
  expect(asked).toEqual([`/api/sync/customers/${customerId}/ledger?`]);
});
