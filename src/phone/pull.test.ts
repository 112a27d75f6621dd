import { beforeEach, expect, test } from 'vitest';
import { openTestShops } from '../api/testing.ts';
import type { Database } from '../database/database.ts';
import { openTestDatabase } from '../database/testing/testDatabase.ts';
import { Outbox } from './outbox.ts';
import { storeList } from './pull.ts';

let database: Database;
beforeEach(async () => {
  database = await openTestDatabase();
  await openTestShops(database);
  await arrive('products', [
    { id: 5, syncId: 'soap', name: 'Soap', stock: '10' },
    { id: 6, syncId: 'rice', name: 'Rice', stock: '2.5' },
  ]);
});

const arrive = (key: string, value: unknown) =>
  database.withTransaction((tx) => storeList(tx, { orvekAccountId: 2, deviceNumber: 7 }, key, value));

async function queue(syncId: string, op: 'update' | 'stock_delta', payload: object, tableName = 'products') {
  const entry = { syncId, op, payload, tableName, orvekAccountId: 2 };
  await database.withTransaction((sql) => new Outbox(database).enqueue({ sql }, entry));
}

const products = async () => (await database.all('SELECT name, stock FROM products ORDER BY id')).map(String);

test('a pull keeps sales and changes of this phone that are not on the server yet', async () => {
  await queue('soap', 'stock_delta', { delta: -1 });
  await queue('rice', 'stock_delta', { delta: -0.1 });
  await queue('rice', 'stock_delta', { delta: -0.2 });
  await queue('soap', 'update', { updatedAt: '2026-12-23T01:00:00.000Z' });
  await queue('rice', 'update', { updatedAt: '2026-12-23T03:00:00.000Z' });
  const updatedAt = Date.parse('2026-12-23T02:00:00Z');
  const sent = [
    { id: 5, syncId: 'soap', name: 'Soap 90 g', stock: '8', updatedAt },
    { id: 6, syncId: 'rice', name: 'Old name', stock: '2.3', updatedAt },
  ];
  expect(await arrive('products', sent)).toBe(true);
  expect(await products()).toEqual(['Soap 90 g,7', 'Rice,2']);
  expect(await arrive('products', sent)).toBe(false);
});

test('a pull brings a new password, unless one that was set here still waits to be sent', async () => {
  const read = async () =>
    String((await database.all('SELECT password_hash, full_name FROM pos_users WHERE id = 2'))[0]);
  await database.run("UPDATE pos_users SET sync_id = 'ana' WHERE id = 2");
  const sent = { id: 2, syncId: 'ana', passwordHash: 'of the office', fullName: 'Ana R.', updatedAt: Date.now() };
  await arrive('users', [sent]);
  expect(await read()).toBe('of the office,Ana R.');
  await queue(
    'ana',
    'update',
    { passwordHash: 'own', updatedAt: sent.updatedAt, changes: { passwordHash: null } },
    'pos_users',
  );
  await database.run("UPDATE pos_users SET password_hash = 'own' WHERE id = 2");
  await arrive('users', [{ ...sent, fullName: 'Ana Reyes' }]);
  expect(await read()).toBe('own,Ana Reyes');
});

test('a device shows the welcome only once, even after a pull', async () => {
  const account = { id: 2, fullName: 'Nena' };
  for (const hasSeenWelcome of [false, true, false]) await arrive('orvekAccount', { ...account, hasSeenWelcome });
  const text = 'SELECT full_name, has_seen_welcome FROM orvek_accounts WHERE id = 2';
  expect(await database.all(text)).toEqual([['Nena', 1]]);
});

test('an owner who has deleted a business can sign in to a new one with the same email', async () => {
  const [[email] = []] = await database.all('SELECT email FROM orvek_accounts WHERE id = 2');
  const account = { id: 9, email, passwordHash: 'x', fullName: 'Nena', businessName: 'New shop' };
  await database.withTransaction((tx) =>
    storeList(tx, { orvekAccountId: 9, deviceNumber: 7 }, 'orvekAccount', account),
  );
  const text = 'SELECT business_name FROM orvek_accounts WHERE email = ?';
  expect(await database.all(text, [email])).toEqual([['New shop']]);
});
