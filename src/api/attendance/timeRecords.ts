import { branchesTable, attendanceRecordsTable as t } from '../../database/schema/index.ts';
import { type AttendanceRecord, durationMinutes, ENDS_TOO_EARLY, isFinalDay } from '../../domain/attendance/records.ts';
import { formatLocalDate, todayLocalDate } from '../../domain/dates.ts';
import { may } from '../../domain/people.ts';
import { mainBranchId } from '../catalog/branchStock.ts';
import { deleteRow, findBySyncId, findRow, updateRow } from '../frame/changes.ts';
import { isNumeric, optionalInstant, optionalText } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { pathId } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { clockIn, clockOut, clockOutTimeFor, findOpenRecord, refuseClosedDay, resolveTargetUser } from './clocking.ts';

/** Routes for clock-ins and clock-outs without a badge, and for corrections by administrators. */
export const timeRecords = Router();

timeRecords.get('/me', async (req, res) => {
  const open = await findOpenRecord(req, req.session.userId);
  res.json<{ open: AttendanceRecord | null }>({ open: open ?? null });
});

timeRecords.post('/clock-in', async (req, res) => {
  const user = (await resolveTargetUser(req, req.body.userId)) ?? refuse(403, 'User not found or not allowed');
  const open = await findOpenRecord(req, user.id);
  if (open) refuse(409, 'Already clocked in (existing open record).', { openRecordId: open.id });
  await refuseClosedDay(req, user.id);
  const branch = await resolveClockInBranch(req, req.body.branchId, user.branchId);
  const place = { branchId: branch?.id ?? null, branchSyncId: branch?.syncId ?? null };
  res.status(201).json<AttendanceRecord>(await clockIn(req, user, new Date(), { ...place, ...createdBy(req) }));
});

timeRecords.post('/:id/clock-out', async (req, res) => {
  const record = (await findRow(req, t, pathId(req))) ?? refuse(404, NOT_FOUND);
  if (record.clockOut) refuse(409, 'Already clocked out');
  const { userId, userRole } = req.session;
  if (record.userId !== userId && !may(userRole, 'runPayroll')) refuse(403, 'Only admin can clock out other staff');
  res.json<AttendanceRecord>(await clockOut(req, record, await clockOutTimeFor(req, record)));
});

/** Adds a record that the time clock has missed. */
timeRecords.post('/', requireRight('runPayroll'), async (req, res) => {
  const user = (await resolveTargetUser(req, req.body.userId)) ?? refuse(400, 'User not found');
  const from = readInstant(optionalText(req.body.clockIn) ?? refuse(400, 'clockIn required'), 'clockIn');
  const syncId = optionalText(req.body.syncId) ?? undefined;
  const sent = await findBySyncId(req, t, syncId);
  if (isFinalDay(formatLocalDate(from)) || (sent && isFinalDay(sent.dayBucket))) {
    refuse(403, 'Cannot create attendance more than 3 months in the past — those logs are final.');
  }
  const until = req.body.clockOut ? readInstant(req.body.clockOut, 'clockOut') : null;
  refuseImpossible(from, until);
  if (!until) await refuseSecondOpen(req, user.id, sent?.id);
  const details = { ...begun(from), ...ending(from, until), notes: optionalText(req.body.notes) };
  const record = sent
    ? // A retry also saves what was corrected since the first try.
      (await updateRow(req, t, sent.id, details))!
    : await clockIn(req, user, from, { syncId, ...details, ...createdBy(req) });
  res.status(201).json<AttendanceRecord>(record);
});

timeRecords.put('/:id', requireRight('runPayroll'), async (req, res) => {
  const record = (await findRow(req, t, pathId(req))) ?? refuse(404, NOT_FOUND);
  if (isFinalDay(record.dayBucket))
    refuse(403, 'This record is more than 3 months old and is final. Edits are locked.');
  const { body } = req;
  const from = optionalText(body.clockIn) ? readInstant(body.clockIn, 'clockIn') : undefined;
  const until = body.clockOut ? readInstant(body.clockOut, 'clockOut') : 'clockOut' in body ? null : record.clockOut;
  if (!from && !('clockOut' in body) && !('notes' in body)) refuse(400, 'Nothing to update');
  if (from || 'clockOut' in body) refuseImpossible(from ?? record.clockIn, until);
  if (!until) await refuseSecondOpen(req, record.userId, record.id);
  const changes = {
    ...(from && begun(from)),
    ...ending(from ?? record.clockIn, until),
    ...('notes' in body && { notes: optionalText(body.notes) }),
    editedBy: req.session.userId,
    editedByName: req.session.userName,
  };
  res.json<AttendanceRecord>((await updateRow(req, t, record.id, changes))!);
});

timeRecords.delete('/:id', requireRight('runPayroll'), async (req, res) => {
  const record = (await findRow(req, t, pathId(req))) ?? refuse(404, NOT_FOUND);
  if (isFinalDay(record.dayBucket)) {
    refuse(403, 'This record is more than 3 months old and is final. Deletes are locked.');
  }
  await deleteRow(req, t, record.id);
  res.json<{ deleted: true }>({ deleted: true });
});

const NOT_FOUND = 'Record not found';

const createdBy = ({ session }: Work) => ({ createdBy: session.userId, createdByName: session.userName });

const readInstant = (value: unknown, key: string): Date => optionalInstant(value) ?? refuse(400, `Invalid ${key}`);

const begun = (from: Date) => ({ clockIn: from, dayBucket: formatLocalDate(from) });

/** The clock-out and the minutes, which are null while the record is open. */
function ending(from: Date, until: Date | null) {
  return { clockOut: until, durationMinutes: until && durationMinutes(from.getTime(), until.getTime()) };
}

/**
 * Refuses a clock-out before the clock-in, and an open record on a future day. Payroll would take that day for an
 * absence, and the person could not clock in before it.
 */
function refuseImpossible(from: Date, until: Date | null): void {
  if (until && until <= from) refuse(400, ENDS_TOO_EARLY);
  if (!until && formatLocalDate(from) > todayLocalDate()) {
    refuse(400, 'This date is in the future. Enter the clock-out too.');
  }
}

async function refuseSecondOpen(work: Work, userId: number, except?: number): Promise<void> {
  const open = await findOpenRecord(work, userId);
  if (open && open.id !== except) refuse(409, 'User already has an open record.');
}

/** The branch that the device sends, or else the person's, or else the main branch. */
async function resolveClockInBranch(work: Work, requested: unknown, ownBranchId: number | null) {
  for (const id of [requested, ownBranchId]) {
    const branch = isNumeric(id) && (await findRow(work, branchesTable, Number(id)));
    if (branch) return branch;
  }
  return findRow(work, branchesTable, (await mainBranchId(work)) ?? undefined);
}
