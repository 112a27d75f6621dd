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
import { deleteRow, findRow, insertRow, ofAccount, updateRow } from '../frame/changes.ts';
import { type FieldReader, optionalText, readFields } from '../frame/fields.ts';
import { requireRole } from '../frame/guards.ts';
import { pathId, queryNumber } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { requestedUserId } from '../store/staffForm.ts';
import { ofPerson } from '../store/staffTravel.ts';

/** What is added to or taken from every pay of a person. */
export const userPayAdjustments = Router();

userPayAdjustments.get('/', requireRole('manager', 'admin'), async (req, res) => {
  const userId = queryNumber(req, 'userId');
  const isWanted = userId === undefined ? undefined : eq(t.userId, userId);
  const adjustments = req.db
    .select()
    .from(t)
    .where(and(ofAccount(req, t), isWanted));
  res.json<UserPayAdjustment[]>(await adjustments.orderBy(asc(t.userId), asc(t.sortOrder), asc(t.id)));
});

userPayAdjustments.post('/', requireRole('manager', 'admin'), async (req, res) => {
  const userId = requestedUserId(req.body);
  if (!(await findRow(req, usersTable, userId))) refuse(400, 'User not found in this account');
  const { name, kind, amountType, amount } = req.body;
  const adjustment = {
    name: readName(name),
    kind: readKind(kind),
    amountType: readAmountType(amountType),
    amount: readAmount(amount),
    ...readFields(req.body, { active: Boolean, sortOrder: wholeNumber }),
  };
  refuseTooManyPercent(adjustment);
  const stored = await req.db
    .select({ id: t.id })
    .from(t)
    .where(and(ofAccount(req, t), eq(t.userId, userId)));
  if (stored.length >= MAX_PER_USER) refuse(409, `Maximum ${MAX_PER_USER} adjustments per staff`);
  const row = { userId, sortOrder: stored.length, ...adjustment };
  res.status(201).json<UserPayAdjustment>(await insertRow(req, t, row, ofPerson(req)));
});

userPayAdjustments.put('/:id', requireRole('manager', 'admin'), async (req, res) => {
  const stored = (await findRow(req, t, pathId(req, 'bad id'))) ?? refuse(404, 'not found');
  const changes = readFields(req.body, fields);
  refuseTooManyPercent({ ...stored, ...changes });
  res.json<UserPayAdjustment>((await updateRow(req, t, stored.id, changes, ofPerson(req)))!);
});

userPayAdjustments.delete('/:id', requireRole('manager', 'admin'), async (req, res) => {
  (await deleteRow(req, t, pathId(req, 'bad id'))) ?? refuse(404, 'not found');
  res.json({ ok: true });
});

const readKind = oneOfThese('kind', VALID_KINDS);
const readAmountType = oneOfThese('amountType', VALID_AMOUNT_TYPES);

const fields = {
  name: readName,
  kind: readKind,
  amountType: readAmountType,
  amount: readAmount,
  active: Boolean,
  sortOrder: wholeNumber,
} satisfies Record<keyof UserPayAdjustmentForm, FieldReader>;

function readName(value: unknown): string {
  return optionalText(value)?.slice(0, MAX_ADJUSTMENT_NAME) ?? refuse(400, 'name is required');
}

function oneOfThese<T extends string>(key: string, choices: readonly T[]) {
  const refusal = `${key} must be ${choices.map((choice) => `'${choice}'`).join(' or ')}`;
  return (value: unknown): T => choices.find((choice) => choice === String(value)) ?? refuse(400, refusal);
}

/** A number, or a text that begins with one. */
function readAmount(value: unknown): string {
  const amount = typeof value === 'number' ? value : Number.parseFloat(String(value));
  if (!(amount >= 0 && amount <= MAX_ADJUSTMENT)) refuse(400, 'amount must be a non-negative number');
  return amount.toFixed(4);
}

function wholeNumber(value: unknown): number | undefined {
  const number = Math.floor(Number(value));
  return Number.isFinite(number) ? number : undefined;
}

function refuseTooManyPercent({ amountType, amount }: Pick<UserPayAdjustment, 'amountType' | 'amount'>): void {
  if (amountType === 'percentage' && Number(amount) > 100) refuse(400, 'percentage amount must be 0..100');
}
