import { and, eq, inArray, isNotNull } from 'drizzle-orm';
import { alias } from 'drizzle-orm/sqlite-core';
import {
  recurringBillsTable as b,
  branchesTable,
  purchaseOrdersTable as po,
  stockTransfersTable as t,
  usersTable as u,
} from '../../database/schema/index.ts';
import { may } from '../../domain/people.ts';
import {
  billReminders,
  deliveryReminders,
  inOrder,
  paydayReminders,
  transferReminders,
} from '../../domain/reports/dueReminders.ts';
import type { NotificationItem } from '../../domain/reports/reminders.ts';
import { ofAccount } from '../frame/changes.ts';
import { Router } from '../frame/router.ts';
import { getSession } from '../frame/session.ts';
import type { Work } from '../frame/work.ts';
import { clockReminder } from './wrongClock.ts';

/** What needs attention soon, for the bell. */
export const notifications = Router();

notifications.get('/', async (req, res) => {
  const { userRole } = getSession(req);
  const sources = [
    may(userRole, 'runPayroll') && paydays,
    deliveries,
    transfers,
    may(userRole, 'manageBuying') && bills,
    clockReminder,
  ];
  // One that can't be read does not keep the others back.
  const found = await Promise.all(sources.map((source) => (source ? source(req, new Date()).catch(() => []) : [])));
  res.json<NotificationItem[]>(inOrder(found.flat()));
});

async function paydays(work: Work, now: Date) {
  const staff = await work.db
    .select({ paySchedule: u.paySchedule })
    .from(u)
    .where(and(ofAccount(work, u), eq(u.active, true), isNotNull(u.payType), isNotNull(u.payRate)));
  return paydayReminders(
    staff.map(({ paySchedule }) => paySchedule),
    now,
  );
}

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
        ofAccount(work, po),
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
    .leftJoin(source, and(eq(source.id, t.fromBranchId), ofAccount(work, source)))
    .leftJoin(destination, and(eq(destination.id, t.toBranchId), ofAccount(work, destination)))
    .where(and(ofAccount(work, t), eq(t.status, 'proposed')));
  return transferReminders(
    proposed.map(({ createdAt, proposedAt, ...transfer }) => ({ ...transfer, proposedAt: proposedAt ?? createdAt })),
    now,
  );
}

async function bills(work: Work, now: Date) {
  const active = await work.db
    .select()
    .from(b)
    .where(and(ofAccount(work, b), eq(b.active, true)));
  return billReminders(
    active.map((bill) => ({ ...bill, amount: Number(bill.amount) || 0 })),
    now,
  );
}
