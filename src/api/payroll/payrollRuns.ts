/*
 * Stores payslips exactly as the request sends them and hands them out again later. Locking writes
 * one row for the run and then one row per payslip, each with its full JSON as a snapshot. The
 * columns next to the snapshot serve for sorting, matching and totals, while reading a run or a
 * single payslip goes back to the snapshot. Rows are written without a change message of their
 * own, so locking and deleting each end with one broadcast.
 */
import { and, asc, desc, eq } from 'drizzle-orm';
import { payrollRunItemsTable as i, payrollRunsTable as t } from '../../database/schema/index.ts';
import { isCalendarDay } from '../../domain/dates.ts';
import { roundToHundredths, sum } from '../../domain/numbers.ts';
import type { PayrollItem } from '../../domain/payroll/payroll.ts';
import { type LockedPayroll, type PayrollRun, periodLabel } from '../../domain/payroll/payrollRuns.ts';
import { belongsToAccount, broadcast } from '../frame/changes.ts';
import { isNumeric, optionalText } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { pathId, type RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';

/** Routes for locked payrolls, which no longer change. They stay on the device that locked them. */
export const payrollRuns = Router();

payrollRuns.post('/payroll/lock', requireRight('runPayroll'), async (req, res) => {
  const items = lockedItems(req.body.items);
  // Days are text in the form YYYY-MM-DD, so sorting them as text puts them in calendar order. The
  // filter also drops payslips that lack the day.
  const days = (key: 'periodStartBucket' | 'periodEndBucket') =>
    items
      .map((item) => item[key])
      .filter(isCalendarDay)
      .sort();
  // The run reaches from the earliest start to the latest end, so payslips of different pay
  // schedules fit into one run. Payslips for 2025-07-01 to 07-15 and 2025-07-01 to 07-16 give a
  // run from 07-01 to 07-16.
  const [periodStartBucket, periodEndBucket] = [days('periodStartBucket')[0], days('periodEndBucket').at(-1)];
  if (!periodStartBucket || !periodEndBucket) {
    return refuse(400, 'items must carry periodStartBucket and periodEndBucket');
  }
  // Both days must match for a run to count as the same. A run that merely overlaps an earlier one
  // is accepted, and so a person can have several locked payslips for one period.
  const isSame = and(eq(t.periodStartBucket, periodStartBucket), eq(t.periodEndBucket, periodEndBucket));
  const locked = await req.db
    .select({ id: t.id })
    .from(t)
    .where(and(belongsToAccount(req, t), isSame))
    .get();
  if (locked) refuse(409, 'A payroll run for this period is already locked.');

  const { orvekAccountId, session } = req;
  // The run is inserted before its payslips because they need its id.
  const [run] = await req.silent
    .insert(t)
    .values({
      orvekAccountId,
      periodLabel: periodLabel(periodStartBucket, periodEndBucket),
      periodStartBucket,
      periodEndBucket,
      lockedByUserId: session.userId,
      lockedByName: session.userName,
      totalPayout: sum(items, salaryOf).toFixed(2),
      itemCount: items.length,
    })
    .returning();
  // A payslip without valid days of its own takes those of the run, and the end of the run stands
  // in for a missing pay date. An unusable user id becomes null, so the payslip stays in the run
  // but lockedPayslips can't find it for anybody.
  for (const item of items) {
    await req.silent.insert(i).values({
      runId: run!.id,
      orvekAccountId,
      userId: isNumeric(item.userId) ? Number(item.userId) : null,
      userName: optionalText(item.userName) ?? '',
      periodStartBucket: isCalendarDay(item.periodStartBucket) ? item.periodStartBucket : periodStartBucket,
      periodEndBucket: isCalendarDay(item.periodEndBucket) ? item.periodEndBucket : periodEndBucket,
      payDateBucket: isCalendarDay(item.payDateBucket) ? item.payDateBucket : periodEndBucket,
      netSalary: roundToHundredths(salaryOf(item)).toFixed(2),
      snapshotJson: JSON.stringify(item),
    });
  }
  broadcast(req, 'sync:attendance');
  // The answer leaves out lockedByName, which the two routes that read runs do return.
  const { lockedByName, ...summary } = runRecord(run!);
  return res.status(201).json<Omit<PayrollRun, 'lockedByName'>>(summary);
});

/** Reads the payslips as they were sent. Nothing is computed again. */
function lockedItems(items: unknown): Partial<PayrollItem>[] {
  if (!Array.isArray(items) || items.length === 0) refuse(400, 'items array is required and must be non-empty');
  // Object() turns null into an empty object, so reading a field of a broken entry gives undefined
  // instead of throwing.
  return (items as unknown[]).map((item) => Object(item));
}

/**
 * A missing or non-numeric salary counts as 0. Without this, one such payslip would make the total
 * of the whole run NaN.
 */
const salaryOf = ({ salary }: Partial<PayrollItem>) => Number(salary) || 0;

payrollRuns.get('/payroll/runs', requireRight('runPayroll'), async (req, res) => {
  // The run with the latest period end comes first. Among runs that end on the same day, the one
  // locked last does.
  const runs = await req.db
    .select()
    .from(t)
    .where(belongsToAccount(req, t))
    .orderBy(desc(t.periodEndBucket), desc(t.id));
  res.json<{ runs: PayrollRun[] }>({ runs: runs.map(runRecord) });
});

payrollRuns.get('/payroll/runs/:id', requireRight('runPayroll'), async (req, res) => {
  // This also checks that the run belongs to the account, which is why the query for its items
  // filters by run id alone.
  const run = await requestedRun(req);
  const items = await req.db
    .select({ snapshot: i.snapshotJson })
    .from(i)
    .where(eq(i.runId, run.id))
    .orderBy(asc(i.payDateBucket), asc(i.id));
  // A snapshot that can't be parsed is left out, so there may be fewer items than itemCount says.
  res.json<LockedPayroll>({ ...runRecord(run), items: items.flatMap(({ snapshot }) => readSnapshot(snapshot)) });
});

payrollRuns.delete('/payroll/runs/:id', requireRight('runPayroll'), async (req, res) => {
  const { id } = await requestedRun(req);
  // The payslips go first, as they refer to the run by its id.
  await req.silent.delete(i).where(eq(i.runId, id));
  await req.silent.delete(t).where(eq(t.id, id));
  broadcast(req, 'sync:attendance');
  res.json({ ok: true });
});

/** Returns a function that finds a person's locked payslip of a period, the one that was locked last. */
export async function lockedPayslips(
  work: Work,
  userId: number,
): Promise<(days: LockedDays) => PayrollItem | undefined> {
  // All payslips of the person are loaded once, so the returned function can be called for many
  // periods without another query. It doesn't see payslips that are locked afterwards.
  const payslips = await work.db
    .select({ from: i.periodStartBucket, to: i.periodEndBucket, snapshot: i.snapshotJson })
    .from(i)
    .where(and(belongsToAccount(work, i), eq(i.userId, userId)))
    .orderBy(desc(i.id));
  return ({ periodStartBucket, periodEndBucket }) => {
    // Both days must be equal. As the newest payslip comes first, find returns the one locked
    // last.
    const found = payslips.find(({ from, to }) => from === periodStartBucket && to === periodEndBucket);
    const [payslip] = found ? readSnapshot(found.snapshot) : [];
    // A snapshot without a numeric grossSalary counts as no payslip, and an older one for the same
    // period isn't tried instead.
    return typeof payslip?.grossSalary === 'number' ? payslip : undefined;
  };
}

type LockedDays = Pick<PayrollItem, 'periodStartBucket' | 'periodEndBucket'>;

async function requestedRun(req: RouteRequest): Promise<typeof t.$inferSelect> {
  const isWanted = and(belongsToAccount(req, t), eq(t.id, pathId(req)));
  return (await req.db.select().from(t).where(isWanted).get()) ?? refuse(404, 'Run not found');
}

function runRecord(run: typeof t.$inferSelect) {
  // Takes the account, the user id and the creation time out of the answer. The total is stored as
  // text, so '800.00' becomes 800.
  const { orvekAccountId, lockedByUserId, createdAt, totalPayout, ...fields } = run;
  return { ...fields, totalPayout: Number(totalPayout) };
}

function readSnapshot(text: string): PayrollItem[] {
  try {
    // Returns a list of one or none, so that callers can use flatMap or destructuring without a
    // check for failure. The type is assumed, not verified, as the snapshot holds whatever was
    // sent.
    return [JSON.parse(text)];
  } catch {
    return [];
  }
}
