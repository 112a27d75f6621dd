import { expect, test } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import { ordersTable } from '../../database/schema/index.ts';
import { startTestDevice } from '../testing.ts';
import type { CloudFetchResult } from './host.ts';

const DAY = 86_400_000;
const daysAgo = (days: number) => new Date(Date.now() - days * DAY);

test.each([
  { from: 30, server: 'answers', source: 'cloud' },
  { from: 30, server: 'is out of reach', source: 'local-partial-cloud-unreachable' },
  { from: 2, server: 'answers', source: 'local' },
  { from: 0, server: 'answers', source: 'local' },
])('a list from $from days ago is $source when the server $server', async ({ from, server, source }) => {
  const asked: string[] = [];
  const answer: CloudFetchResult = server === 'answers' ? { ok: true, data: ['old'] } : { ok: false, reason: server };
  const device = await startTestDevice({
    fetchHistory: async (path) => {
      asked.push(path);
      return answer;
    },
  });
  const sale = {
    orvekAccountId: 2,
    syncId: 'sale',
    branchId: 2,
    refNumber: 'here',
    total: '5',
    createdAt: daysAgo(10),
  };
  await queries(device.database)
    .insert(ordersTable)
    .values([sale, { ...sale, syncId: 'new', createdAt: new Date() }]);

  const since = daysAgo(from).toISOString();
  const { body } = await device.ask('GET', `/orders?from=${since}&cashierId=7&branchId=2`);
  expect(asked).toEqual(
    source === 'local' ? [] : [`/api/sync/orders?from=${encodeURIComponent(since)}&cashierId=7&branchId=2`],
  );
  expect(body[0] === 'old').toBe(source === 'cloud');
});
