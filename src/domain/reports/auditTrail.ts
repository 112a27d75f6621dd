import { csvLine } from '../csv.ts';

/** An entry of the audit log: who did what to which record. */
export interface AuditLogEntry {
  id: number;
  userId: number | null;
  userName: string | null;
  action: string;
  entityType: string | null;
  entityId: string | null;
  /** The number by which people know the record, such as that of a sale. */
  reference?: string;
  beforeValue: unknown;
  afterValue: unknown;
  createdAt: string;
}

export function auditTrailCsv(entries: readonly AuditLogEntry[]): string {
  const text = (value: unknown) => (value instanceof Object ? JSON.stringify(value) : ((value ?? '') as string));
  return [
    'Date/Time,User,Action,Entity Type,Entity ID,Before,After',
    ...entries.map((entry) =>
      csvLine(
        entry.createdAt,
        entry.userName,
        entry.action,
        entry.entityType,
        entry.entityId,
        text(entry.beforeValue),
        text(entry.afterValue),
      ),
    ),
  ].join('\n');
}
