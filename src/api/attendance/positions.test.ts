/*
 * Tests positions and departments through their routes, and the handling of retries that they
 * share with holidays and staff. The tests use one device and leave entries behind, so a later
 * test also meets what earlier ones added. Most look only at responses, but the position of a
 * person is read from the database, and one test inspects the queued changes in the outbox.
 */
import { eq } from 'drizzle-orm';
import { beforeAll, expect, test } from 'vitest';
import { queries } from '../../database/drizzle.ts';
import { usersTable } from '../../database/schema/index.ts';
import { startTestDevice, type TestDevice } from '../testing.ts';

let shop: TestDevice;
let db: ReturnType<typeof queries>;
beforeAll(async () => {
  shop = await startTestDevice();
  db = queries(shop.database);
});

const names = async () => (await shop.ask('GET', '/positions')).body.map(({ name }: { name: string }) => name);
/**
 * Reads the person after requesting the list, so that anything the request changes about them is
 * included. The result is undefined if they have no position in that list.
 */
const positionOf = async (userId: number) => {
  const { body } = await shop.ask('GET', '/positions');
  const user = await db.select().from(usersTable).where(eq(usersTable.id, userId)).get();
  return body.find(({ id }: { id: number }) => id === user?.positionId)?.name;
};
const hire = async (role: string) => {
  // The random part keeps user names apart when a role is hired more than once.
  const person = { username: `${role}${Math.random()}`, fullName: 'Ben', password: 'abcd', role };
  return (await shop.ask('POST', '/users', person)).body.id;
};

test('staff without a position get the default position for their role', async () => {
  const cashier = await hire('cashier');
  const overseer = await hire('multibranch');
  // The shop's own position takes the place of the default one.
  await shop.ask('POST', '/positions', { name: 'CASHIER' });
  // The default "Cashier" is absent, because "CASHIER" differs from it only in letter case.
  expect(await names()).toEqual(['CASHIER', 'Admin', 'Manager', 'Multi-Branch Manager', 'Staff']);
  // Person 2 has the position Admin, while the two people just hired have none at this point.
  expect([await positionOf(2), await positionOf(cashier), await positionOf(overseer)]).toEqual([
    'Admin',
    undefined,
    undefined,
  ]);

  const { body } = await shop.ask('GET', '/positions');
  // The first entry is the shop's own "CASHIER", as the list above shows. The cashier must hold it
  // before it is deleted.
  await shop.ask('PUT', `/users/${cashier}`, { positionId: body[0].id });
  expect((await shop.ask('DELETE', `/positions/${body[0].id}`)).body).toEqual({ deleted: true });
  // Empties the outbox, so that the check at the end sees only what the following requests queue.
  shop.takeOutbox();
  // Listing the positions brings "Cashier" back, now that no position of the shop has this name.
  expect(await names()).toEqual(['Admin', 'Cashier', 'Manager', 'Multi-Branch Manager', 'Staff']);
  // The cashier got the role "staff" from the deleted position, and keeps it.
  expect(await positionOf(cashier)).toBe('Staff');
  // For arrays, `toMatchObject` compares the length too. Adding the default position must
  // therefore queue this one insert and nothing else.
  expect(shop.takeOutbox()).toMatchObject([{ tableName: 'positions', op: 'insert', payload: { name: 'Cashier' } }]);
});

test('the name and access level of a default position cannot be changed', async () => {
  const { body } = await shop.ask('GET', '/positions');
  const { id, canSell } = body.find(({ name }: { name: string }) => name === 'Cashier');
  expect(canSell).toBe(true);
  const nothing = { status: 400, body: { error: 'Nothing to update' } };
  // Both fields are ignored for a default position, so no change remains. That is why the answer
  // isn't the error about the unknown level "boss".
  expect(await shop.ask('PUT', `/positions/${id}`, { name: 'Clerk', accessLevel: 'boss' })).toEqual(nothing);
  // Of the three fields only `canSell` takes effect: the name is fixed, and "no" is neither true
  // nor false.
  expect(
    (await shop.ask('PUT', `/positions/${id}`, { name: 'Clerk', canSell: false, isActive: 'no' })).body,
  ).toMatchObject({
    name: 'Cashier',
    canSell: false,
    isActive: true,
  });
  const refused = { status: 403, body: { error: 'Default positions cannot be deleted.' } };
  expect(await shop.ask('DELETE', `/positions/${id}`)).toEqual(refused);
});

const levels = 'accessLevel must be one of: admin, manager, multibranch, cashier, staff';
// The longest names are 60 characters for positions and 80 for departments, so these have one too
// many. " bagger" meets "Bagger" once it is trimmed and compared in lower case, and "Peña" meets
// "PEÑA" because the comparison covers letters such as Ñ.
test.each([
  ['POST', '/positions', {}, 400, 'name is required'],
  ['POST', '/positions', { name: 'x'.repeat(61) }, 400, 'name too long (max 60)'],
  ['POST', '/positions', { name: 'Guard', accessLevel: 'boss' }, 400, levels],
  ['POST', '/positions', { name: ' bagger' }, 409, 'A position with this name already exists.'],
  ['PUT', '/positions/ID', { name: ' ' }, 400, 'name required'],
  ['PUT', '/positions/ID', { name: 'x'.repeat(61) }, 400, 'name too long'],
  ['PUT', '/positions/ID', { name: 'Peña' }, 409, 'A position with this name already exists.'],
  ['PUT', '/positions/x', { name: 'Guard' }, 400, 'Invalid id'],
  ['PUT', '/positions/99', { name: 'Guard' }, 404, 'Position not found'],
  ['POST', '/departments', { name: 'x'.repeat(81) }, 400, 'name too long (max 80)'],
  ['POST', '/departments', { name: 'grocery' }, 409, 'A department with this name already exists.'],
  ['PUT', '/departments/99', { name: 'HR' }, 404, 'Department not found'],
])('%s %s with %j is refused: %i %s', async (method, path, body, status, error) => {
  // These requests run for each row. After the first row the names are taken and the requests are
  // refused, which doesn't matter, because the entries exist by then.
  await shop.ask('POST', '/positions', { name: 'PEÑA' });
  await shop.ask('POST', '/departments', { name: 'Grocery' });
  await shop.ask('POST', '/positions', { name: 'Bagger' });
  // The id is known only at run time, so the paths in the table have "ID" in its place.
  const { id } = (await shop.ask('GET', '/positions')).body.find(({ name }: { name: string }) => name === 'Bagger');
  expect(await shop.ask(method, path.replace('ID', id), body)).toEqual({ status, body: { error } });
});

test.each([
  ['/positions', { name: 'Driver' }, { name: 'DRIVER', canSell: true }],
  ['/departments', { name: 'Delivery' }, { name: 'Deliveries' }],
  ['/holidays', { name: 'Fiesta', date: '2026-06-24', multiplier: 2 }, { multiplier: '1.300' }],
  ['/users', { username: 'dina', fullName: 'Dina', role: 'staff', password: 'abcd' }, { fullName: 'Dina Cruz' }],
])('%s: a retry adds no second entry, and saves what was corrected', async (path, form, corrected) => {
  // The three requests of a row share one `syncId`, which marks them as the same entry. It
  // contains the path, so each row has its own.
  const send = (changes = {}) => shop.ask('POST', path, { ...form, ...changes, syncId: `once ${path}` });
  const { status, body } = await send();
  // An unchanged retry must repeat the first answer in full, including status 201.
  expect([status, await send()]).toEqual([201, { status, body }]);
  // A corrected retry keeps the id and takes over the new values.
  expect(await send(corrected)).toMatchObject({ status, body: { id: body.id, ...corrected } });
});

test('the staff of a deleted department have no department', async () => {
  const { body } = await shop.ask('POST', '/departments', { name: ' Warehouse ' });
  expect(body).toMatchObject({ name: 'Warehouse', isActive: true });
  // Puts person 2 into the department, so that the deletion has somebody to take out.
  await shop.ask('PUT', '/users/2', { departmentId: body.id });
  // A department may keep its own name.
  expect((await shop.ask('PUT', `/departments/${body.id}`, { name: 'WAREHOUSE', isActive: false })).status).toBe(200);
  await shop.ask('DELETE', `/departments/${body.id}`);
  const ana = (await shop.ask('GET', '/users')).body.find(({ id }: { id: number }) => id === 2);
  // The person remains, and both the id and the name of the department are gone.
  expect(ana).toMatchObject({ departmentId: null, departmentName: null });
});
