import type { StaffSession } from '../api/frame/session.ts';
import { DatabaseError, type Statements } from '../database/database.ts';
import { LAST_MIGRATION } from '../database/migrate.ts';
import type { PullState, PushState } from '../domain/deviceSync.ts';
import type { Device } from './device.ts';
import type { Outbox } from './outbox.ts';
import { DeviceRemoved, fetchSnapshot, partsOf, storeList, Unreachable, unreachable } from './pull.ts';
import { mark, type PullMarker } from './pullMarker.ts';
import { fetchOldReferences } from './referenceBackfill.ts';
import { type Comparison, findLost, ServerRestored } from './restoredServer.ts';
import type { ServerAccess } from './storeServer.ts';

const POLL_MS = 30_000;
const PULL_BACKOFF_BASE_MS = 30_000;
const PULL_BACKOFF_CAP_MS = 900_000;
/** So much of the past a phone gets with its first pull. */
const FIRST_PULL_WINDOW_DAYS = 60;
/** Staff, products, stock, customers and registers come before this list; what follows is only looked up. */
const FIRST_OF_THE_PAST = 'orders';
/** A sale makes a dozen changes; they go together. */
const PUSH_DELAY_MS = 500;
/** The time from which a phone asks for changes to hear of all that a restored server has. */
const BEFORE_ALL = 0;

/**
 * Keeps phone and store server in step, without anyone asking or waiting. First it sends, then it fetches, never both at
 * once: what comes must already hold what went, or a sale would be taken off the stock twice.
 */
export class SyncWorker {
  readonly #device: Device;
  readonly #outbox: Outbox;
  readonly #onNews: () => void;
  #turn: Promise<unknown> = Promise.resolve();
  #pushTimer?: ReturnType<typeof setTimeout>;
  #pushing?: Promise<unknown>;
  /** Pulls that run or wait for their turn. */
  #pulls = 0;
  #lastError: string | null = null;
  #failCount = 0;
  #nextRetryAt = 0;
  /** The last pull failed, and nothing got through before it. A server in trouble, or a weak signal, needs the pause. */
  #wasCutOff = false;
  #fetched = 0;
  /** The account whose first pull has brought what a till needs. */
  #sellsFor?: number;
  #brokenOff?: BrokenPull;

  /** `onNews` is called when something from elsewhere has arrived, and not when everything was known. */
  constructor(device: Device, outbox: Outbox, onNews: () => void) {
    this.#device = device;
    this.#outbox = outbox;
    this.#onNews = onNews;
  }

  start(): void {
    if (!this.#device.session.orvekAccountId) void this.#outbox.countAll();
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
      canSell: pulledAt !== null || (this.#sellsFor !== undefined && this.#sellsFor === session.orvekAccountId),
      lastError: this.#lastError,
      failCount: this.#failCount,
      nextRetryAt: this.#failCount ? this.#nextRetryAt : null,
      historyWindowed,
      fetched: this.#fetched,
      clockBehind: this.#device.clock.behind,
      restoredTo,
    };
  }

  /** Somebody has read that the server was restored. */
  async forgetRestored(): Promise<void> {
    const { orvekAccountId, deviceNumber } = this.#device.marker ?? {};
    if (orvekAccountId && deviceNumber) await mark(this.#device, { orvekAccountId, deviceNumber, restoredTo: null });
  }

  /** Sends what was just done, within a second if there is a connection. */
  pushSoon(): void {
    clearTimeout(this.#pushTimer);
    this.#pushTimer = setTimeout(() => void this.pushNow(), PUSH_DELAY_MS);
  }

  /** The same at once, if anything was. Settles when it is sent or could not be. */
  async pushNow(): Promise<void> {
    if (this.#pushTimer !== undefined) {
      clearTimeout(this.#pushTimer);
      this.#pushTimer = undefined;
      this.#pushing = this.#inTurn((access, id) => this.#exchange(access, id, false));
    }
    await this.#pushing;
  }

  /** Sends and fetches. After failures it fetches only when their time has come, or when somebody wants it now. */
  async triggerPullNow({ forceFull = false } = {}): Promise<{ ok: boolean }> {
    return this.#pulls > 0 ? { ok: false } : this.pullNext(forceFull || Date.now() >= this.#nextRetryAt);
  }

  /** The same, but after what is still under way: that may be for the business to which the device belonged before. */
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
    // Also when one is under way: it may still wait for the connection that is gone.
    await this.pullNext();
  }

  /** One after the other. Nothing happens, and nothing fails, on a device that is not bound. */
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
        // First the server tells what it still has, then it gets the rest.
        return (await this.#exchange(access, orvekAccountId, true)) && this.#exchange(access, orvekAccountId, true);
      }
    });
    this.#turn = result.catch((error) => console.error('[sync]', error));
    return result.catch(() => undefined);
  }

  async #startOver(orvekAccountId: number, restoredTo: number): Promise<void> {
    const device = this.#device;
    this.#brokenOff = undefined;
    await device.database.withTransaction((tx) => this.#outbox.takeBackSince(tx, orvekAccountId, restoredTo));
    const { deviceNumber } = device.marker!;
    await mark(device, { orvekAccountId, deviceNumber, notedAt: BEFORE_ALL, restoredTo });
  }

  /** The device is bound, but the browser doesn't give its token out. */
  async #noteLostAccess(orvekAccountId: number, error: unknown): Promise<undefined> {
    this.#lastError = String(error);
    this.#failCount++;
    await this.#outbox.count(orvekAccountId);
  }

  async #exchange(access: ServerAccess, orvekAccountId: number, isDue: boolean): Promise<boolean> {
    const brokenOff = this.#brokenOff;
    let hasArrived = false;
    try {
      // A restored server gets nothing before it is known what it has lost.
      const isToldFirst = this.#device.marker?.notedAt === BEFORE_ALL;
      const isSettled = isToldFirst || (await this.#outbox.push(access, orvekAccountId));
      // Who was cut off has old prices: once something gets through, the new ones are fetched at once.
      if (!isDue && !(this.#wasCutOff && this.#outbox.isHeard)) return false;
      this.#lastError = null;
      if (!isSettled) throw unreachable(this.#outbox.state.lastError);
      hasArrived = await this.#pull(access, orvekAccountId);
    } catch (error) {
      if (error instanceof ServerRestored) throw error;
      if (this.#brokenOff !== brokenOff) {
        // Over a weak signal a large shop comes bit by bit, and what is sold meanwhile goes in between.
        void this.pullNext();
        return false;
      }
      if (error instanceof DeviceRemoved) this.#signOut(orvekAccountId);
      const isServersFault = !(error instanceof Unreachable || error instanceof DatabaseError);
      this.#wasCutOff = !isServersFault && !this.#outbox.isHeard;
      this.#lastError = error instanceof DatabaseError ? error.message : String(error);
      this.#failCount++;
      this.#nextRetryAt = Date.now() + Math.min(PULL_BACKOFF_BASE_MS * 2 ** (this.#failCount - 1), PULL_BACKOFF_CAP_MS);
      return false;
    }
    // What was refused may pass now: the server was in trouble, or lacked a record that somebody else has sent since.
    if ((hasArrived || this.#failCount > 0) && (await this.#outbox.retryParked())) this.pushSoon();
    this.#failCount = 0;
    this.#nextRetryAt = 0;
    this.#wasCutOff = false;
    return true;
  }

  /** What was not sent yet stays here, and goes once somebody signs in to the account again. */
  #signOut(orvekAccountId: number): void {
    const { session } = this.#device;
    if (session.orvekAccountId !== orvekAccountId) return;
    session.clear();
    this.#onNews();
  }

  /** Tells whether any records came, known ones included. */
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
          historyFrom: since === BEFORE_ALL ? historyFrom : undefined,
        };
    const compareClocks = device.clock.compare();
    const heardOf = await this.#outbox.lastHeard(orvekAccountId);
    const response = await fetchSnapshot(access, device.id, { ...span, heardOf, from: brokenOff?.from });
    const inventory = brokenOff?.inventory ?? new Set();
    const head: Record<string, unknown> = {};
    let owner: PullMarker | undefined;
    let hasArrived = false;
    let hasNews = isFirst;
    for await (const { key, value } of readAhead(partsOf(response))) {
      if (!(value instanceof Object)) {
        if (key === 'now') compareClocks(Number(value), Date.parse(String(head.pulledAt)));
        head[key] = value;
        continue;
      }
      // While the device is being bound to another business, the old token may still be in use.
      if (key === 'orvekAccount' && Reflect.get(value, 'id') !== orvekAccountId) throw new Error('Another account');
      // Known before the first rows: whoever sells while the rest arrives needs ids of this device's own.
      owner ??= await mark(device, { orvekAccountId, deviceNumber: Number(head.deviceNumber) });
      if (key === FIRST_OF_THE_PAST && isFirst && this.#sellsFor !== orvekAccountId) {
        this.#sellsFor = orvekAccountId;
        this.#onNews();
      }
      const rows = Array.isArray(value) ? value : [value];
      if (rows.length === 0) continue;
      hasArrived ||= Array.isArray(value);
      const { deviceNumber } = owner;
      const isNews = await device.database.withTransaction(async (tx) => {
        const passwordBefore = key === 'users' && (await ownPassword(tx, device.session));
        const isNews = await storeList(tx, { orvekAccountId, deviceNumber }, key, rows);
        // One that was set here still waits to be sent, and is not replaced.
        if (passwordBefore && passwordBefore !== (await ownPassword(tx, device.session))) {
          device.session.signOut('newPassword');
        }
        return isNews;
      });
      hasNews ||= isNews;
      if (isFirst) this.#fetched += rows.length;
      for (const { syncId } of since === BEFORE_ALL ? rows : []) inventory.add(syncId);
      const { id, orderId } = rows.at(-1);
      const from = { key, id: key === 'orderItems' ? orderId : id };
      const isFurther = key !== brokenOff?.from.key || from.id !== brokenOff.from.id;
      if (isFurther && key !== 'orvekAccount') {
        this.#brokenOff = { orvekAccountId, reached: brokenOff?.reached ?? reachedBy(head), from, inventory };
      }
    }
    if (!owner) throw new Error('the answer is not one of the store server');
    this.#brokenOff = undefined;
    this.#fetched = 0;
    const reached = {
      ...(brokenOff?.reached ?? reachedBy(head)),
      ...(isFirst && { historyWindowed: head.windowed === true }),
      // What is here once stays, also when the server takes this phone for a new one.
      historyFrom: owner.historyFrom ?? Number(head.historyFrom),
      lastMigration: LAST_MIGRATION,
    };
    if (since === BEFORE_ALL) {
      const heardUntil = Date.parse(String(pulledAt));
      await this.#giveBack({ orvekAccountId, inventory, historyFrom: Number(head.historyFrom), heardUntil });
    }
    const written = await mark(device, { orvekAccountId, deviceNumber: owner.deviceNumber, ...reached });
    if (hasNews) this.#onNews();
    if (!written.referencesDone) void fetchOldReferences(device, access, written);
    return hasArrived;
  }

  /** Queues what a restored server has lost, before what waits already. */
  async #giveBack(comparison: Comparison): Promise<void> {
    await this.#device.database.withTransaction(async (tx) => {
      await this.#outbox.enqueueFirst(tx, await findLost(tx, comparison));
    });
  }
}

/** The password hash of who is signed in. */
async function ownPassword(tx: Statements, { userId = 0 }: StaffSession): Promise<unknown> {
  return (await tx.all('SELECT password_hash FROM pos_users WHERE id = ?', [userId]))[0]?.[0];
}

/** An answer that broke off, and how far it had come. */
interface BrokenPull {
  orvekAccountId: number;
  /** By the first answer: what has changed since that began comes with the next pull. */
  reached: Reached;
  /** The sync ids of all that has come, where that is to be compared with what is here. */
  inventory: Set<unknown>;
  from: { key: string; id: unknown };
}

type Reached = Pick<PullMarker, 'pulledAt' | 'notedAt'>;

const reachedBy = ({ pulledAt, notedAt }: Record<string, unknown>): Reached => ({
  pulledAt: String(pulledAt),
  notedAt: typeof notedAt === 'number' ? notedAt : null,
});

/** Gives one item after the other, and already has the next made while one is in use. */
async function* readAhead<T>(items: AsyncIterator<T>): AsyncGenerator<T> {
  let next = items.next();
  for (;;) {
    const { value, done } = await next;
    if (done) return;
    next = items.next();
    // Whoever asks for the next one is told; if nobody does, something else has failed already.
    next.catch(() => undefined);
    yield value;
  }
}
