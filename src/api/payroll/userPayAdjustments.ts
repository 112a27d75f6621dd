/*
 * Lists, adds, changes and deletes the adjustments that apply to a person's pay time after time.
 * Input passes through the readers in `fields`, and `refuseTooManyPercent` then checks type and
 * amount together, since neither reader sees the other field. Adding can be repeated with the same
 * `syncId`, which corrects the stored row instead of making a second one.
 */
import { and, asc, eq } from 'drizzle-orm';
import { userPayAdjustmentsTable as t, usersTable } from '../../database/schema/index.ts';
import {
  MAX_ADJUSTMENT,
  MAX_ADJUSTMENT_NAME,
  MAX_PER_USER,
  type UserPayAdjustment,
  type UserPayAdjustmentForm,
  VALID_AMOUNT_TYPES,
  VALID_KINDS,
} from '../../domain/payroll/payAdjustments.ts';
import { belongsToAccount, deleteRow, findBySyncId, findRow, updateRow } from '../frame/changes.ts';
import { type FieldReader, readFields } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { insertOrCorrect } from '../frame/once.ts';
import { pathId, queryNumber } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { requestedUserId } from '../store/staffForm.ts';
import { withPersonSyncId } from '../store/staffSync.ts';
import { oneOfThese, readAmount, readName } from './adjustmentForm.ts';

/** Routes for standing adjustments, which are regularly added to or taken from a person's pay. */
export const userPayAdjustments = Router();

userPayAdjustments.get('/', requireRight('manageStaff'), async (req, res) => {
  const userId = queryNumber(req, 'userId');
  // Drizzle's `and` skips an undefined condition, so without a `userId` the list covers the whole
  // account.
  const isWanted = userId === undefined ? undefined : eq(t.userId, userId);
  const adjustments = req.db
    .select()
    .from(t)
    .where(and(belongsToAccount(req, t), isWanted));
  // Places can repeat: after deleting place 0 of ten, the next one added gets 9, which is taken
  // already. The id then settles the order.
  res.json<UserPayAdjustment[]>(await adjustments.orderBy(asc(t.userId), asc(t.sortOrder), asc(t.id)));
});

userPayAdjustments.post('/', requireRight('manageStaff'), async (req, res) => {
  const userId = requestedUserId(req.body);
  if (!(await findRow(req, usersTable, userId))) refuse(400, 'User not found in this account');
  const { name, kind, amountType, amount } = req.body;
  // The four main fields are read even if they are missing, so that their readers can refuse them.
  // The other two are optional.
  const adjustment = {
    name: fields.name(name),
    kind: fields.kind(kind),
    amountType: fields.amountType(amountType),
    amount: fields.amount(amount),
    ...readFields(req.body, { active: Boolean, sortOrder: wholeNumber }),
  };
  refuseTooManyPercent(adjustment);
  const { syncId } = req.body;
  // A row found here means that this request is a retry. It is exempt from the limit, because it
  // adds nothing, and it keeps its place. Otherwise resending the tenth adjustment would be
  // refused.
  const sent = await findBySyncId(req, t, syncId);
  const stored = await req.db
    .select({ id: t.id })
    .from(t)
    .where(and(belongsToAccount(req, t), eq(t.userId, userId)));
  if (!sent && stored.length >= MAX_PER_USER) refuse(409, `Maximum ${MAX_PER_USER} adjustments per staff`);
  // `adjustment` is spread last, so a `sortOrder` in the request wins over the default place.
  const row = { userId, sortOrder: sent?.sortOrder ?? stored.length, ...adjustment };
  res.status(201).json<UserPayAdjustment>(await insertOrCorrect(req, t, syncId, row, withPersonSyncId(req)));
});

userPayAdjustments.put('/:id', requireRight('manageStaff'), async (req, res) => {
  const stored = (await findRow(req, t, pathId(req, 'bad id'))) ?? refuse(404, 'not found');
  const changes = readFields(req.body, fields);
  // Checks the row as it will be after the change. Changing only the type of a fixed 500 to a
  // percentage must fail, although the request has no amount.
  refuseTooManyPercent({ ...stored, ...changes });
  res.json<UserPayAdjustment>((await updateRow(req, t, stored.id, changes, withPersonSyncId(req)))!);
});

userPayAdjustments.delete('/:id', requireRight('manageStaff'), async (req, res) => {
  // `deleteRow` gives nothing back if there was no such row.
  (await deleteRow(req, t, pathId(req, 'bad id'))) ?? refuse(404, 'not found');
  res.json({ ok: true });
});

/**
 * `satisfies` makes the compiler demand a reader for each field of the form. The routes above use
 * this constant only when a request arrives, by which time it is set.
 */
const fields = {
  name: readName(MAX_ADJUSTMENT_NAME),
  kind: oneOfThese('kind', VALID_KINDS),
  amountType: oneOfThese('amountType', VALID_AMOUNT_TYPES),
  amount: readAmount(MAX_ADJUSTMENT, 4),
  active: Boolean,
  sortOrder: wholeNumber,
} satisfies Record<keyof UserPayAdjustmentForm, FieldReader>;

/**
 * Rounds down, so 2.9 becomes 2 and -0.5 becomes -1. Text that is no number and infinite values
 * give undefined.
 */
function wholeNumber(value: unknown): number | undefined {
  const number = Math.floor(Number(value));
  return Number.isFinite(number) ? number : undefined;
}

/**
 * A stored amount is text such as "12.5000", hence the conversion. Fixed amounts pass whatever
 * their size, as their limit is in `readAmount`.
 */
function refuseTooManyPercent({ amountType, amount }: Pick<UserPayAdjustment, 'amountType' | 'amount'>): void {
  if (amountType === 'percentage' && Number(amount) > 100) refuse(400, 'percentage amount must be 0..100');
}
