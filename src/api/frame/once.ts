import type { Work } from './work.ts';

/** Whether a change that counts once has not been taken before. */
export async function isFirst({ sql }: Work, opId: string): Promise<boolean> {
  const text = 'INSERT INTO sync_applied_ops (op_id, applied_at) VALUES (?, ?) ON CONFLICT DO NOTHING';
  return (await sql.run(text, [opId, Date.now()])) > 0;
}
