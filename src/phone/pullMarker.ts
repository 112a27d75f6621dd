import { eq } from 'drizzle-orm';
import { integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import type { Statements } from '../database/database.ts';
import { queries } from '../database/drizzle.ts';
import type { Device } from './device.ts';

/**
 * How far this device has pulled the data of each business. This is in the same database as the data, so that both are
 * lost together.
 */
const t = sqliteTable('orvek_pull_marker', {
  orvekAccountId: integer('orvek_account_id').primaryKey(),
  /** The number that the store server has given this device. New rows get ids from the range of this number. */
  deviceNumber: integer('device_number').notNull(),
  /** When the last complete pull began, by the server's clock. Null until the first one is complete. */
  pulledAt: text('pulled_at'),
  /** The time in the server's change log from which the next pull continues. */
  notedAt: integer('noted_at'),
  /** The time of the last change that a restored server still has. Null once somebody has read the notice. */
  restoredTo: integer('restored_to'),
  /** The last migration that the app knew at its last complete pull. Data in later columns and tables was left out. */
  lastMigration: integer('last_migration'),
  historyWindowed: integer('history_windowed', { mode: 'boolean' }).notNull().default(false),
  /** The time from which this device has the history. Null until a complete pull sets it. */
  historyFrom: integer('history_from'),
  /** The id up to which old reference numbers were fetched (`fetchOldReferences`). */
  referencesAfter: integer('references_after').notNull().default(0),
  referencesDone: integer('references_done', { mode: 'boolean' }).notNull().default(false),
});

export type PullMarker = typeof t.$inferSelect;

export function readMarker(statements: Statements, orvekAccountId = 0): Promise<PullMarker | undefined> {
  return queries(statements).select().from(t).where(eq(t.orvekAccountId, orvekAccountId)).get();
}

/** Stores how far the device has pulled the data of an account. */
export async function storePullMarker(
  device: Device,
  reached: Pick<PullMarker, 'orvekAccountId' | 'deviceNumber'> & Partial<PullMarker>,
): Promise<PullMarker> {
  const [marker] = await device.database.withTransaction((tx) =>
    queries(tx).insert(t).values(reached).onConflictDoUpdate({ target: t.orvekAccountId, set: reached }).returning(),
  );
  // Somebody may have bound the device to another business in the meantime.
  if (device.session.orvekAccountId === reached.orvekAccountId) device.marker = marker;
  return marker!;
}
