import type { StaffSession } from '../api/frame/session.ts';
import { DatabaseError, type Statements } from '../database/database.ts';
import { LAST_MIGRATION } from '../database/migrate.ts';
import type { PullState, PushState } from '../domain/deviceSync.ts';
import type { Device } from './device.ts';
import type { Outbox } from './outbox.ts';
import { DeviceRemoved, fetchSnapshot, readSnapshotParts, storeList, Unreachable, unreachable } from './pull.ts';
import { type PullMarker, storePullMarker } from './pullMarker.ts';
import { fetchOldReferences } from './referenceBackfill.ts';
import { collectLostRecords, type ServerRecordIds, ServerRestored } from './restoredServer.ts';
import type { ServerAccess } from './storeServer.ts';

const POLL_MS = 30_000;
const PULL_BACKOFF_BASE_MS = 30_000;
const PULL_BACKOFF_CAP_MS = 900_000;
/** How much history a phone gets with its first pull. */
const FIRST_PULL_WINDOW_DAYS = 60;
/**
 * The first list in a snapshot that a till can sell without. Staff, products, stock, customers and registers come
 * before it.
 */
const FIRST_HISTORY_LIST = 'orders';
/** Debounces pushes, because a sale makes a dozen changes. */
const PUSH_DELAY_MS = 500;
/** With this value as `notedAt`, the next pull fetches what a restored server still has. */
const FROM_THE_START = 0;

/**
 * Syncs the phone with the store server in the background. It never pushes and pulls at once: if the fetched stock
 * included a sale that still waits here, the phone would take that sale off a second time.
 */
export class SyncWorker {
  readonly #device: Device;
  readonly #outbox: Outbox;
  readonly #onNews: () => void;
  #turn: Promise<unknown> = Promise.resolve();
  #pushTimer?: ReturnType<typeof setTimeout>;
  #pushing?: Promise<unknown>;
  /** Running calls of `pullNext`. */
  #pulls = 0;
  #lastError: string | null = null;
  #failCount = 0;
  #nextRetryAt = 0;
  /** Whether the pause after a failed pull ends as soon as a push gets through. It doesn't after a server error. */
  #wasCutOff = false;
  #fetched = 0;
  /** The account for which the first pull has fetched what the phone needs to sell. The rest may still be arriving. */
  #readyToSellFor?: number;
  #brokenOff?: BrokenPull;

  /** `onNews` is called when a pull has changed something here, and when the device was signed out. */
  constructor(device: Device, outbox: Outbox, onNews: () => void) {
    this.#device = device;
    this.#outbox = outbox;
    this.#onNews = onNews;
  }

  start(): void {
    if (!this.#device.session.orvekAccountId) void this.#outbox.refreshAllPending();
    void this.#retryAll();
    setInterval(() => void this.triggerPullNow(), POLL_MS);
    addEventListener('online', () => void this.#retryAll());
  }

  get pushState(): PushState {
    return this.#outbox.state;
  }

  get pullState(): PullState {
    const { marker, session } = this.#device;
    const { pulledAt = null, historyWindowed = false, restoredTo = null } = marker ?? {};
    return {
      running: this.#pulls > 0,
      lastSyncedAt: pulledAt,
      canSell:
        pulledAt !== null || (this.#readyToSellFor !== undefined && this.#readyToSellFor === session.orvekAccountId),
      lastError: this.#lastError,
      failCount: this.#failCount,
      nextRetryAt: this.#failCount ? this.#nextRetryAt : null,
      historyWindowed,
      fetched: this.#fetched,
      clockBehind: this.#device.clock.behind,
      restoredTo,
    };
  }

  /** Clears the notice that the server was restored, once somebody has read it. */
  async forgetRestored(): Promise<void> {
    const { orvekAccountId, deviceNumber } = this.#device.marker ?? {};
    if (orvekAccountId && deviceNumber)
      await storePullMarker(this.#device, { orvekAccountId, deviceNumber, restoredTo: null });
  }

  /** Sends recent changes within a second if there is a connection (debounced). */
  pushSoon(): void {
    clearTimeout(this.#pushTimer);
    this.#pushTimer = setTimeout(() => void this.pushNow(), PUSH_DELAY_MS);
  }

  /** Sends recent changes at once, if there are any. Resolves when they are sent or could not be. */
  async pushNow(): Promise<void> {
    if (this.#pushTimer !== undefined) {
      clearTimeout(this.#pushTimer);
      this.#pushTimer = undefined;
      this.#pushing = this.#inTurn((access, id) => this.#exchange(access, id, false));
    }
    await this.#pushing;
  }

  /** Pushes and pulls, unless `pullNext` is already running. `forceFull` pulls even in the pause after a failure. */
  async triggerPullNow({ forceFull = false } = {}): Promise<{ ok: boolean }> {
    return this.#pulls > 0 ? { ok: false } : this.pullNext(forceFull || Date.now() >= this.#nextRetryAt);
  }

  /**
   * Waits for the running exchange, which may still be for the device's former business, then syncs. If no pull
   * `isDue`, this usually only pushes.
   */
  async pullNext(isDue = true): Promise<{ ok: boolean }> {
    this.#pulls++;
    try {
      return { ok: (await this.#inTurn((access, id) => this.#exchange(access, id, isDue))) ?? false };
    } finally {
      this.#pulls--;
    }
  }

  async #retryAll(): Promise<void> {
    await this.#outbox.retryParked();
    // This adds a pull even if one is already running, because the running one may still wait for a connection that is
    // gone.
    await this.pullNext();
  }

  /** Runs one task after the other, and never rejects. Does nothing on a device that belongs to no account. */
  #inTurn(task: (access: ServerAccess, orvekAccountId: number) => Promise<boolean>): Promise<boolean | undefined> {
    const result = this.#turn.then(async () => {
      const { orvekAccountId } = this.#device.session;
      if (!orvekAccountId) return undefined;
      const access = await this.#device.access.read().catch((error) => this.#noteLostAccess(orvekAccountId, error));
      if (!access) return undefined;
      try {
        return await task(access, orvekAccountId);
      } catch (error) {
        if (!(error instanceof ServerRestored)) throw error;
        await this.#startOver(orvekAccountId, error.restoredTo);
        // The first exchange fetches what the server still has. The second sends what it has lost.
        return (await this.#exchange(access, orvekAccountId, true)) && this.#exchange(access, orvekAccountId, true);
      }
    });
    this.#turn = result.catch((error) => console.error('[sync]', error));
    return result.catch(() => undefined);
  }

  async #startOver(orvekAccountId: number, restoredTo: number): Promise<void> {
    const device = this.#device;
    this.#brokenOff = undefined;
    await device.database.withTransaction((tx) => this.#outbox.requeueSince(tx, orvekAccountId, restoredTo));
    const { deviceNumber } = device.marker!;
    await storePullMarker(device, { orvekAccountId, deviceNumber, notedAt: FROM_THE_START, restoredTo });
  }

  /** Reports that the browser can't return the token of this device, though the device is bound. */
  async #noteLostAccess(orvekAccountId: number, error: unknown): Promise<undefined> {
    this.#lastError = String(error);
    this.#failCount++;
    await this.#outbox.refreshPending(orvekAccountId);
  }

  async #exchange(access: ServerAccess, orvekAccountId: number, isDue: boolean): Promise<boolean> {
    const brokenOff = this.#brokenOff;
    let hasArrived = false;
    try {
      // The phone pulls first, to learn what a restored server has lost.
      const mustPullFirst = this.#device.marker?.notedAt === FROM_THE_START;
      const isSettled = mustPullFirst || (await this.#outbox.push(access, orvekAccountId));
      // After a time without a connection the phone has old prices. So it pulls as soon as anything gets through.
      if (!isDue && !(this.#wasCutOff && this.#outbox.hasGotThrough)) return false;
      this.#lastError = null;
      if (!isSettled) throw unreachable(this.#outbox.state.lastError);
      hasArrived = await this.#pull(access, orvekAccountId);
    } catch (error) {
      if (error instanceof ServerRestored) throw error;
      if (this.#brokenOff !== brokenOff) {
        // The pull broke off, but it got further than the one before. It goes on at once, after a push of what was sold
        // in the meantime.
        void this.pullNext();
        return false;
      }
      if (error instanceof DeviceRemoved) this.#signOut(orvekAccountId);
      const isServersFault = !(error instanceof Unreachable || error instanceof DatabaseError);
      this.#wasCutOff = !isServersFault && !this.#outbox.hasGotThrough;
      this.#lastError = error instanceof DatabaseError ? error.message : String(error);
      // Somebody who works without a connection doesn't prolong the pause with each try.
      if (Date.now() < this.#nextRetryAt) return false;
      this.#failCount++;
      this.#nextRetryAt = Date.now() + Math.min(PULL_BACKOFF_BASE_MS * 2 ** (this.#failCount - 1), PULL_BACKOFF_CAP_MS);
      return false;
    }
    // Refused changes may pass now: the server has recovered, or somebody else has sent the record that it lacked.
    if ((hasArrived || this.#failCount > 0) && (await this.#outbox.retryParked())) this.pushSoon();
    this.#failCount = 0;
    this.#nextRetryAt = 0;
    this.#wasCutOff = false;
    return true;
  }

  /**
   * Unbinds the device from the account. Unsent changes stay here, and are sent once somebody signs in to the account
   * again.
   */
  #signOut(orvekAccountId: number): void {
    const { session } = this.#device;
    if (session.orvekAccountId !== orvekAccountId) return;
    session.clear();
    this.#onNews();
  }

  /** Returns whether any records arrived, known ones included. */
  async #pull(access: ServerAccess, orvekAccountId: number): Promise<boolean> {
    const device = this.#device;
    const { pulledAt, notedAt, lastMigration, historyFrom } = device.marker ?? {};
    const since = notedAt ?? pulledAt ?? undefined;
    const isFirst = since === undefined;
    const brokenOff = this.#brokenOff?.orvekAccountId === orvekAccountId ? this.#brokenOff : undefined;
    if (!brokenOff) this.#fetched = 0;
    const span = isFirst
      ? { windowDays: FIRST_PULL_WINDOW_DAYS }
      : {
          since: pulledAt ?? undefined,
          sinceNote: notedAt ?? undefined,
          updatedFrom: lastMigration === LAST_MIGRATION ? undefined : lastMigration,
          historyFrom: since === FROM_THE_START ? historyFrom : undefined,
        };
    const compareClocks = device.clock.compare();
    const heardOf = await this.#outbox.lastHeard(orvekAccountId);
    const response = await fetchSnapshot(access, device.id, { ...span, heardOf, from: brokenOff?.from });
    const serverSyncIds = brokenOff?.serverSyncIds ?? new Set();
    const head: Record<string, unknown> = {};
    let owner: PullMarker | undefined;
    let hasArrived = false;
    let hasNews = isFirst;
    for await (const { key, value } of readAhead(readSnapshotParts(response))) {
      if (!(value instanceof Object)) {
        if (key === 'now') compareClocks(Number(value), Date.parse(String(head.pulledAt)));
        head[key] = value;
        continue;
      }
      // While the device is being bound to another business, the old token may still be in use.
      if (key === 'orvekAccount' && Reflect.get(value, 'id') !== orvekAccountId) throw new Error('Another account');
      // The marker is stored before the first rows, because somebody may sell in the meantime, and new rows need ids
      // from this device's range.
      owner ??= await storePullMarker(device, { orvekAccountId, deviceNumber: Number(head.deviceNumber) });
      if (key === FIRST_HISTORY_LIST && isFirst && this.#readyToSellFor !== orvekAccountId) {
        this.#readyToSellFor = orvekAccountId;
        this.#onNews();
      }
      const rows = Array.isArray(value) ? value : [value];
      if (rows.length === 0) continue;
      hasArrived ||= Array.isArray(value);
      const { deviceNumber } = owner;
      const startedAt = performance.now();
      const isNews = await device.database.withTransaction(async (tx) => {
        const passwordBefore = key === 'users' && (await ownPassword(tx, device.session));
        const isNews = await storeList(tx, { orvekAccountId, deviceNumber }, key, rows);
        // The password was changed elsewhere. One that was set here is not replaced while it waits to be sent.
        if (passwordBefore && passwordBefore !== (await ownPassword(tx, device.session))) {
          device.session.signOut('newPassword');
        }
        return isNews;
      });
      hasNews ||= isNews;
      if (isFirst) this.#fetched += rows.length;
      for (const { syncId } of since === FROM_THE_START ? rows : []) serverSyncIds.add(syncId);
      const { id, orderId } = rows.at(-1);
      const from = { key, id: key === 'orderItems' ? orderId : id };
      const isFurther = key !== brokenOff?.from.key || from.id !== brokenOff.from.id;
      if (isFurther && key !== 'orvekAccount') {
        this.#brokenOff = { orvekAccountId, reached: brokenOff?.reached ?? reachedBy(head), from, serverSyncIds };
      }
      // Pause if somebody has touched the phone in the last seconds, because their requests wait while a part is stored.
      // Without pauses, a slow phone takes seconds to open a register.
      if (isFirst && this.pullState.canSell && globalThis.navigator?.userActivation?.isActive) {
        await new Promise((resolve) => setTimeout(resolve, performance.now() - startedAt));
      }
    }
    if (!owner) throw new Error('the answer is not one of the store server');
    this.#brokenOff = undefined;
    this.#fetched = 0;
    const reached = {
      ...(brokenOff?.reached ?? reachedBy(head)),
      ...(isFirst && { historyWindowed: head.windowed === true }),
      // The history that is here stays, even if the server takes this phone for a new one.
      historyFrom: owner.historyFrom ?? Number(head.historyFrom),
      lastMigration: LAST_MIGRATION,
    };
    if (since === FROM_THE_START) {
      const heardUntil = Date.parse(String(pulledAt));
      await this.#queueLost({ orvekAccountId, serverSyncIds, historyFrom: Number(head.historyFrom), heardUntil });
    }
    const written = await storePullMarker(device, { orvekAccountId, deviceNumber: owner.deviceNumber, ...reached });
    if (hasNews) this.#onNews();
    if (!written.referencesDone) void fetchOldReferences(device, access, written);
    return hasArrived;
  }

  /** Queues the records that a restored server has lost, before the changes that already wait. */
  async #queueLost(comparison: ServerRecordIds): Promise<void> {
    await this.#device.database.withTransaction(async (tx) => {
      await this.#outbox.enqueueFirst(tx, await collectLostRecords(tx, comparison));
    });
  }
}

/** The password hash of the user who is signed in. */
async function ownPassword(tx: Statements, { userId = 0 }: StaffSession): Promise<unknown> {
  return (await tx.all('SELECT password_hash FROM pos_users WHERE id = ?', [userId]))[0]?.[0];
}

/** An answer that broke off, and how far it had come. */
interface BrokenPull {
  orvekAccountId: number;
  /** The times from the first response. What has changed since then comes with the next pull. */
  reached: Reached;
  /** The sync ids of all records that a restored server has sent, to find out what it has lost. */
  serverSyncIds: Set<unknown>;
  from: { key: string; id: unknown };
}

type Reached = Pick<PullMarker, 'pulledAt' | 'notedAt'>;

const reachedBy = ({ pulledAt, notedAt }: Record<string, unknown>): Reached => ({
  pulledAt: String(pulledAt),
  notedAt: typeof notedAt === 'number' ? notedAt : null,
});

/** Yields the items in order, and already requests the next one while one is in use. */
async function* readAhead<T>(items: AsyncIterator<T>): AsyncGenerator<T> {
  let next = items.next();
  for (;;) {
    const { value, done } = await next;
    if (done) return;
    next = items.next();
    // An error is thrown when the next item is awaited. If nobody awaits it, something else has already failed.
    next.catch(() => undefined);
    yield value;
  }
}
