/*
 * Collects reminders from several sources into one sorted list. The route picks the sources by the
 * role of the caller and runs them at the same time. Each source shown here reads the records of
 * the account that may need attention and hands them to a function of the domain, which makes the
 * reminders. The sources share no state, so one can be added or removed alone.
 */
import { and, eq, gte, inArray, isNotNull, ne, sql } from 'drizzle-orm';
import { alias } from 'drizzle-orm/sqlite-core';
import {
  attendanceRequestsTable,
  recurringBillsTable as b,
  branchesTable,
  purchaseOrderPaymentsTable as pay,
  purchaseOrdersTable as po,
  stockTransfersTable as t,
  usersTable as u,
} from '../../database/schema/index.ts';
import { may } from '../../domain/people.ts';
import {
  billReminders,
  deliveryReminders,
  LOOKAHEAD_DAYS,
  paydayReminders,
  paymentApprovalReminders,
  rejectedPaymentReminders,
  requestReminders,
  sortReminders,
  transferReminders,
} from '../../domain/reports/dueReminders.ts';
import type { NotificationItem } from '../../domain/reports/reminders.ts';
import { visibleRequests } from '../attendance/requests.ts';
import { belongsToAccount } from '../frame/changes.ts';
import type { RouteRequest } from '../frame/request.ts';
import { Router } from '../frame/router.ts';
import { getSession } from '../frame/session.ts';
import { realCast } from '../frame/sql.ts';
import type { Work } from '../frame/work.ts';
import { awaitsApproval } from '../purchasing/purchaseOrderRecords.ts';
import { clockReminder } from './wrongClock.ts';

const DAY_MS = 86_400_000;

/** Routes for the reminders behind the bell: what needs attention soon. */
export const notifications = Router();

// No right is required for the route itself. A source that the role may not see becomes `false`
// and adds an empty list.
notifications.get('/', async (req, res) => {
  const { userRole } = getSession(req);
  // A source must return a promise, as async functions do even when they throw. An error thrown
  // directly would miss the `catch` and fail the whole answer. `rejectedPayments` needs no right,
  // because it reads only payments made by the caller.
  const sources = [
    may(userRole, 'runPayroll') && paydays,
    deliveries,
    transfers,
    may(userRole, 'manageBuying') && bills,
    clockReminder,
    may(userRole, 'decideRequests') && requests,
    may(userRole, 'manageBuying') && payments,
    rejectedPayments,
  ];
  // If one source fails, the others are still shown.
  const found = await Promise.all(sources.map((source) => (source ? source(req, new Date()).catch(() => []) : [])));
  res.json<NotificationItem[]>(sortReminders(found.flat()));
});

/**
 * Only active staff with both a pay type and a rate count. The list has one schedule per person,
 * so the same schedule may occur many times.
 */
async function paydays(work: Work, now: Date) {
  const staff = await work.db
    .select({ paySchedule: u.paySchedule })
    .from(u)
    .where(and(belongsToAccount(work, u), eq(u.active, true), isNotNull(u.payType), isNotNull(u.payRate)));
  return paydayReminders(
    staff.map(({ paySchedule }) => paySchedule),
    now,
  );
}

/**
 * The query sets no limit on the date, so overdue and far deliveries are both handed on. Orders
 * without an expected date are left out, which is what allows the assertion below.
 */
async function deliveries(work: Work, now: Date) {
  const orders = await work.db
    .select({
      id: po.id,
      poNumber: po.poNumber,
      supplier: po.supplier,
      expectedDeliveryDate: po.expectedDeliveryDate,
    })
    .from(po)
    .where(
      and(
        belongsToAccount(work, po),
        inArray(po.status, ['draft', 'pending', 'ordered', 'partially_received']),
        isNotNull(po.expectedDeliveryDate),
      ),
    );
  return deliveryReminders(
    orders.map((order) => ({ ...order, expectedDeliveryDate: order.expectedDeliveryDate! })),
    now,
  );
}

async function transfers(work: Work, now: Date) {
  // The branches are joined twice, once for each end of a transfer, so each join needs its own
  // alias. As left joins, they keep a transfer whose branch isn't found, with null for its name.
  const [source, destination] = [alias(branchesTable, 'source'), alias(branchesTable, 'destination')];
  const proposed = await work.db
    .select({
      id: t.id,
      direction: t.direction,
      from: source.name,
      to: destination.name,
      proposedAt: t.proposedAt,
      createdAt: t.createdAt,
    })
    .from(t)
    .leftJoin(source, and(eq(source.id, t.fromBranchId), belongsToAccount(work, source)))
    .leftJoin(destination, and(eq(destination.id, t.toBranchId), belongsToAccount(work, destination)))
    .where(and(belongsToAccount(work, t), eq(t.status, 'proposed')));
  // A transfer without a time of proposal is dated by its creation.
  return transferReminders(
    proposed.map(({ createdAt, proposedAt, ...transfer }) => ({ ...transfer, proposedAt: proposedAt ?? createdAt })),
    now,
  );
}

async function bills(work: Work, now: Date) {
  const active = await work.db
    .select()
    .from(b)
    .where(and(belongsToAccount(work, b), eq(b.active, true)));
  // An amount that is missing or not a number becomes 0, because `NaN` is falsy, and the bill is
  // still listed.
  return billReminders(
    active.map((bill) => ({ ...bill, amount: Number(bill.amount) || 0 })),
    now,
  );
}

/** Requests that the caller may decide on: those of their branches, but not their own. */
async function requests(req: RouteRequest, now: Date) {
  const r = attendanceRequestsTable;
  // The 0 stands in for a missing user id. A comparison with null is never true in SQL and would
  // hide all requests.
  const isOthers = ne(r.requesterUserId, req.session.userId ?? 0);
  const waiting = await req.db
    .select({ id: r.id, type: r.type, targetDate: r.targetDate, name: u.fullName })
    .from(r)
    .leftJoin(u, and(eq(u.id, r.requesterUserId), belongsToAccount(req, u)))
    .where(and(belongsToAccount(req, r), eq(r.status, 'pending'), isOthers, await visibleRequests(req)));
  return requestReminders(waiting, now);
}

/**
 * Columns shared by the two payment queries below. Both must join the purchase orders, because the
 * supplier and the number come from there.
 */
const payment = { id: pay.id, amount: realCast(pay.amount), supplier: po.supplier, poNumber: po.poNumber };

/**
 * Leaves out payments that the caller made. `IS NOT` also works with null: a payment without a
 * recorded payer is still shown to a signed-in user, while `<>` would drop it.
 */
async function payments(req: RouteRequest, now: Date) {
  const waiting = await req.db
    .select({ ...payment, paidByName: pay.paidByName, paidAt: pay.paidAt })
    .from(pay)
    .innerJoin(po, eq(po.id, pay.poId))
    .where(and(belongsToAccount(req, pay), awaitsApproval, sql`${pay.paidByUserId} IS NOT ${req.session.userId}`));
  return paymentApprovalReminders(waiting, now);
}

async function rejectedPayments(req: RouteRequest, now: Date) {
  // `deletedAt` serves as the time of rejection. The number of days that elsewhere looks ahead is
  // used here to look back from now.
  const lastWeek = gte(pay.deletedAt, new Date(now.getTime() - LOOKAHEAD_DAYS * DAY_MS));
  const rejected = await req.db
    .select({ ...payment, rejectedAt: pay.deletedAt })
    .from(pay)
    .innerJoin(po, eq(po.id, pay.poId))
    .where(
      and(
        belongsToAccount(req, pay),
        eq(pay.status, 'rejected'),
        lastWeek,
        eq(pay.paidByUserId, req.session.userId ?? 0),
      ),
    );
  // `rejectedAt` can't be null here, because a row without `deletedAt` fails the comparison with
  // the earliest time.
  return rejectedPaymentReminders(rejected.map((each) => ({ ...each, rejectedAt: each.rejectedAt! })));
}
