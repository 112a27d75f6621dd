import { SHOP_ZONE } from '../../domain/dates.ts';
import type { DataSource } from '../../domain/deviceSync.ts';
import type { BranchScope } from './branchScope.ts';
import { localDateString, parseLocalDayStart } from './localDays.ts';
import type { RouteResponse } from './response.ts';
import type { Work } from './work.ts';

const TIMEOUT_MS = 20_000;

/**
 * The `since` of a list that is not limited to a first day. A phone then asks the store server, unless it has the whole
 * history itself.
 */
export const BEGINNING = '2000-01-01';

export interface HistoryRead {
  /** The route of the store server that returns the same records. */
  path: `/api/sync/${string}`;
  query?: Record<string, string | undefined>;
  /** The zone of the days in `query`. */
  tz: string;
  /** Absent for data that is not limited to branches. */
  scope?: BranchScope;
  /** The first day or instant that is asked for. Without it, a phone asks the store server, whatever it has itself. */
  since?: string;
}

export interface History {
  dataSource: DataSource;
  /** The store server's answer. Absent if this device's own rows answer the request. */
  data?: unknown;
}

/**
 * Reads records from the store server that a phone may lack, such as old sales. If that fails, `data` is absent and a
 * header says so. Some reports also put `dataSource` into their answer.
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
 * Combines this device's rows, some of which may not be synced yet, with those that only the server has sent. They are
 * matched by sync id, because the phone and the server may both have created a row, each with its own id. The newest by
 * `time` come first.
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
  const answer = await fetchHistory(`${read.path}?${query}`, TIMEOUT_MS, { 'x-orvek-tz': read.tz });
  return answer.ok ? { dataSource: 'cloud', data: answer.data } : { dataSource: 'local-partial-cloud-unreachable' };
}

/** Whether this device's history reaches back to a day. The latest rows of other devices may still be missing. */
export const hasRecordsSince = (work: Work, since: string): boolean =>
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
