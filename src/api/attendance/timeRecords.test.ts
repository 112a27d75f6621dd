/*
 * Sends requests to the attendance routes as browsers of a test shop, with the date fixed at 20
 * December 2026, 08:00 in UTC+8. The shop, the administrator and the cashier are shared, and
 * records stay in the database from one test to the next, so the order of the tests matters: some
 * rely on who was left clocked in or out before. The last test starts a device of its own, whose
 * store server is a stub.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { attendanceRecordsTable, userBranchScopesTable } from '../../database/schema/index.ts';
import { parseInstant } from '../../domain/dates.ts';
import { startTestShop, type TestBrowser, type TestShop } from '../../server/testing.ts';
import { startTestDevice } from '../testing.ts';

let shop: TestShop;
let admin: TestBrowser;
let cashier: TestBrowser;
beforeAll(async () => {
  // Only Date is faked, so real timers keep running and requests can finish. It is set before the
  // shop starts, so that the shop begins with this date too.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-20T08:00+08:00') });
  shop = await startTestShop();
  admin = await shop.signedIn();
  cashier = await shop.signedIn('cashier');
});
afterAll(async () => {
  await shop.close();
  vi.useRealTimers();
});

const at = (time: string) => parseInstant(time).toISOString();
/**
 * The record is spread last, so a userId in it replaces the cashier's.
 */
const enter = (record: object) => admin.post('/api/attendance', { userId: cashier.user.id, ...record });

test('staff clock themselves in and out, administrators everybody', async () => {
  const refused = await cashier.post('/api/attendance/clock-in', { userId: admin.user.id });
  expect(refused).toMatchObject({ status: 403, body: { error: 'User not found or not allowed' } });
  const { status, body } = await cashier.post('/api/attendance/clock-in', { branchId: 1 });
  expect([status, body]).toMatchObject([201, { branchId: 1, branchSyncId: 'branch-1', createdByName: body.userName }]);
  expect(await cashier.post('/api/attendance/clock-in')).toMatchObject({
    status: 409,
    body: { openRecordId: body.id },
  });
  expect((await cashier.get('/api/attendance/me')).body.open.id).toBe(body.id);
  // Nobody can have a second open record, neither a new one nor by an edit.
  const secondOpen = { status: 409, body: { error: 'User already has an open record.' } };
  // The clock-in is a day earlier, but without a clock-out this record would be open as well.
  expect(await enter({ clockIn: at('2026-12-19T08:00') })).toMatchObject(secondOpen);
  const { id } = (await enter({ clockIn: at('2026-12-19T08:00'), clockOut: at('2026-12-19T12:00') })).body;
  // A finished record may be entered beside an open one, but emptying its clock-out would open it
  // again.
  expect(await admin.put(`/api/attendance/${id}`, { clockOut: '' })).toMatchObject(secondOpen);

  const other = await shop.signedIn('cashier');
  // Another cashier is refused, while an administrator may clock out anybody. The clock stands
  // still, hence 0 minutes.
  expect((await other.post(`/api/attendance/${body.id}/clock-out`)).status).toBe(403);
  expect((await admin.post(`/api/attendance/${body.id}/clock-out`)).body).toMatchObject({ durationMinutes: 0 });
  expect((await admin.post(`/api/attendance/${body.id}/clock-out`)).status).toBe(409);

  // A branch of another business is ignored.
  const elsewhere = await other.post('/api/attendance/clock-in', { branchId: 3 });
  expect(elsewhere.body).toMatchObject({ branchId: 2 });
});

test('an administrator can enter and correct records for three months', async () => {
  const form = { syncId: 'entered', clockIn: at('2026-12-18T08:00'), clockOut: at('2026-12-18T12:00'), notes: ' - ' };
  const { status, body } = await enter(form);
  expect([status, body]).toMatchObject([201, { durationMinutes: 240, dayBucket: '2026-12-18', notes: '-' }]);
  // The same syncId changes the record that was entered before, instead of adding a second one.
  expect((await enter({ ...form, notes: 'late' })).body).toMatchObject({ id: body.id, notes: 'late' });

  const edit = (changes: object) => admin.put(`/api/attendance/${body.id}`, changes);
  expect((await edit({ notes: '' })).body).toMatchObject({ notes: null, durationMinutes: 240 });
  // Clearing the clock-out opens the record again and drops its duration. This is possible because
  // the first test left the cashier clocked out.
  expect((await edit({ clockOut: null })).body).toMatchObject({ clockOut: null, durationMinutes: null });
  // Nobody can enter a clock-out before the clock-in, or an open record for tomorrow.
  for (const backwards of [{ clockOut: at('2026-12-18T07:00') }, { clockOut: at('2026-12-18T08:00') }]) {
    expect(await edit(backwards)).toMatchObject({
      status: 400,
      body: { error: expect.stringContaining('must be after') },
    });
    expect((await enter({ ...form, syncId: 'other', ...backwards })).status).toBe(400);
  }
  // The clock stands at 20 December, 08:00, so this is 24 hours ahead.
  expect((await enter({ clockIn: at('2026-12-21T08:00') })).body.error).toContain('in the future');
  // From 22:00 to 06:00 is 480 minutes, and all of them belong to the day of the clock-in.
  const night = await enter({ clockIn: at('2026-12-18T22:00'), clockOut: at('2026-12-19T06:00') });
  expect(night.body).toMatchObject({ durationMinutes: 480, dayBucket: '2026-12-18' });
  expect((await edit({ clockOut: at('2026-12-18T12:30') })).body).toMatchObject({ durationMinutes: 270 });
  // Only the clock-in is sent, so it is checked against the stored clock-out of 12:30.
  expect((await edit({ clockIn: at('2026-12-18T13:00') })).status).toBe(400);
  // An empty clock-in counts as not given, unlike an empty clock-out, which clears the stored one.
  expect(await edit({ clockIn: '' })).toMatchObject({ status: 400, body: { error: 'Nothing to update' } });
  expect(await edit({ clockIn: '8 o’clock' })).toMatchObject({ status: 400, body: { error: 'Invalid clockIn' } });
  expect(await edit({ clockOut: '5pm' })).toMatchObject({ status: 400, body: { error: 'Invalid clockOut' } });

  // After three months, the records of a day are final.
  const old = { clockIn: at('2026-08-31T08:00'), clockOut: at('2026-08-31T12:00') };
  expect((await enter(old)).status).toBe(403);
  // Moving a recent record to an old day is still accepted. From then on it counts as old, so the
  // next edit and the deletion are refused.
  expect((await edit({ clockIn: old.clockIn })).body).toMatchObject({ dayBucket: '2026-08-31' });
  for (const answer of [await edit({ notes: 'x' }), await admin.delete(`/api/attendance/${body.id}`)]) {
    expect(answer).toMatchObject({
      status: 403,
      body: { error: expect.stringContaining('3 months old and is final') },
    });
  }
  // On 20 December, 1 September can still be changed, while 31 August, the day before, is final.
  const first = await enter({ clockIn: at('2026-09-01T08:00'), clockOut: at('2026-09-01T09:00') });
  expect((await admin.delete(`/api/attendance/${first.body.id}`)).body).toEqual({ deleted: true });
});

test('a day that is closed early ends as scheduled, until it is reopened', async () => {
  const userId = cashier.user.id;
  // The morning shift runs past midnight, so the scheduled end is on 18 December. From 22:10 to
  // 06:00 is 470 minutes.
  const hours = { morningClockIn: '22:00', morningClockOut: '06:00', afternoonClockIn: null, afternoonClockOut: null };
  await admin.post('/api/user-schedule-overrides', { userId, date: '2026-12-17', ...hours });
  const { id } = (await enter({ clockIn: at('2026-12-17T22:10') })).body;
  const day = { userId, date: '2026-12-17' };
  const close = await admin.post('/api/attendance/close-day', day);
  expect(close.body).toMatchObject({
    closed: true,
    records: [{ id, clockOut: at('2026-12-18T06:00'), durationMinutes: 470, dayClosed: true }],
  });
  const reopen = () => admin.post('/api/attendance/reopen-day', day);
  expect((await reopen()).body).toMatchObject({
    reopened: true,
    records: [{ id, dayClosedAt: null, dayClosed: false }],
  });
  // The day is open again after the first call, so a second one finds nothing to reopen.
  expect(await reopen()).toMatchObject({ status: 404, body: { error: "This date isn't closed." } });
  const unknown = await admin.post('/api/attendance/close-day', { ...day, date: '2026-12-16' });
  expect(unknown.status).toBe(404);
  // The day could be closed again by now, so it is the userId sent as text that is refused.
  expect((await admin.post('/api/attendance/close-day', { ...day, userId: String(userId) })).status).toBe(400);
});

test('a day that is closed early ends with the duty for which somebody came before midnight', async () => {
  // The duty starts at midnight, so somebody who comes at 23:50 has a record on the day before it.
  // Closing that day must use the duty of 19 December: 10 minutes before midnight and 480 after it
  // make 490.
  const guard = await shop.signedIn('staff', { scheduledClockIn: '00:00', scheduledClockOut: '08:00' });
  const userId = guard.user.id;
  await enter({ userId, clockIn: at('2026-12-18T23:50') });
  const close = await admin.post('/api/attendance/close-day', { userId, date: '2026-12-18' });
  expect(close.body.records).toMatchObject([{ clockOut: at('2026-12-19T08:00'), durationMinutes: 490 }]);
});

test('staff see only their own records, and multi-branch managers those of their branches', async () => {
  const overseer = await shop.signedIn('multibranch');
  // No branches assigned means no records at all, not those of every branch.
  expect((await overseer.get('/api/attendance')).body).toEqual([]);
  expect((await overseer.get('/api/attendance/export.csv')).body).toBe('');
  expect((await overseer.get('/api/attendance/summary')).body).toMatchObject({ totalStaff: 0, uniformPeriod: null });
  const scope = { orvekAccountId: 2, userId: overseer.user.id, branchId: 1 };
  await shop.db.insert(userBranchScopesTable).values(scope);
  const branches = (await overseer.get('/api/attendance')).body.map(({ branchId }: { branchId: number }) => branchId);
  expect(new Set(branches)).toEqual(new Set([1]));
  // The cashier clocked in at branch 1 in the first test, but that doesn't make them a person of
  // that branch.
  expect((await overseer.get(`/api/attendance?userId=${cashier.user.id}`)).status).toBe(403);
  // The overseer's own id is allowed, and the list is empty only because they never clocked in.
  expect((await overseer.get(`/api/attendance?userId=${overseer.user.id}`)).body).toEqual([]);

  // A record without a branch belongs to the branch of its person.
  const here = await shop.signedIn('cashier', { branchId: 1 });
  const record = { orvekAccountId: 2, userId: here.user.id, userName: 'Ana', dayBucket: '2026-12-20' };
  await shop.db.insert(attendanceRecordsTable).values({ ...record, syncId: 'scanned', clockIn: new Date() });
  const summary = (await overseer.get('/api/attendance/summary')).body;
  expect(summary).toMatchObject({ onDutyCount: 1, totalStaff: 1, openRows: [{ syncId: 'scanned' }] });

  const own = (await cashier.get(`/api/attendance?userId=${admin.user.id}`)).body;
  expect(own.every(({ userId }: { userId: number }) => userId === cashier.user.id)).toBe(true);
  // These two are the record just inserted and the one that the second cashier of the first test
  // left open.
  const open = (await admin.get('/api/attendance?status=open&from=2026-12-20')).body;
  expect(open).toMatchObject([{ clockOut: null }, { clockOut: null }]);
});

test('if somebody leaves the job without clocking out, their work ends with that day or with their duty', async () => {
  const today = new Date();
  // Later tests share this clock, so it is set back even if an expectation fails.
  onTestFinished(() => void vi.setSystemTime(today));
  const hired = { payType: 'hourly', payRate: '100', createdAt: new Date('2026-01-01') } as const;
  // Ben guards the shop from morning to morning.
  const duty = { scheduledClockIn: '08:00', scheduledClockOut: '08:00' };
  const [ana, ben] = [await shop.signedIn('cashier', hired), await shop.signedIn('cashier', { ...hired, ...duty })];
  const hoursOf = async ({ user }: TestBrowser) => {
    const { perUserPeriod } = (await admin.get('/api/attendance/summary')).body;
    return perUserPeriod.find(({ userId }: { userId: number }) => userId === user.id).hours;
  };
  vi.setSystemTime(new Date('2026-12-17T08:00+08:00'));
  const { body: record } = await ana.post('/api/attendance/clock-in');
  await ben.post('/api/attendance/clock-in');
  vi.setSystemTime(new Date('2026-12-17T17:00+08:00'));
  for (const { user } of [ana, ben]) await admin.put(`/api/users/${user.id}`, { employmentStatus: 'terminated' });
  // Both are still clocked in, and an open record counts up to now: 08:00 to 17:00 is 9 hours.
  expect(await hoursOf(ana)).toBe(9);
  vi.setSystemTime(new Date('2026-12-18T03:00+08:00'));
  // Ana's work stops at midnight, after 16 hours. Ben's duty lasts until 08:00, so at 03:00 he is
  // still counted, with 19.
  expect([await hoursOf(ana), await hoursOf(ben)]).toEqual([16, 19]);

  vi.setSystemTime(today);
  expect(await hoursOf(ana)).toBe(16);
  const ended = { clockOut: at('2026-12-18T00:00'), durationMinutes: 960 };
  // The clock-out is sent on 20 December, but the record ends at the midnight after Ana's last
  // day: 16 hours are 960 minutes.
  expect((await admin.post(`/api/attendance/${record.id}/clock-out`)).body).toMatchObject(ended);
  // At 100 an hour, Ana's 16 hours cost 1600 and Ben's full duty of 24 hours costs 2400.
  expect((await admin.get('/api/dashboard?from=2026-12-17&to=2026-12-17')).body).toMatchObject({
    totalLaborCost: 4000,
  });
  // Ben never clocked out. When he is active again, his old record must not run on until today, so
  // it ends with his duty, after 1440 minutes.
  await admin.put(`/api/users/${ben.user.id}`, { employmentStatus: 'active' });
  expect((await admin.get(`/api/attendance?userId=${ben.user.id}`)).body).toMatchObject([
    { clockOut: at('2026-12-18T08:00'), durationMinutes: 1440 },
  ]);
});

test('the export quotes notes with commas and quotes', async () => {
  const record = { orvekAccountId: 2, userId: admin.user.id, userName: 'Ana', dayBucket: '2026-10-01' };
  await shop.db.insert(attendanceRecordsTable).values([
    {
      ...record,
      syncId: 'quoted',
      clockIn: new Date('2026-10-01T08:00+08:00'),
      clockOut: new Date('2026-10-01T09:30+08:00'),
      durationMinutes: 90,
      notes: 'late, "traffic"',
    },
    { ...record, syncId: 'open', clockIn: new Date('2026-10-01T07:00+08:00') },
  ]);
  const { body, headers } = await admin.get('/api/attendance/export.csv?from=2026-10-01&to=2026-10-01');
  // The later clock-in comes first. Times are in UTC, so 07:00 on 1 October appears as 23:00 on 30
  // September, while the date column keeps the local day. The open record leaves clock-out, both
  // durations and notes empty.
  expect(body.split('\n')).toEqual([
    'date,staff,clock_in_iso,clock_out_iso,duration_minutes,duration_hours,notes',
    '2026-10-01,Ana,2026-10-01T00:00:00.000Z,2026-10-01T01:30:00.000Z,90,1.50,"late, ""traffic"""',
    '2026-10-01,Ana,2026-09-30T23:00:00.000Z,,,,',
  ]);
  expect(headers.get('content-type')).toBe('text/csv; charset=utf-8');
  expect(headers.get('content-disposition')).toContain('"attendance-2026-10-01-to-2026-10-01.csv"');
});

test('a phone gets older records from the store server, for lists and exports', async () => {
  const record = {
    dayBucket: '2026-01-05',
    userName: 'Ana',
    clockIn: '2026-01-05T00:00:00.000Z',
    clockOut: null,
    durationMinutes: null,
  };
  // Stands in for the store server: it gives the same record for any request and keeps the
  // addresses it was asked for.
  const fetchHistory = vi.fn(async () => ({ ok: true as const, data: [record] }));
  const phone = await startTestDevice({ fetchHistory });
  expect((await phone.ask('GET', '/attendance?from=2026-01-01&status=closed')).body).toEqual([record]);
  const { body } = await phone.ask('GET', '/attendance/export.csv?from=2026-01-01&userId=7');
  expect(body.split('\n')[1]).toBe('2026-01-05,Ana,2026-01-05T00:00:00.000Z,,,,');
  // Filters that weren't asked for are missing from the address. The list sends no limit of its
  // own, but the export sends its maximum of 10,000.
  expect(fetchHistory.mock.calls.map((call: unknown[]) => call[0])).toEqual([
    '/api/sync/attendance?from=2026-01-01&status=closed',
    '/api/sync/attendance?from=2026-01-01&userId=7&limit=10000',
  ]);
});
