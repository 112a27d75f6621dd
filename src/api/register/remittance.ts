/*
 * Records, lists, corrects and deletes the shop's e-wallet transactions. A new one takes its
 * cashier from the session and its device and branch from the session's open fund, not from the
 * request. Its reference number also goes into a separate index table, which findReference
 * searches both for the lookup route and for the retry check of the POST. The list first lets
 * readHistory answer and reads the local table only if that gives no data. Rows read or written
 * here leave through remittanceRecord, which drops sync columns and turns decimal texts into
 * numbers.
 */
import { and, desc, eq, gte, isNull, lte, ne, or, sql } from 'drizzle-orm';
import {
  branchesTable,
  remittanceReferenceIndexTable as r,
  remittanceTransactionsTable as t,
} from '../../database/schema/index.ts';
import { formatLocalDate } from '../../domain/dates.ts';
import { may } from '../../domain/people.ts';
import { accountInUse, type CashFund, currentOpenings } from '../../domain/register/register.ts';
import type { ReferenceUse, RemittanceTransaction } from '../../domain/register/remittance.ts';
import { BRANCH_DENIED, branchPredicate, requestedBranchScope, scopedBranchIds } from '../frame/branchScope.ts';
import { belongsToAccount, deleteRow, findRow, insertRow, loadParentSyncId, updateRow } from '../frame/changes.ts';
import { optionalText } from '../frame/fields.ts';
import { requireOwnFund, requireRight } from '../frame/guards.ts';
import { BEGINNING, readHistory } from '../frame/history.ts';
import { parseLocalDayEnd, parseLocalDayStart, timeZoneOf } from '../frame/localDays.ts';
import { tillRead } from '../frame/longRead.ts';
import { queryNumber, queryText, type RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { hasReference } from './paymentReferences.ts';
import { readRegister, registerRecord } from './registerRecords.ts';
import { readRemittanceForm } from './remittanceForm.ts';

/** Routes for the e-wallet desk, where the shop takes cash in and pays cash out for its customers. */
export const remittance = Router();

const NOT_FOUND = 'Not found';

remittance.get('/check-ref', async (req, res) => {
  const reference = queryText(req, 'ref')?.trim();
  // The row that is being edited, if any. Its own use of the number must not count as a clash.
  const own = await findRow(req, t, queryNumber(req, 'excludeId'));
  const use = reference ? await findReference(req, reference, own) : undefined;
  res.json<ReferenceUse>(use ? { exists: true, txnNumber: use.txnNumber } : { exists: false });
});

/**
 * Finds the transaction that was recorded with a reference number on any device, even if it was deleted since. A number
 * that was typed in a later correction is not found. Leaves out the use by the transaction that somebody edits.
 */
function findReference(work: Work, reference: string, edited?: typeof t.$inferSelect) {
  // Older versions accepted a number again if it had other spaces. Such a transaction can still be edited.
  const isUnchanged = edited?.referenceNumber === reference;
  // An unchanged number is compared exactly, any other one through hasReference. Without an edited
  // row, the exclusion by transaction number is undefined and and() drops it.
  return work.db
    .select({ txnNumber: r.txnNumber })
    .from(r)
    .where(
      and(
        belongsToAccount(work, r),
        isUnchanged ? eq(r.referenceNumber, reference) : hasReference(r.referenceNumber, reference),
        edited && ne(r.txnNumber, edited.txnNumber),
      ),
    )
    .limit(1)
    .get();
}

remittance.get('/', tillRead, async (req, res) => {
  const scope = await requestedBranchScope(req);
  if (scope.mode === 'deny') refuse(403, BRANCH_DENIED);
  const tz = timeZoneOf(req);
  // The names must stay in the order of the variables on the left, because they are matched by
  // position.
  const [from, to, platform, direction, deviceId] = ['from', 'to', 'platform', 'direction', 'deviceId'].map((name) =>
    queryText(req, name),
  );
  // Without the right to run the store, a user sees just their own transactions, and a cashierId
  // in the query is ignored. Others can ask for the same with ownOnly=true.
  const isOwn = !may(req.session.userRole, 'runTheStore') || req.query.ownOnly === 'true';
  const cashierId = isOwn ? req.session.userId : queryNumber(req, 'cashierId');
  // Passes on the cashier that was decided above, not the one that was asked for, so that the
  // history request carries the same restriction as the local query.
  const query = { from, to, platform, direction, deviceId, cashierId: cashierId?.toString() };
  const read = { scope, tz, since: from ?? BEGINNING };
  const { data } = await readHistory(req, res, { ...read, path: '/api/sync/remittance', query });
  // Compares with undefined, so an empty list from the history also counts as an answer and the
  // local table is not read.
  if (data !== undefined) return res.json<unknown>(data);
  // The days become instants in the caller's time zone, and both end days are included. A filter
  // by device also keeps rows without a device id. The id settles the order of rows with the same
  // time.
  const rows = await req.db
    .select()
    .from(t)
    .where(
      and(
        belongsToAccount(req, t),
        branchPredicate(scope, t.branchId),
        from ? gte(t.createdAt, parseLocalDayStart(from, tz)) : undefined,
        to ? lte(t.createdAt, parseLocalDayEnd(to, tz)) : undefined,
        platform ? eq(t.platform, platform) : undefined,
        direction ? sql`${t.direction} = ${direction}` : undefined,
        deviceId ? or(eq(t.deviceId, deviceId), isNull(t.deviceId)) : undefined,
        cashierId ? eq(t.cashierId, cashierId) : undefined,
      ),
    )
    .orderBy(desc(t.createdAt), desc(t.id));
  res.json<RemittanceTransaction[]>(rows.map(remittanceRecord));
});

/**
 * Also used for the takings of a shift. The money columns are converted, so a stored '100.50' is
 * sent as 100.5.
 */
export function remittanceRecord(row: typeof t.$inferSelect) {
  const { syncId, orvekAccountId, branchSyncId, updatedAt, ...fields } = row;
  return { ...fields, amount: Number(fields.amount), serviceFee: Number(fields.serviceFee) };
}

remittance.post('/', requireOwnFund(), async (req, res) => {
  const referenceNumber = optionalText(req.body.referenceNumber);
  // This comes before the register is read, so a retry gets its stored transaction, with status
  // 200 instead of 201, even if no e-wallet account is open any more.
  const stored = referenceNumber ? await storedUnder(req, referenceNumber) : undefined;
  if (stored) return res.json<RemittanceTransaction>(remittanceRecord(stored));

  const register = registerRecord(await readRegister(req, req.openFund!.id));
  const ewalletAccountSyncId = accountOfShift(req, register);
  // The null defaults make these four keys present even if the body lacks them, so a missing
  // platform, for example, is refused as required. The body is spread last, so values that were
  // sent win.
  const { platform, recipientAccount, amount, serviceFee, ...form } = readRemittanceForm({
    platform: null,
    recipientAccount: null,
    amount: null,
    serviceFee: null,
    ...req.body,
  });
  const { branchId, deviceId } = register;
  // The fields after the form replace those of the same name, so the row gets the same
  // referenceNumber that is indexed below.
  const row = await insertRow(req, t, {
    ...form,
    platform: platform!,
    recipientAccount: recipientAccount!,
    amount: amount!,
    serviceFee: serviceFee!,
    txnNumber: generateTxnNumber(),
    referenceNumber,
    cashierId: req.session.userId,
    cashierName: req.session.userName,
    deviceId,
    ewalletAccountSyncId,
    branchId,
    branchSyncId: await loadParentSyncId(req, branchesTable, branchId),
  });
  // Without this index row, findReference would not see the number and a retry would add a second
  // transaction.
  if (referenceNumber) {
    await insertRow(req, r, { referenceNumber, txnNumber: row.txnNumber, createdAt: row.createdAt });
  }
  res.status(201).json<RemittanceTransaction>(remittanceRecord(row));
});

/**
 * Finds the transaction that has used a reference before, so that a retry returns it instead of adding a second one.
 */
async function storedUnder(work: Work, reference: string): Promise<typeof t.$inferSelect | undefined> {
  const use = await findReference(work, reference);
  if (!use) return undefined;
  const stored = await work.db
    .select()
    .from(t)
    .where(and(belongsToAccount(work, t), eq(t.txnNumber, use.txnNumber)))
    .get();
  // The index can know a number whose transaction is not in the local table. Returning undefined
  // then would let the POST insert a duplicate, so it is refused instead.
  return (
    stored ??
    refuse(
      409,
      `This reference number was already used in transaction ${use.txnNumber}. That transaction's full details aren't synced to this device yet — verify with an admin before proceeding.`,
    )
  );
}

/**
 * Picks the e-wallet account for a new transaction from the openings of the register and the
 * account that the request names. Refuses if the register has no opening at all.
 */
function accountOfShift(req: RouteRequest, register: CashFund): string | null {
  if (currentOpenings(register).length === 0) {
    refuse(
      400,
      'No e-wallet account is open for this shift. Open an e-wallet account first (Pay In/Out → add e-wallet).',
    );
  }
  return accountInUse(register, optionalText(req.body.ewalletAccountSyncId));
}

/** Makes a transaction number such as "RMT-261223-012345". */
export function generateTxnNumber(now = new Date()): string {
  // For 2026-12-23, slice(2) leaves "26-12-23", which becomes "261223". The last part is random
  // from 0 to 999999 and padded, so 12345 becomes "012345".
  const day = formatLocalDate(now).slice(2).replaceAll('-', '');
  return `RMT-${day}-${String(Math.floor(Math.random() * 1e6)).padStart(6, '0')}`;
}

remittance.get('/:id', async (req, res) => {
  const row = (await findRow(req, t, req.params.id)) ?? refuse(404, NOT_FOUND);
  const branches = await scopedBranchIds(req);
  // A row of another branch gets the same answer as a row that does not exist. A row without a
  // branch counts as -1, so a list of real branch ids does not match it.
  if (branches && !branches.includes(row.branchId ?? -1)) refuse(404, NOT_FOUND);
  res.json<RemittanceTransaction>(remittanceRecord(row));
});

remittance.put('/:id', requireRight('runTheStore'), async (req, res) => {
  // The body is read without the null defaults of the POST, so keys that were left out stay
  // absent. The reference index is not changed here.
  const row = await updateRow(req, t, req.params.id, readRemittanceForm(req.body));
  res.json<RemittanceTransaction>(remittanceRecord(row ?? refuse(404, NOT_FOUND)));
});

remittance.delete('/:id', requireRight('runTheStore'), async (req, res) => {
  const row = await deleteRow(req, t, req.params.id);
  // On a phone, the row may be an older one that only the store server has, so it was not deleted.
  if (!row && req.host.fetchHistory) refuse(404, NOT_FOUND);
  res.status(204).end();
});
