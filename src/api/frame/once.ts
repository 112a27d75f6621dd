import { fieldChanges } from '../../database/sync/fieldChanges.ts';
import { type BusinessTable, findBySyncId, insertRow, type NewRow, type SyncOptions, updateRow } from './changes.ts';
import { optionalText } from './fields.ts';
import type { Work } from './work.ts';

/**
 * Records that the change with this operation id is applied. Returns false if it was applied before: then the caller
 * must not apply it again.
 */
export async function claimOnce({ sql }: Work, opId: string): Promise<boolean> {
  const text = 'INSERT INTO sync_applied_ops (op_id, applied_at) VALUES (?, ?) ON CONFLICT DO NOTHING';
  return (await sql.run(text, [opId, Date.now()])) > 0;
}

/**
 * Inserts a row; a retry with the same sync id returns the row of the first try. If the person corrected the form
 * between the tries, that row is updated, unless somebody has changed it since.
 */
export async function insertOrCorrect<T extends BusinessTable>(
  work: Work,
  table: T,
  sentSyncId: unknown,
  values: NewRow<T>,
  syncOptions: SyncOptions<T> = {},
): Promise<T['$inferSelect']> {
  const syncId = optionalText(sentSyncId) ?? undefined;
  const sent = await findBySyncId(work, table, syncId);
  if (!sent) return insertRow(work, table, { ...values, syncId }, syncOptions);
  const isCorrected = Object.keys(fieldChanges(table, values, sent)).length > 0;
  const [madeAt, changedAt] = [Number(sent.createdAt), Number(sent.updatedAt)];
  if (!isCorrected || changedAt !== madeAt) return sent;
  // Equal times mark a row that nobody has changed since, so that a further retry may correct it again.
  const now = new Date(Math.max(Date.now(), changedAt + 1));
  return (await updateRow(work, table, sent.id, { ...values, createdAt: now, updatedAt: now }, syncOptions))!;
}
