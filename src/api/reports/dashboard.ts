import { and, count, isNull, sum } from 'drizzle-orm';
import { ordersTable as o } from '../../database/schema/index.ts';
import type { ZReportContext } from '../../domain/register/zReading.ts';
import type { DashboardAnswer } from '../../domain/reports/dashboard.ts';
import type { LoyaltySummary } from '../../domain/reports/loyaltySummary.ts';
import type { ProductSalesRow } from '../../domain/reports/productSales.ts';
import type { ReportTable } from '../../domain/reports/reportTable.ts';
import type { TransactionPage } from '../../domain/reports/transactions.ts';
import { notOpenOrder, scopedUserId } from '../frame/branchScope.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { requireRight } from '../frame/guards.ts';
import { BEGINNING, type History, type HistoryRead, readHistory } from '../frame/history.ts';
import { localDateString, parseLocalDayStart, timeZoneOf } from '../frame/localDays.ts';
import { longRead, tillRead } from '../frame/longRead.ts';
import { queryNumber, queryText, type RouteRequest } from '../frame/request.ts';
import type { RouteResponse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { numCast } from '../frame/sql.ts';
import { nextZNumber } from '../register/zReadings.ts';
import { readSettings } from '../store/settingsRecord.ts';
import { computeDashboardMetrics } from './dashboardMetrics.ts';
import { loyaltySummary } from './loyaltySummary.ts';
import { productSales } from './productSales.ts';
import { salesReport } from './salesReport.ts';
import { type ReportRange, reportRange, requestedPeriod } from './soldOrders.ts';
import { findTransactions } from './transactions.ts';

/** Routes for the figures and sales of the shop. */
export const dashboard = Router();

/**
 * All that was ever sold, in every branch, for the readings of a register. A phone may hold only the last weeks, so it
 * asks the store server.
 */
dashboard.get('/zreport-context', tillRead, async (req, res) => {
  const tz = timeZoneOf(req);
  const { dataSource, data } = await readHistory(req, res, { path: '/api/sync/zreport-context', tz });
  if (data) return res.json<unknown>(data);
  const sold = await req.db
    .select({
      grandTotal: sum(numCast(o.total)),
      lifetimeOrderCount: count(),
      lifetimeRefunds: sum(numCast(o.refundedTotal)),
    })
    .from(o)
    .where(and(belongsToAccount(req, o), notOpenOrder(o.status), isNull(o.voidedAt)))
    .get();
  res.json<ZReportContext>({
    grandTotal: Number(sold?.grandTotal ?? 0),
    lifetimeOrderCount: sold?.lifetimeOrderCount ?? 0,
    lifetimeRefunds: Number(sold?.lifetimeRefunds ?? 0),
    zCounter: await nextZNumber(req),
    dataSource,
  });
});

dashboard.get('/product-sales', requireRight('seeAllSales'), longRead, async (req, res) => {
  const range = { ...(await reportRange(req)), cashierId: queryNumber(req, 'cashierId') };
  const { data } = await readElsewhere(req, res, '/api/sync/product-sales', range);
  if (data) return res.json<unknown>(data);
  res.json<ProductSalesRow[]>(await productSales(req, range));
});

/**
 * The sales for a custom report. Its preview asks only for totals, or for as many sales as it shows, because a year has
 * too many.
 */
dashboard.get('/sales-report', longRead, async (req, res) => {
  const range = { ...(await reportRange(req)), cashierId: scopedUserId(req, queryNumber(req, 'cashierId')) };
  const [group = 'none', most] = [queryText(req, 'group'), queryText(req, 'most')];
  const { data } = await readElsewhere(req, res, '/api/sync/sales-report', range, { group, most });
  if (data) return res.json<unknown>(data);
  res.json<ReportTable>(await salesReport(req, range, group, queryNumber(req, 'most')));
});

const sellers = requireRight('seeOwnWork');

dashboard.get('/', sellers, longRead, async (req, res) => {
  const cashierId = scopedUserId(req, queryNumber(req, 'cashierId'));
  const range = { ...(await reportRange(req)), cashierId };
  const recentOrders = queryText(req, 'recentOrders');
  const { dataSource, data } = await readElsewhere(req, res, '/api/sync/dashboard', range, { recentOrders });
  if (data) return res.json<unknown>({ ...Object(data), dataSource });
  const metrics = await computeDashboardMetrics(req, range, { orders: recentOrders !== 'false' });
  res.json<DashboardAnswer>({ ...metrics, dataSource });
});

/** The sales behind the figures. Screens ask for them by page, because a year may have a hundred thousand. */
dashboard.get('/orders', sellers, longRead, async (req, res) => {
  const range = { ...(await reportRange(req)), cashierId: scopedUserId(req, queryNumber(req, 'cashierId')) };
  const names = ['search', 'cashier', 'day', 'method', 'skip', 'most'];
  const asked = Object.fromEntries(names.map((name) => [name, queryText(req, name)]));
  const { data } = await readElsewhere(req, res, '/api/sync/dashboard/orders', range, asked);
  if (data) return res.json<unknown>(data);
  const part = { skip: queryNumber(req, 'skip'), most: queryNumber(req, 'most') };
  res.json<TransactionPage>(await findTransactions(req, range, asked, part));
});

dashboard.get('/loyalty', requireRight('runTheStore'), longRead, async (req, res) => {
  res.json<LoyaltySummary>(await loyaltySummary(req, requestedPeriod(req)));
});

/**
 * Asks the store server if this device may lack a part of the figures. That includes today if the shop has several
 * devices, because a phone may not have the latest sales of the others yet.
 */
async function readElsewhere(
  req: RouteRequest,
  res: RouteResponse,
  path: HistoryRead['path'],
  range: ReportRange,
  more?: HistoryRead['query'],
): Promise<History> {
  const { from, to, tz, scope, cashierId } = range;
  const query = { from, to, cashierId: cashierId == null ? undefined : String(cashierId), ...more };
  const read = { path, query, tz, scope };
  const isToday =
    from !== undefined && +parseLocalDayStart(from, tz) === +parseLocalDayStart(localDateString(new Date(), tz), tz);
  const isAlone = !isToday || (await readSettings(req, 'knownDevices')).knownDevices.length <= 1;
  return readHistory(req, res, isAlone ? { ...read, since: from ?? BEGINNING } : read);
}
