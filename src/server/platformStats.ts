import { and, asc, count, eq, gte, isNull, sql } from 'drizzle-orm';
import { refuse } from '../api/frame/response.ts';
import { Router } from '../api/frame/router.ts';
import { dayBucket } from '../api/frame/sql.ts';
import { orvekAccountsTable as a, ordersTable as o, usersTable as u } from '../database/schema/index.ts';
import { calendarAt, formatLocalDate, startOfDay } from '../domain/dates.ts';
import { sum } from '../domain/numbers.ts';
import type { PlatformStats } from '../domain/reports/platformStats.ts';
import { OPERATOR_ACCOUNT } from './accountRecords.ts';

export const platformStats = Router();

const DAY_MS = 86_400_000;

platformStats.get(
  '/stats',
  (req, _res, next) =>
    req.session.orvekAccountId === OPERATOR_ACCOUNT ? next() : refuse(403, 'This page is only for the operator.'),
  async (req, res) => {
    const accounts = await req.db
      .select({ id: a.id, businessName: a.businessName, email: a.email, createdAt: a.createdAt })
      .from(a)
      .where(isNull(a.deletedAt))
      .orderBy(asc(a.createdAt));
    const staff = await req.db.select({ count: count() }).from(u).get();
    const [[activeDevices] = []] = await req.sql.all('SELECT count(*) FROM paired_devices WHERE revoked_at IS NULL');
    const dailyOrders = await req.db
      .select({ day: dayBucket(o.createdAt), count: count() })
      .from(a)
      // Joined by account, because the index on orders begins with it.
      .innerJoin(o, and(eq(o.orvekAccountId, a.id), gte(o.createdAt, new Date(Date.now() - 30 * DAY_MS))))
      .groupBy(sql`1`)
      .orderBy(sql`1`);
    const lastWeek = formatLocalDate(new Date(Date.now() - 7 * DAY_MS));
    const countOf = ({ count }: { count: number }) => count;
    res.json<PlatformStats>({
      accounts,
      totalStaff: staff!.count,
      activeDevices: Number(activeDevices),
      orders7d: sum(
        dailyOrders.filter(({ day }) => day > lastWeek),
        countOf,
      ),
      orders30d: sum(dailyOrders, countOf),
      dailyOrders,
      weeklySignups: signupsByWeek(accounts.map(({ createdAt }) => createdAt)),
      // This server has no public website whose visits could be counted.
      pageviews30d: 0,
      dailyPageviews: [],
      topPaths: [],
      topReferrers: [],
    });
  },
);

function signupsByWeek(times: readonly Date[]): PlatformStats['weeklySignups'] {
  const weeks = new Map<string, number>();
  for (const time of times) {
    const { year, month, day, weekday } = calendarAt(time);
    const week = formatLocalDate(startOfDay(year, month, day - ((weekday + 6) % 7)));
    weeks.set(week, (weeks.get(week) ?? 0) + 1);
  }
  return [...weeks].map(([week, count]) => ({ week, count }));
}
