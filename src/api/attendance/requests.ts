/*
 * Lets staff file, list, edit and cancel attendance requests, and lets people with the right to
 * decide approve or reject them. Only a pending request can be edited or decided, and only an
 * approval runs `applyApprovedRequest`, before the row itself gets its new status. Editing and
 * cancelling fetch the row through `readAccessible`, while the list is narrowed by
 * `visibleRequests`; both rest on the same split between overseers and other staff. Cancelling and
 * deciding also compare what the caller was shown with the stored row, so that nobody acts on
 * outdated details.
 */
import { and, desc, eq, gte, inArray, lte, or, type SQL } from 'drizzle-orm';
import { attendanceRequestsTable as t, usersTable as u } from '../../database/schema/index.ts';
import { type AttendanceRequest, MAX_REQUEST_TEXT, mayDecide, VALID_TYPES } from '../../domain/attendance/requests.ts';
import { isCalendarDay } from '../../domain/dates.ts';
import { may } from '../../domain/people.ts';
import { assertUserInScope, scopedBranchIds, scopedUserId } from '../frame/branchScope.ts';
import { belongsToAccount, deleteRow, findBySyncId, findRow, insertRow, updateRow } from '../frame/changes.ts';
import { knownChoice, looksLikeDay, optionalText, refuseUnseen } from '../frame/fields.ts';
import { requireAuthenticated, requireRight } from '../frame/guards.ts';
import { longReadUnless } from '../frame/longRead.ts';
import { pathId, queryNumber, queryText, type RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { shopTime } from '../frame/shopTime.ts';
import { requestedUserId } from '../store/staffForm.ts';
import { applyApprovedRequest } from './requestEffects.ts';
import { readRequestDetails } from './requestForm.ts';
import { cancelledRequestSync, type StoredRequest, withPeopleSyncIds } from './requestSync.ts';

/**
 * Routes for requests of the staff: overtime, other hours, a swap of shifts, or leave. Anybody may file one for a
 * co-worker.
 */
export const attendanceRequests = Router();

const BAD_ID = 'bad id';
const NOT_FOUND = 'not found';
const CHANGED = 'This request has changed. Check it, then try again.';

attendanceRequests.get('/', requireAuthenticated(), longReadUnless(isShort), async (req, res) => {
  const { from, to } = req.query;
  // Unknown names drop out of the list, so "pending,foo" leaves only "pending".
  const statuses = listIn(req, 'status').flatMap((status) => knownChoice(t.status.enumValues)(status) ?? []);
  const types = listIn(req, 'type').flatMap((type) => knownChoice(VALID_TYPES)(type) ?? []);
  // Undefined conditions add nothing to `and()`. The status filter applies whenever the query
  // names a status, even if none of the names is known, whereas unknown types alone put no limit
  // on the type. The id settles the order of rows that were created at the same time.
  const newest = req.db
    .select()
    .from(t)
    .where(
      and(
        belongsToAccount(req, t),
        await visibleRequests(req),
        listIn(req, 'status').length > 0 ? inArray(t.status, statuses) : undefined,
        types.length > 0 ? inArray(t.type, types) : undefined,
        looksLikeDay(from) ? gte(t.targetDate, from) : undefined,
        looksLikeDay(to) ? lte(t.targetDate, to) : undefined,
      ),
    )
    .orderBy(desc(t.createdAt), desc(t.id));
  const most = queryNumber(req, 'most');
  res.json<AttendanceRequest[]>(await (most ? newest.limit(most) : newest));
});

/**
 * The status must be exactly "pending": a query for "pending,approved" is short only if it also
 * gives `most`.
 */
function isShort(req: RouteRequest): boolean {
  return req.query.status === 'pending' || queryNumber(req, 'most') !== undefined;
}

attendanceRequests.post('/', requireAuthenticated(), async (req, res) => {
  const { body } = req;
  const type = knownChoice(VALID_TYPES)(body.type) ?? refuse(400, `type must be one of: ${VALID_TYPES.join(', ')}`);
  const targetDate = readTargetDate(body.targetDate);
  const requesterUserId = requestedUserId({ userId: body.userId ?? req.session.userId });
  // The id may come from the body, so the person must be found in this account before anything is
  // stored for them.
  if (!(await findRow(req, u, requesterUserId))) refuse(400, 'userId not found in this account');
  const request = {
    type,
    requesterUserId,
    targetDate,
    ...(await readRequestDetails(req, { type, requesterUserId, targetDate })),
    reason: shortText(body.reason),
  };
  const syncId = optionalText(body.syncId) ?? undefined;
  const sent = await findBySyncId(req, t, syncId);
  // A retry that arrives after the decision gets the decided request back as it is, so it cannot
  // alter what was already approved or rejected.
  if (sent && sent.status !== 'pending') return res.status(201).json<AttendanceRequest>(sent);
  const stored = sent
    ? // A retry also saves what was corrected since the first try.
      (await updateRow(req, t, sent.id, request, withPeopleSyncIds(req)))!
    : // Uses the shop's clock, because shift swaps compare this time with other approvals.
      await insertRow(req, t, { syncId, ...request, createdAt: new Date(shopTime(req)) }, withPeopleSyncIds(req));
  return res.status(201).json<AttendanceRequest>(stored);
});

/** Replaces the day and the details of a request, but not its type or its person. */
attendanceRequests.patch('/:id', requireAuthenticated(), async (req, res) => {
  const { id, status, type, requesterUserId, reason } = await readAccessible(req);
  // Overseers can reach decided requests through `readAccessible`, so the status needs its own
  // check here.
  if (status !== 'pending') refuse(409, 'Only a pending request can be edited');
  const targetDate = readTargetDate(req.body.targetDate);
  // The details are read for the stored type and person, whatever the body says about them. A
  // reason that is not text keeps the stored one.
  const changes = {
    targetDate,
    ...(await readRequestDetails(req, { type, requesterUserId, targetDate })),
    reason: typeof req.body.reason === 'string' ? shortText(req.body.reason) : reason,
  };
  res.json<AttendanceRequest>((await updateRow(req, t, id, changes, withPeopleSyncIds(req)))!);
});

/** Deletes a request. Schedules and leave that it has changed stay as they are. */
attendanceRequests.delete('/:id', requireAuthenticated(), async (req, res) => {
  const { id, status, updatedAt } = await readAccessible(req);
  // Once a request is decided, `readAccessible` already stops staff who are not overseers.
  // Overseers get past it, but need the payroll right to delete such a request.
  if (status !== 'pending' && !may(req.session.userRole, 'runPayroll')) refuse(409, 'Cannot cancel a decided request');
  refuseUnseen(updatedAt, req.body.shownAt, CHANGED);
  await deleteRow(req, t, id, cancelledRequestSync);
  res.json({ ok: true });
});

attendanceRequests.post('/:id/decide', requireRight('decideRequests'), async (req, res) => {
  const request = (await findRow(req, t, pathId(req, BAD_ID))) ?? refuse(404, NOT_FOUND);
  // Without this check, a second approval would apply the effects of the request again.
  if (request.status !== 'pending') refuse(409, `request is already ${request.status}`);
  const { userId, userRole } = req.session;
  if (!mayDecide({ id: userId, role: userRole }, request))
    refuse(403, 'Only an admin can approve or reject your own requests.');
  if (!(await isInScope(req, request))) refuse(403, "You do not have access to this staff member's requests.");
  refuseUnseen(request.updatedAt, req.body.shownAt, CHANGED);
  // Only the boolean true approves. A missing field or the text "true" rejects the request.
  const isApproved = req.body.approve === true;
  // Comes after all the checks, so a refused call has no effects, and before the update, so a
  // request whose effects fail with an error is not marked as approved.
  if (isApproved) await applyApprovedRequest(req, request);
  const decision = {
    status: isApproved ? ('approved' as const) : ('rejected' as const),
    approvedByUserId: userId,
    decidedAt: new Date(shopTime(req)),
    decisionNotes: shortText(req.body.decisionNotes),
  };
  res.json<AttendanceRequest>((await updateRow(req, t, request.id, decision, withPeopleSyncIds(req)))!);
});

const readTargetDate = (date: unknown) => (isCalendarDay(date) ? date : refuse(400, 'targetDate must be YYYY-MM-DD'));

/**
 * Text that is too long is cut, not refused. Missing text becomes null.
 */
const shortText = (text: unknown) => optionalText(text)?.slice(0, MAX_REQUEST_TEXT) ?? null;

/** Reads a list from the query, such as "pending,approved". */
function listIn(req: RouteRequest, name: string): string[] {
  // The text "pending, approved," gives "pending" and "approved"; a missing parameter gives an
  // empty list.
  const entries = queryText(req, name)?.split(',') ?? [];
  return entries.map((entry) => entry.trim()).filter(Boolean);
}

/**
 * Asks for the scope without naming a user. Whoever is limited to their own rows gets a user id
 * back instead of null.
 */
const isOverseer = (req: RouteRequest) => scopedUserId(req, null) === null;

/**
 * SQL: the requests that a caller may see: their own, and for overseers those of all staff or of the staff of their
 * branches.
 */
export async function visibleRequests(req: RouteRequest): Promise<SQL | undefined> {
  const isOwn = eq(t.requesterUserId, req.session.userId ?? 0);
  if (!isOverseer(req)) return isOwn;
  const branchIds = await scopedBranchIds(req);
  // Undefined means no limit at all, not even to the account, so a caller of this function must
  // add `belongsToAccount` itself, as the list does.
  if (!branchIds) return undefined;
  const staff = req.db
    .select({ id: u.id })
    .from(u)
    .where(and(belongsToAccount(req, u), inArray(u.branchId, branchIds)));
  // The own requests are added separately, because an overseer need not belong to one of the
  // branches they oversee.
  return or(isOwn, inArray(t.requesterUserId, staff));
}

async function isInScope(req: RouteRequest, { requesterUserId }: StoredRequest): Promise<boolean> {
  return assertUserInScope(req, req.orvekAccountId, requesterUserId, await scopedBranchIds(req));
}

/** Finds a request that the caller may change: their own until it is decided, and for overseers those of others. */
async function readAccessible(req: RouteRequest): Promise<StoredRequest> {
  const request = (await findRow(req, t, pathId(req, BAD_ID))) ?? refuse(404, NOT_FOUND);
  const isOwn = request.requesterUserId === req.session.userId;
  // Staff need no further right for their own pending requests. Everything else takes an overseer,
  // whose own requests skip the branch check.
  if (isOwn && request.status === 'pending') return request;
  return isOverseer(req) && (isOwn || (await isInScope(req, request))) ? request : refuse(403, 'Forbidden');
}
