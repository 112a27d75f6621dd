import { and, min } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import { type BranchScope, branchPredicate } from './branchScope.ts';
import { ofAccount } from './changes.ts';
import { localDateString, parseLocalDayStart } from './localDays.ts';
import type { RouteRequest } from './request.ts';
import type { RouteResponse } from './response.ts';

const TIMEOUT_MS = 20_000;

export interface HistoryList {
  /** Rows of an account, as old as `createdAt` says. */
  table: SQLiteTable & { orvekAccountId: SQLiteColumn; createdAt: SQLiteColumn; branchId: SQLiteColumn };
  scope: BranchScope;
  /** The zone of the days in `query`. */
  tz: string;
  /** The store server's list of the same records. */
  path: `/api/sync/${string}`;
  query: { from?: string } & Record<string, string | undefined>;
}

/**
 * A device may hold only the last weeks. What a list asks of the time before comes from the store server as it answers
 * it; undefined when the rows at hand are the answer, also because the server can't be reached.
 */
export async function readHistory(req: RouteRequest, res: RouteResponse, list: HistoryList): Promise<unknown> {
  const { fetchHistory } = req.host;
  let source = 'local';
  if (fetchHistory && (await reachesFurtherBack(req, list))) {
    const query = new URLSearchParams();
    for (const [name, value] of Object.entries({ ...list.query, ...branchesOf(list.scope) })) {
      if (value !== undefined) query.set(name, value);
    }
    const answer = await fetchHistory(`${list.path}?${query}`, TIMEOUT_MS);
    source = answer.ok ? 'cloud' : 'local-partial-cloud-unreachable';
    if (answer.ok) {
      res.setHeader('x-orvek-data-source', source);
      return answer.data;
    }
  }
  res.setHeader('x-orvek-data-source', source);
  return undefined;
}

async function reachesFurtherBack(req: RouteRequest, { table, scope, tz, query }: HistoryList): Promise<boolean> {
  if (!query.from) return false;
  const from = parseLocalDayStart(query.from, tz);
  if (!(from < parseLocalDayStart(localDateString(new Date(), tz), tz))) return false;
  const oldest = await req.db
    .select({ at: min(table.createdAt) })
    .from(table)
    .where(and(ofAccount(req, table), branchPredicate(scope, table.branchId)))
    .get();
  return !oldest?.at || from < oldest.at;
}

function branchesOf(scope: BranchScope): { branchId?: string; branchIds?: string } {
  if (scope.mode === 'scoped') return { branchIds: scope.branchIds.join() };
  return scope.mode === 'unrestricted' && scope.branchId !== null ? { branchId: String(scope.branchId) } : {};
}
