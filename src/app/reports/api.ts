import { type QueryKey, useQuery } from '@tanstack/react-query';
import type { Days } from '../../domain/period.ts';
import type { PayInOutRow, PrepaidLoadRow, RegisterExpenseRow } from '../../domain/register/register.ts';
import type { RemittanceTransaction } from '../../domain/register/remittance.ts';
import { type DashboardAnswer, NOTHING_SOLD } from '../../domain/reports/dashboard.ts';
import type { LoyaltySummary } from '../../domain/reports/loyaltySummary.ts';
import type { DataOrReason } from '../../domain/reports/orReason.ts';
import type { TransactionFilter, TransactionPage } from '../../domain/reports/transactions.ts';
import { filterQuery, get, post, query } from '../shell/api.ts';
import { refetchOnFocus } from '../shell/queries.ts';

export interface DashboardFilter extends Days {
  branchId?: number;
  cashierId?: number;
}

/** The figures of a period, without its list of sales, which may be very long. `readAt` is when they were read. */
export const useDashboard = (filter: DashboardFilter) =>
  useQuery({
    ...keepShownData(['admin-dashboard', 'figures', filter]),
    ...refetchOnFocus,
    queryFn: async () => ({ ...(await getDashboard(filter)), readAt: Date.now() }),
  });
export async function getDashboard(filter: DashboardFilter): Promise<DashboardAnswer> {
  if (!hasDays(filter)) return { ...NOTHING_SOLD, dataSource: 'local' };
  return get<DashboardAnswer>(`/api/dashboard${query({ ...filter, recentOrders: false })}`);
}

/**
 * One page of the sales behind the figures, the newest first. There are pages because a year has too many sales for one
 * response.
 */
export const useTransactions = (asked: TransactionRequest, enabled: boolean) =>
  useQuery({
    ...keepShownData(['admin-dashboard', 'orders', asked.period], asked.filter, asked.skip),
    ...refetchOnFocus,
    queryFn: () => getTransactions(asked),
    enabled,
  });

/** Reads the sales that match the filters, without voided ones. Printed reports call this directly. */
export async function getTransactions({ period, filter, ...part }: TransactionRequest): Promise<TransactionPage> {
  if (!hasDays(period)) return { orders: [], total: 0 };
  return get<TransactionPage>(`/api/dashboard/orders${filterQuery({ ...period, ...filter, ...part })}`);
}

interface TransactionRequest {
  period: DashboardFilter;
  filter: TransactionFilter;
  skip?: number;
  most?: number;
}

export const useLoyaltySummary = (days: Days, enabled: boolean) =>
  useQuery({
    queryKey: ['loyalty-dashboard', days],
    ...refetchOnFocus,
    queryFn: () => get<LoyaltySummary>(`/api/dashboard/loyalty${query(days)}`),
    enabled: enabled && hasDays(days),
  });

/** The remittances of a period, the newest first. */
export const usePeriodRemittances = (filter: DashboardFilter) =>
  useQuery({
    ...keepShownData(['/api/remittance', 'period', filter]),
    queryFn: () => listPeriodRemittances(filter),
  });
export const listPeriodRemittances = (filter: DashboardFilter) =>
  listPeriodRows<RemittanceTransaction>('/api/remittance', filter);

export const useExpenses = (filter: DashboardFilter, enabled: boolean) =>
  useQuery({
    ...keepShownData(['cashFund', 'expenses', filter]),
    queryFn: () => listExpenses(filter),
    enabled,
  });
export const listExpenses = (filter: DashboardFilter) =>
  listPeriodRows<RegisterExpenseRow>('/api/cash-funds/expenses', filter);

export const usePayInOut = (filter: DashboardFilter) =>
  useQuery({
    queryKey: ['cashFund', 'payInOut', filter],
    queryFn: () => listPeriodRows<PayInOutRow>('/api/cash-funds/pay-in-out', filter),
  });
export const usePrepaidLoads = (filter: DashboardFilter) =>
  useQuery({
    queryKey: ['cashFund', 'prepaidLoads', filter],
    queryFn: () => listPeriodRows<PrepaidLoadRow>('/api/cash-funds/prepaid-loads', filter),
  });

/**
 * The data of a query, or the reason why they are missing; undefined while they load. `hidden` is the reason for users
 * who may not see them.
 */
export const dataOrReason = <Told extends object>(
  { data, error }: { data: Told | undefined; error: unknown },
  hidden?: string | false,
): DataOrReason<Told> | undefined => hidden || (data ?? (error ? 'not loaded' : undefined));

/** Deletes remittances, purchases, registers and customer credit. Sales are kept. */
export const purgeBusinessData = (password: string) => post('/api/admin/purge-data', { password });

/**
 * Reads the rows of a period. If its first or last day is missing, the list is empty, because the server would not
 * limit that end.
 */
async function listPeriodRows<Row>(path: string, filter: DashboardFilter): Promise<Row[]> {
  return hasDays(filter) ? get<Row[]>(`${path}${query(filter)}`) : [];
}

export const hasDays = ({ from, to }: Days): boolean => from !== '' && to !== '';

/**
 * Query options that keep the current data on the screen while new data are loading. This works only while `list` stays
 * the same. `part` may change, for example the page. The end of a running shift moves each minute, which is no change
 * of `list`.
 */
export const keepShownData = (list: QueryKey, ...part: unknown[]) => ({
  queryKey: [...list, ...part] as const,
  placeholderData: <Data>(before: Data | undefined, query?: { queryKey: QueryKey }): Data | undefined =>
    query && keyWithoutShiftEnd(query.queryKey.slice(0, list.length)) === keyWithoutShiftEnd(list) ? before : undefined,
});

/** A key to compare queries by. It leaves out the end of a running shift, which moves each minute. */
export const keyWithoutShiftEnd = (queryKey: readonly unknown[]) =>
  JSON.stringify(queryKey, (name, value) => (name === 'to' && value.includes('T') ? undefined : value));
