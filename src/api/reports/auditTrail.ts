import { and, desc, eq } from 'drizzle-orm';
import { auditLogTable as t } from '../../database/schema/index.ts';
import { type AuditLogEntry, auditTrailCsv } from '../../domain/reports/auditTrail.ts';
import { ofAccount } from '../frame/changes.ts';
import { sendCsv } from '../frame/csvFile.ts';
import { requireRole } from '../frame/guards.ts';
import { during } from '../frame/localDays.ts';
import { longRead } from '../frame/longRead.ts';
import { queryText, type RouteRequest } from '../frame/request.ts';
import { Router } from '../frame/router.ts';
import { periodOf } from './soldOrders.ts';

/** What was refunded, voided, printed again, purged, and by whom. */
export const auditTrail = Router();

const MOST_ENTRIES = 1000;

auditTrail.get('/', requireRole('admin', 'manager'), longRead, async (req, res) => {
  res.json<AuditLogEntry[]>(await readTrail(req));
});

auditTrail.get('/export.csv', requireRole('admin', 'manager'), longRead, async (req, res) => {
  sendCsv(req, res, 'audit-trail', auditTrailCsv(await readTrail(req)));
});

/** The newest first, in all branches. */
async function readTrail(req: RouteRequest): Promise<AuditLogEntry[]> {
  const action = queryText(req, 'action');
  const rows = await req.db
    .select()
    .from(t)
    .where(and(ofAccount(req, t), during(t.createdAt, periodOf(req)), action ? eq(t.action, action) : undefined))
    .orderBy(desc(t.createdAt))
    .limit(MOST_ENTRIES);
  return rows.map(({ syncId, orvekAccountId, createdAt, ...entry }) => ({
    ...entry,
    createdAt: createdAt.toISOString(),
  }));
}
