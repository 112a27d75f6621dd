/*
 * Checks when a phone pulls and what it asks for. The shop sets up the phones, and one test then
 * moves its phone to a small server that takes pushes but refuses pulls. Each test starts a phone
 * of its own.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { insertRow } from '../api/frame/changes.ts';
import { categoriesTable } from '../database/schema/index.ts';
import { startTestShop, type TestShop } from '../server/testing.ts';
import { buildEngine } from './localApi.ts';
import { startTestPhone } from './testing.ts';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

test.each([
  ['as soon as a push gets through, if the server was off', 502, 2],
  ['only after a pause, if the server had an error', 500, 1],
])('the phone pulls %s', async (_, status, pulls) => {
  const asked: string[] = [];
  const server = createServer(({ url = '' }, response) => {
    asked.push(url);
    response.writeHead(url.endsWith('/pull') ? status : 200).end('{"results":[]}');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const phone = await startTestPhone(shop.url);
  const access = (await phone.access.read())!;
  await phone.access.keep({ ...access, cloudUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}` });
  await phone.goOnline(true);
  for (const sent of [1, 2]) {
    await phone.write((work) => insertRow(work, categoriesTable, { name: 'Drinks' }));
    // Waits for this push, or both changes might go out together.
    await expect.poll(() => asked.filter((url) => url.endsWith('/push'))).toHaveLength(sent);
    await phone.sync.triggerPullNow();
  }
  // With 502, the pull of `goOnline` fails, and the first push brings a second one. That fails
  // although a push got through, so the phone no longer counts as cut off, and the next push
  // brings none.
  expect(asked.filter((url) => url.endsWith('/pull'))).toHaveLength(pulls);
  server.close();
});

test('a phone that is updated after the server gets the data of a new column', async () => {
  const office = await shop.signedIn();
  await office.post('/api/customers', { name: 'Ben', phone: '-', notes: 'Pays on Fridays' });
  const phone = await startTestPhone(shop.url);
  const notes = () => phone.database.all('SELECT notes FROM customers');
  expect(await notes()).toEqual([['Pays on Fridays']]);
  // Puts the database into the state of an app version without the column, in which this start has just run the newest
  // migrations.
  await phone.database.exec(`
    UPDATE customers SET notes = NULL;
    ALTER TABLE orvek_pull_marker DROP COLUMN last_migration;
    UPDATE __offline_migrations SET applied_at = 0 WHERE idx < 140`);
  const { sync } = await buildEngine(phone, shop.url, () => undefined);
  // Ben hasn't changed since the first pull, so his notes come back only if this pull asks for
  // more than recent changes.
  expect(await sync.triggerPullNow()).toEqual({ ok: true });
  expect(await notes()).toEqual([['Pays on Fridays']]);
});
