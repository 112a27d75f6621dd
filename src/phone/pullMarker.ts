import { eq } from 'drizzle-orm';
import { integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import type { Statements } from '../database/database.ts';
import { queries } from '../database/drizzle.ts';
import type { Device } from './device.ts';

/**
 * How far this device has come with the data of each business that it was ever bound to. It stands with the data itself,
 * so that it can't claim more than is here.
 */
const t = sqliteTable('orvek_pull_marker', {
  orvekAccountId: integer('orvek_account_id').primaryKey(),
  /** Under which the store server knows this device; its new rows get ids of this range. */
  deviceNumber: integer('device_number').notNull(),
  /** When this was, by the server's clock. Nothing until everything was fetched once. */
  pulledAt: text('pulled_at'),
  /** The time of the last change that was fetched, as the server has noted it. */
  notedAt: integer('noted_at'),
  /** From when the copy is that the server was restored from, until somebody has read of it. */
  restoredTo: integer('restored_to'),
  /**
   * The last migration that the page knew when it last fetched. What the store server had in columns and tables of later
   * ones was left out.
   */
  lastMigration: integer('last_migration'),
  historyWindowed: integer('history_windowed', { mode: 'boolean' }).notNull().default(false),
  /** From this time on all of the history is here. Nothing until everything was fetched once. */
  historyFrom: integer('history_from'),
  /** The last entry of the reference index that was fetched from before this device's time. */
  referencesAfter: integer('references_after').notNull().default(0),
  referencesDone: integer('references_done', { mode: 'boolean' }).notNull().default(false),
});

export type PullMarker = typeof t.$inferSelect;

export function readMarker(statements: Statements, orvekAccountId = 0): Promise<PullMarker | undefined> {
  return queries(statements).select().from(t).where(eq(t.orvekAccountId, orvekAccountId)).get();
}

/** Notes how far the device has come with an account. */
export async function mark(
  device: Device,
  reached: Pick<PullMarker, 'orvekAccountId' | 'deviceNumber'> & Partial<PullMarker>,
): Promise<PullMarker> {
  const [marker] = await device.database.withTransaction((tx) =>
    queries(tx).insert(t).values(reached).onConflictDoUpdate({ target: t.orvekAccountId, set: reached }).returning(),
  );
  // Somebody may have bound the device to another business meanwhile.
  if (device.session.orvekAccountId === reached.orvekAccountId) device.marker = marker;
  return marker!;
}
