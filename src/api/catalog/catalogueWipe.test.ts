import bcrypt from 'bcryptjs';
import { expect, test } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import { orvekAccountsTable, productsTable, usersTable } from '../../database/schema/index.ts';
import { startTestDevice } from '../testing.ts';

const ANA = { username: 'admin', password: 'ana-pass' };
const BEN = { username: 'ben', password: 'ben-pass' };
const CARLA = { username: 'carla', password: 'carla-pass' };

async function shopWithAdmins() {
  const device = await startTestDevice();
  const db = queries(device.database);
  await db.update(orvekAccountsTable).set({ passwordHash: bcrypt.hashSync('owner-pass', 4) });
  await db.update(usersTable).set({ passwordHash: bcrypt.hashSync(ANA.password, 4) });
  for (const [{ username, password }, role] of [
    [BEN, 'admin'],
    [CARLA, 'manager'],
  ] as const) {
    const passwordHash = bcrypt.hashSync(password, 4);
    await db.insert(usersTable).values({ orvekAccountId: 2, username, passwordHash, fullName: username, role });
  }
  await db.insert(productsTable).values([
    { orvekAccountId: 2, name: 'Rice' },
    { orvekAccountId: 3, name: 'Not ours' },
  ]);
  const names = async () => (await db.select().from(productsTable)).map(({ name }) => name);
  return { ...device, names };
}

test('the catalogue is emptied only by the owner or two administrators', async () => {
  const { ask, names } = await shopWithAdmins();
  const refusals = [
    [{}, 'Confirm with the owner (Orvek account) password, or approvals from two different admin accounts.'],
    [{ ownerPassword: 'wrong', adminApprovals: [ANA, BEN] }, 'Incorrect owner password.'],
    [{ adminApprovals: [ANA, { ...BEN, password: '' }] }, 'Two different admin approvals are required.'],
    [{ adminApprovals: [ANA, CARLA] }, '"carla" is not an active admin account.'],
    [{ adminApprovals: [ANA, { ...BEN, password: 'no' }] }, 'Incorrect password for "ben".'],
    [{ adminApprovals: [ANA, ANA] }, 'The two approvals must come from two different admin accounts.'],
  ] as const;
  for (const [body, error] of refusals) {
    expect(await ask('DELETE', '/products/all', body)).toEqual({ status: 401, body: { error } });
  }
  expect(await names()).toEqual(['Rice', 'Not ours']);

  expect(await ask('DELETE', '/products/all', { adminApprovals: [ANA, BEN] })).toMatchObject({ status: 204 });
  expect(await names()).toEqual(['Not ours']);
});

test('emptying the catalogue on a phone does not empty it on other devices', async () => {
  const { ask, names, takeOutbox, announced } = await shopWithAdmins();
  expect(await ask('DELETE', '/products/all', { ownerPassword: 'owner-pass' })).toMatchObject({ status: 204 });
  expect(await names()).toEqual(['Not ours']);
  expect(takeOutbox()).toEqual([]);
  expect(announced).toContain('sync:promotions');
});
