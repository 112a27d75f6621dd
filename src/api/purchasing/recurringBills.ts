import { asc } from 'drizzle-orm';
import { branchesTable, purchaseOrdersTable, recurringBillsTable as t } from '../../database/schema/index.ts';
import {
  billDue,
  duePeriods,
  type RecurringBill,
  type RecurringBillForm,
} from '../../domain/purchasing/recurringBills.ts';
import { INVALID_BRANCH } from '../catalog/branchStock.ts';
import { belongsToAccount, ensureSyncId, findBySyncId, findRow, insertRow, updateRow } from '../frame/changes.ts';
import { isNumeric, optionalText } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import type { Body } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { createPayableExpensePo } from './payableExpenses.ts';
import { positiveAmount } from './purchaseOrderForm.ts';
import type { StoredPurchaseOrder } from './purchaseOrderRecords.ts';

/** Routes for bills that come every month. A person turns those that are due into payable expenses. */
export const recurringBills = Router();

type StoredBill = typeof t.$inferSelect;

const billRecord = ({ syncId, orvekAccountId, createdAt, updatedAt, ...bill }: StoredBill) => ({
  ...bill,
  amount: Number(bill.amount),
  ...billDue({ ...bill, createdAt }),
});

recurringBills.get('/', requireRight('manageBuying'), async (req, res) => {
  const bills = await req.db.select().from(t).where(belongsToAccount(req, t)).orderBy(asc(t.name));
  res.json<RecurringBill[]>(bills.map(billRecord));
});

recurringBills.post('/', requireRight('runTheStore'), async (req, res) => {
  const { body } = req;
  const sent = await findBySyncId(req, t, body.syncId);
  if (sent) return res.status(201).json<RecurringBill>(billRecord(sent));
  const bill = await insertRow(req, t, {
    syncId: optionalText(body.syncId) ?? undefined,
    name: optionalText(body.name) ?? refuse(400, 'A name is required.'),
    category: optionalText(body.category) ?? refuse(400, 'A category is required.'),
    ...readTerms({ amount: null, dayOfMonth: null, ...body }),
    branchId: await readBranch(req, body.branchId),
    notes: optionalText(body.notes),
  } satisfies Record<keyof RecurringBillForm, unknown>);
  res.status(201).json<RecurringBill>(billRecord(bill));
});

/** Reads the amount and the day of the month. What the request leaves out stays as it is. */
function readTerms({ amount, dayOfMonth }: Body): { amount: string | undefined; dayOfMonth: number | undefined } {
  return {
    amount: amount === undefined ? undefined : String(positiveAmount(amount, 'Bill amount')),
    dayOfMonth: dayOfMonth === undefined ? undefined : readDay(dayOfMonth),
  };
}

function readDay(value: unknown): number {
  const day = isNumeric(value) ? Number(value) : 0;
  return Number.isInteger(day) && day >= 1 && day <= 31 ? day : refuse(400, 'Day of month must be between 1 and 31.');
}

async function readBranch(work: Work, value: unknown): Promise<number | null> {
  if (typeof value !== 'number') return null;
  return (await findRow(work, branchesTable, value))?.id ?? refuse(400, INVALID_BRANCH);
}

recurringBills.put('/:id', requireRight('runTheStore'), async (req, res) => {
  const { body } = req;
  const bill = await updateRow(req, t, req.params.id, {
    name: optionalText(body.name) ?? undefined,
    category: optionalText(body.category) ?? undefined,
    ...readTerms(body),
    branchId: body.branchId === undefined ? undefined : await readBranch(req, body.branchId),
    notes: body.notes === undefined ? undefined : optionalText(body.notes),
  } satisfies Record<Exclude<keyof RecurringBillForm, 'syncId'>, unknown>);
  res.json<RecurringBill>(billRecord(bill ?? refuse(404, 'Not found')));
});

recurringBills.put('/:id/deactivate', requireRight('runTheStore'), async (req, res) => {
  const bill = await updateRow(req, t, req.params.id, { active: false });
  res.json<RecurringBill>(billRecord(bill ?? refuse(404, 'Not found')));
});

recurringBills.post('/:id/generate', requireRight('manageBuying'), async (req, res) => {
  const bill = (await findRow(req, t, req.params.id)) ?? refuse(404, 'Not found');
  if (!bill.active) refuse(400, 'This recurring bill is deactivated.');
  const generated: StoredPurchaseOrder[] = [];
  const periods = duePeriods(bill);
  for (const period of periods) generated.push(await generateExpense(req, bill, period));
  const lastGeneratedPeriod = periods.at(-1);
  const changed = lastGeneratedPeriod ? await updateRow(req, t, bill.id, { lastGeneratedPeriod }) : bill;
  res.json<{ generated: unknown[]; bill: RecurringBill }>({ generated, bill: billRecord(changed!) });
});

/**
 * Creates the expense of a bill for one month. Its sync id is made from both, so two devices that do this separately
 * make only one expense.
 */
async function generateExpense(work: Work, bill: StoredBill, period: string): Promise<StoredPurchaseOrder> {
  const syncId = `${await ensureSyncId(work, t, bill)}:${period}`;
  const made = await findBySyncId(work, purchaseOrdersTable, syncId);
  if (made) return made;
  return createPayableExpensePo(work, {
    syncId,
    branchId: bill.branchId,
    category: bill.category,
    amount: Number(bill.amount),
    payee: bill.name,
    notes: `Auto-generated from Recurring Bill: ${bill.name} — ${period}`,
  });
}
