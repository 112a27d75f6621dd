import { formatRecentTime } from '../../domain/dates.ts';

/** Says when figures were read. Sales on other devices don't refresh them at once. */
export const asOfText = (readAt: number): string => `As of ${formatRecentTime(readAt)}`;

/** The time at which figures were read, shown beside the period. */
export const AsOf = ({ readAt }: { readAt: number | undefined }) =>
  readAt !== undefined && <span className="text-xs whitespace-nowrap text-ink-3">{asOfText(readAt)}</span>;
