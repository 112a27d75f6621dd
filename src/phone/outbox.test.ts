import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { Database } from '../database/database.ts';
import { openTestDatabase } from '../database/testing/testDatabase.ts';
import { Outbox } from './outbox.ts';
import { createOwnTables } from './ownTables.ts';

interface SentEntry {
  syncId: string;
  payload: unknown;
}
type Answer = { status?: number; results?: unknown };

/** How the server answers a batch. Undefined breaks the connection. */
let answer: (entries: SentEntry[]) => Answer | undefined;
/** If false, a proxy answers in place of the server. */
let isThere: boolean;
/** The payloads of each batch. */
let batches: unknown[][];

const server = createServer(async (request, response) => {
  if (request.method === 'HEAD')
    return response.setHeader('content-type', isThere ? 'application/json' : 'text/html').end();
  let text = '';
  for await (const part of request) text += part;
  const { entries } = JSON.parse(text);
  batches.push(entries.map(({ payload }: SentEntry) => payload));
  const given = answer(entries);
  if (!given) return response.destroy();
  response.statusCode = given.status ?? 200;
  response.end(JSON.stringify({ results: given.results }));
});
beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)));
afterAll(() => void server.close());

let database: Database;
let outbox: Outbox;
beforeEach(async () => {
  database = await openTestDatabase();
  await createOwnTables(database);
  outbox = new Outbox(database);
  batches = [];
  isThere = true;
});

/** Queues one change for each payload, each in its own transaction. Changes of one row have the same sync id. */
async function queue(...changes: Change[]) {
  for (const change of changes) await queueTogether(change);
}

type Change = [syncId: string, payload: unknown];

const queueTogether = (...changes: Change[]) =>
  database.withTransaction(async (sql) => {
    for (const [syncId, payload] of changes) {
      await outbox.enqueue({ sql }, { syncId, payload, tableName: 'products', op: 'stock_delta', orvekAccountId: 2 });
    }
  });

const push = () => {
  const { port } = server.address() as AddressInfo;
  return outbox.push({ cloudUrl: `http://127.0.0.1:${port}`, email: 'a@b.c', secret: 'x' }, 2);
};
const takeAll = (entries: SentEntry[]) => ({ results: entries.map((_, index) => ({ index, status: 'applied' })) });
const left = async () => (await database.all('SELECT payload, status FROM sync_outbox ORDER BY id')).map(String);

test('a refused change holds up no other, even if both are of the same row', async () => {
  await queue(['soap', 1], ['soap', 2], ['rice', 3]);
  answer = () => ({
    results: [
      { index: 1, syncId: 'soap', status: 'refused', error: 'no such category' },
      { index: 0, syncId: 'soap', status: 'applied' },
      { syncId: 'rice', status: 'skipped' },
    ],
  });
  expect(await push()).toBe(true);
  expect(await left()).toEqual(['2,failed']);
  expect(outbox.state).toEqual({ running: false, pending: 1, lastError: 'no such category' });

  answer = takeAll;
  await queue(['soap', 4], ['rice', 5]);
  await push();
  expect(batches.at(-1)).toEqual([4, 5]);
  await outbox.retryParked();
  await push();
  expect(batches.at(-1)).toEqual([2]);
  expect(await left()).toEqual([]);
});

test.each([
  ['the server cannot process', { status: 500 }, 'failed'],
  ['gets no answer', undefined, 'syncing'],
])('one change that %s does not hold up the others, which arrive in order', async (_, given, status) => {
  await queue(...Array.from({ length: 9 }, (_, at): Change => [`row ${at}`, at]));
  answer = (entries) => (entries.some(({ payload }) => payload === 4) ? given : takeAll(entries));
  // `push` returns false if the answer to a stock change is lost.
  expect([await push(), await push()]).toEqual(Array(2).fill(given !== undefined));
  expect(await left()).toEqual([`4,${status}`]);
  expect(batches.filter((batch) => !batch.includes(4)).flat()).toEqual([0, 1, 2, 3, 5, 6, 7, 8]);

  answer = takeAll;
  await queue(['row 9', 9]);
  expect(await push()).toBe(true);
  expect(await left()).toEqual([]);
});

test('without answers a push ends after six requests, and the next one begins with the next change', async () => {
  await queue(...Array.from({ length: 200 }, (_, at): Change => [`row ${at}`, at]));
  answer = () => undefined;
  for (const first of [0, 1, 2]) {
    batches = [];
    expect(await push()).toBe(false);
    expect(batches.map((batch) => [batch[0], batch.length])).toEqual(
      [50, 25, 12, 6, 3, 1].map((most) => [first, most]),
    );
  }
  answer = takeAll;
  expect(await push()).toBe(true);
  expect(await left()).toEqual([]);
});

test.each([
  ['a name', { name: null }, true],
  ['a sum', { amountPaid: { opId: 'once', done: 25 } }, false],
])('if the answer to a change of %s (%j) is lost, the phone may pull: %s', async (_, changes, mayFetch) => {
  const entry = { syncId: 'po', tableName: 'purchase_orders', op: 'update', orvekAccountId: 2 } as const;
  await database.withTransaction((sql) => outbox.enqueue({ sql }, { ...entry, payload: { changes } }));
  answer = () => undefined;
  expect(await push()).toBe(mayFetch);
});

test('the number of waiting changes leaves out those of another business', async () => {
  await queue(['soap', 1]);
  const elsewhere = { syncId: 'rice', payload: 2, tableName: 'products', op: 'update', orvekAccountId: 3 } as const;
  await database.withTransaction((sql) => outbox.enqueue({ sql }, elsewhere));
  await outbox.refreshPending(2);
  expect(outbox.state.pending).toBe(1);
});

test.each([
  ['as many changes as the server takes', 'x', [50, 10]],
  ['fewer changes if they are long', 'x'.repeat(3000), [33, 27]],
])('a batch has %s', async (_, payload, lengths) => {
  await queue(...Array.from({ length: 60 }, (_, at): Change => [`row ${at}`, payload]));
  answer = takeAll;
  await push();
  expect(batches.map((batch) => batch.length)).toEqual(lengths);
});

test('no batch ends in the middle of a sale', async () => {
  const sale = Array.from({ length: 30 }, (_, at): Change => [`row ${at}`, at]);
  for (let sales = 0; sales < 3; sales++) await queueTogether(...sale);
  answer = takeAll;
  await push();
  expect(batches.map((batch) => batch.length)).toEqual([30, 30, 30]);
});

test.each([
  ['an answer with status 401', { status: 401 }, true, 'Cloud rejected credentials (401)'],
  ['an answer from a proxy whose server is off', { status: 502 }, false, 'Error: HTTP 502'],
  ['an answer from another server', {}, false, 'Error: the answer is not one of the store server'],
])('no change is marked as failed because of %s', async (_, given, isSettled, lastError) => {
  await queue(['soap', 1], ['rice', 2]);
  answer = () => given;
  isThere = false;
  expect(await push()).toBe(isSettled);
  expect(outbox.state.lastError).toBe(lastError);
  expect(await left()).not.toContainEqual(expect.stringContaining('failed'));
});

test('without a connection all changes keep waiting', async () => {
  await queue(['soap', 1], ['rice', 2]);
  const nowhere = { cloudUrl: 'http://127.0.0.1:9', email: 'a@b.c', secret: 'x' };
  expect(await outbox.push(nowhere, 2)).toBe(false);
  expect(await left()).toEqual(['1,syncing', '2,syncing']);
});
