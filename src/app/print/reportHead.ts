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
}

/** "TIN: 000-123 · Poblacion" */
export const underShop = ({ tin, branch }: ReportHead): string => (tin ? `TIN: ${tin} · ${branch}` : branch);

export const by = ({ printedBy }: ReportHead): string => (printedBy ? ` by ${printedBy}` : '');
