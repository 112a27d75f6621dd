/*
 * Serves the adjustments over HTTP: listing needs the right `seePay`, while creating, changing and
 * deleting need `runPayroll`. The values of a new or changed adjustment pass through the same
 * readers, so both requests accept the same input. Creating a cash advance also posts money out of
 * the store fund. The routes for changing and deleting leave the fund as it is.
 */
import { and, asc, desc, eq, gte, inArray, lte } from 'drizzle-orm';
import { payPeriodAdjustmentsTable as t, usersTable } from '../../database/schema/index.ts';
import { isCalendarDay } from '../../domain/dates.ts';
import { VALID_KINDS } from '../../domain/payroll/payAdjustments.ts';
import {
  isCashAdvance,
  MAX_PERIOD_ADJUSTMENT,
  MAX_PERIOD_ADJUSTMENT_NAME,
  MAX_PERIOD_ADJUSTMENT_NOTE,
  type PayPeriodAdjustment,
  type PayPeriodAdjustmentForm,
} from '../../domain/payroll/payPeriodAdjustments.ts';
import { assertUserInScope, scopedBranchIds } from '../frame/branchScope.ts';
import { belongsToAccount, deleteRow, findBySyncId, findRow, insertRow, updateRow } from '../frame/changes.ts';
import { type FieldReader, looksLikeDay, optionalText, readFields } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { pathId, queryNumber, queryText } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { autoPostFund } from '../register/storeFund.ts';
import { requestedUserId } from '../store/staffForm.ts';
import { withPersonSyncId } from '../store/staffSync.ts';
import { oneOfThese, readAmount, readName } from './adjustmentForm.ts';

/** Routes for adjustments that are added to or taken from a person's pay only once. */
export const payPeriodAdjustments = Router();

payPeriodAdjustments.get('/', requireRight('seePay'), async (req, res) => {
  const userId = queryNumber(req, 'userId');
  const branchIds = await scopedBranchIds(req);
  // A named person outside the scope is refused with 403. Without `userId`, the branch condition
  // below narrows the list instead.
  if (userId !== undefined && !(await assertUserInScope(req, req.orvekAccountId, userId, branchIds))) {
    refuse(403, 'You do not have access to this staff member.');
  }
  const [from, to] = ['from', 'to'].map((name) => queryText(req, name));
  // `and` leaves out conditions that are undefined, so a filter that isn't given widens the list.
  // A `from` or `to` that doesn't look like a day is ignored, not refused. Both bounds are
  // inclusive.
  const isWanted = and(
    belongsToAccount(req, t),
    userId === undefined ? undefined : eq(t.userId, userId),
    branchIds ? inArray(t.userId, staffOf(req, branchIds)) : undefined,
    looksLikeDay(from) ? gte(t.effectiveDate, from) : undefined,
    looksLikeDay(to) ? lte(t.effectiveDate, to) : undefined,
  );
  res.json<PayPeriodAdjustment[]>(
    await req.db.select().from(t).where(isWanted).orderBy(desc(t.effectiveDate), asc(t.id)),
  );
});

/**
 * Returns the query without awaiting it, so that `inArray` can embed it as a subquery instead of a
 * list of ids.
 */
const staffOf = (work: Work, branchIds: number[]) =>
  work.db
    .select({ id: usersTable.id })
    .from(usersTable)
    .where(and(belongsToAccount(work, usersTable), inArray(usersTable.branchId, branchIds)));

payPeriodAdjustments.post('/', requireRight('runPayroll'), async (req, res) => {
  // A repeated request with a known `syncId` gets the stored row back. It returns before the
  // insert and the fund entry, so the cash doesn't leave the fund twice.
  const sent = await findBySyncId(req, t, req.body.syncId);
  if (sent) return res.status(201).json<PayPeriodAdjustment>(sent);
  const userId = requestedUserId(req.body);
  const person = (await findRow(req, usersTable, userId)) ?? refuse(400, 'User not found in this account');
  const { effectiveDate, name, kind, amount, note } = req.body;
  const adjustment = await insertRow(
    req,
    t,
    {
      syncId: optionalText(req.body.syncId) ?? undefined,
      userId,
      effectiveDate: fields.effectiveDate(effectiveDate),
      name: fields.name(name),
      kind: fields.kind(kind),
      amount: readPeriodAmount(amount),
      note: readNote(note),
    },
    withPersonSyncId(req),
  );
  // Has to follow the insert, because the fund entry refers to the `syncId` of the stored row.
  if (isCashAdvance(adjustment)) await takeFromStoreFund(req, adjustment, person.fullName || person.username);
  return res.status(201).json<PayPeriodAdjustment>(adjustment);
});

function takeFromStoreFund(work: Work, adjustment: typeof t.$inferSelect, staffName: string): Promise<void> {
  const { name, note, amount, syncId, effectiveDate } = adjustment;
  // For example, the name "Advance", the person "Ben" and the note "rent" give "Advance — Ben
  // (rent)". A note that is null or empty leaves out the brackets.
  return autoPostFund(work, {
    type: 'out',
    category: 'cash_advance',
    description: `${name} — ${staffName}${note ? ` (${note})` : ''}`,
    amount: Number(amount),
    sourceType: 'pay_adjustment',
    sourceRef: syncId!,
    date: effectiveDate,
  });
}

payPeriodAdjustments.put('/:id', requireRight('runPayroll'), async (req, res) => {
  const { id } = (await findRow(req, t, pathId(req, 'bad id'))) ?? refuse(404, 'not found');
  res.json<PayPeriodAdjustment>((await updateRow(req, t, id, readFields(req.body, fields), withPersonSyncId(req)))!);
});

/** Deletes the adjustment only. Cash that has left the store fund for it stays out. */
payPeriodAdjustments.delete('/:id', requireRight('runPayroll'), async (req, res) => {
  (await deleteRow(req, t, pathId(req, 'bad id'))) ?? refuse(404, 'not found');
  res.json({ ok: true });
});

/**
 * Must stand before `fields`, which reads this constant while the module loads. `readNote` can
 * stand after it, because function declarations are hoisted.
 */
export const readPeriodAmount = readAmount(MAX_PERIOD_ADJUSTMENT, 2);

/**
 * `satisfies` makes the compiler demand a reader for each field of the form except `userId`. The
 * person is set only on creation, where the route looks them up itself.
 */
const fields = {
  effectiveDate: (value: unknown) => (isCalendarDay(value) ? value : refuse(400, 'effectiveDate must be YYYY-MM-DD')),
  name: readName(MAX_PERIOD_ADJUSTMENT_NAME),
  kind: oneOfThese('kind', VALID_KINDS),
  amount: readPeriodAmount,
  note: readNote,
} satisfies Record<Exclude<keyof PayPeriodAdjustmentForm, 'userId'>, FieldReader>;

export function readNote(value: unknown): string | null {
  // A note that is too long is cut, not refused. Text of only spaces becomes an empty string,
  // while a value that isn't text becomes null.
  return typeof value === 'string' ? value.trim().slice(0, MAX_PERIOD_ADJUSTMENT_NOTE) : null;
}
