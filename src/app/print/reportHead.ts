import type { Days } from '../../domain/period.ts';

/** The head of printed dashboard reports: shop, branch and period. */
export interface ReportHead {
  shop: string;
  tin: string | null;
  branch: string;
  /** The name of the period: "This Week", or the month. */
  periodLabel: string;
  days: Days;
  printedBy: string | undefined;
  /** Whether data may be missing, because a phone printed it without the store server. */
  isPartial?: boolean;
}

/** The branch, with a note if data may be missing: "Poblacion · Data may be incomplete". */
export const scopeOf = ({ branch, isPartial }: ReportHead): string =>
  isPartial ? `${branch} · ${INCOMPLETE}` : branch;

export const INCOMPLETE = 'Data may be incomplete';

/** "TIN: 000-123 · Poblacion" */
export const subtitleOf = (head: ReportHead): string =>
  head.tin ? `TIN: ${head.tin} · ${scopeOf(head)}` : scopeOf(head);

export const printedByText = ({ printedBy }: ReportHead): string => (printedBy ? ` by ${printedBy}` : '');
