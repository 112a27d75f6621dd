/*
 * Answers two GET requests for time records, one with a JSON list and one with a CSV download.
 * Both work out which person and branches the request may cover, then call readOlder, and use this
 * device's own table if that gives undefined. The same from, to and status of the query string go
 * either to the store server or into idsOf, whose limited subquery picks the records. The handlers
 * then read those records in full, latest clock-in first.
 */
import { and, desc, eq, getTableColumns, gte, inArray, isNotNull, isNull, lte } from 'drizzle-orm';
import { jsonObject } from '../../database/json.ts';
import { attendanceRecordsTable as t } from '../../database/schema/index.ts';
import { attendanceCsv } from '../../domain/attendance/attendanceCsv.ts';
import type { AttendanceRecord } from '../../domain/attendance/records.ts';
import { may } from '../../domain/people.ts';
import {
  assertUserInScope,
  branchInFileName,
  resolveScopedBranchFilter,
  scopedBranchIds,
  scopedUserId,
} from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { sendCsv } from '../frame/csvFile.ts';
import { requireAuthenticated, requireRight } from '../frame/guards.ts';
import { BEGINNING, readHistory } from '../frame/history.ts';
import { timeZoneOf } from '../frame/localDays.ts';
import { longRead } from '../frame/longRead.ts';
import { queryNumber, queryText, type RouteRequest } from '../frame/request.ts';
import { JsonText, type RouteResponse, refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { withPunctuality } from './punctuality.ts';
import { recordBranch } from './recordBranch.ts';

/** Routes that list time records, and export them as a CSV file. */
export const timeRecordLists = Router();

const MOST_LISTED = 1000;
const MOST_EXPORTED = 10_000;

timeRecordLists.get('/', requireAuthenticated(), longRead, async (req, res) => {
  const userId = scopedUserId(req, queryNumber(req, 'userId')) ?? undefined;
  // Somebody who oversees branches may belong to none of them, but can still ask for their own records.
  const isOwn = !may(req.session.userRole, 'seeEveryBranch') && userId === req.session.userId;
  // Null lifts the branch filter. With an empty list of branches instead, people would get no
  // records of their own.
  const branchIds = isOwn ? null : await scopedBranchIds(req);
  // This has to come before readOlder and idsOf, which filter by the person they are given but
  // refuse nobody.
  if (userId && !(await assertUserInScope(req, req.orvekAccountId, userId, branchIds))) {
    refuse(403, 'You do not have access to that staff member.');
  }
  // A phone asks for a higher limit when it exports records.
  const asked = { userId, branchIds, limit: queryNumber(req, 'limit') };
  const older = await readOlder(req, res, asked);
  if (older) return res.json<AttendanceRecord[]>(older);
  // Open records are passed to withPunctuality as rows, so they can't take the shortcut of ready
  // JSON text below.
  if (queryText(req, 'status') === 'open') {
    const open = req.db
      .select()
      .from(t)
      .where(inArray(t.id, idsOf(req, asked)));
    return res.json<AttendanceRecord[]>(await withPunctuality(req, await open.orderBy(desc(t.clockIn))));
  }
  // The database writes each record as JSON, and the texts are only joined with commas, so no
  // records give an empty array. The order is stated again here, since a subquery inside IN
  // doesn't determine the order of the outer rows.
  const rows = await req.db
    .select({ record: jsonObject(getTableColumns(t)) })
    .from(t)
    .where(inArray(t.id, idsOf(req, asked)))
    .orderBy(desc(t.clockIn));
  return res.json<AttendanceRecord[]>(new JsonText(`[${rows.map(({ record }) => record).join()}]`));
});

timeRecordLists.get('/export.csv', requireRight('seeBooks'), longRead, async (req, res) => {
  const userId = queryNumber(req, 'userId');
  const asked = { userId, branchIds: await scopedBranchIds(req), limit: MOST_EXPORTED };
  const older = await readOlder(req, res, asked);
  // Drizzle sends this query only when it is awaited, so it never runs if readOlder has found the
  // records.
  const rows = req.db
    .select()
    .from(t)
    .where(inArray(t.id, idsOf(req, asked)));
  const records = older ?? (await rows.orderBy(desc(t.clockIn)));
  const branch = await branchInFileName(req, resolveScopedBranchFilter(asked.branchIds));
  // An empty list of branches gives an empty file, without even a heading line.
  sendCsv(req, res, 'attendance', asked.branchIds?.length === 0 ? '' : attendanceCsv(records), branch);
});

interface Asked {
  userId?: number;
  /** Null means all branches. */
  branchIds: number[] | null;
  limit?: number;
}

const daysIn = (req: RouteRequest) => ['from', 'to', 'status'].map((name) => queryText(req, name));

/**
 * Reads records that a phone no longer has from the store server. Undefined if this device's own rows answer the
 * request.
 */
async function readOlder(
  req: RouteRequest,
  res: RouteResponse,
  { userId, branchIds, limit }: Asked,
): Promise<AttendanceRecord[] | undefined> {
  const [from, to, status] = daysIn(req);
  // Open records are on this device, however old they are.
  if (status === 'open' || branchIds?.length === 0) return undefined;
  const { data } = await readHistory(req, res, {
    path: '/api/sync/attendance',
    query: { from, to, userId: userId?.toString(), status, limit: limit?.toString() },
    tz: timeZoneOf(req),
    scope: resolveScopedBranchFilter(branchIds),
    since: from ?? BEGINNING,
  });
  return data as AttendanceRecord[] | undefined;
}

/** SQL: the ids of the latest records that a request asks for. */
function idsOf(req: RouteRequest, { userId, branchIds, limit = MOST_LISTED }: Asked) {
  const [from, to, status] = daysIn(req);
  // Conditions that are undefined drop out of the filter. Both ends of the period count, so the
  // same from and to give one day. Without a limit, at most 1000 ids come back; a limit of 50
  // gives 50, and 20,000 is cut to 10,000.
  return req.db
    .select({ id: t.id })
    .from(t)
    .where(
      and(
        belongsToAccount(req, t),
        from ? gte(t.dayBucket, from) : undefined,
        to ? lte(t.dayBucket, to) : undefined,
        userId ? eq(t.userId, userId) : undefined,
        status === 'open' ? isNull(t.clockOut) : status === 'closed' ? isNotNull(t.clockOut) : undefined,
        branchIds ? inArray(recordBranch, branchIds) : undefined,
      ),
    )
    .orderBy(desc(t.clockIn))
    .limit(Math.min(limit, MOST_EXPORTED));
}
