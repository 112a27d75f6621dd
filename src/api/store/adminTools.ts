import { and, count, desc, isNull, sum } from 'drizzle-orm';
import {
  cashFundsTable,
  customerLedgerTable,
  ordersTable as o,
  purchaseOrdersTable,
  remittanceTransactionsTable as r,
  usersTable,
} from '../../database/schema/index.ts';
import { may } from '../../domain/people.ts';
import { writeAuditLog } from '../frame/auditLog.ts';
import { notOpenOrder } from '../frame/branchScope.ts';
import { belongsToAccount, broadcast, findRow } from '../frame/changes.ts';
import { withoutTransaction } from '../frame/dispatcher.ts';
import { limitMails } from '../frame/guards.ts';
import {
  getDefaultTz,
  isDuring,
  localDateString,
  parseLocalDayEnd,
  parseLocalDayStart,
  resolveTz,
} from '../frame/localDays.ts';
import { emailFrom } from '../frame/mails.ts';
import { isWrongPassword } from '../frame/passwords.ts';
import { queryText, type RouteRequest } from '../frame/request.ts';
import { describeError, type RouteResponse, refuse } from '../frame/response.ts';
import { type Next, Router } from '../frame/router.ts';
import { numCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';

/** Routes for the tools of the administrator: diagnosis, and a new start of the books. */
export const adminTools = Router();

adminTools.use(onlyAdmin);

function onlyAdmin(req: RouteRequest, _res: RouteResponse, next: Next): unknown {
  return may(req.session.userRole, 'runTheStore') ? next() : refuse(403, 'Admin access required.');
}

/** Shows whether mails can be sent. With `?test=1` it sends one. */
adminTools.get('/diagnose-email', limitMails, async (req, res) => {
  const { mailServer } = req.host;
  const isAsked = ['1', 'true'].includes(queryText(req, 'test') ?? '');
  res.json<unknown>({
    deployedVersion: '0.5.49',
    configured: req.host.isEmailConfigured(),
    smtpHost: mailServer?.host ?? 'localhost',
    smtpPort: mailServer?.port ?? 465,
    smtpSecure: mailServer?.secure ?? true,
    smtpUser: masked(mailServer?.user),
    smtpFrom: masked(mailServer?.from || mailServer?.user),
    smtpPasswordLength: mailServer?.passwordLength ?? 0,
    ...(isAsked && (await sendTestMail(req))),
  });
});

async function sendTestMail(req: RouteRequest) {
  const { host } = req;
  if (!host.isEmailConfigured()) {
    return { testSendOk: false, testSendError: "SMTP_USER / SMTP_PASSWORD not set — can't test." };
  }
  const asked = queryText(req, 'to');
  const to = asked ? emailFrom(asked) : host.mailServer?.user;
  if (!to) return { testSendOk: false, testSendError: 'There is no recipient: pass ?to=… or set SMTP_USER.' };
  const testSendTo = masked(to);
  const text = [
    'SMTP is working ✓',
    'This message was sent by the diagnostic route /api/admin/diagnose-email.',
    'The mail settings are correct, so the password-reset mail will work.',
    `${new Date().toISOString()} · 0.5.49`,
  ].join('\n\n');
  try {
    await host.sendEmail({ to, subject: 'Orvek POS — SMTP diagnostic test', text });
    return { testSendOk: true, testSendTo };
  } catch (error) {
    return { testSendOk: false, testSendError: describeError(error), testSendTo };
  }
}

/** Hides a text, except enough of it to recognise it. */
function masked(text?: string): string | null {
  if (!text) return null;
  if (text.length <= 6) return '•'.repeat(text.length);
  const [name = '', domain] = text.split('@');
  if (domain !== undefined) return `${name.slice(0, 5)}…@${domain}`;
  return text.slice(0, 3) + '•'.repeat(Math.max(3, text.length - 5)) + text.slice(-2);
}

/**
 * Deletes debts, remittances, registers and purchase orders, so that the books begin anew. Sales and their receipts
 * stay.
 */
adminTools.post(
  '/purge-data',
  withoutTransaction(async (req, res) => {
    // On a phone this would delete only the phone's own copy.
    if (req.host.fetchHistory) refuse(501, 'Deleting business data is only available from the web app.');
    const { password } = req.body;
    if (typeof password !== 'string' || !password) refuse(400, 'Password is required.');
    const admin = await findRow(req, usersTable, req.session.userId);
    if (!admin || (await isWrongPassword(req, admin, password))) refuse(401, 'Incorrect password. Please try again.');
    await req.transaction(purge);
    res.json<unknown>({ ok: true, salesRecordsPreserved: true });
  }),
);

async function purge(work: Work): Promise<void> {
  for (const table of [customerLedgerTable, r, cashFundsTable, purchaseOrdersTable]) {
    await work.silent.delete(table).where(belongsToAccount(work, table));
  }
  for (const topic of ['customers', 'remittance', 'funds', 'purchaseOrders'] as const) broadcast(work, `sync:${topic}`);
  const { userId, userName } = work.session;
  console.warn('Admin purged tenant business data (sales records preserved)', {
    userId,
    userName,
    orvekAccountId: work.orvekAccountId,
  });
  await writeAuditLog(work, {
    action: 'purge',
    entityType: 'tenant',
    entityId: work.orvekAccountId,
    afterValue: {
      salesRecordsPreserved: true,
      purged: ['customerLedger', 'remittanceTransactions', 'cashFunds', 'purchaseOrders'],
    },
  });
}

/** The sales of today as the server finds them, to compare with the dashboard. */
adminTools.get('/diagnose-dashboard', async (req, res) => {
  const { orvekAccountId, userId, userName, userRole } = req.session;
  const tzHeader = req.header('x-orvek-tz');
  const tz = resolveTz(tzHeader);
  const now = new Date();
  const today = localDateString(now, tz);
  const isToday = { from: today, to: today, tz };
  const countOf = async (table: typeof o | typeof r, period?: typeof isToday) => {
    const found = await req.db
      .select({ count: count() })
      .from(table)
      .where(and(belongsToAccount(req, table), period && isDuring(table.createdAt, period)))
      .get();
    return found!.count;
  };
  const sold = await req.db
    .select({ orders: count(), revenue: sum(numCast(o.total)) })
    .from(o)
    .where(and(belongsToAccount(req, o), isDuring(o.createdAt, isToday), notOpenOrder(o.status), isNull(o.voidedAt)))
    .get();
  const latest = await req.db
    .select({
      id: o.id,
      refNumber: o.refNumber,
      total: o.total,
      createdAt: o.createdAt,
      orvekAccountId: o.orvekAccountId,
      cashierId: o.cashierId,
    })
    .from(o)
    .where(belongsToAccount(req, o))
    .orderBy(desc(o.createdAt))
    .limit(10);
  res.json<unknown>({
    deployedVersion: '0.5.245',
    dialect: 'sqlite',
    nodeNow: now,
    sessionTenantId: orvekAccountId ?? null,
    sessionUserId: userId ?? null,
    sessionUserName: userName ?? null,
    sessionUserRole: userRole ?? null,
    requestTzHeader: tzHeader ?? null,
    resolvedTz: tz,
    defaultTz: getDefaultTz(),
    todayLocal: today,
    filterFromUtc: parseLocalDayStart(today, tz),
    filterToUtc: parseLocalDayEnd(today, tz),
    ordersCountAllTime: await countOf(o),
    ordersCountInWindow: sold!.orders,
    ordersRevenueInWindow: Number(sold!.revenue ?? 0),
    remittanceCountInWindow: await countOf(r, isToday),
    sampleRecentOrders: latest.map((order) => ({ ...order, total: Number(order.total) })),
  });
});
