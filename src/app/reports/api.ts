import { type QueryKey, useQuery } from '@tanstack/react-query';
import type { Days } from '../../domain/period.ts';
import type { PayInOutRow, PrepaidLoadRow, RegisterExpenseRow } from '../../domain/register/register.ts';
import type { RemittanceTransaction } from '../../domain/register/remittance.ts';
import { type DashboardAnswer, NOTHING_SOLD } from '../../domain/reports/dashboard.ts';
import type { LoyaltySummary } from '../../domain/reports/loyaltySummary.ts';
import type { OrReason } from '../../domain/reports/orReason.ts';
import type { TransactionFilter, TransactionPage } from '../../domain/reports/transactions.ts';
import { filterQuery, get, post, query } from '../shell/api.ts';
import { readWhenLookedAt } from '../shell/queries.ts';

export interface DashboardFilter extends Days {
  branchId?: number;
  cashierId?: number;
}

/** The figures without the list of sales, which may be as long as a year. `readAt` tells from when they are. */
export const useDashboard = (filter: DashboardFilter) =>
  useQuery({
    ...sameShift(['admin-dashboard', 'figures', filter]),
    ...readWhenLookedAt,
    queryFn: async () => ({ ...(await getDashboard(filter)), readAt: Date.now() }),
  });
export async function getDashboard(filter: DashboardFilter): Promise<DashboardAnswer> {
  if (!hasDays(filter)) return { ...NOTHING_SOLD, dataSource: 'local' };
  return get<DashboardAnswer>(`/api/dashboard${query({ ...filter, recentOrders: false })}`);
}

/** A part of the sales behind the figures, the newest first: of a year they are too many to come at once. */
export const useTransactions = (asked: TransactionRequest, enabled: boolean) =>
  useQuery({
    ...sameShift(['admin-dashboard', 'orders', asked.period], asked.filter, asked.skip),
    ...readWhenLookedAt,
    queryFn: () => getTransactions(asked),
    enabled,
  });

/** For paper: all that the filters leave unless `most` says otherwise. */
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
    ...readWhenLookedAt,
    queryFn: () => get<LoyaltySummary>(`/api/dashboard/loyalty${query(days)}`),
    enabled: enabled && hasDays(days),
  });

/** What the registers recorded in a period, the newest first. */
export const usePeriodRemittances = (filter: DashboardFilter) =>
  useQuery({
    ...sameShift(['/api/remittance', 'period', filter]),
    queryFn: () => listPeriodRemittances(filter),
  });
export const listPeriodRemittances = (filter: DashboardFilter) =>
  recordedIn<RemittanceTransaction>('/api/remittance', filter);

export const useExpenses = (filter: DashboardFilter, enabled: boolean) =>
  useQuery({
    ...sameShift(['cashFund', 'expenses', filter]),
    queryFn: () => listExpenses(filter),
    enabled,
  });
export const listExpenses = (filter: DashboardFilter) =>
  recordedIn<RegisterExpenseRow>('/api/cash-funds/expenses', filter);

export const usePayInOut = (filter: DashboardFilter) =>
  useQuery({
    queryKey: ['cashFund', 'payInOut', filter],
    queryFn: () => recordedIn<PayInOutRow>('/api/cash-funds/pay-in-out', filter),
  });
export const usePrepaidLoads = (filter: DashboardFilter) =>
  useQuery({
    queryKey: ['cashFund', 'prepaidLoads', filter],
    queryFn: () => recordedIn<PrepaidLoadRow>('/api/cash-funds/prepaid-loads', filter),
  });

/** What a query has told, or why it can't be shown; undefined while it is on its way. `hidden` from some it says so. */
export const toldBy = <Told extends object>(
  { data, error }: { data: Told | undefined; error: unknown },
  hidden?: string | false,
): OrReason<Told> | undefined => hidden || (data ?? (error ? 'not loaded' : undefined));

/** Remittances, purchases, registers and credit; what was sold stays. */
export const purgeBusinessData = (password: string) => post('/api/admin/purge-data', { password });

/** A period that lacks one of its days holds nothing: without it the server would answer with everything. */
async function recordedIn<Row>(path: string, filter: DashboardFilter): Promise<Row[]> {
  return hasDays(filter) ? get<Row[]>(`${path}${query(filter)}`) : [];
}

export const hasDays = ({ from, to }: Days): boolean => from !== '' && to !== '';

/**
 * A shift is read again each minute, and shows what it was until then. Other periods are whole days. So does a list of
 * which another `part` is asked for.
 */
export const sameShift = (list: QueryKey, ...part: unknown[]) => ({
  queryKey: [...list, ...part] as const,
  placeholderData: <Data>(before: Data | undefined, query?: { queryKey: QueryKey }): Data | undefined =>
    query && withoutNow(query.queryKey.slice(0, list.length)) === withoutNow(list) ? before : undefined,
});

export const withoutNow = (queryKey: readonly unknown[]) =>
  JSON.stringify(queryKey, (name, value) => (name === 'to' && value.includes('T') ? undefined : value));
