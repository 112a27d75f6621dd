import { isFiltered, type TransactionFilter } from '../../domain/reports/transactions.ts';
import type { PaidPart } from '../../domain/sales/orders.ts';
import { choicesOf, pageOf, useChosenPage, useDebounced } from '../ui/index.ts';
import { type DashboardFilter, keyWithoutShiftEnd, useTransactions } from './api.ts';
import { ROWS_PER_PAGE } from './listSection.tsx';

/** The sales behind the figures, one page at a time. They are read once somebody opens or filters the list. */
export function useTransactionList({
  period,
  filter,
  isOpen,
  sold,
}: {
  period: DashboardFilter;
  filter: TransactionFilter;
  isOpen: boolean;
  /** The number of sales in the period. It comes from the figures of the page, which load before the list. */
  sold: number | undefined;
}) {
  const search = useDebounced(filter.search.trim());
  const [page, onPage] = useChosenPage(keyWithoutShiftEnd([period, filter]));
  const query = useTransactions(
    { period, filter: { ...filter, search }, skip: (page - 1) * ROWS_PER_PAGE, most: ROWS_PER_PAGE },
    isOpen || isFiltered(filter),
  );
  const { orders = [], total = sold ?? 0 } = query.data ?? {};
  return {
    total,
    /** Whether there are certainly no sales. False until the figures or the list have loaded. */
    isNone: total === 0 && (sold !== undefined || query.data !== undefined),
    list: {
      query: { ...query, data: query.data?.orders },
      rows: orders,
      pages: { ...pageOf(page, total, ROWS_PER_PAGE), onPage },
      // The list may be newer than the figures, and have more sales.
      note: `${total} of ${Math.max(sold ?? 0, total)}`,
      showsNoteEarly: sold !== undefined,
      isEmpty: sold === 0 && total === 0,
      empty: isFiltered(filter) ? 'No transactions match your filter' : 'No transactions in this period',
    },
  };
}

/** The payment methods that the list can be filtered by. */
export const METHOD_OPTIONS = choicesOf<PaidPart>({ cash: 'Cash', ewallet: 'E-Wallet' });
