import { auditLogTable } from '../../database/schema/index.ts';
import { insertRow } from './changes.ts';
import { describeError } from './response.ts';
import type { Work } from './work.ts';

export interface AuditLogEntry {
  action: string;
  entityType?: string | null;
  entityId?: unknown;
  beforeValue?: object | null;
  afterValue?: object | null;
}

/** Records who did what to which record. If that fails, the action itself still succeeds. */
export async function writeAuditLog(work: Work, entry: AuditLogEntry): Promise<void> {
  const { userId, userName } = work.session;
  try {
    await insertRow(work, auditLogTable, {
      userId: userId ?? null,
      userName: userName ?? null,
      action: entry.action,
      entityType: entry.entityType ?? null,
      entityId: entry.entityId == null ? null : String(entry.entityId),
      beforeValue: entry.beforeValue ?? null,
      afterValue: entry.afterValue ?? null,
    });
  } catch (error) {
    console.error('[auditLog] write failed (non-fatal):', describeError(error));
  }
}
