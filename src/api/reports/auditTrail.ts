/*
 * Gives the audit trail of the account as JSON or as a CSV file. Both routes get their entries
 * from readTrail, so they apply the same filters and limit. It prefers the answer of readHistory
 * and otherwise reads the local log, then looks up the reference numbers of the sales in a second
 * query.
 */
import { and, desc, eq, inArray } from 'drizzle-orm';
import { ordersTable as o, auditLogTable as t } from '../../database/schema/index.ts';
import { type AuditLogEntry, auditTrailCsv } from '../../domain/reports/auditTrail.ts';
import { belongsToAccount } from '../frame/changes.ts';
import { sendCsv } from '../frame/csvFile.ts';
import { requireRight } from '../frame/guards.ts';
import { BEGINNING, readHistory } from '../frame/history.ts';
import { isDuring } from '../frame/localDays.ts';
import { longRead } from '../frame/longRead.ts';
import { queryText, type RouteRequest } from '../frame/request.ts';
import type { RouteResponse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { requestedPeriod } from './soldOrders.ts';

/** Routes for the audit trail: who has refunded, voided, printed again or deleted something. */
export const auditTrail = Router();

/**
 * Applies to the local read, so a CSV file made from it also ends after the newest 1000 entries.
 */
const MOST_ENTRIES = 1000;

auditTrail.get('/', requireRight('supervise'), longRead, async (req, res) => {
  res.json<AuditLogEntry[]>(await readTrail(req, res));
});

auditTrail.get('/export.csv', requireRight('supervise'), longRead, async (req, res) => {
  sendCsv(req, res, 'audit-trail', auditTrailCsv(await readTrail(req, res)));
});

/** Reads entries of the audit trail, from all branches. The newest come first. */
async function readTrail(req: RouteRequest, res: RouteResponse): Promise<AuditLogEntry[]> {
  const { from, to, tz } = requestedPeriod(req);
  const action = queryText(req, 'action');
  const query = { from, to, action };
  // Without a first day, the history is asked for from the beginning.
  const since = from ?? BEGINNING;
  const { data } = await readHistory(req, res, { path: '/api/sync/audit-log', query, tz, since });
  // This answer is returned unchanged, so it must already have the form of AuditLogEntry.
  if (data) return data as AuditLogEntry[];
  const rows = await req.db
    .select()
    .from(t)
    .where(
      and(belongsToAccount(req, t), isDuring(t.createdAt, { from, to, tz }), action ? eq(t.action, action) : undefined),
    )
    .orderBy(desc(t.createdAt))
    .limit(MOST_ENTRIES);
  const references = await referencesOf(req, rows);
  // The reference stays undefined for entries about other things and for sales that were not
  // found.
  return rows.map(({ syncId, orvekAccountId, createdAt, ...entry }) => ({
    ...entry,
    reference: entry.entityType === 'order' ? references.get(Number(entry.entityId)) : undefined,
    createdAt: createdAt.toISOString(),
  }));
}

/** The reference numbers of the sales that entries are about, by the ids of the sales. */
async function referencesOf(work: Work, entries: readonly (typeof t.$inferSelect)[]): Promise<Map<number, string>> {
  // Entries of other types are skipped, because their ids could equal the id of a sale. Number()
  // is used here and in readTrail, so that the ids match the numeric keys of the map.
  const ids = entries.flatMap(({ entityType, entityId }) => (entityType === 'order' ? [Number(entityId)] : []));
  // Several entries can concern one sale, so ids 7, 7 and 9 are asked for as 7 and 9.
  const sales = await work.db
    .select({ id: o.id, refNumber: o.refNumber })
    .from(o)
    .where(and(belongsToAccount(work, o), inArray(o.id, [...new Set(ids)])));
  return new Map(sales.map(({ id, refNumber }) => [id, refNumber]));
}
