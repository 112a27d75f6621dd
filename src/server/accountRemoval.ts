import { eq, isNotNull } from 'drizzle-orm';
import type { Work } from '../api/frame/work.ts';
import { orvekAccountsTable as t } from '../database/schema/index.ts';
import { PUSHED_TABLES } from '../database/sync/steps.ts';

/** From now on nobody gets into the account, and its email can open another. */
export async function closeAccount(work: Work, id: number): Promise<void> {
  await work.silent
    .update(t)
    .set({ deletedAt: new Date(), email: `removed ${id}` })
    .where(eq(t.id, id));
}

const ROWS_AT_ONCE = 500;

/** Removes all that belongs to a closed account, bit by bit: other businesses sell meanwhile. */
export async function removeAccount(work: Work, id: number): Promise<void> {
  // What names others goes before them.
  for (const table of [...PUSHED_TABLES.keys()].reverse()) {
    const text = `DELETE FROM ${table} WHERE id IN (SELECT id FROM ${table} WHERE orvek_account_id = ? LIMIT ?)`;
    const removeSome = () => work.transaction(({ sql }) => sql.run(text, [id, ROWS_AT_ONCE]));
    while ((await removeSome()) > 0);
  }
  await work.transaction(async ({ sql }) => {
    for (const notes of ['row_changes', 'deleted_rows']) {
      await sql.run(`DELETE FROM ${notes} WHERE orvek_account_id = ?`, [id]);
    }
    await sql.run('DELETE FROM orvek_accounts WHERE id = ?', [id]);
  });
}

/** Ends what a server that stopped meanwhile has left. */
export async function removeClosedAccounts(work: Work): Promise<void> {
  for (const { id } of await work.db.select({ id: t.id }).from(t).where(isNotNull(t.deletedAt))) {
    await removeAccount(work, id);
  }
}
