import { setImmediate } from 'node:timers/promises';
import { eq, isNotNull } from 'drizzle-orm';
import { describeError } from '../api/frame/response.ts';
import type { Work } from '../api/frame/work.ts';
import { orvekAccountsTable as t } from '../database/schema/index.ts';
import { PUSHED_TABLES } from '../database/sync/steps.ts';

/**
 * Closes an account at once: its owner can't sign in any more, and its email can open another. `removeClosedAccounts`
 * removes the data.
 */
export async function closeAccount(work: Work, id: number): Promise<void> {
  await work.silent
    .update(t)
    .set({ deletedAt: new Date(), email: `removed ${id}` })
    .where(eq(t.id, id));
}

/**
 * Removes the data of closed accounts. Callers don't wait for it, because a large shop takes half a minute. If the
 * server stops before the end, the next start removes the rest.
 */
export async function removeClosedAccounts(work: Work): Promise<void> {
  try {
    const closed = await work.db.select({ id: t.id }).from(t).where(isNotNull(t.deletedAt));
    for (const { id } of closed) await removeAccount(work, id);
  } catch (error) {
    console.error('[accounts] a deleted account is not yet removed:', describeError(error));
  }
}

const ROWS_AT_ONCE = 200;

/** Removes a few rows at a time, because other businesses sell in the meantime. */
async function removeAccount(work: Work, id: number): Promise<void> {
  // Children are deleted before the rows that they refer to.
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
