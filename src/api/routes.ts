/*
 * Joins the routers of the API into one tree. A request first meets the few paths that are mounted
 * without `requireTenant`, then the list of mounts, where that guard stands before each router.
 * Several routers share a path, so their order in the list is part of the behaviour: a later one
 * gets only what the earlier ones have not answered.
 */
import { closedDays } from './attendance/closedDays.ts';
import { departments } from './attendance/departments.ts';
import { holidays } from './attendance/holidays.ts';
import { leaveBalances } from './attendance/leaveBalances.ts';
import { positions } from './attendance/positions.ts';
import { attendanceRequests } from './attendance/requests.ts';
import { scheduleLock } from './attendance/scheduleLock.ts';
import { scheduleOverrides } from './attendance/scheduleOverrides.ts';
import { attendanceSummary } from './attendance/summary.ts';
import { timeClock } from './attendance/timeClock.ts';
import { timeRecordLists } from './attendance/timeRecordLists.ts';
import { timeRecords } from './attendance/timeRecords.ts';
import { userSchedules } from './attendance/userSchedules.ts';
import { categories } from './catalog/categories.ts';
import { products } from './catalog/products.ts';
import { promotions } from './catalog/promotions.ts';
import { stockAdjustments } from './catalog/stockAdjustments.ts';
import { stockTakes } from './catalog/stockTakes.ts';
import { stockTransfers } from './catalog/stockTransfers.ts';
import { supplierReturns } from './catalog/supplierReturns.ts';
import { suppliers } from './catalog/suppliers.ts';
import { customers } from './customers/customers.ts';
import { requireTenant } from './frame/guards.ts';
import { Router, type RouterShim } from './frame/router.ts';
import { payPeriodAdjustments } from './payroll/payPeriodAdjustments.ts';
import { payroll } from './payroll/payroll.ts';
import { payrollRuns } from './payroll/payrollRuns.ts';
import { shortageDeductions } from './payroll/shortageDeductions.ts';
import { thirteenthMonth } from './payroll/thirteenthMonth.ts';
import { userPayAdjustments } from './payroll/userPayAdjustments.ts';
import { purchaseOrders } from './purchasing/purchaseOrders.ts';
import { recurringBills } from './purchasing/recurringBills.ts';
import { cashFunds } from './register/cashFunds.ts';
import { closingReports } from './register/closingReports.ts';
import { entryReports } from './register/entryReports.ts';
import { remittance } from './register/remittance.ts';
import { storeFund } from './register/storeFund.ts';
import { zReadings } from './register/zReadings.ts';
import { auditTrail } from './reports/auditTrail.ts';
import { books } from './reports/books.ts';
import { dashboard } from './reports/dashboard.ts';
import { notifications } from './reports/notifications.ts';
import { cartTransfers } from './sales/cartTransfers.ts';
import { customerDisplay } from './sales/customerDisplay.ts';
import { orderLists } from './sales/orderLists.ts';
import { orders } from './sales/orders.ts';
import { adminTools } from './store/adminTools.ts';
import { auth } from './store/auth.ts';
import { branches } from './store/branches.ts';
import { ownDevice } from './store/ownDevice.ts';
import { posSettings } from './store/posSettings.ts';
import { problemReports } from './store/problemReports.ts';
import { users } from './store/users.ts';

/**
 * The routes of `/api` that the store server and the phone share. The first one that matches wins. Those for accounts
 * and managing devices differ, so the caller passes them.
 */
export function apiRoutes(accounts: RouterShim, managedDevices: RouterShim): RouterShim {
  // Each call makes a new root, but the imported routers are module-level objects that all roots
  // share. Only `accounts` and `managedDevices` can differ from one call to the next.
  const root = Router();
  // The paths from here to the list have no `requireTenant` in front of them. A route below them
  // that needs a tenant has to check this itself.
  root.use('/orvek', accounts);
  root.use('/auth', auth);
  // These are reports of problems. The sales report is found under `/dashboard`.
  root.use('/reports', problemReports);
  // Clocking in has a path of its own outside the list, so these requests reach `timeClock`
  // without the guard that stands before the `/attendance` routers.
  root.use('/attendance-scan', timeClock);

  // Keep the order of entries with the same path, even where others stand between them, as with
  // `/attendance` and its payroll routers. If an earlier router has a route like `/:id`, it also
  // takes a fixed path of that shape from a later one. Under `/devices`, the routes of `ownDevice`
  // come before those that the caller passes. A router added to this list gets the guard without
  // further work.
  const mounts: [string, RouterShim][] = [
    ['/users', users],
    ['/categories', categories],
    ['/suppliers', suppliers],
    ['/products', products],
    ['/orders', orderLists],
    ['/orders', orders],
    ['/cart-transfer', cartTransfers],
    ['/customer-display', customerDisplay],
    ['/customers', customers],
    ['/promotions', promotions],
    ['/cash-funds', entryReports],
    ['/cash-funds', cashFunds],
    ['/fund', storeFund],
    ['/closing-reports', closingReports],
    ['/z-readings', zReadings],
    ['/purchase-orders', purchaseOrders],
    ['/recurring-bills', recurringBills],
    ['/remittance', remittance],
    ['/dashboard', dashboard],
    ['/books', books],
    ['/audit-log', auditTrail],
    ['/notifications', notifications],
    ['/admin', adminTools],
    ['/settings', posSettings],
    ['/branches', branches],
    ['/devices', ownDevice],
    ['/devices', managedDevices],
    ['/stock-adjustments', stockAdjustments],
    ['/stock-take-sessions', stockTakes],
    ['/supplier-returns', supplierReturns],
    ['/stock-transfers', stockTransfers],
    ['/attendance', attendanceSummary],
    ['/attendance', scheduleLock],
    ['/attendance', closedDays],
    ['/attendance', timeRecordLists],
    ['/attendance', timeRecords],
    ['/attendance-requests', attendanceRequests],
    ['/leave-balance', leaveBalances],
    ['/positions', positions],
    ['/departments', departments],
    ['/holidays', holidays],
    ['/attendance', payroll],
    ['/attendance', payrollRuns],
    ['/user-schedules', userSchedules],
    ['/user-schedule-overrides', scheduleOverrides],
    ['/thirteenth-month', thirteenthMonth],
    ['/shortage-deductions', shortageDeductions],
    ['/pay-period-adjustments', payPeriodAdjustments],
    ['/user-pay-adjustments', userPayAdjustments],
  ];
  // The guard is passed before the router, so it runs first. Each entry gets its own `use`, so for
  // `/orders` it stands before both `orderLists` and `orders`.
  for (const [path, router] of mounts) root.use(path, requireTenant, router);
  return root;
}
