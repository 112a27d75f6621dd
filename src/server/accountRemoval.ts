import { setImmediate } from 'node:timers/promises';
import { eq, isNotNull } from 'drizzle-orm';
import { describeError } from '../api/frame/response.ts';
import type { Work } from '../api/frame/work.ts';
import { orvekAccountsTable as t } from '../database/schema/index.ts';
import { PUSHED_TABLES } from '../database/sync/steps.ts';

/** From now on nobody gets into the account, and its email can open another. What belongs to it is yet to be removed. */
export async function closeAccount(work: Work, id: number): Promise<void> {
  await work.silent
    .update(t)
    .set({ deletedAt: new Date(), email: `removed ${id}` })
    .where(eq(t.id, id));
}

/** Nobody waits for it: of a large shop it takes half a minute. What is left when the server stops goes at its next start. */
export async function removeClosedAccounts(work: Work): Promise<void> {
  try {
    const closed = await work.db.select({ id: t.id }).from(t).where(isNotNull(t.deletedAt));
    for (const { id } of closed) await removeAccount(work, id);
  } catch (error) {
    console.error('[accounts] a deleted account is not yet removed:', describeError(error));
  }
}

const ROWS_AT_ONCE = 200;

/** Bit by bit: other businesses sell meanwhile. */
async function removeAccount(work: Work, id: number): Promise<void> {
  // What names others goes before them.
  for (const table of [...PUSHED_TABLES.keys()].reverse()) {
    const text = `DELETE FROM ${table} WHERE id IN (SELECT id FROM ${table} WHERE orvek_account_id = ? LIMIT ?)`;
    const removeSome = () => work.transaction(({ sql }) => sql.run(text, [id, ROWS_AT_ONCE]));
    while ((await removeSome()) > 0) await setImmediate();
  }
  await work.transaction(async ({ sql }) => {
    for (const notes of ['row_changes', 'deleted_rows']) {
      await sql.run(`DELETE FROM ${notes} WHERE orvek_account_id = ?`, [id]);
    }
    await sql.run('DELETE FROM orvek_accounts WHERE id = ?', [id]);
  });
}
