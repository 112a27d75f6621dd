import { isFiltered, type TransactionFilter } from '../../domain/reports/transactions.ts';
import type { PaidPart } from '../../domain/sales/orders.ts';
import { choicesOf, pageOf, useChosenPage, useSettled } from '../ui/index.ts';
import { type DashboardFilter, useTransactions, withoutNow } from './api.ts';
import { ROWS_PER_PAGE } from './listSection.tsx';

/** The sales behind the figures, in pages that the server turns. They are asked for once somebody wants to see them. */
export function useTransactionList({
  period,
  filter,
  isOpen,
  sold,
}: {
  period: DashboardFilter;
  filter: TransactionFilter;
  isOpen: boolean;
  /** How many there are by the figures, which come before the list. */
  sold: number | undefined;
}) {
  const search = useSettled(filter.search.trim());
  const [page, onPage] = useChosenPage(withoutNow([period, filter]));
  const query = useTransactions(
    { period, filter: { ...filter, search }, skip: (page - 1) * ROWS_PER_PAGE, most: ROWS_PER_PAGE },
    isOpen || isFiltered(filter),
  );
  const { orders = [], total = sold ?? 0 } = query.data ?? {};
  return {
    total,
    /** Known to be none; until the figures are there nobody knows. */
    isNone: total === 0 && (sold !== undefined || query.data !== undefined),
    list: {
      query: { ...query, data: query.data?.orders },
      rows: orders,
      pages: { ...pageOf(page, total, ROWS_PER_PAGE), onPage },
      // Since the figures were read there may have been more.
      note: `${total} of ${Math.max(sold ?? 0, total)}`,
      isNoted: sold !== undefined,
      isEmpty: sold === 0 && total === 0,
      empty: isFiltered(filter) ? 'No transactions match your filter' : 'No transactions in this period',
    },
  };
}

/** The ways to pay that the list can be narrowed to. */
export const METHOD_OPTIONS = choicesOf<PaidPart>({ cash: 'Cash', ewallet: 'E-Wallet' });
