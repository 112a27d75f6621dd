import { cashFundsTable as t, usersTable } from '../../database/schema/index.ts';
import { formatPrintedDateTime } from '../../domain/dates.ts';
import { html } from '../../domain/html.ts';
import { groupedPesos } from '../../domain/money.ts';
import { may } from '../../domain/people.ts';
import type {
  OverrideCloseSnapshot,
  RegisterCloseResult,
  TakeoverCloseSnapshot,
} from '../../domain/register/closingReport.ts';
import type { CashFund } from '../../domain/register/register.ts';
import { tallyRegister } from '../../domain/register/tally.ts';
import { findRow, updateRow } from '../frame/changes.ts';
import { withoutTransaction } from '../frame/dispatcher.ts';
import { isNumeric, optionalText } from '../frame/fields.ts';
import { requireAuthenticated, requireOwnFund } from '../frame/guards.ts';
import { timeZoneOf } from '../frame/localDays.ts';
import { isWrongPassword, type VerifiedStaff } from '../frame/passwords.ts';
import type { RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { requireSupervisor } from '../frame/supervisor.ts';
import type { Work } from '../frame/work.ts';
import { readSentReport, storeReport } from './closingReports.ts';
import {
  readOpenRegister,
  readOwnRegister,
  refuseForeignRegister,
  registerRecord,
  type StoredRegister,
} from './registerRecords.ts';
import { readShift, refuseOutdatedCount } from './shiftTakings.ts';

/** Routes for the four ways to close a register. */
export const cashFundCloses = Router();

cashFundCloses.post('/:id/close', requireOwnFund(), async (req, res) => {
  const register = await readOwnRegister(req);
  const { closeAmount, report, state } = req.body;
  if (!isNumeric(closeAmount)) refuse(400, 'Actual cash count is required.');
  await refuseOutdatedCount(req, register, state);
  const closed = await close(req, register.id, String(closeAmount));
  if (report) await storeReport(req, closed, readSentReport(report));
  res.json<CashFund>(registerRecord(closed));
});

/** Closes a register without a count or a signature. */
cashFundCloses.post('/:id/force-close', requireAuthenticated(), async (req, res) => {
  const register = await readOpenRegister(req, req.params.id);
  const { userId, userRole } = req.session;
  if (register.userId !== userId && !may(userRole, 'supervise')) refuseForeignRegister();
  res.json<CashFund>(registerRecord(await close(req, register.id)));
});

/**
 * Closes the register of a cashier who is present. The cashier and a supervisor sign with their passwords, the drawer
 * is counted, and the report is stored under the cashier's name.
 */
cashFundCloses.post(
  '/:id/takeover-close',
  requireAuthenticated(),
  withoutTransaction(async (req, res) => {
    const { cashierPassword, supervisorUsername, supervisorPassword, closeAmount, snapshot, htmlReport, state } =
      req.body;
    const id = readRegisterId(req);
    if (!cashierPassword) refuse(400, "Original cashier's password is required.");
    if (!supervisorUsername || !supervisorPassword) refuse(400, NO_SUPERVISOR);
    if (!isNumeric(closeAmount)) refuse(400, 'Actual cash count is required.');
    if (!snapshot || !htmlReport) refuse(400, 'snapshot and htmlReport are required.');
    const register = await readOpenRegister(req, id);
    await verifyCashier(req, register, cashierPassword);
    const supervisor = await requireSupervisor(req, register.userId);
    const takeover = {
      mode: 'takeover' as const,
      ...people(req, register, supervisor),
      at: new Date().toISOString(),
    };
    const sent = Object(snapshot) as TakeoverCloseSnapshot;
    res.json<RegisterCloseResult>(
      await req.transaction(async (work) => {
        await refuseOutdatedCount(work, await readOpenRegister(work, register.id), state);
        return closeWithReport(work, register.id, String(Number(closeAmount)), {
          snapshot: { ...sent, takeover },
          htmlReport: String(htmlReport),
        });
      }),
    );
  }),
);

/**
 * Closes a register without a count, for example if its cashier is absent. This needs a reason and the signature of a
 * supervisor.
 */
cashFundCloses.post(
  '/:id/override-close',
  requireAuthenticated(),
  withoutTransaction(async (req, res) => {
    const { supervisorUsername, supervisorPassword } = req.body;
    const id = readRegisterId(req);
    if (!supervisorUsername || !supervisorPassword) refuse(400, NO_SUPERVISOR);
    const reason = optionalText(req.body.reason) ?? refuse(400, 'A reason is required for an override close.');
    const register = await readOpenRegister(req, id);
    const supervisor = await requireSupervisor(req, register.userId);
    const { cashierUserId, cashierUserName, initiatorUserId, initiatorUserName, ...approved } = people(
      req,
      register,
      supervisor,
    );
    res.json<RegisterCloseResult>(
      await req.transaction(async (work) => {
        const { register: open, expected } = await readExpected(work, await readOpenRegister(work, register.id));
        const { openTime, openAmount, openEwalletAmount } = open;
        const snapshot = {
          mode: 'override' as const,
          reason,
          cashierUserId,
          cashierUserName,
          ...approved,
          initiatorUserId,
          initiatorUserName,
          openTime,
          openAmount,
          openEwalletAmount,
          closedAt: new Date().toISOString(),
          expected,
        };
        return closeWithReport(work, register.id, undefined, {
          snapshot,
          htmlReport: overrideReport(snapshot, timeZoneOf(req)),
        });
      }),
    );
  }),
);

const NO_SUPERVISOR = 'Supervisor credentials are required.';

function readRegisterId({ params }: RouteRequest): number {
  const id = Number.parseInt(params.id ?? '', 10);
  return Number.isNaN(id) ? refuse(400, 'Invalid fund id') : id;
}

async function verifyCashier(
  req: RouteRequest,
  { userId, userName }: StoredRegister,
  password: unknown,
): Promise<void> {
  const cashier =
    (await findRow(req, usersTable, userId)) ??
    refuse(409, 'Original cashier account no longer exists on this tenant — use Override Close.');
  if (await isWrongPassword(req, cashier, password)) {
    refuse(401, `Wrong password for ${userName}. Ask the cashier to enter it themselves.`);
  }
}

/** The people who took part, as the report stores them. */
function people({ session }: RouteRequest, register: StoredRegister, supervisor: VerifiedStaff) {
  return {
    initiatorUserId: session.userId!,
    initiatorUserName: session.userName ?? 'unknown',
    cashierUserId: register.userId,
    cashierUserName: register.userName,
    supervisorUserId: supervisor.id,
    supervisorUserName: supervisor.fullName || supervisor.username,
    supervisorRole: supervisor.role,
  };
}

async function closeWithReport(
  work: Work,
  id: number,
  closeAmount: string | undefined,
  report: Parameters<typeof storeReport>[2],
): Promise<RegisterCloseResult> {
  // Checking passwords takes a while. Somebody else may have closed the register in the meantime.
  await readOpenRegister(work, id);
  const register = await close(work, id, closeAmount);
  const { id: reportId } = await storeReport(work, register, report);
  return { fund: registerRecord(register), reportId };
}

async function close(work: Work, id: number, closeAmount?: string): Promise<StoredRegister> {
  return (await updateRow(work, t, id, { closeAmount, closeTime: new Date() })) ?? refuse(404, 'Fund not found');
}

async function readExpected(work: Work, register: StoredRegister) {
  const { ledger, ...shift } = await readShift(work, register);
  const payments = ledger.map((entry) => ({ ...entry, createdAt: entry.createdAt.toISOString() }));
  const { expectedCash, expectedEwallet } = tallyRegister({ ...shift, ledger: payments, accounts: [] });
  return { register: shift.register, expected: { cash: expectedCash, ewallet: expectedEwallet } };
}

function overrideReport(snapshot: Required<OverrideCloseSnapshot>, tz: string): string {
  const { cashierUserName, supervisorUserName, supervisorRole, reason, closedAt, expected } = snapshot;
  return html`<h2>Override Close</h2>
<p><b>Cashier (absent):</b> ${cashierUserName}</p>
<p><b>Supervisor:</b> ${supervisorUserName} (${supervisorRole})</p>
<p><b>Reason:</b> ${reason}</p>
<p><b>Closed at:</b> ${formatPrintedDateTime(closedAt, tz)}</p>
<p><b>Expected Cash:</b> ${groupedPesos(expected.cash)}</p>
<p><b>Expected E-Wallet:</b> ${groupedPesos(expected.ewallet)}</p>
<p><i>No cash count was taken. A separate reconciliation is required.</i></p>`.toString();
}
