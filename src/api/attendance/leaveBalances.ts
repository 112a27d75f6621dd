/*
 * Answers how many days of paid leave people have left, and books grants and adjustments. A
 * balance is computed on each request from the sum of the person's ledger entries, the start of
 * their service and the rules of the account. People may see their own balance, while those of
 * others need an approver who has access to that person. The list of all staff takes its sums from
 * one grouped query instead of asking per person.
 */
import { and, asc, eq, inArray, sql } from 'drizzle-orm';
import { posSettingsTable, leaveLedgerTable as t, usersTable as u } from '../../database/schema/index.ts';
import {
  type LeaveBalance,
  type LeaveLedgerEntry,
  type LeaveRules,
  leaveBalance,
  MAX_LEAVE_NOTE,
} from '../../domain/attendance/leave.ts';
import { instantOn } from '../../domain/dates.ts';
import { assertUserInScope, scopedBranchIds, scopedUserId } from '../frame/branchScope.ts';
import { belongsToAccount, findBySyncId, findRow, insertRow } from '../frame/changes.ts';
import { isNumeric, knownChoice, optionalText } from '../frame/fields.ts';
import { requireAuthenticated, requireRight } from '../frame/guards.ts';
import { queryText, type RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';
import { requestedUserId } from '../store/staffForm.ts';
import { withPersonSyncId } from '../store/staffSync.ts';
import { displayName } from './clocking.ts';

/** Routes for the days of paid leave that people have left. */
export const leaveBalances = Router();

leaveBalances.get('/', requireAuthenticated(), async (req, res) => {
  const { userId: caller = 0 } = req.session;
  // A null scope is taken to mean that the caller isn't limited to their own data.
  const isApprover = scopedUserId(req, null) === null;
  if (req.query.all === 'true') {
    if (!isApprover) refuse(403, 'Forbidden');
    return res.json<LeaveBalance[]>(await allBalances(req));
  }
  const asked = queryText(req, 'userId') ?? caller;
  if (!isNumeric(asked)) refuse(400, 'userId must be a number');
  // The query gives text, so it must become a number before the comparison. Otherwise "7" would
  // differ from caller 7, who would be refused their own balance.
  const userId = Number(asked);
  if (userId !== caller && !isApprover) refuse(403, 'Forbidden');
  if (userId !== caller) await refuseOutOfScope(req, userId);
  return res.json<LeaveBalance>(await computeLeaveBalance(req, userId));
});

leaveBalances.post('/adjust', requireRight('seePay'), async (req, res) => {
  const { days, note, type, syncId } = req.body;
  const userId = requestedUserId(req.body);
  // Negative days are allowed: -2 takes two days away. Zero would add an entry without any effect.
  if (!isNumeric(days) || Number(days) === 0) refuse(400, 'days must be a non-zero number');
  if (!(await findRow(req, u, userId))) refuse(400, 'userId not found in this account');
  await refuseOutOfScope(req, userId);
  const entry = {
    userId,
    syncId: optionalText(syncId) ?? undefined,
    type: knownChoice(['grant', 'adjustment'])(type) ?? 'adjustment',
    days: String(Number(days)),
    note: optionalText(note)?.slice(0, MAX_LEAVE_NOTE) ?? null,
    createdBy: req.session.userId,
    createdByName: req.session.userName,
  } as const;
  // A retry with the same `syncId` finds the first entry, so the days aren't booked twice. The
  // stored entry stays as it was, even if the retry has other days or another note.
  const ledgerRow = (await findBySyncId(req, t, syncId)) ?? (await insertRow(req, t, entry, withPersonSyncId(req)));
  const balance = await computeLeaveBalance(req, userId);
  res.status(201).json<{ ledgerRow: LeaveLedgerEntry; balance: LeaveBalance }>({ ledgerRow, balance });
});

async function refuseOutOfScope(req: RouteRequest, userId: number): Promise<void> {
  const isInScope = await assertUserInScope(req, req.orvekAccountId, userId, await scopedBranchIds(req));
  if (!isInScope) refuse(403, 'You do not have access to this staff member.');
}

/** The balances of active staff. Multi-branch managers get only those of the staff of their branches. */
async function allBalances(req: RouteRequest): Promise<LeaveBalance[]> {
  const branchIds = await scopedBranchIds(req);
  // Without a branch limit this is undefined, and `and` leaves it out, so that active staff of all
  // branches are listed.
  const isSeen = branchIds ? inArray(u.branchId, branchIds) : undefined;
  const staff = await req.db
    .select()
    .from(u)
    .where(and(belongsToAccount(req, u), u.active, isSeen))
    .orderBy(asc(u.createdAt), asc(u.id));
  const sums = await req.db
    .select({ userId: t.userId, days: ledgerSum })
    .from(t)
    .where(belongsToAccount(req, t))
    .groupBy(t.userId);
  // People without ledger entries have no group in the query and thus no key here, which is why
  // the lookup below falls back to 0.
  const ledgers = new Map(sums.map(({ userId, days }) => [userId, days]));
  const rules = await leaveRules(req);
  return staff.map((person) => ({
    ...leaveBalance(person.id, startOfService(person), ledgers.get(person.id) ?? 0, rules),
    userName: displayName(person),
  }));
}

/**
 * For an unknown person the start of service is null, and the ledger is still summed.
 */
export async function computeLeaveBalance(work: Work, userId: number): Promise<LeaveBalance> {
  const person = await findRow(work, u, userId);
  const ledger = await work.db
    .select({ days: ledgerSum })
    .from(t)
    .where(and(belongsToAccount(work, t), eq(t.userId, userId)))
    .get();
  return leaveBalance(userId, person ? startOfService(person) : null, ledger?.days ?? 0, await leaveRules(work));
}

/**
 * Entries store their days as text, so they are cast before adding: "5" and "-1.5" give 3.5. A sum
 * over no rows is null in SQL, and `coalesce` makes it 0.
 */
const ledgerSum = sql<number>`coalesce(sum(${realCast(t.days)}), 0)`;

/**
 * The hire date takes precedence over the time when the person was entered. A date that can't be
 * read gives null instead of an invalid date that would spoil later calculations.
 */
function startOfService({ hireDate, createdAt }: Pick<typeof u.$inferSelect, 'hireDate' | 'createdAt'>): Date | null {
  const start = hireDate ? instantOn(hireDate) : createdAt;
  return Number.isNaN(start.getTime()) ? null : start;
}

async function leaveRules(work: Work): Promise<LeaveRules> {
  const { leaveAccrualDaysPerYear, leaveAccrualMinServiceMonths } = posSettingsTable;
  const settings = await work.db
    .select({ daysPerYear: leaveAccrualDaysPerYear, minServiceMonths: leaveAccrualMinServiceMonths })
    .from(posSettingsTable)
    .where(belongsToAccount(work, posSettingsTable))
    .get();
  // An account without a settings row gets 5 days per year and 12 months of minimum service.
  return settings ?? { daysPerYear: 5, minServiceMonths: 12 };
}
