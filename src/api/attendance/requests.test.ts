/*
 * Tests attendance requests from filing to decision, through the routes of one shop that all tests
 * share. Tests that change somebody's days or balance sign in new people, so that nothing reaches
 * the next test, while the admin and the manager stay the same. Effects are read back from the
 * overrides and the leave balance. What a swap does depends on the order of filing and approving,
 * so those steps are awaited one by one.
 */
import { inArray } from 'drizzle-orm';
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { attendanceRequestsTable, userBranchScopesTable } from '../../database/schema/index.ts';
import { draftOf, requestBody } from '../../domain/attendance/requestForm.ts';
import type { WorkingHours } from '../../domain/attendance/schedules.ts';
import { startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';

let shop: TestShop;
let admin: TestBrowser;
let manager: TestBrowser;
beforeAll(async () => {
  shop = await startTestShop();
  admin = await shop.signedIn();
  manager = await shop.signedIn('manager');
});
afterAll(() => shop.close());

const path = '/api/attendance-requests';
const USUAL = { scheduledClockIn: '08:00', scheduledClockOut: '12:00' };
const [SUNDAY, MONDAY] = ['2026-01-04', '2026-01-05'];
const LEAVE = { type: 'leave', targetDate: '2026-02-28', leaveKind: 'paid' };
/**
 * The route does not take over the type 'usage' that is sent here: the entry becomes an
 * 'adjustment', as the first test checks.
 */
const grant = (userId: number, days: number) =>
  admin.post('/api/leave-balance/adjust', { userId, days, type: 'usage' });
/**
 * `approve` can be of any type, because only a real `true` approves: the text 'true' rejects.
 */
const decide = (id: number, approve: unknown = true) => admin.post(`${path}/${id}/decide`, { approve });
const overridesOf = async ({ user }: TestBrowser) =>
  (await admin.get(`/api/user-schedule-overrides?userId=${user.id}`)).body;

test('paid leave marks each day and is taken off the balance once', async () => {
  const cashier = await shop.signedIn('cashier');
  const short = await cashier.post(path, LEAVE);
  expect(short.body).toEqual({ error: 'Not enough paid leave balance: requesting 1 day, only 0 available.' });
  const { body: granted } = await grant(cashier.user.id, 3.5);
  expect(granted).toMatchObject({ ledgerRow: { type: 'adjustment', days: '3.5' }, balance: { balance: 3.5 } });

  const form = { ...LEAVE, endDate: '2026-03-02', syncId: 'my leave' };
  const { body: request } = await cashier.post(path, form);
  expect((await cashier.post(path, form)).body.id).toBe(request.id);
  // Filing reserves nothing, so this day fits the balance of 3.5 as well, although the 3 days
  // above are still open.
  const { body: second } = await cashier.post(path, { ...LEAVE, targetDate: '2026-04-01' });
  // Both approvals run at the same time. Either may win, hence the sorting. The other finds the
  // request decided, so the days are not taken off twice.
  const answers = await Promise.all([decide(request.id), decide(request.id)]);
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 409]);
  expect(await overridesOf(cashier)).toMatchObject(
    ['2026-02-28', '2026-03-01', '2026-03-02'].map((date) => ({ date, isLeave: true, leaveKind: 'paid' })),
  );
  expect((await cashier.get('/api/leave-balance')).body).toMatchObject({ ledgerTotal: 0.5, balance: 0.5 });

  // Two requests may each have been possible when they were filed.
  const late = await decide(second.id);
  expect(late).toMatchObject({
    status: 400,
    body: { error: expect.stringContaining('(0.5 days) is no longer enough') },
  });
  // The refused approval leaves no trace: the request is still pending, and 1 April gets no
  // override.
  expect((await cashier.get(`${path}?status=pending`)).body).toMatchObject([{ id: second.id }]);
  expect((await cashier.get(`${path}?most=1`)).body).toMatchObject([{ id: second.id }]);
  expect(await overridesOf(cashier)).toHaveLength(3);
});

test('a day of paid leave is taken off once, even if several requests include it', async () => {
  const cashier = await shop.signedIn('cashier');
  await grant(cashier.user.id, 5);
  const ask = async (details: object) => (await cashier.post(path, { ...LEAVE, ...details })).body.id;
  const balance = async () => (await cashier.get('/api/leave-balance')).body.balance;
  // All four are filed while the balance is 5. They cover 3, 3, 5 and 1 days, so each fits by
  // itself, but not their sum.
  const [first, again, longer, unpaid] = [
    await ask({ endDate: '2026-03-02' }),
    await ask({ endDate: '2026-03-02' }),
    await ask({ endDate: '2026-03-04' }),
    await ask({ leaveKind: 'unpaid' }),
  ];
  // The first takes off 3 of 5 days. The second has the same days and takes none. The third has 5
  // days, of which only 3 and 4 March are new, so 0 is left. The unpaid one changes nothing,
  // because its day is already paid leave.
  const left = [];
  for (const id of [first, again, longer, unpaid]) {
    expect((await decide(id)).status).toBe(200);
    left.push(await balance());
  }
  expect(left).toEqual([2, 2, 0, 0]);
  const overrides = await overridesOf(cashier);
  expect(overrides).toMatchObject(Array(5).fill({ leaveKind: 'paid' }));

  // Her leave on the first day is cancelled and given back. If she takes that day again, it is taken off again.
  await admin.delete(`/api/user-schedule-overrides/${overrides[0].id}`);
  // Deleting the override gives nothing back by itself, so this grant makes the balance 1. The new
  // entry needs another sync id than the first one for that day, or both would be one entry and 1
  // would remain.
  await grant(cashier.user.id, 1);
  await decide(await ask({}));
  expect(await balance()).toBe(0);
});

test('a request that has changed is not approved or cancelled unseen', async () => {
  const cashier = await shop.signedIn('cashier');
  const hours = { type: 'overtime', targetDate: '2026-01-05', hoursDecimal: 2 };
  const { body: seen } = await cashier.post(path, hours);
  // `updatedAt` tells which state of the request somebody has seen. The edit changes it, so `seen`
  // is out of date from here on.
  const { body: now } = await cashier.patch(`${path}/${seen.id}`, { ...hours, hoursDecimal: 20 });
  const refusal = { status: 409, body: { error: 'This request has changed. Check it, then try again.' } };
  const approve = (shownAt: string) => admin.post(`${path}/${seen.id}/decide`, { approve: true, shownAt });
  expect(await approve(seen.updatedAt)).toMatchObject(refusal);
  expect((await approve(now.updatedAt)).body).toMatchObject({ status: 'approved', hoursDecimal: '20.00' });
  // The approval has changed the request too, so the state that was right for approving is too old
  // for cancelling.
  expect(await admin.delete(`${path}/${seen.id}`, { shownAt: now.updatedAt })).toMatchObject(refusal);
});

test('people who swap shifts get the hours of the other', async () => {
  const [one, other] = [await shop.signedIn('cashier', USUAL), await shop.signedIn('cashier')];
  const night = { morningClockIn: '22:00', morningClockOut: '06:00', afternoonClockIn: null, afternoonClockOut: null };
  await manager.post('/api/user-schedule-overrides', { userId: other.user.id, date: '2026-01-06', ...night });
  const swap = { type: 'shift_swap', targetDate: '2026-01-05', swapWithTargetDate: '2026-01-06' };
  const { body } = await one.post(path, { ...swap, swapWithUserId: other.user.id });
  await decide(body.id);
  // Each list has one entry, so only the given days were exchanged. On 6 January the swapped hours
  // replace the night override instead of standing beside it.
  expect(await overridesOf(one)).toMatchObject([{ date: '2026-01-05', ...night }]);
  expect(await overridesOf(other)).toMatchObject([{ date: '2026-01-06', morningClockIn: '08:00', isLeave: false }]);
});

describe('two people', () => {
  const schedule = { slot: 1, name: '', morningClockOut: '12:00', afternoonClockIn: null, afternoonClockOut: null };
  const weekOf = ({ user }: TestBrowser, morningClockIn: string, daysOfWeek: string) =>
    manager.post('/api/user-schedules', { ...schedule, userId: user.id, morningClockIn, daysOfWeek });
  const swapWith = ({ user }: TestBrowser, targetDate: string, swapWithTargetDate: string) => ({
    type: 'shift_swap',
    targetDate,
    swapWithUserId: user.id,
    swapWithTargetDate,
  });
  // An approval that exchanges nothing must also end as approved.
  const approve = async (...requests: { body: { id: number } }[]) => {
    for (const { body } of requests) expect((await decide(body.id)).body.status).toBe('approved');
  };
  // One clock-in for each override, in the order of the dates. Null stands for a day off.
  const hoursOf = async (person: TestBrowser) =>
    (await overridesOf(person)).map(({ morningClockIn }: WorkingHours) => morningClockIn);

  /** Pia is off on Sundays, Rey on Mondays. */
  async function piaAndRey() {
    const [pia, rey] = [await shop.signedIn('cashier'), await shop.signedIn('cashier')];
    // In `daysOfWeek`, 0 is Sunday. Pia starts at 07:00 and Rey at 08:00, so the times show whose
    // hours somebody has.
    await weekOf(pia, '07:00', '1,2,3,4,5,6');
    await weekOf(rey, '08:00', '0,2,3,4,5,6');
    return { pia, rey };
  }

  // Both people ask for the same swap, one of them twice, and with the two days in either order.
  test.each([
    [MONDAY, SUNDAY],
    [SUNDAY, MONDAY],
  ])('swap their days off once, even if both ask several times: %s', async (one, other) => {
    const { pia, rey } = await piaAndRey();
    // The clock of the device that stores the rows is ahead of the shop's clock.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 300_000 });
    // The real clock returns even if the test fails, so that later tests don't run on the shifted
    // time.
    onTestFinished(() => void vi.useRealTimers());
    // All five are filed before the first approval. `isSwapped` compares the time of filing with
    // that of approval, so both must come from one clock: if filing were stamped five minutes
    // ahead, the repeats would count as swaps back.
    const requests = [
      await pia.post(path, swapWith(rey, one, other)),
      await pia.post(path, swapWith(rey, one, other)),
      await pia.post(path, swapWith(rey, other, one)),
      await rey.post(path, swapWith(pia, one, other)),
      await rey.post(path, swapWith(pia, other, one)),
    ];
    // The first approval exchanges both days, since each is a day off for one of them: Pia gets
    // Rey's 08:00 on Sunday and Rey's day off on Monday. The other four are the same swap and must
    // leave that as it is.
    for (const request of requests) {
      await approve(request);
      expect([await hoursOf(pia), await hoursOf(rey)]).toEqual([
        ['08:00', null],
        [null, '07:00'],
      ]);
    }
  });

  test('swap back with a request that is filed after the first approval', async () => {
    const { pia, rey } = await piaAndRey();
    const ask = () => pia.post(path, swapWith(rey, MONDAY, SUNDAY));
    const [first, second] = [await ask(), await ask()];
    await approve(first);
    // Both requests move to a time before `back` is filed, with the filing a day before the
    // approval. So `second` was filed before the exchange, and `back` after it.
    const lastWeek = { createdAt: new Date('2026-01-01'), decidedAt: new Date('2026-01-02') };
    const isFiled = inArray(attendanceRequestsTable.id, [first.body.id, second.body.id]);
    await shop.db.update(attendanceRequestsTable).set(lastWeek).where(isFiled);
    const back = await ask();
    // `second` exchanges nothing. Although it is decided after `back` was filed, it must not count
    // as the latest exchange, or `back` would be skipped too.
    await approve(second);
    await approve(back);
    expect([await hoursOf(pia), await hoursOf(rey)]).toEqual([
      [null, '07:00'],
      ['08:00', null],
    ]);
  });

  test('swap hours twice on the same two days', async () => {
    const { pia, rey } = await piaAndRey();
    // Both people work on both days, so each gives one day only: Pia Tuesday and Rey Wednesday.
    const [tuesday, wednesday] = ['2026-01-06', '2026-01-07'];
    const ask = (day: string, other: string) => pia.post(path, swapWith(rey, day, other));
    await approve(await ask(tuesday, wednesday), await ask(tuesday, wednesday));
    expect([await hoursOf(pia), await hoursOf(rey)]).toEqual([['08:00'], ['07:00']]);
    // Pia's Wednesday for Rey's Tuesday is another swap, not the same one turned round, because
    // the first one left these two shifts alone.
    await approve(await ask(wednesday, tuesday));
    expect([await hoursOf(pia), await hoursOf(rey)]).toEqual([
      ['08:00', '08:00'],
      ['07:00', '07:00'],
    ]);
  });
});

test('a request belongs to the person for whom it is, not to the one who filed it', async () => {
  const [filer, absent] = [await shop.signedIn('cashier'), await shop.signedIn('staff')];
  const hours = { type: 'overtime', targetDate: '2026-01-05', hoursDecimal: 1.5, otMultiplier: '1.25' };
  const { body } = await filer.post(path, { ...hours, userId: absent.user.id, reason: ' stock take ' });
  expect(body).toMatchObject({ hoursDecimal: '1.50', otMode: 'post', otMultiplier: '1.250', reason: 'stock take' });
  expect((await filer.get(path)).body).toEqual([]);
  expect((await filer.patch(`${path}/${body.id}`, hours)).status).toBe(403);
  // An edit can't change the type, so 'leave' is ignored. The reason is not sent, and is therefore
  // kept.
  const edited = await absent.patch(`${path}/${body.id}`, { ...hours, type: 'leave', hoursDecimal: 2 });
  expect(edited.body).toMatchObject({ type: 'overtime', hoursDecimal: '2.00', reason: 'stock take' });
  const emptied = await absent.patch(`${path}/${body.id}`, requestBody({ ...draftOf(edited.body), reason: '' }));
  expect(emptied.body).toMatchObject({ hoursDecimal: '2.00', reason: null });

  const refused = await manager.post(`${path}/${body.id}/decide`, { approve: true });
  expect(refused.body).toEqual({ error: 'This action requires one of: admin, multibranch.' });
  expect((await decide(body.id, 'true')).body).toMatchObject({ status: 'rejected', approvedByUserId: admin.user.id });
  expect(await decide(body.id)).toMatchObject({ status: 409, body: { error: 'request is already rejected' } });
  // After the decision, neither the person nor the manager can cancel the request, but the admin
  // can.
  expect((await absent.delete(`${path}/${body.id}`)).status).toBe(403);
  expect((await manager.delete(`${path}/${body.id}`)).body).toEqual({ error: 'Cannot cancel a decided request' });
  expect((await admin.delete(`${path}/${body.id}`)).body).toEqual({ ok: true });

  const overseer = await shop.signedIn('multibranch');
  expect((await overseer.get(path)).body).toEqual([]);
  expect((await overseer.get('/api/leave-balance?all=true')).body).toEqual([]);
  const { id: userId } = absent.user;
  expect((await overseer.get(`/api/leave-balance?userId=${userId}`)).status).toBe(403);
  expect((await overseer.post('/api/leave-balance/adjust', { userId, days: 1 })).status).toBe(403);
  expect((await filer.get('/api/leave-balance?all=true')).status).toBe(403);
  const all = (await admin.get('/api/leave-balance?all=true')).body;
  expect(all).toContainEqual(expect.objectContaining({ userId: absent.user.id, userName: absent.user.fullName }));
});

test('people who oversee branches see their own requests, but cannot decide on them', async () => {
  const [branchId] = shop.branchIds;
  const overseer = await shop.signedIn('multibranch', { branchId });
  const ask = async (person: TestBrowser) =>
    (await person.post(path, { type: 'offset', targetDate: MONDAY, hoursDecimal: 1 })).body.id;
  const id = await ask(overseer);
  expect((await overseer.get(path)).body).toMatchObject([{ id }]);

  // With this row, the overseer is in charge of the branch in which they work. So the refusal
  // below is about the request being their own, not about the branch.
  const scope = { orvekAccountId: 2, userId: overseer.user.id, branchId, syncId: 'own branch' };
  await shop.db.insert(userBranchScopesTable).values(scope);
  const refusal = { status: 403, body: { error: 'Only an admin can approve or reject your own requests.' } };
  expect(await overseer.post(`${path}/${id}/decide`, { approve: true })).toMatchObject(refusal);
  for (const each of [id, await ask(admin)]) expect((await decide(each)).status).toBe(200);
});

const times = 'Schedule times must be HH:MM (24-hour) or blank';
const day = { targetDate: '2026-01-05' };
// Some forms lack more than one thing, so the rows also fix the order of the checks: type before
// date, person before hours, end date before kind of leave. 2026-02-30 has the right form, but is
// no day of the calendar.
test.each([
  [{ type: 'raise' }, 'type must be one of: overtime, offset, schedule_change, shift_swap, leave'],
  [{ type: 'leave', targetDate: '5 January' }, 'targetDate must be YYYY-MM-DD'],
  [{ type: 'leave', targetDate: '2026-02-30' }, 'targetDate must be YYYY-MM-DD'],
  [{ ...day, type: 'offset', userId: 99 }, 'userId not found in this account'],
  [{ ...day, type: 'offset', hoursDecimal: 25 }, 'hoursDecimal must be a positive number ≤ 24'],
  [{ ...day, type: 'overtime', hoursDecimal: 1, otMode: 'later' }, "otMode must be 'pre' or 'post'"],
  [{ ...day, type: 'overtime', hoursDecimal: 1, otMultiplier: 9 }, 'otMultiplier must be a number between 0.5 and 5'],
  [{ ...day, type: 'schedule_change', newMorningClockIn: '08:00' }, times],
  [{ ...day, type: 'shift_swap' }, 'swapWithUserId must be a different staff member'],
  [{ ...day, type: 'shift_swap', swapWithUserId: 99 }, 'swapWithUserId not found in this account'],
  [{ ...day, type: 'leave', endDate: '2026-01-04' }, 'endDate cannot be before targetDate'],
  [{ ...day, type: 'leave' }, "leaveKind must be 'paid' or 'unpaid'"],
])('a request with %j is refused', async (form, error) => {
  expect(await admin.post(path, form)).toMatchObject({ status: 400, body: { error } });
});
