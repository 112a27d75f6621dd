import { useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import type { StockTakeCountsForm, StockTakeSession } from '../../../domain/catalog/stockTakes.ts';
import { ApiError } from '../../shell/api.ts';
import { refusalMessage } from '../../ui/index.ts';
import { saveStockTakeCounts, showStockTake } from '../api.ts';

export const COUNT_SAVE_DEBOUNCE_MS = 800;
/** Until counts that did not arrive are sent again, if nobody types before. */
const RETRY_MS = 5000;

/**
 * The counts of a session as this screen has them: what the server knows, and over it what was typed here and is not
 * saved yet. They stand outside React, so that typing one redraws its own row and no other.
 */
export class SessionCounts {
  /** Why the last save failed. */
  error = '';
  /** Another number after every change. */
  version = 0;
  private saved: StockTakeSession['counts'] = {};
  /** A cleared count is undefined. */
  private readonly typed = new Map<number, number | undefined>();
  private readonly listeners = new Set<() => void>();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private sending = Promise.resolve();

  constructor(private readonly save: (form: StockTakeCountsForm) => Promise<StockTakeSession>) {}

  readonly of = (productId: number): number | undefined =>
    this.typed.has(productId) ? this.typed.get(productId) : this.saved[productId]?.qty;

  get isSaved(): boolean {
    return this.typed.size === 0;
  }

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  };

  /** What others count shows here as well. A session that is closed takes nothing more. */
  read({ counts, status }: Pick<StockTakeSession, 'counts' | 'status'>) {
    if (counts === this.saved && status === 'open') return;
    this.saved = counts;
    if (status !== 'open') this.typed.clear();
    this.changed();
  }

  type(productId: number, quantity: number | undefined) {
    this.typed.set(productId, quantity);
    this.changed();
    this.flushIn(COUNT_SAVE_DEBOUNCE_MS);
  }

  /** Saves what was typed, one bundle after the other, and fails if the last of them does. */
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
    try {
      const session = await this.save({
        counts: Object.fromEntries(sent.flatMap(([id, count]) => (count === undefined ? [] : [[id, count]]))),
        removed: sent.flatMap(([id, count]) => (count === undefined ? [id] : [])),
      });
      for (const [id, quantity] of sent) if (this.typed.get(id) === quantity) this.typed.delete(id);
      this.error = '';
      this.read(session);
    } catch (reason) {
      this.error = refusalMessage(reason, 'Failed to save counts');
      const isRefused = reason instanceof ApiError && reason.status < 500;
      if (!isRefused) this.flushIn(RETRY_MS);
      this.changed();
      throw reason;
    }
  }

  private changed() {
    this.version++;
    for (const tell of this.listeners) tell();
  }
}

/** The counts of the session on the screen. Whichever way it is left, what was typed is saved. */
export function useSessionCounts(session: StockTakeSession): SessionCounts {
  const { id } = session;
  const [counts] = useState(() => {
    const counts = new SessionCounts(async (form) => {
      const saved = await saveStockTakeCounts(id, form);
      await showStockTake(saved);
      return saved;
    });
    counts.read(session);
    return counts;
  });
  useLayoutEffect(() => counts.read(session), [counts, session]);
  useEffect(() => {
    const flush = () => void counts.flush().catch(() => {});
    // A phone may end the page as soon as another one is looked at.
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

/** Draws again after every change of any count. */
export const useEveryCount = (counts: SessionCounts) => useSyncExternalStore(counts.subscribe, () => counts.version);
