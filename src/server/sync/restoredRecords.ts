import { getTableName } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { Body } from '../../api/frame/request.ts';
import { shopTime } from '../../api/frame/shopTime.ts';
import type { Work } from '../../api/frame/work.ts';
import { readRecordTime } from '../../database/sync/arrivingRows.ts';
import type { Arrival } from '../../database/sync/knownRows.ts';

// After a restored backup a phone sends the records again that this server has lost. Such a record already includes
// changes by other devices, such as refunds of a sale, as far as the phone had received them. Those devices send their
// changes again too. What is stored here tells which of them to skip ("After a restored backup" in `docs/devices.md`).

export const RESTORED_TABLE = `
  CREATE TABLE IF NOT EXISTS given_records (
    table_name text,
    row_id integer,
    sender integer NOT NULL,
    heard_until integer,
    changed_at integer NOT NULL,
    given_at integer NOT NULL,
    PRIMARY KEY (table_name, row_id)
  ) WITHOUT ROWID;`;

/** Stores which phone has restored a record, and until when that phone had received the changes of others. */
export async function noteRestored(
  work: Work,
  table: SQLiteTable,
  id: number,
  { heardUntil, updatedAt }: Body,
  { sender }: Arrival,
): Promise<void> {
  const note = [
    getTableName(table),
    id,
    sender,
    readRecordTime(heardUntil),
    readRecordTime(updatedAt) ?? 0,
    shopTime(work),
  ];
  await work.sql.run('INSERT INTO given_records VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING', note);
}

export interface RestoredRecord {
  /**
   * The device that sends this change also restored the record. It left its own unsent changes out, so this one must
   * still be applied.
   */
  isOwn: boolean;
  /**
   * Record and change were restored by the same phone in the same run. The record then includes the change, or the
   * phone sends it afterwards.
   */
  isTogether: boolean;
  /**
   * Whether the restored record already includes this change. Undefined if either device runs an older version, which
   * doesn't send the times to tell.
   */
  holdsChange: boolean | undefined;
  /** When the phone's copy of the record was last changed. */
  changedAt: number;
  /** When the record was restored, by the clock of the store server. */
  restoredAt: number;
}

/**
 * Finds out how a record was restored, as seen by a device that now sends a change to it. Undefined if it was not
 * restored.
 */
export async function findRestored(
  { sql }: Work,
  table: SQLiteTable,
  id: number,
  { toldAt, heardUntil: toldUntil }: Body,
  arrival: Arrival,
): Promise<RestoredRecord | undefined> {
  const text =
    'SELECT sender, heard_until, changed_at, given_at FROM given_records WHERE table_name = ? AND row_id = ?';
  const [given] = await sql.all(text, [getTableName(table), id]);
  if (!given) return undefined;
  const [sender, heardUntil, changedAt, restoredAt] = given.map(Number) as [number, number, number, number];
  const holdsChange = heardUntil && typeof toldAt === 'number' ? toldAt > 0 && toldAt <= heardUntil : undefined;
  const isOwn = sender === arrival.sender;
  const isTogether = isOwn && arrival.keepsIds === true && heardUntil === (readRecordTime(toldUntil) ?? 0);
  return { isOwn, isTogether, holdsChange, changedAt, restoredAt };
}
