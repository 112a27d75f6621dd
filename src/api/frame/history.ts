import type { DataSource } from '../../domain/deviceSync.ts';
import { SHOP_ZONE } from '../../domain/shopZone.ts';
import type { BranchScope } from './branchScope.ts';
import { localDateString, parseLocalDayStart } from './localDays.ts';
import type { RouteResponse } from './response.ts';
import type { Work } from './work.ts';

const TIMEOUT_MS = 20_000;

/** The `since` of a list without a first day: all rows are meant, also those that a phone does not hold. */
export const BEGINNING = '2000-01-01';

export interface HistoryRead {
  /** The store server's answer to the same question. */
  path: `/api/sync/${string}`;
  query?: Record<string, string | undefined>;
  /** The zone of the days in `query`. */
  tz: string;
  /** Absent where branches make no difference. */
  scope?: BranchScope;
  /**
   * The day or instant from which on rows count. Absent where a device never has all of them: then the server is always
   * asked.
   */
  since?: string;
}

export interface History {
  dataSource: DataSource;
  /** The server's answer, to be passed on as it is; absent when the rows at hand are to answer. */
  data?: unknown;
}

/**
 * A device may hold only the last weeks. What a list or a report asks of the time before comes from the store server as
 * it answers it, or from the rows at hand when the server can't be reached. Lists tell which in a header; a report puts
 * `dataSource` into its answer.
 */
export async function readHistory(
  work: Work,
  res: Pick<RouteResponse, 'setHeader'>,
  read: HistoryRead,
): Promise<History> {
  const history = await askServer(work, read);
  res.setHeader('x-orvek-data-source', history.dataSource);
  return history;
}

/**
 * The rows at hand, of which the server may not have heard yet, and from its answer those that only it has. What both have
 * made, such as the difference of a count, may have two ids. The newest by `time` come first.
 */
export function withOlder<Row extends { id: number; syncId: string }>(
  rows: readonly Row[],
  history: History | undefined,
  time: keyof Row,
) {
  const data = history?.data;
  if (!Array.isArray(data)) return [...rows];
  const known = new Set(rows.map(({ syncId }) => syncId));
  const older: Row[] = data.filter(({ syncId }) => !known.has(syncId));
  const timeOf = (row: Row) => new Date(String(row[time])).getTime();
  return [...rows, ...older].sort((a, b) => timeOf(b) - timeOf(a) || b.id - a.id);
}

async function askServer(work: Work, read: HistoryRead): Promise<History> {
  const { fetchHistory } = work.host;
  const isDenied = read.scope?.mode === 'deny';
  if (!fetchHistory || isDenied || !reachesFurtherBack(work, read)) return { dataSource: 'local' };
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries({ ...read.query, ...branchesOf(read.scope) })) {
    if (value !== undefined) query.set(name, value);
  }
  const path = query.size > 0 ? `${read.path}?${query}` : read.path;
  const answer = await fetchHistory(path, TIMEOUT_MS, { 'x-orvek-tz': read.tz });
  return answer.ok ? { dataSource: 'cloud', data: answer.data } : { dataSource: 'local-partial-cloud-unreachable' };
}

/** Whether all rows since a day are at hand. */
export const holdsSince = (work: Work, since: string): boolean =>
  !work.host.fetchHistory || !reachesFurtherBack(work, { since, tz: SHOP_ZONE });

function reachesFurtherBack({ host }: Work, { since, tz }: Pick<HistoryRead, 'since' | 'tz'>): boolean {
  if (!since) return true;
  const today = parseLocalDayStart(localDateString(new Date(), tz), tz);
  return parseLocalDayStart(since, tz).getTime() < Math.min(today.getTime(), host.historyFrom ?? today.getTime());
}

function branchesOf(scope?: BranchScope): { branchId?: string; branchIds?: string } {
  if (scope?.mode === 'scoped') return { branchIds: scope.branchIds.join() };
  return scope?.mode === 'unrestricted' && scope.branchId !== null ? { branchId: String(scope.branchId) } : {};
}
