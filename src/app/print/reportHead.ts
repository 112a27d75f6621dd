import type { Days } from '../../domain/period.ts';

/** What the papers of the dashboard have at their head: whose figures they are, and of which days. */
export interface ReportHead {
  shop: string;
  tin: string | null;
  branch: string;
  /** "This Week", or the month. */
  period: string;
  days: Days;
  printedBy: string | undefined;
  /** A phone printed it without the store server, which has more. */
  isPartial?: boolean;
}

/** "Poblacion", and whether that is all of it. */
export const scopeOf = ({ branch, isPartial }: ReportHead): string =>
  isPartial ? `${branch} · ${INCOMPLETE}` : branch;

export const INCOMPLETE = 'Data may be incomplete';

/** "TIN: 000-123 · Poblacion" */
export const underShop = (head: ReportHead): string =>
  head.tin ? `TIN: ${head.tin} · ${scopeOf(head)}` : scopeOf(head);

export const by = ({ printedBy }: ReportHead): string => (printedBy ? ` by ${printedBy}` : '');
