/*
 * Lists, saves and deletes the working hours that hold for one person on one date. Saving goes
 * through `saveOverride`, which looks for a row of that person and date and then inserts or
 * updates, so repeated saves change one row instead of adding more. It is exported and takes any
 * `Work`, but checks neither rights nor input: the POST route does that before the call.
 */
import { and, asc, eq, gte, lte } from 'drizzle-orm';
import { userScheduleOverridesTable as t, usersTable } from '../../database/schema/index.ts';
import type { UserScheduleOverride } from '../../domain/attendance/requests.ts';
import { isCalendarDay } from '../../domain/dates.ts';
import { scopedUserId } from '../frame/branchScope.ts';
import { belongsToAccount, deleteRow, findRow, insertRow, updateRow } from '../frame/changes.ts';
import { looksLikeDay, readFields } from '../frame/fields.ts';
import { requireAuthenticated, requireRight } from '../frame/guards.ts';
import { pathId, queryNumber } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { requestedUserId } from '../store/staffForm.ts';
import { withPersonSyncId } from '../store/staffSync.ts';
import { findOverride } from './loadSchedules.ts';
import { hourFields } from './userSchedules.ts';

/** Routes for the working hours of one person on one day, which replace the weekly ones. */
export const scheduleOverrides = Router();

scheduleOverrides.get('/', requireAuthenticated(), async (req, res) => {
  // The scope may replace the requested user with the caller. If no number comes back, the list
  // covers the whole account.
  const userId = scopedUserId(req, queryNumber(req, 'userId'));
  const { from, to } = req.query;
  const isWanted = and(
    typeof userId === 'number' ? eq(t.userId, userId) : undefined,
    looksLikeDay(from) ? gte(t.date, from) : undefined,
    looksLikeDay(to) ? lte(t.date, to) : undefined,
  );
  const overrides = req.db
    .select()
    .from(t)
    .where(and(belongsToAccount(req, t), isWanted));
  res.json<UserScheduleOverride[]>(await overrides.orderBy(asc(t.date)));
});

scheduleOverrides.post('/', requireRight('manageStaff'), async (req, res) => {
  const userId = requestedUserId(req.body);
  const { date } = req.body;
  if (!isCalendarDay(date)) refuse(400, 'date must be YYYY-MM-DD');
  // The id comes from the body, so the person must be found in this account before hours are
  // stored for them.
  if (!(await findRow(req, usersTable, userId))) refuse(400, 'User not found in this account');
  const { isNew, override } = await saveOverride(req, userId, date, readFields(req.body, hourFields));
  // The status tells the two cases apart: 201 for a new row, 200 for one that already existed.
  res.status(isNew ? 201 : 200).json<UserScheduleOverride>(override);
});

scheduleOverrides.delete('/:id', requireRight('manageStaff'), async (req, res) => {
  // If no row was deleted, the answer is 404 and not a false success.
  (await deleteRow(req, t, pathId(req, 'bad id'))) ?? refuse(404, 'not found');
  res.json({ ok: true });
});

/**
 * Stores the hours of one person on one day, or changes those that exist. Fields that `changes` leaves out stay as they
 * are.
 */
export async function saveOverride(
  work: Work,
  userId: number,
  date: string,
  changes: Partial<Omit<UserScheduleOverride, 'id' | 'userId' | 'date'>>,
) {
  const stored = await findOverride(work, userId, date);
  if (!stored)
    return { isNew: true, override: await insertRow(work, t, { userId, date, ...changes }, withPersonSyncId(work)) };
  // Nothing to change means no write: the stored row goes back as it is, and no update is passed
  // on to `updateRow`.
  if (Object.keys(changes).length === 0) return { isNew: false, override: stored };
  return { isNew: false, override: (await updateRow(work, t, stored.id, changes, withPersonSyncId(work)))! };
}
