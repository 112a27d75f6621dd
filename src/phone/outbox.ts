import type { OutboxEntry } from '../api/frame/changes.ts';
import type { Work } from '../api/frame/work.ts';
import type { Database, Row, Statements } from '../database/database.ts';
import { NOTHING_SENT, type PushState } from '../domain/deviceSync.ts';
import { ServerRestored, throwIfRestored } from './restoredServer.ts';
import { addSyncIds } from './sentNames.ts';
import { askServer, isReachable, type ServerAccess } from './storeServer.ts';

/**
 * What was done on this device and is not on the server yet. An entry stays until the server has taken it. One that it
 * refuses is parked and lets the others pass.
 */
export class Outbox {
  readonly #database: Database;
  #state: PushState = { ...NOTHING_SENT };
  /** The server could not take a whole batch: what was parked since may have done nothing wrong. */
  #wasInTrouble = false;
  #isHeard = false;
  /** The last entry that got no answer even alone. The next round begins behind it, so that the others arrive. */
  #passedOver = 0;
  /** The last that has queued anything, and when. */
  #transaction?: Statements;
  #enqueuedAt = 0;

  constructor(database: Database) {
    this.#database = database;
  }

  get state(): PushState {
    return { ...this.#state };
  }

  async enqueue(
    { sql }: Pick<Work, 'sql'>,
    { syncId, tableName, op, payload, orvekAccountId }: OutboxEntry,
  ): Promise<void> {
    if (sql !== this.#transaction) {
      this.#transaction = sql;
      // No two have the same time, whatever the clock says.
      this.#enqueuedAt = Math.max(Date.now(), this.#enqueuedAt + 1);
    }
    await sql.run(
      'INSERT INTO sync_outbox (sync_id, table_name, op, payload, orvek_account_id, enqueued_at) VALUES (?, ?, ?, ?, ?, ?)',
      [syncId, tableName, op, JSON.stringify(payload) ?? null, orvekAccountId, this.#enqueuedAt],
    );
  }

  /** The server has answered to something that was sent with the last `push`. */
  get isHeard(): boolean {
    return this.#isHeard;
  }

  /**
   * Sends the account's changes, the oldest first. False when it stays open whether the server has taken an amount to
   * add: until that was sent again, its stock and its sums may or may not include it.
   */
  async push(access: ServerAccess, orvekAccountId: number): Promise<boolean> {
    this.#state.running = true;
    this.#isHeard = false;
    try {
      const error = await this.#sendAll(access, orvekAccountId);
      const { refusal, isOpen } = await this.#look(orvekAccountId);
      this.#state.lastError = error ?? refusal;
      return !isOpen;
    } catch (failure) {
      // The device itself can't go on: its disk is full.
      if (!(failure instanceof ServerRestored)) this.#state.lastError = (failure as Error).message;
      throw failure;
    } finally {
      this.#state.running = false;
    }
  }

  /** The last change of all that the server is known to have. */
  async lastHeard(orvekAccountId: number): Promise<number | undefined> {
    const [[time] = []] = await this.#database.all(LAST_HEARD, [orvekAccountId]);
    return time ? Number(time) : undefined;
  }

  /** The server has lost what was sent after a time: it waits again, in its place before all that came later. */
  async takeBackSince(tx: Statements, orvekAccountId: number, time: number): Promise<void> {
    const lost = 'orvek_account_id = ? AND noted_at > ?';
    await tx.run(
      `INSERT OR IGNORE INTO sync_outbox (${SENT_COLUMNS}) SELECT ${SENT_COLUMNS} FROM sent_changes WHERE ${lost}`,
      [orvekAccountId, time],
    );
    await tx.run(TELL_WHEN_TOLD, [orvekAccountId]);
    await tx.run(`DELETE FROM sent_changes WHERE ${lost}`, [orvekAccountId, time]);
    await tx.run("UPDATE sync_outbox SET status = 'pending' WHERE orvek_account_id = ?", [orvekAccountId]);
  }

  /** Queues entries before all that wait. */
  async enqueueFirst(tx: Statements, entries: readonly OutboxEntry[]): Promise<void> {
    if (entries.length === 0) return;
    const ids = async () => (await tx.all('SELECT min(id), max(id) FROM sync_outbox'))[0]!.map(Number);
    const [first = 0, before = 0] = await ids();
    const AT_ONCE = 200;
    for (let at = 0; at < entries.length; at += AT_ONCE) {
      const rows = entries.slice(at, at + AT_ONCE).map(({ payload, ...entry }) => [entry, JSON.stringify(payload)]);
      await tx.run(ENQUEUE_TOGETHER, [JSON.stringify(rows), Date.now()]);
    }
    const [, last = 0] = await ids();
    await tx.run('UPDATE sync_outbox SET id = id - ? + ? WHERE id <= ?', [first, last + 1, before]);
    // What was sent is kept under its number, which no later change may get.
    await tx.exec("UPDATE sqlite_sequence SET seq = (SELECT max(id) FROM sync_outbox) WHERE name = 'sync_outbox'");
  }

  /** For those who ask for the state while nothing can be sent. */
  async count(orvekAccountId: number): Promise<void> {
    await this.#look(orvekAccountId);
  }

  /** The same while the device belongs to no business: what waits for any of those it was bound to. */
  async countAll(): Promise<void> {
    const [[pending] = []] = await this.#database.all('SELECT count(*) FROM sync_outbox');
    this.#state.pending = Number(pending);
  }

  /** What was refused is tried again: the reason may lie in the past. False when there is nothing of the kind. */
  async retryParked(): Promise<boolean> {
    return (await this.#database.run("UPDATE sync_outbox SET status = 'pending' WHERE status = 'failed'")) > 0;
  }

  /** Gives what stood in the way, if anything did. */
  async #sendAll(access: ServerAccess, orvekAccountId: number): Promise<string | undefined> {
    let most = MOST_AT_ONCE;
    let after = this.#passedOver;
    this.#passedOver = 0;
    for (;;) {
      const batch = await this.#next(orvekAccountId, after, most);
      if (batch.length === 0) {
        if (after === 0) return undefined;
        after = 0;
        continue;
      }
      await this.#look(orvekAccountId);
      await this.#mark(batch, 'syncing');
      try {
        await this.#settle(batch, await send(access, batch, await this.lastHeard(orvekAccountId)));
        this.#isHeard = true;
        most = MOST_AT_ONCE;
        if (this.#wasInTrouble) await this.retryParked();
        this.#wasInTrouble = false;
      } catch (failure) {
        if (failure instanceof ServerRestored) throw failure;
        const error = String(failure);
        const isAnswered = failure instanceof BatchRefused;
        if (isAnswered) await this.#mark(batch, 'pending');
        else if (!(await isReachable(access))) return error;
        if (isAnswered && !failure.isAboutEntries) return failure.message;
        // One entry that the server can't digest must not hold up the others: it is found by halves.
        if (batch.length > 1) {
          most = Math.floor(batch.length / 2);
          continue;
        }
        if (isAnswered) {
          this.#wasInTrouble = true;
          await this.#park(batch[0]!, error);
        } else {
          this.#passedOver = batch[0]!.id;
        }
        return error;
      }
    }
  }

  async #next(orvekAccountId: number, after: number, most: number): Promise<StoredEntry[]> {
    const rows = await this.#database.all(NEXT_ENTRIES, [orvekAccountId, after, most + 1]);
    const batch = rows.slice(0, endOfBatch(rows, most)).map(([id, , tableName, op, syncId, text]) => {
      const payload = text === null ? null : JSON.parse(String(text));
      return { id: Number(id), sent: { tableName, op, syncId, orvekAccountId, payload } };
    });
    await addSyncIds(
      this.#database,
      batch.map(({ sent }) => sent),
    );
    return batch;
  }

  async #settle(batch: StoredEntry[], { results, notedAt }: PushAnswer): Promise<void> {
    const taken: StoredEntry[] = [];
    for (const [at, entry] of batch.entries()) {
      // Two changes of one row have the same sync id, so the place in the batch comes first.
      const result =
        results.find(({ index }) => index === at) ??
        results.find(({ index, syncId }) => index === undefined && syncId === entry.sent.syncId);
      if (result?.status === 'applied' || result?.status === 'skipped') taken.push(entry);
      else await this.#park(entry, result?.error || `cloud: ${result?.status ?? 'no result'}`);
    }
    const sent = taken.map(({ id, sent: { payload } }) => [id, JSON.stringify(payload)]);
    if (notedAt) await this.#database.run(KEEP_SENT, [JSON.stringify(sent), notedAt]);
    await this.#database.run(`DELETE FROM sync_outbox WHERE ${IS_ONE_OF}`, [idsOf(taken)]);
  }

  /** While an entry is "syncing", only the server knows whether it has arrived. */
  async #mark(batch: StoredEntry[], status: 'pending' | 'syncing'): Promise<void> {
    await this.#database.run(`UPDATE sync_outbox SET status = ?2 WHERE ${IS_ONE_OF}`, [idsOf(batch), status]);
  }

  async #park({ id }: StoredEntry, error: string): Promise<void> {
    await this.#database.run(
      "UPDATE sync_outbox SET status = 'failed', attempts = attempts + 1, last_attempt_at = ?, last_error = ? WHERE id = ?",
      [Date.now(), error, id],
    );
  }

  /** Counts what is left, and gives why one of the parked entries was refused, if there are any. */
  async #look(orvekAccountId: number): Promise<{ refusal: string | null; isOpen: boolean }> {
    const [[pending, refusal, open] = []] = await this.#database.all(WHAT_IS_LEFT, [orvekAccountId]);
    this.#state.pending = Number(pending);
    return { refusal: refusal ? String(refusal) : null, isOpen: open === 1 };
  }
}

const MOST_AT_ONCE = 50;
/** With photos fewer go at once: on a weak signal a long request would never arrive. */
const MOST_CHARACTERS = 100_000;

const IS_ONE_OF = 'id IN (SELECT value FROM json_each(?1))';
const idsOf = (entries: StoredEntry[]) => JSON.stringify(entries.map(({ id }) => id));

// After weeks without a connection there are tens of thousands, and the till is in use: none of these reads them all.

const SENT_COLUMNS = 'id, sync_id, table_name, op, payload, orvek_account_id, enqueued_at';

/** What was sent is kept for a month, as it was sent: a server that is restored from an older copy gets it again. */
const KEEP_SENT = `
  INSERT OR REPLACE INTO sent_changes (${SENT_COLUMNS}, noted_at)
  SELECT o.id, sync_id, table_name, op, value ->> 1, orvek_account_id, enqueued_at, ?2
  FROM json_each(?1) CROSS JOIN sync_outbox o ON o.id = value ->> 0`;

/**
 * Others give a lost sale or product back with what was taken back of it or sold here, as far as they have heard of it: when
 * the server was told first, also if it was restored twice.
 */
const TELL_WHEN_TOLD = `
  UPDATE sync_outbox SET payload = json_set(payload, '$.toldAt', coalesce(nullif(payload ->> '$.toldAt', 0),
    (SELECT noted_at FROM sent_changes sent WHERE sent.id = sync_outbox.id), 0))
  WHERE orvek_account_id = ? AND (op = 'stock_delta' OR (op = 'update' AND table_name = 'orders'))`;

const ENQUEUE_TOGETHER = `
  INSERT INTO sync_outbox (sync_id, table_name, op, orvek_account_id, payload, enqueued_at)
  SELECT value ->> '$[0].syncId', value ->> '$[0].tableName', value ->> '$[0].op', value ->> '$[0].orvekAccountId',
    value ->> 1, ?2 FROM json_each(?1) ORDER BY key`;

const LAST_HEARD = `
  SELECT max(noted_at) FROM (
    SELECT noted_at FROM orvek_pull_marker WHERE orvek_account_id = ?1
    UNION ALL SELECT max(noted_at) FROM sent_changes WHERE orvek_account_id = ?1)`;

const NEXT_ENTRIES = `
  SELECT id, enqueued_at, table_name, op, sync_id, payload FROM sync_outbox NOT INDEXED
  WHERE status <> 'failed' AND orvek_account_id = ? AND id > ? ORDER BY id LIMIT ?`;

const WHAT_IS_LEFT = `
  SELECT (SELECT count(*) FROM sync_outbox WHERE orvek_account_id = ?1),
    (SELECT last_error FROM sync_outbox WHERE status = 'failed' AND orvek_account_id = ?1 LIMIT 1),
    EXISTS (SELECT 1 FROM sync_outbox WHERE status = 'syncing' AND orvek_account_id = ?1
      AND (op = 'stock_delta' OR payload GLOB '*"opId"*'))`;

/**
 * What one transaction has queued goes together if it can: between a product's stock and that of its shelf nobody else may
 * sell the product.
 */
function endOfBatch(rows: readonly Row[], most: number): number {
  let length = 0;
  let wholeTransactions = 0;
  for (const [at, row] of rows.entries()) {
    if (row[1] !== rows[at - 1]?.[1]) wholeTransactions = at;
    length += String(row.at(-1)).length;
    if (at === most || (at > 0 && length > MOST_CHARACTERS)) return wholeTransactions || at;
  }
  return rows.length;
}

interface StoredEntry {
  id: number;
  sent: { tableName: unknown; op: unknown; syncId: unknown; orvekAccountId: number; payload: unknown };
}

interface PushAnswer {
  results: PushResult[];
  /** The time of the last change that the server has noted. */
  notedAt?: number;
}

interface PushResult {
  index?: number;
  syncId?: string;
  status?: string;
  error?: string;
}

/** The server has answered, but taken none of a batch. */
class BatchRefused extends Error {
  constructor(
    message: string,
    /** Else about the device. */
    readonly isAboutEntries: boolean,
  ) {
    super(message);
  }
}

async function send(access: ServerAccess, batch: StoredEntry[], heardOf?: number): Promise<PushAnswer> {
  const body = { entries: batch.map(({ sent }) => sent), heardOf };
  const response = await askServer(access, '/api/sync/push', { body });
  await throwIfRestored(response);
  if (response.status === 401) throw new BatchRefused('Cloud rejected credentials (401)', false);
  // What stands between device and server can't say what the server did.
  if (response.status >= 502 && response.status <= 504) throw new Error(`HTTP ${response.status}`);
  if (!response.ok) throw new BatchRefused(`HTTP ${response.status}`, response.status !== 403);
  const answer = await response.json();
  if (!Array.isArray(answer.results)) throw new Error('the answer is not one of the store server');
  return answer;
}
