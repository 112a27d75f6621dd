/*
 * Lists, adds, changes and deletes the holidays of an account, where the writing routes ask for
 * the `runPayroll` right. New and changed holidays share the readers in `details` and the checks
 * of date and multiplier, but a new one must have a date and a name, which a change may leave out.
 * The branch is read apart from the other fields, because it needs a database lookup and fills two
 * columns.
 */
import { asc } from 'drizzle-orm';
import { branchesTable, holidaysTable as t } from '../../database/schema/index.ts';
import {
  type Holiday,
  type HolidayForm,
  MAX_HOLIDAY_DESCRIPTION,
  MAX_HOLIDAY_NAME,
  RECURRENCE_VALUES,
} from '../../domain/attendance/holidays.ts';
import { isCalendarDay } from '../../domain/dates.ts';
import { belongsToAccount, deleteRow, findRow, updateRow } from '../frame/changes.ts';
import { type FieldReader, isNumeric, knownChoice, oneOf, optionalText, readFields } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { insertOrCorrect } from '../frame/once.ts';
import { pathId } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { changedName, readNewName, requireChanges } from './entryNames.ts';

/** Routes for holidays, on which work is paid better. */
export const holidays = Router();

const NOT_FOUND = 'Holiday not found';

holidays.get('/', async (req, res) => {
  res.json<Holiday[]>(await req.db.select().from(t).where(belongsToAccount(req, t)).orderBy(asc(t.date), asc(t.id)));
});

holidays.post('/', requireRight('runPayroll'), async (req, res) => {
  const { date, name, multiplier, branchId, recurrence } = req.body;
  const holiday = {
    date: readDate(optionalText(date)),
    name: readNewName(name, MAX_HOLIDAY_NAME),
    ...readFields({ ...req.body, recurrence: recurrence ?? 'none' }, details),
    multiplier: readMultiplier(multiplier),
    ...(await requestedBranch(req, branchId)),
  };
  res.status(201).json<Holiday>(await insertOrCorrect(req, t, req.body.syncId, holiday));
});

holidays.put('/:id', requireRight('runPayroll'), async (req, res) => {
  const { id } = (await findRow(req, t, pathId(req))) ?? refuse(404, NOT_FOUND);
  // Fields and branch are merged before the check, so a request that changes only the branch
  // counts as a change.
  const changes = requireChanges({
    ...readFields(req.body, fields),
    ...(await requestedBranch(req, req.body.branchId)),
  });
  res.json<Holiday>((await updateRow(req, t, id, changes))!);
});

holidays.delete('/:id', requireRight('runPayroll'), async (req, res) => {
  (await deleteRow(req, t, pathId(req))) ?? refuse(404, NOT_FOUND);
  res.json<{ deleted: true }>({ deleted: true });
});

const details = {
  // A description that is too long is cut, not refused, and one without text is stored as null.
  description: (value: unknown) => optionalText(value)?.slice(0, MAX_HOLIDAY_DESCRIPTION) ?? null,
  recurrence: oneOf(...RECURRENCE_VALUES),
  isActive: knownChoice([true, false]),
};

const fields = {
  // A date that isn't a text changes nothing, as with `changedName`, whereas a text must be a real
  // calendar day.
  date: (value: unknown) => (typeof value === 'string' ? readDate(value) : undefined),
  name: changedName(MAX_HOLIDAY_NAME),
  multiplier: readMultiplier,
  ...details,
} satisfies Record<Exclude<keyof HolidayForm, 'branchId'>, FieldReader>;

function readDate(text: string | null): string {
  return isCalendarDay(text) ? text : refuse(400, 'date must be YYYY-MM-DD');
}

/**
 * Rounds to three decimals before comparing with zero, so that no multiplier is stored as zero:
 * 1.3 becomes "1.300", but 0.0001 becomes "0.000" and is refused.
 */
function readMultiplier(value: unknown): string {
  const multiplier = Number(value).toFixed(3);
  return isNumeric(value) && Number(multiplier) > 0 ? multiplier : refuse(400, 'multiplier must be a positive number');
}

/**
 * Reads the branch of a holiday from a request. Null means all branches. The result is empty if the request has no
 * branch.
 */
async function requestedBranch(work: Work, branchId: unknown) {
  if (branchId === undefined) return {};
  if (branchId === null) return { branchId: null, branchSyncId: null };
  if (!isNumeric(branchId)) refuse(400, 'Invalid branchId');
  const branch = (await findRow(work, branchesTable, branchId)) ?? refuse(400, 'That branch does not exist.');
  // Both ids come from the same row, so they can't name different branches.
  return { branchId: branch.id, branchSyncId: branch.syncId };
}
