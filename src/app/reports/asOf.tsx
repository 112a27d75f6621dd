import { formatRecentTime } from '../../domain/dates.ts';

/** From when figures are: what is sold elsewhere changes them only once somebody looks at the page again. */
export const asOf = (readAt: number): string => `As of ${formatRecentTime(readAt)}`;

/** Stands beside the period. */
export const AsOf = ({ readAt }: { readAt: number | undefined }) =>
  readAt !== undefined && <span className="text-xs whitespace-nowrap text-ink-3">{asOf(readAt)}</span>;
