import { getTableName } from 'drizzle-orm';
import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { Body } from '../../api/frame/request.ts';
import { shopTime } from '../../api/frame/shopTime.ts';
import type { Work } from '../../api/frame/work.ts';
import { timeIn } from '../../database/sync/arrivingRows.ts';
import type { Arrival } from '../../database/sync/knownRows.ts';

// A record that a restored server has lost comes back as some device knows it, and so with what others have added to it.
// They send that themselves as well, and it counts once.

export const GIVEN_TABLE = `
  CREATE TABLE IF NOT EXISTS given_records (
    table_name text,
    row_id integer,
    sender integer NOT NULL,
    heard_until integer,
    changed_at integer NOT NULL,
    given_at integer NOT NULL,
    PRIMARY KEY (table_name, row_id)
  ) WITHOUT ROWID;`;

/** Notes who has given a record back, and until when they had heard of others. */
export async function noteGiven(
  work: Work,
  table: SQLiteTable,
  id: number,
  { heardUntil, updatedAt }: Body,
  { sender }: Arrival,
): Promise<void> {
  const note = [getTableName(table), id, sender, timeIn(heardUntil), timeIn(updatedAt) ?? 0, shopTime(work)];
  await work.sql.run('INSERT INTO given_records VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING', note);
}

export interface Given {
  /** By the one who tells of a change to it now: that was left out. */
  isOwn: boolean;
  /** Both have come from the same phone at once, each as it knew the other. */
  isTogether: boolean;
  /** Whether it came with that change; nobody knows where one of both has an older page. */
  holdsChange: boolean | undefined;
  /** By the clocks of devices. */
  changedAt: number;
  /** By the shop's clock. */
  givenAt: number;
}

/** What is known of a record that was given back, when a device tells of a change to it. */
export async function findGiven(
  { sql }: Work,
  table: SQLiteTable,
  id: number,
  { toldAt, heardUntil: toldUntil }: Body,
  arrival: Arrival,
): Promise<Given | undefined> {
  const text =
    'SELECT sender, heard_until, changed_at, given_at FROM given_records WHERE table_name = ? AND row_id = ?';
  const [given] = await sql.all(text, [getTableName(table), id]);
  if (!given) return undefined;
  const [sender, heardUntil, changedAt, givenAt] = given.map(Number) as [number, number, number, number];
  const holdsChange = heardUntil && typeof toldAt === 'number' ? toldAt > 0 && toldAt <= heardUntil : undefined;
  const isOwn = sender === arrival.sender;
  const isTogether = isOwn && arrival.keepsIds === true && heardUntil === (timeIn(toldUntil) ?? 0);
  return { isOwn, isTogether, holdsChange, changedAt, givenAt };
}
