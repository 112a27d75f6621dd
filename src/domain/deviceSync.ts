/** How far a phone has come with sending what was done on it. */
export interface PushState {
  running: boolean;
  /** Changes that the server does not have yet. */
  pending: number;
  lastError: string | null;
}

/** How far a phone has come with fetching what was done elsewhere. */
export interface PullState {
  running: boolean;
  /** Null until everything was fetched once. */
  lastSyncedAt: string | null;
  /** All that a till needs is here. What is only looked up may still be on its way. */
  canSell: boolean;
  lastError: string | null;
  /** Failures since the last success. */
  failCount: number;
  /** In milliseconds; before this time it is not tried again by itself. */
  nextRetryAt: number | null;
  /** The phone holds only the last weeks of sales; older ones are read from the server. */
  historyWindowed: boolean;
  /** How many records the running first fetch has brought so far; 0 when none is running. */
  fetched: number;
  /** By how many milliseconds this device's clock is behind that of the store server; below zero it is ahead. */
  clockBehind: number;
  /** The store server was put back to this time, from a copy, and nobody here has read of it yet. */
  restoredTo: number | null;
}

/** So begins the error of a phone that got no answer. */
export const NO_CONNECTION = "Couldn't reach the cloud in time.";

/** The error of a phone that can store nothing more: no sale either. */
export const STORAGE_FULL = "This phone's storage is full. Delete something on it.";

export const NOTHING_SENT: PushState = { running: false, pending: 0, lastError: null };

export const NOTHING_FETCHED: PullState = {
  running: false,
  lastSyncedAt: null,
  canSell: false,
  lastError: null,
  failCount: 0,
  nextRetryAt: null,
  historyWindowed: false,
  fetched: 0,
  clockBehind: 0,
  restoredTo: null,
};

/** Who has answered a device that may hold only the last weeks. The last one could not ask and may lack older rows. */
export type DataSource = 'cloud' | 'local' | 'local-partial-cloud-unreachable';

/** Whether rows may be missing that only the store server has. */
export const isPartial = (source: string | null | undefined): boolean =>
  source === ('local-partial-cloud-unreachable' satisfies DataSource);
