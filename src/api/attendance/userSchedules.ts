import { and, asc, eq } from 'drizzle-orm';
import { userSchedulesTable as t, usersTable } from '../../database/schema/index.ts';
import {
  MAX_SCHEDULE_NAME,
  SCHEDULE_SLOTS,
  type UserSchedule,
  type WorkingHours,
  weekdaysIn,
} from '../../domain/attendance/schedules.ts';
import { scopedUserId } from '../frame/branchScope.ts';
import { belongsToAccount, deleteRow, findRow, insertRow, updateRow } from '../frame/changes.ts';
import { clearable, optionalText, readFields, timeOfDay } from '../frame/fields.ts';
import { requireAuthenticated, requireRight } from '../frame/guards.ts';
import { type Body, pathId, queryNumber } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { requestedUserId } from '../store/staffForm.ts';
import { changedStaffSync, withPersonSyncId } from '../store/staffSync.ts';

/** Routes for the weekly working hours of the staff. */
export const userSchedules = Router();

userSchedules.get('/', requireAuthenticated(), async (req, res) => {
  const userId = scopedUserId(req, queryNumber(req, 'userId'));
  const isWanted = typeof userId === 'number' ? eq(t.userId, userId) : undefined;
  const schedules = req.db
    .select()
    .from(t)
    .where(and(belongsToAccount(req, t), isWanted));
  res.json<UserSchedule[]>(await schedules.orderBy(asc(t.userId), asc(t.slot)));
});

/** Stores a weekly schedule. It replaces the person's schedule with the same slot. */
userSchedules.post('/', requireRight('manageStaff'), async (req, res) => {
  const { name, daysOfWeek } = req.body;
  const userId = requestedUserId(req.body);
  const slot = SCHEDULE_SLOTS.find((slot) => slot === Number(req.body.slot));
  if (!slot) refuse(400, 'slot must be an integer 1..5');
  if (!(await findRow(req, usersTable, userId))) refuse(400, 'User not found in this account');
  const hours = readHours(req.body);
  const schedule = {
    name: optionalText(name)?.slice(0, MAX_SCHEDULE_NAME) ?? '',
    daysOfWeek: weekdaysIn(daysOfWeek).join(),
    ...hours,
  };
  const isSlot = and(belongsToAccount(req, t), eq(t.userId, userId), eq(t.slot, slot));
  const stored = await req.db.select({ id: t.id }).from(t).where(isSlot).get();
  const saved = stored
    ? await updateRow(req, t, stored.id, schedule, withPersonSyncId(req))
    : await insertRow(req, t, { userId, slot, ...schedule }, withPersonSyncId(req));
  if (slot === 1) await updateRow(req, usersTable, userId, usualHours(hours), changedStaffSync(req));
  res.status(stored ? 200 : 201).json<UserSchedule>(saved!);
});

userSchedules.delete('/:id', requireRight('manageStaff'), async (req, res) => {
  (await deleteRow(req, t, pathId(req, 'bad id'))) ?? refuse(404, 'not found');
  res.json({ ok: true });
});

export const hourFields = {
  morningClockIn: clearable(timeOfDay),
  morningClockOut: clearable(timeOfDay),
  afternoonClockIn: clearable(timeOfDay),
  afternoonClockOut: clearable(timeOfDay),
};

/** Reads the four times of a day. A blank time is allowed, a missing one is refused. */
export function readHours(body: Body): WorkingHours {
  const { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut } = readFields(body, hourFields);
  const hours = { morningClockIn, morningClockOut, afternoonClockIn, afternoonClockOut };
  return isComplete(hours) ? hours : refuse(400, 'Schedule times must be HH:MM (24-hour) or blank');
}

const isComplete = (hours: Partial<WorkingHours>): hours is WorkingHours =>
  Object.values(hours).every((time) => time !== undefined);

/**
 * The hours of a person's first schedule, under the names of the fields in their staff record. Some code reads only
 * that record.
 */
function usualHours({ morningClockIn, morningClockOut, ...afternoon }: WorkingHours) {
  return { scheduledClockIn: morningClockIn, scheduledClockOut: morningClockOut, ...afternoon };
}
