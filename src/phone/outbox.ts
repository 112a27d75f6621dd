import type { OutboxEntry } from '../api/frame/changes.ts';
import type { Work } from '../api/frame/work.ts';
import type { Database } from '../database/database.ts';
import { NOTHING_SENT, type PushState } from '../domain/deviceSync.ts';
import { askServer, isReachable, type ServerAccess } from './storeServer.ts';

/**
 * What was done on this device and is not on the server yet. An entry stays until the server has taken it. One that it
 * refuses is parked with all later changes of the same row, so that none overtakes it, and lets the others pass.
 */
export class Outbox {
  readonly #database: Database;
  #state: PushState = { ...NOTHING_SENT };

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
    await sql.run(
      'INSERT INTO sync_outbox (sync_id, table_name, op, payload, orvek_account_id, enqueued_at) VALUES (?, ?, ?, ?, ?, ?)',
      [syncId, tableName, op, JSON.stringify(payload) ?? null, orvekAccountId, Date.now()],
    );
  }

  /**
   * Sends the account's changes, the oldest first. False when it stays open whether the server has taken some of them:
   * until they were sent again, its stock may or may not include them.
   */
  async push(access: ServerAccess, orvekAccountId: number): Promise<boolean> {
    this.#state.running = true;
    try {
      const { isSettled, error } = await this.#sendAll(access, orvekAccountId);
      const refusal = await this.#count(orvekAccountId);
      this.#state.lastError = error ?? refusal;
      return isSettled;
    } finally {
      this.#state.running = false;
    }
  }

  /** What was refused is tried again: the reason may lie in the past. */
  async retryParked(): Promise<void> {
    await this.#database.run("UPDATE sync_outbox SET status = 'pending' WHERE status <> 'pending'");
  }

  async #sendAll(access: ServerAccess, orvekAccountId: number): Promise<{ isSettled: boolean; error?: string }> {
    let most = MOST_AT_ONCE;
    for (;;) {
      const batch = await this.#next(orvekAccountId, most);
      if (batch.length === 0) return { isSettled: true };
      await this.#count(orvekAccountId);
      try {
        await this.#settle(batch, await send(access, batch));
        most = MOST_AT_ONCE;
      } catch (failure) {
        const error = String(failure);
        const isAnswered = failure instanceof BatchRefused;
        if (isAnswered && !failure.isAboutEntries) return { isSettled: true, error };
        if (!isAnswered && !(await isReachable(access))) return { isSettled: false, error };
        // One entry that the server can't digest must not hold up the others: it is found by halves.
        if (batch.length === 1) {
          await this.#park(batch[0]!, error);
          return { isSettled: isAnswered, error };
        }
        most = Math.floor(batch.length / 2);
      }
    }
  }

  async #next(orvekAccountId: number, most: number): Promise<StoredEntry[]> {
    const rows = await this.#database.all(NEXT_ENTRIES, [orvekAccountId, most]);
    return rows.map(([id, tableName, op, syncId, payload]) => ({
      id: Number(id),
      sent: { tableName, op, syncId, orvekAccountId, payload: payload === null ? null : JSON.parse(String(payload)) },
    }));
  }

  async #settle(batch: StoredEntry[], results: PushResult[]): Promise<void> {
    const taken: number[] = [];
    for (const [at, entry] of batch.entries()) {
      // Two changes of one row have the same sync id, so the place in the batch comes first.
      const result =
        results.find(({ index }) => index === at) ??
        results.find(({ index, syncId }) => index === undefined && syncId === entry.sent.syncId);
      if (result?.status === 'applied' || result?.status === 'skipped') taken.push(entry.id);
      else await this.#park(entry, result?.error || `cloud: ${result?.status ?? 'no result'}`);
    }
    await this.#database.run('DELETE FROM sync_outbox WHERE id IN (SELECT value FROM json_each(?))', [
      JSON.stringify(taken),
    ]);
  }

  async #park({ id }: StoredEntry, error: string): Promise<void> {
    await this.#database.run(
      "UPDATE sync_outbox SET status = 'failed', attempts = attempts + 1, last_attempt_at = ?, last_error = ? WHERE id = ?",
      [Date.now(), error, id],
    );
  }

  /** Gives why one of the parked entries was refused, if there are any. */
  async #count(orvekAccountId: number): Promise<string | null> {
    const [[pending, refusal] = []] = await this.#database.all(COUNT_ENTRIES, [orvekAccountId]);
    this.#state.pending = Number(pending);
    return refusal ? String(refusal) : null;
  }
}

const MOST_AT_ONCE = 50;

const NEXT_ENTRIES = `
  SELECT id, table_name, op, sync_id, payload FROM sync_outbox entry
  WHERE status = 'pending' AND orvek_account_id = ? AND NOT EXISTS (
    SELECT 1 FROM sync_outbox earlier
    WHERE earlier.table_name = entry.table_name AND earlier.sync_id = entry.sync_id
      AND earlier.status = 'failed' AND earlier.id < entry.id)
  ORDER BY id LIMIT ?`;

const COUNT_ENTRIES = `
  SELECT count(*), max(CASE status WHEN 'failed' THEN last_error END) FROM sync_outbox WHERE orvek_account_id = ?`;

interface StoredEntry {
  id: number;
  sent: object & { syncId: unknown };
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

async function send(access: ServerAccess, batch: StoredEntry[]): Promise<PushResult[]> {
  const response = await askServer(access, '/api/sync/push', { body: { entries: batch.map(({ sent }) => sent) } });
  if (response.status === 401) throw new BatchRefused('Cloud rejected credentials (401)', false);
  // What stands between device and server can't say what the server did.
  if (response.status >= 502 && response.status <= 504) throw new Error(`HTTP ${response.status}`);
  if (!response.ok) throw new BatchRefused(`HTTP ${response.status}`, response.status !== 403);
  const { results } = await response.json();
  if (!Array.isArray(results)) throw new Error('the answer is not one of the store server');
  return results;
}
