/*
 * Stores and lists Z-readings, and collects what the close of a shift needs from them. The client
 * sends the figures and the printed report. The server adds the number, the closing time, the user
 * and the main branch, and writes the number into the report. Money is stored as text with two
 * decimals and sent as numbers, and the MONEY list drives both directions. readingsOfShift also
 * works out from the audit log which refunds and voids of a shift concern sales of registers that
 * had already closed.
 */
import { and, desc, eq, gte, inArray, lte, max, sql } from 'drizzle-orm';
import {
  auditLogTable as a,
  branchesTable as b,
  cashFundsTable as f,
  ordersTable as o,
  zReadingsTable as t,
} from '../../database/schema/index.ts';
import {
  Z_NUMBER_PLACEHOLDER,
  type ZReading,
  type ZReadingFigures,
  zNumberText,
} from '../../domain/register/zReading.ts';
import { BRANCH_DENIED, branchPredicate, requestedBranchScope } from '../frame/branchScope.ts';
import { belongsToAccount, findBySyncId, insertRow } from '../frame/changes.ts';
import { isNumeric, optionalInstant, optionalText } from '../frame/fields.ts';
import { requireRight } from '../frame/guards.ts';
import { readHistory } from '../frame/history.ts';
import { timeZoneOf } from '../frame/localDays.ts';
import type { Body, RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';
import type { StoredRegister } from './registerRecords.ts';
import { registerIdOf } from './shiftTakings.ts';

/** Routes for Z-readings, which the tax office requires. They are numbered without a gap. */
export const zReadings = Router();

/**
 * Limits the local read only. An answer from the history is passed on as it is.
 */
const MOST = 200;

zReadings.get('/', requireRight('seeAllSales'), async (req, res) => {
  const scope = await requestedBranchScope(req);
  if (scope.mode === 'deny') refuse(403, BRANCH_DENIED);
  const tz = timeZoneOf(req);
  const { data } = await readHistory(req, res, { path: '/api/sync/z-readings', scope, tz });
  if (data) return res.json<unknown>(data);
  const readings = await req.db
    .select()
    .from(t)
    .where(and(belongsToAccount(req, t), branchPredicate(scope, t.branchId)))
    .orderBy(desc(t.closedAt), desc(t.id))
    .limit(MOST);
  res.json<ZReading[]>(readings.map(readingRecord));
});

zReadings.post('/', async (req, res) => {
  const { cashFundId, htmlReport } = req.body;
  // Number() turns a text that is not a number into NaN, so that is refused here just like 0 or a
  // missing id.
  if (!Number(cashFundId) || !htmlReport) refuse(400, 'cashFundId and htmlReport are required');
  const syncId = optionalText(req.body.syncId) ?? undefined;
  // A retry with the same syncId gets the stored reading and uses up no new number.
  const reading = (await findBySyncId(req, t, syncId)) ?? (await insertReading(req, syncId));
  res.status(201).json<ZReading>(readingRecord(reading));
});

async function insertReading(req: RouteRequest, syncId?: string): Promise<typeof t.$inferSelect> {
  const { body, session } = req;
  // Read once and used for both the column and the report, so that the two cannot differ.
  const zNumber = await nextZNumber(req);
  return insertRow(req, t, {
    ...figuresIn(body),
    syncId,
    branchId: await mainBranchId(req),
    cashFundId: Number(body.cashFundId),
    userId: session.userId!,
    userName: session.userName ?? '',
    zNumber,
    openedAt: optionalInstant(body.openedAt),
    closedAt: new Date(),
    beginRef: optionalText(body.beginRef),
    endRef: optionalText(body.endRef),
    // The number is filled in here, so that the printed one is the stored one, even if two registers take a reading at
    // the same time.
    htmlReport: String(body.htmlReport).replaceAll(Z_NUMBER_PLACEHOLDER, zNumberText(zNumber)),
  });
}

/**
 * Counts up from the highest number of the account: after 41 comes 42. With no readings, max()
 * gives null and the first number is 1.
 */
export async function nextZNumber(work: Work): Promise<number> {
  const last = await work.db
    .select({ number: max(t.zNumber) })
    .from(t)
    .where(belongsToAccount(work, t))
    .get();
  return (last?.number ?? 0) + 1;
}

/**
 * Gives null if the account has no main branch. The reading is then stored without a branch.
 */
async function mainBranchId(work: Work): Promise<number | null> {
  const main = await work.db
    .select({ id: b.id })
    .from(b)
    .where(and(belongsToAccount(work, b), b.isMain))
    .get();
  return main?.id ?? null;
}

/**
 * The last reading of a shift, and its refunds and voids of sales from closed shifts. These belong to the shift that
 * made them.
 */
export async function readingsOfShift(work: Work, register: StoredRegister) {
  // The opening time leaves out readings that were taken for the same register id before its
  // present opening. If it is missing, the creation time of the register is used.
  const lastReading = await work.db
    .select()
    .from(t)
    .where(
      and(
        belongsToAccount(work, t),
        eq(t.cashFundId, register.id),
        gte(t.closedAt, register.openTime ?? register.createdAt),
      ),
    )
    .orderBy(desc(t.closedAt), desc(t.id))
    .get();
  // The first join finds the sale of an audit entry, whose id is cast to an integer to match. The
  // second finds the register that took the sale and keeps the entry only if that register had
  // closed by then. A register that is still open has no closing time, so the comparison fails and
  // its sales drop out. The cashFundId in the entry's new value names the shift that gave the
  // money back.
  const returns = await work.db
    .select({ at: a.createdAt, action: a.action, before: a.beforeValue, after: a.afterValue, total: realCast(o.total) })
    .from(a)
    .innerJoin(o, and(eq(o.id, sql`CAST(${a.entityId} AS INTEGER)`), belongsToAccount(work, o)))
    .innerJoin(f, and(eq(f.id, registerIdOf(o)), lte(f.closeTime, a.createdAt)))
    .where(
      and(
        belongsToAccount(work, a),
        inArray(a.action, ['refund', 'void']),
        eq(sql`${a.afterValue} ->> 'cashFundId'`, register.id),
        gte(a.createdAt, register.openTime ?? register.createdAt),
        register.closeTime ? lte(a.createdAt, register.closeTime) : undefined,
      ),
    );
  // A void takes back the whole total of the sale. A refund counts only what it added: if
  // refundedTotal goes from 50 to 80, the amount is 30.
  return {
    lastReading: lastReading ? readingRecord(lastReading) : null,
    takenBackOfEarlier: returns.map(({ at, action, before, after, total }) => ({
      at,
      amount: action === 'void' ? total : refundedTotalIn(after) - refundedTotalIn(before),
    })),
  };
}

/**
 * Object() turns null into an empty object, so an entry without earlier values gives 0 instead of
 * an error.
 */
const refundedTotalIn = (value: unknown) => Number(Object(value).refundedTotal) || 0;

/**
 * figuresIn writes these keys and readingRecord converts them back, so a money figure that is
 * missing here is neither stored from the body nor sent as a number.
 */
const MONEY = [
  'grossSales',
  'refundsTotal',
  'voidsTotal',
  'netSales',
  'vatableSales',
  'vatAmount',
  'vatExemptSales',
  'zeroRatedSales',
  'cashSales',
  'ewalletSales',
  'creditSales',
  'utangPaymentsTotal',
  'lifetimeRefunds',
  'grandTotal',
] as const satisfies (keyof ZReadingFigures)[];
/**
 * Stored as whole numbers. A fraction is cut off, so 3.9 becomes 3.
 */
const COUNTS = ['transactionCount', 'voidCount', 'lifetimeOrderCount'] as const satisfies (keyof ZReadingFigures)[];

type Money = (typeof MONEY)[number];
type Count = (typeof COUNTS)[number];

/** Reads the figures of a reading. Values that are not numbers are stored as 0. */
function figuresIn(body: Body) {
  // A numeric text counts as a number too, so '12.5' is stored as '12.50' in a money column.
  const numberIn = (key: string) => (isNumeric(body[key]) ? Number(body[key]) : 0);
  return {
    ...(Object.fromEntries(MONEY.map((key) => [key, numberIn(key).toFixed(2)])) as Record<Money, string>),
    ...(Object.fromEntries(COUNTS.map((key) => [key, Math.trunc(numberIn(key))])) as Record<Count, number>),
  };
}

/**
 * The converted money is spread last, so that it replaces the stored texts.
 */
function readingRecord({ syncId, orvekAccountId, ...reading }: typeof t.$inferSelect) {
  const money = Object.fromEntries(MONEY.map((key) => [key, Number(reading[key])])) as Record<Money, number>;
  return { ...reading, ...money };
}
