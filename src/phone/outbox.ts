import type { OutboxEntry } from '../api/frame/changes.ts';
import type { Work } from '../api/frame/work.ts';
import type { Database, Row, Statements } from '../database/database.ts';
import { NOTHING_SENT, type PushState } from '../domain/deviceSync.ts';
import { addSyncIds } from './parentSyncIds.ts';
import { ServerRestored, throwIfRestored } from './restoredServer.ts';
import { askServer, isReachable, type ServerAccess } from './storeServer.ts';

/**
 * Keeps the changes made on this device until the server has stored them. A change that the server refuses is parked,
 * and the others are still sent.
 */
export class Outbox {
  readonly #database: Database;
  #state: PushState = { ...NOTHING_SENT };
  /**
   * An entry was parked because the server refused the whole request. That may have been the server's fault, so parked
   * entries are retried as soon as the server takes a batch.
   */
  #wasInTrouble = false;
  #hasGotThrough = false;
  /**
   * The id of an entry that got no answer even when it was sent alone. The next push begins after it, so that the
   * others arrive.
   */
  #unanswered = 0;
  /** The last transaction of `enqueue`, and its time. */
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
      // No two transactions have the same time, even if the clock goes back.
      this.#enqueuedAt = Math.max(Date.now(), this.#enqueuedAt + 1);
    }
    await sql.run(
      'INSERT INTO sync_outbox (sync_id, table_name, op, payload, orvek_account_id, enqueued_at) VALUES (?, ?, ?, ?, ?, ?)',
      [syncId, tableName, op, JSON.stringify(payload) ?? null, orvekAccountId, this.#enqueuedAt],
    );
  }

  /** Whether the last `push` got results from the server. */
  get hasGotThrough(): boolean {
    return this.#hasGotThrough;
  }

  /**
   * Sends waiting changes of the account. Returns false if the response to a change with an `opId` was lost. The server
   * may or may not have applied that change, so nothing should be pulled until it is sent again.
   */
  async push(access: ServerAccess, orvekAccountId: number): Promise<boolean> {
    this.#state.running = true;
    this.#hasGotThrough = false;
    try {
      const error = await this.#sendAll(access, orvekAccountId);
      const { refusal, isOpen } = await this.#updatePending(orvekAccountId);
      this.#state.lastError = error ?? refusal;
      return !isOpen;
    } catch (failure) {
      // This is an error of the device itself, such as a full disk.
      if (!(failure instanceof ServerRestored)) this.#state.lastError = (failure as Error).message;
      throw failure;
    } finally {
      this.#state.running = false;
    }
  }

  /** The time of the latest entry of the server's change log that the server has reported to this phone (`heardOf`). */
  async lastHeard(orvekAccountId: number): Promise<number | undefined> {
    const [[time] = []] = await this.#database.all(LATEST_KNOWN, [orvekAccountId]);
    return time ? Number(time) : undefined;
  }

  /**
   * Queues changes again that were sent after a time, because a restored server has lost them. They keep their ids, and
   * so come before all later changes.
   */
  async requeueSince(tx: Statements, orvekAccountId: number, time: number): Promise<void> {
    const lost = 'orvek_account_id = ? AND noted_at > ?';
    await tx.run(
      `INSERT OR IGNORE INTO sync_outbox (${SENT_COLUMNS}) SELECT ${SENT_COLUMNS} FROM sent_changes WHERE ${lost}`,
      [orvekAccountId, time],
    );
    await tx.run(ADD_TOLD_AT, [orvekAccountId]);
    await tx.run(`DELETE FROM sent_changes WHERE ${lost}`, [orvekAccountId, time]);
    await tx.run("UPDATE sync_outbox SET status = 'pending' WHERE orvek_account_id = ?", [orvekAccountId]);
  }

  /** Queues entries before all waiting ones. */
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
    // Sent changes are stored under their outbox id, so no later change may get the same id.
    await tx.exec("UPDATE sqlite_sequence SET seq = (SELECT max(id) FROM sync_outbox) WHERE name = 'sync_outbox'");
  }

  /** Updates `state.pending` for an account while nothing can be sent. */
  async refreshPending(orvekAccountId: number): Promise<void> {
    await this.#updatePending(orvekAccountId);
  }

  /** Updates `state.pending` while the device is bound to no account: counts the whole outbox. */
  async refreshAllPending(): Promise<void> {
    const [[pending] = []] = await this.#database.all('SELECT count(*) FROM sync_outbox');
    this.#state.pending = Number(pending);
  }

  /**
   * Lets parked changes be sent again, because the reason for the refusal may be gone. Returns false if there are none.
   */
  async retryParked(): Promise<boolean> {
    return (await this.#database.run("UPDATE sync_outbox SET status = 'pending' WHERE status = 'failed'")) > 0;
  }

  /** Sends waiting changes in batches. Returns the error that stopped this, if any. */
  async #sendAll(access: ServerAccess, orvekAccountId: number): Promise<string | undefined> {
    let most = MOST_AT_ONCE;
    let after = this.#unanswered;
    this.#unanswered = 0;
    for (;;) {
      const batch = await this.#next(orvekAccountId, after, most);
      if (batch.length === 0) {
        if (after === 0) return undefined;
        after = 0;
        continue;
      }
      await this.#updatePending(orvekAccountId);
      await this.#mark(batch, 'syncing');
      try {
        await this.#settle(batch, await send(access, batch, await this.lastHeard(orvekAccountId)));
        this.#hasGotThrough = true;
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
        // One entry that the server can't process must not hold up the others, so batches are halved until it is found.
        if (batch.length > 1) {
          most = Math.floor(batch.length / 2);
          continue;
        }
        if (isAnswered) {
          this.#wasInTrouble = true;
          await this.#park(batch[0]!, error);
        } else {
          this.#unanswered = batch[0]!.id;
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
      // A result belongs to the entry at its `index`. The sync id is used only if there is no `index`, because two
      // changes of one row have the same sync id.
      const result =
        results.find(({ index }) => index === at) ??
        results.find(({ index, syncId }) => index === undefined && syncId === entry.sent.syncId);
      if (result?.status === 'applied' || result?.status === 'skipped') taken.push(entry);
      else await this.#park(entry, result?.error || `cloud: ${result?.status ?? 'no result'}`);
    }
    const sent = taken.map(({ id, sent: { payload } }) => [id, JSON.stringify(payload)]);
    if (notedAt) await this.#database.run(STORE_SENT, [JSON.stringify(sent), notedAt]);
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

  /**
   * Updates `state.pending`. Returns why one of the parked entries was refused, if there are any, and whether the
   * response to a change with an `opId` was lost (`isOpen`).
   */
  async #updatePending(orvekAccountId: number): Promise<{ refusal: string | null; isOpen: boolean }> {
    const [[pending, refusal, open] = []] = await this.#database.all(WHAT_IS_LEFT, [orvekAccountId]);
    this.#state.pending = Number(pending);
    return { refusal: refusal ? String(refusal) : null, isOpen: open === 1 };
  }
}

const MOST_AT_ONCE = 50;
/** Entries with photos go in smaller batches, because a long request may not arrive over a weak signal. */
const MOST_CHARACTERS = 100_000;

const IS_ONE_OF = 'id IN (SELECT value FROM json_each(?1))';
const idsOf = (entries: StoredEntry[]) => JSON.stringify(entries.map(({ id }) => id));

// After weeks without a connection tens of thousands of entries may wait, while the till is in use. So a push should
// not read all of their rows.

const SENT_COLUMNS = 'id, sync_id, table_name, op, payload, orvek_account_id, enqueued_at';

/**
 * Stores sent changes for a month, exactly as they were sent, because a server that is restored from a backup gets them
 * again.
 */
const STORE_SENT = `
  INSERT OR REPLACE INTO sent_changes (${SENT_COLUMNS}, noted_at)
  SELECT o.id, sync_id, table_name, op, value ->> 1, orvek_account_id, enqueued_at, ?2
  FROM json_each(?1) CROSS JOIN sync_outbox o ON o.id = value ->> 0`;

/**
 * Adds `toldAt` to changes of stock and of sales: when the server first confirmed them, or 0 if it never did. If
 * another phone restores the product or the sale, the server needs this time to tell whether that record already
 * includes the change. After a second restore the first time stays.
 */
const ADD_TOLD_AT = `
  UPDATE sync_outbox SET payload = json_set(payload, '$.toldAt', coalesce(nullif(payload ->> '$.toldAt', 0),
    (SELECT noted_at FROM sent_changes sent WHERE sent.id = sync_outbox.id), 0))
  WHERE orvek_account_id = ? AND (op = 'stock_delta' OR (op = 'update' AND table_name = 'orders'))`;

const ENQUEUE_TOGETHER = `
  INSERT INTO sync_outbox (sync_id, table_name, op, orvek_account_id, payload, enqueued_at)
  SELECT value ->> '$[0].syncId', value ->> '$[0].tableName', value ->> '$[0].op', value ->> '$[0].orvekAccountId',
    value ->> 1, ?2 FROM json_each(?1) ORDER BY key`;

const LATEST_KNOWN = `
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
 * Returns how many of the rows go into the next batch. The changes of one transaction stay together if possible,
 * because nobody else may sell a product between the change of its stock and that of its shelf.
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
  /** The latest time in the account's change log. */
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
    /** Whether the entries may be the reason. If not, the server refuses the device. */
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
  // These statuses come from a proxy, so the server may have taken the batch.
  if (response.status >= 502 && response.status <= 504) throw new Error(`HTTP ${response.status}`);
  if (!response.ok) throw new BatchRefused(`HTTP ${response.status}`, response.status !== 403);
  const answer = await response.json();
  if (!Array.isArray(answer.results)) throw new Error('the answer is not one of the store server');
  return answer;
}
