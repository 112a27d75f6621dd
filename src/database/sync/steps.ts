import { getTableName } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import {
  attendanceRecordsTable,
  attendanceRequestsTable,
  auditLogTable,
  birTerminalsTable,
  branchesTable,
  bugReportsTable,
  cashFundsTable,
  categoriesTable,
  closingReportsTable,
  customerDisplayAdsTable,
  customerLedgerTable,
  customersTable,
  departmentsTable,
  deviceBranchAssignmentsTable,
  holidaysTable,
  leaveLedgerTable,
  loyaltyLedgerTable,
  orderItemsTable,
  ordersTable,
  orvekAccountsTable,
  payPeriodAdjustmentsTable,
  payrollPaymentsTable,
  pendingCartsTable,
  positionsTable,
  posSettingsTable,
  productBranchOverridesTable,
  productBranchStockTable,
  productsTable,
  promotionsTable,
  purchaseOrderPaymentsTable,
  purchaseOrdersTable,
  recurringBillsTable,
  remittanceReferenceIndexTable,
  remittanceTransactionsTable,
  revolvingFundEntriesTable,
  shortageDeductionsTable,
  stockAdjustmentsTable,
  stockTakeSessionsTable,
  stockTransfersTable,
  supplierReturnsTable,
  suppliersTable,
  thirteenthMonthItemsTable,
  thirteenthMonthRunsTable,
  userBranchScopesTable,
  userPayAdjustmentsTable,
  userScheduleOverridesTable,
  userSchedulesTable,
  usersTable,
  zReadingsTable,
} from '../schema/index.ts';

export interface OnboardStep {
  /** Of the list in a snapshot; `orvekAccount` is a single record. */
  key: string;
  table: SQLiteTable;
}

/** What a device gets from the store server, in the order in which it is stored: parents before what names them. */
export const ONBOARD_STEPS: readonly OnboardStep[] = [
  { key: 'orvekAccount', table: orvekAccountsTable },
  { key: 'branches', table: branchesTable },
  { key: 'positions', table: positionsTable },
  { key: 'users', table: usersTable },
  { key: 'userBranchScopes', table: userBranchScopesTable },
  { key: 'categories', table: categoriesTable },
  { key: 'departments', table: departmentsTable },
  { key: 'holidays', table: holidaysTable },
  { key: 'zReadings', table: zReadingsTable },
  { key: 'auditLog', table: auditLogTable },
  { key: 'suppliers', table: suppliersTable },
  { key: 'recurringBills', table: recurringBillsTable },
  { key: 'products', table: productsTable },
  { key: 'promotions', table: promotionsTable },
  { key: 'customers', table: customersTable },
  { key: 'posSettings', table: posSettingsTable },
  { key: 'customerDisplayAds', table: customerDisplayAdsTable },
  { key: 'orders', table: ordersTable },
  { key: 'orderItems', table: orderItemsTable },
  { key: 'customerLedger', table: customerLedgerTable },
  { key: 'loyaltyLedger', table: loyaltyLedgerTable },
  { key: 'cashFunds', table: cashFundsTable },
  { key: 'closingReports', table: closingReportsTable },
  { key: 'remittanceTransactions', table: remittanceTransactionsTable },
  { key: 'remittanceReferenceIndex', table: remittanceReferenceIndexTable },
  { key: 'purchaseOrders', table: purchaseOrdersTable },
  { key: 'purchaseOrderPayments', table: purchaseOrderPaymentsTable },
  { key: 'attendanceRecords', table: attendanceRecordsTable },
  { key: 'userScheduleOverrides', table: userScheduleOverridesTable },
  { key: 'attendanceRequests', table: attendanceRequestsTable },
  { key: 'userSchedules', table: userSchedulesTable },
  { key: 'userPayAdjustments', table: userPayAdjustmentsTable },
  { key: 'payPeriodAdjustments', table: payPeriodAdjustmentsTable },
  { key: 'shortageDeductions', table: shortageDeductionsTable },
  { key: 'payrollPayments', table: payrollPaymentsTable },
  { key: 'thirteenthMonthRuns', table: thirteenthMonthRunsTable },
  { key: 'thirteenthMonthItems', table: thirteenthMonthItemsTable },
  { key: 'revolvingFundEntries', table: revolvingFundEntriesTable },
  { key: 'productBranchStock', table: productBranchStockTable },
  { key: 'productBranchOverrides', table: productBranchOverridesTable },
  { key: 'stockTransfers', table: stockTransfersTable },
  { key: 'deviceBranchAssignments', table: deviceBranchAssignmentsTable },
];

const NEVER_SENT: readonly SQLiteTable[] = [
  orvekAccountsTable,
  deviceBranchAssignmentsTable,
  // Lines travel inside their order.
  orderItemsTable,
];

const ONLY_SENT: readonly SQLiteTable[] = [
  birTerminalsTable,
  bugReportsTable,
  leaveLedgerTable,
  pendingCartsTable,
  stockAdjustmentsTable,
  stockTakeSessionsTable,
  supplierReturnsTable,
];

/** What devices send to the store server, by name. */
export const PUSHED_TABLES: ReadonlyMap<string, SQLiteTable> = new Map(
  [...ONBOARD_STEPS.map(({ table }) => table), ...ONLY_SENT]
    .filter((table) => !NEVER_SENT.includes(table))
    .map((table) => [getTableName(table), table]),
);
