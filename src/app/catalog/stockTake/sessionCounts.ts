import { useDeferredValue, useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react';
import {
  applySavedCounts,
  type CountedProduct,
  compareCounts,
  type StockTakeCountsForm,
  type StockTakeProductRow,
  type StockTakeSession,
} from '../../../domain/catalog/stockTakes.ts';
import { isRefusal } from '../../shell/api.ts';
import { localStoreGet, localStoreSet, MIN_PAUSE_BEFORE_SCAN_MS, refusalMessage } from '../../ui/index.ts';
import { saveStockTakeCounts, updateCachedStockTake } from '../api.ts';

export const COUNT_SAVE_DEBOUNCE_MS = 800;
/** The time until failed counts are sent again, unless somebody types before that. */
const RETRY_MS = 5000;

/** A count that was typed and is not saved yet. `count` is undefined if somebody cleared the field. */
interface TypedCount {
  count?: number;
  at: number;
}

/**
 * The counts of a session on this screen: the saved ones, overlaid with those that were typed here and are not saved
 * yet. They live outside React, so that typing one doesn't redraw the other rows.
 */
export class SessionCounts {
  /** Why the last save failed. */
  error = '';
  /** Increases with every change, so that React notices the change. */
  version = 0;
  private saved: StockTakeSession['counts'] = {};
  private readonly typed = new Map<number, TypedCount>();
  /** The unsaved counts from before the last burst of keys, which may be a scan. */
  private readonly beforeBurst = new Map<number, TypedCount | undefined>();
  private readonly listeners = new Set<() => void>();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private sending = Promise.resolve();

  constructor(
    /** Saves the form. The returned session has only the counts of the form's products. */
    private readonly save: (form: StockTakeCountsForm) => Promise<StockTakeSession>,
    /** Stores the unsaved counts on this device. */
    private readonly keep: (typed: [productId: number, TypedCount][]) => void,
  ) {}

  readonly of = (productId: number): number | undefined => {
    const typed = this.typed.get(productId);
    if (typed) return typed.count;
    return this.isCorrected(productId) ? undefined : this.saved[productId]?.qty;
  };

  /** Whether the product has to be counted again, because somebody has corrected its stock since the count. */
  readonly isCorrected = (productId: number): boolean =>
    !this.typed.has(productId) && !!this.saved[productId]?.isCorrected;

  get isSaved(): boolean {
    return this.typed.size === 0;
  }

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  };

  /**
   * Takes over the saved counts, including those of other people. If the session is closed, unsaved counts are dropped.
   */
  read({ counts, status }: Pick<StockTakeSession, 'counts' | 'status'>) {
    this.saved = counts;
    if (status !== 'open') this.typed.clear();
    this.changed();
  }

  type(productId: number, count: number | undefined) {
    const at = Date.now();
    const last = this.typed.get(productId);
    if (!last || at - last.at >= MIN_PAUSE_BEFORE_SCAN_MS) this.beforeBurst.set(productId, last);
    this.typed.set(productId, { count, at });
    this.keep([...this.typed]);
    this.changed();
    this.flushIn(COUNT_SAVE_DEBOUNCE_MS);
  }

  /**
   * Restores a count after a barcode was scanned into its field. It should keep its time, because nobody has counted
   * again.
   */
  putBack(productId: number, count: number | undefined) {
    const before = this.beforeBurst.get(productId);
    if (before) this.typed.set(productId, before);
    else this.typed.delete(productId);
    if (this.of(productId) !== count) return this.type(productId, count);
    this.keep([...this.typed]);
    this.changed();
  }

  /**
   * Restores counts that were stored on this device but not on the server when the page was closed. It skips products
   * that somebody has counted again since.
   */
  restore(kept: unknown) {
    for (const [productId, typed] of Array.isArray(kept) ? kept : []) {
      const isOutdated = this.typed.has(productId) || (this.saved[productId]?.countedAt ?? 0) > typed.at;
      if (!isOutdated) this.typed.set(productId, typed);
    }
    if (this.isSaved) return;
    this.changed();
    this.flushIn(0);
  }

  /** Saves the unsaved counts, after any save that is still in flight. Fails if this save fails. */
  flush(): Promise<void> {
    clearTimeout(this.timer);
    this.sending = this.sending.catch(() => {}).then(() => this.send());
    return this.sending;
  }

  private flushIn(milliseconds: number) {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.flush().catch(() => {}), milliseconds);
  }

  private async send() {
    const sent = [...this.typed];
    if (sent.length === 0) return;
    const counted = sent.filter(([, { count }]) => count !== undefined);
    try {
      const removed = sent.flatMap(([id, { count }]) => (count === undefined ? [id] : []));
      const { status, counts } = await this.save({
        counts: Object.fromEntries(counted.map(([id, { count }]) => [id, count!])),
        countedAgo: Object.fromEntries(counted.map(([id, { at }]) => [id, Date.now() - at])),
        removed,
      });
      for (const [id, typed] of sent) if (this.typed.get(id) === typed) this.typed.delete(id);
      this.keep([...this.typed]);
      this.error = '';
      this.read({ status, counts: applySavedCounts(this.saved, counts, removed) });
    } catch (reason) {
      this.error = refusalMessage(reason, 'Failed to save counts');
      if (!isRefusal(reason)) this.flushIn(RETRY_MS);
      this.changed();
      throw reason;
    }
  }

  private changed() {
    this.version++;
    for (const tell of this.listeners) tell();
  }
}

/** The counts of a session. Unsaved ones are also stored on the device, in case its battery dies. */
export function useSessionCounts(session: StockTakeSession): SessionCounts {
  const { id, status } = session;
  const storageKey = `orvek.stockTake.${id}`;
  const [counts] = useState(() => {
    const save = async (form: StockTakeCountsForm) => {
      const saved = await saveStockTakeCounts(id, form);
      await updateCachedStockTake(saved, form);
      return saved;
    };
    const counts = new SessionCounts(save, (typed) => localStoreSet(storageKey, typed));
    counts.read(session);
    return counts;
  });
  const isOpen = status === 'open';
  useEffect(() => {
    if (isOpen) void localStoreGet(storageKey).then((kept) => counts.restore(kept));
  }, [counts, storageKey, isOpen]);
  useLayoutEffect(() => counts.read(session), [counts, session]);
  useEffect(() => {
    const flush = () => void counts.flush().catch(() => {});
    // A phone may close the page as soon as somebody switches to another app.
    document.addEventListener('visibilitychange', flush);
    window.addEventListener('pagehide', flush);
    return () => {
      flush();
      document.removeEventListener('visibilitychange', flush);
      window.removeEventListener('pagehide', flush);
    };
  }, [counts]);
  return counts;
}

/** Redraws its component after every change of any count. */
export const useCountsVersion = (counts: SessionCounts) => useSyncExternalStore(counts.subscribe, () => counts.version);

/** The counted products, compared with the system's stock. Deferred, so that typing stays fast. */
export function useCountedProducts(counts: SessionCounts, products: readonly StockTakeProductRow[]): CountedProduct[] {
  const version = useDeferredValue(useCountsVersion(counts));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the counts change in place
  return useMemo(() => compareCounts(products, counts.of), [products, counts, version]);
}
