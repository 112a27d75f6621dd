import { eq } from 'drizzle-orm';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import { departmentsTable, positionsTable, usersTable } from '../../database/schema/index.ts';
import { startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';
import { startTestDevice } from '../testing.ts';

let shop: TestShop;
let admin: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn('admin', { isMainAdmin: true });
  await shop.db.insert(positionsTable).values([
    { id: 5, syncId: 'p5', orvekAccountId: 2, name: 'Bagger', accessLevel: 'staff' },
    { id: 6, syncId: 'p6', orvekAccountId: 3, name: 'Owner', accessLevel: 'admin' },
  ]);
  await shop.db.insert(departmentsTable).values({ id: 6, syncId: 'd6', orvekAccountId: 3, name: 'Elsewhere' });
});
afterAll(() => shop.close());

let names = 0;
async function hire(form: object = {}) {
  names++;
  const person = { username: `ben${names}`, fullName: 'Ben Cruz', role: 'cashier', password: 'abcd', ...form };
  return admin.post('/api/users', person);
}

/** The person as they appear in somebody's list of staff; undefined if they don't. */
async function listed({ id }: { id: number }, browser = admin, query = '') {
  const { body } = await browser.get(`/api/users${query}`);
  return body.find((user: { id: number }) => user.id === id);
}

test('a cashier signs in with the username in any letter case, and only with the newest password', async () => {
  const { status, body } = await hire({ username: ' Carla ' });
  expect(status).toBe(201);
  expect(body).toEqual({
    id: expect.any(Number),
    username: 'carla',
    fullName: 'Ben Cruz',
    role: 'cashier',
    branchId: null,
    active: true,
    createdAt: expect.any(String),
    branchScopeIds: [],
  });
  expect(JSON.stringify(await listed(body))).not.toContain('$2');
  const signIn = (password: string) => shop.browser().signIn('owner2@example.com', 'CARLA', password);
  await signIn('abcd');

  await admin.put(`/api/users/${body.id}`, { fullName: 'Carla Reyes', password: '' });
  expect((await signIn('abcd')).user.fullName).toBe('Carla Reyes');
  await admin.put(`/api/users/${body.id}`, { password: 'efgh' });
  await expect(signIn('abcd')).rejects.toThrow('Invalid username or password');
  await signIn('efgh');
});

test.each([
  [{ payRate: 75, payType: 'weekly' }, { payRate: '75.00' }],
  [{ payRate: -1, payType: '' }, { payType: null }],
  [{ scheduledClockIn: '24:00', afternoonClockIn: null }, { afternoonClockIn: null }],
  [{ barcode: ` ${'B'.repeat(70)}` }, { barcode: 'B'.repeat(64) }],
  [
    { barcode: '  ', hireDate: ' 2024-01-31 ' },
    { barcode: null, hireDate: '2024-01-31' },
  ],
  [{ flexMinHoursPerVisit: '', flexRoundingMinutes: 15 }, { flexMinHoursPerVisit: 0 }],
  [{ flexMinHoursPerVisit: 1.256, flexStandardHoursPerDay: 0 }, { flexMinHoursPerVisit: 1.26 }],
  [
    { positionId: 5, role: 'manager' },
    { positionId: 5, role: 'staff' },
  ],
  [{ branchId: '1' }, { branchId: 1 }],
  [{ role: 'boss', username: ' ', employmentStatus: 'gone', isMainAdmin: true, positionId: 'none' }, {}],
  [
    { employmentStatus: 'terminated', terminatedAt: '2024-05-31', active: true },
    { employmentStatus: 'terminated', terminatedAt: '2024-05-31T00:00:00.000Z', active: false },
  ],
  [{ employmentStatus: 'paid_leave', active: false }, { employmentStatus: 'paid_leave' }],
])('the edit %j changes %j', async (edit, changes) => {
  const day = { scheduledClockIn: '08:00', afternoonClockIn: '13:00' };
  const flexible = { flexStandardHoursPerDay: 8, flexMinHoursPerVisit: 2, flexRoundingMinutes: 30 };
  const { body } = await hire({ payType: 'daily', payRate: '60.5', barcode: `A${names}`, ...day, ...flexible });
  const { branchName, departmentName, ...before } = await listed(body);
  expect(before).toMatchObject({ payRate: '60.50', ...day, ...flexible });
  expect((await admin.put(`/api/users/${body.id}`, edit)).body).toEqual({ ...before, ...changes });
});

test.each([
  [400, 'username, fullName, role required', { username: '  ' }],
  [400, 'Password must be at least 4 characters', { password: 'abc' }],
  [400, 'Password must be at least 4 characters', { password: undefined }],
  [409, 'Username already exists', { username: 'Dina' }],
  [409, 'Another staff member already has this badge code.', { barcode: 'STAFF-d' }],
  [400, 'Branch does not belong to this account.', { branchId: 3 }],
])('a new staff member is refused: %i "%s"', async (status, error, form) => {
  await hire({ username: 'dina', barcode: 'Staff-D' });
  expect(await hire(form)).toMatchObject({ status, body: { error } });
});

test('a retry adds no second staff member, and saves what was corrected', async () => {
  const first = await hire({ syncId: 'fe', username: 'fe' });
  const again = await hire({ syncId: 'fe', username: 'fe', payRate: '80', password: 'efgh' });
  expect(again).toMatchObject({ status: 201, body: first.body });
  expect(await listed(first.body)).toMatchObject({ payRate: '80.00' });
  await shop.browser().signIn('owner2@example.com', 'fe', 'efgh');
});

test('a position of another account is refused in an edit, and ignored for a new staff member', async () => {
  const { body } = await hire({ username: 'Emil', positionId: 6, departmentId: 6 });
  const edit = async (form: object) => (await admin.put(`/api/users/${body.id}`, form)).body;
  expect(await edit({ positionId: 6 })).toEqual({ error: 'Position does not belong to this account.' });
  expect(await edit({ departmentId: 6 })).toEqual({ error: 'Department does not belong to this account.' });
  expect(await edit({ username: admin.user.username })).toEqual({ error: 'Username already exists' });
  expect(await edit({ username: 'EMIL' })).toMatchObject({
    username: 'emil',
    role: 'cashier',
    positionId: null,
    departmentId: null,
  });
  const stranger = await shop.stranger();
  expect((await stranger.put(`/api/users/${body.id}`, { password: 'mine' })).status).toBe(404);
});

const only = "they're the only active Admin on this account. Promote another staff member to Admin first.";
const main = (what: string) => `they're this account's Main Admin and can't be ${what}`;
const editable = '. Their username and password can still be edited.';
test.each([
  [{ role: 'cashier' }, "Can't change this user's role", `${main('changed')}${editable}`],
  [{ positionId: 5 }, "Can't change this user's role", `${main('changed')}${editable}`],
  [{ active: 0 }, "Can't deactivate this user", `${main('deactivated')}${editable}`],
  [{ employmentStatus: 'terminated' }, "Can't deactivate this user", `${main('deactivated')}${editable}`],
  [undefined, "Can't delete this user", `${main('deleted')}.`],
])('the Main Admin and the last active Admin cannot be demoted or removed: %j', async (edit, cannot, isMain) => {
  const other = await startTestDevice();
  const act = async () => (await other.ask(edit ? 'PUT' : 'DELETE', '/users/2', edit)).body?.error;
  const db = queries(other.database);
  const person = { orvekAccountId: 2, passwordHash: '-', fullName: 'Second', role: 'admin' as const };
  await db.insert(usersTable).values({ ...person, username: 'inactive', active: false });
  await db.insert(positionsTable).values({ id: 5, syncId: 'p5', orvekAccountId: 2, name: 'Bagger' });
  expect(await act()).toBe(`${cannot} — ${only}`);

  await db.insert(usersTable).values({ ...person, username: 'second' });
  await db.update(usersTable).set({ isMainAdmin: true }).where(eq(usersTable.id, 2));
  expect(await act()).toBe(`${cannot} — ${isMain}`);
  await db.update(usersTable).set({ isMainAdmin: false }).where(eq(usersTable.id, 2));
  expect(await act()).toBeUndefined();
});

test('only the person and the people who run the shop see pay, badge and personal details', async () => {
  const details = { payRate: '75.00', barcode: 'SECRET', address: 'Rizal St. 5', emergencyContactPhone: '0917' };
  const { body } = await hire(details);
  const [cashier, manager] = [await shop.signedIn('cashier', { payRate: '80.00' }), await shop.signedIn('manager')];
  const seen = await listed(body, manager);
  expect(seen).toMatchObject(details);
  const hidden = { payRate: null, barcode: null, address: null, emergencyContactPhone: null };
  expect(await listed(body, cashier)).toEqual({ ...seen, ...hidden });
  expect(await listed(cashier.user, cashier)).toMatchObject({ payRate: '80.00' });

  // People who oversee branches see the details of the staff there.
  const [ours, theirs] = shop.branchIds;
  const overseer = await shop.signedIn('multibranch');
  await admin.put(`/api/users/${overseer.user.id}`, { branchScopeIds: [ours] });
  const payAt = async (branchId: number | null) => {
    await admin.put(`/api/users/${body.id}`, { branchId });
    return (await listed(body, overseer)).payRate;
  };
  expect([await payAt(ours), await payAt(theirs), await payAt(null)]).toEqual(['75.00', null, null]);
  expect((await cashier.delete(`/api/users/${body.id}`)).status).toBe(403);
});

test('people who have left are listed only on request', async () => {
  const { body } = await hire({ employmentStatus: 'terminated' });
  expect(await listed(body)).toBeUndefined();
  expect(await listed(body, admin, '?includeTerminated=true')).toMatchObject({ active: false });
});

test('a password is sent to other devices only if it is new', async () => {
  const device = await startTestDevice();
  const form = { username: 'mara', fullName: 'Mara', role: 'multibranch', password: 'abcd' };
  const { body } = await device.ask('POST', '/users', { ...form, branchScopeIds: [1, '1', 3, 'x'] });
  expect(body.branchScopeIds).toEqual([1]);
  const inBrief = () =>
    device.takeOutbox().map(({ tableName, op, payload }) => [tableName, op, 'passwordHash' in Object(payload)]);
  expect(inBrief()).toEqual([
    ['pos_users', 'insert', true],
    ['user_branch_scopes', 'insert', false],
  ]);
  const edit = (changes: object) => device.ask('PUT', `/users/${body.id}`, changes);
  expect((await edit({ branchScopeIds: [2, 1] })).body.branchScopeIds).toEqual([1, 2]);
  expect((await edit({ password: 'efgh' })).body.branchScopeIds).toEqual([1, 2]);
  expect(inBrief()).toEqual([
    ['pos_users', 'update', false],
    ['user_branch_scopes', 'delete', false],
    ['user_branch_scopes', 'insert', false],
    ['user_branch_scopes', 'insert', false],
    ['pos_users', 'update', true],
  ]);
});
