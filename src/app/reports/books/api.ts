import { useQuery } from '@tanstack/react-query';
import type { DataSource } from '../../../domain/deviceSync.ts';
import type { ZReading } from '../../../domain/register/zReading.ts';
import type { AuditLogEntry } from '../../../domain/reports/auditTrail.ts';
import type { BooksReport, PurchaseBook, SalesBook } from '../../../domain/reports/books.ts';
import { get, query } from '../../shell/api.ts';
import { refetchOnFocus, useHistory } from '../../shell/queries.ts';

/** A month, and the chosen branch, if any. */
export interface BooksPeriod {
  from: string;
  to: string;
  branchId?: number;
}

/** The properties that the page gives to each book. */
export interface BookProps {
  period: BooksPeriod;
  /** Receives the source of the figures, for the badge beside the title. */
  onSource: (source?: DataSource) => void;
}

const reportQuery = (period: BooksPeriod) => query({ ...period, asOf: period.to });

export const useBooksReport = (period: BooksPeriod) =>
  useQuery({
    queryKey: ['books-report', period],
    ...refetchOnFocus,
    queryFn: () => get<BooksReport>(`/api/books/report${reportQuery(period)}`),
  });
export const useSalesBook = (period: BooksPeriod) =>
  useQuery({
    queryKey: ['books-sales', period],
    ...refetchOnFocus,
    queryFn: () => get<SalesBook>(`/api/books/sales${query(period)}`),
  });
export const usePurchaseBook = (period: BooksPeriod) =>
  useQuery({
    queryKey: ['books-purchases', period],
    queryFn: () => get<PurchaseBook>(`/api/books/purchases${query(period)}`),
  });
/** Up to 200 Z-readings, whatever month and branch are chosen. */
export const useZReadings = () => useHistory<ZReading>('/api/z-readings', { queryKey: ['z-readings'] });
export const useAuditTrail = ({ from, to }: BooksPeriod) =>
  useHistory<AuditLogEntry>(`/api/audit-log${query({ from, to })}`, { queryKey: ['audit-log', from, to] });

/** The paths from which books are downloaded as CSV files. */
export const exportPaths = {
  pl: (period: BooksPeriod) => `/api/books/export.csv${reportQuery(period)}`,
  sales: (period: BooksPeriod) => `/api/books/sales/export.csv${query(period)}`,
  purchases: (period: BooksPeriod) => `/api/books/purchases/export.csv${query(period)}`,
  audit: ({ from, to }: BooksPeriod) => `/api/audit-log/export.csv${query({ from, to })}`,
};
