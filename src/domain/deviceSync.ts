/** How far a phone has sent its own changes. */
export interface PushState {
  running: boolean;
  /** Changes that the server does not have yet. */
  pending: number;
  lastError: string | null;
}

/** How far a phone has downloaded the changes of other devices. */
export interface PullState {
  running: boolean;
  /** Null until the first sync is complete. */
  lastSyncedAt: string | null;
  /** Whether the phone has what it needs to sell. Debts, points and older records may still be downloading. */
  canSell: boolean;
  lastError: string | null;
  /** A successful pull resets it to 0. */
  failCount: number;
  /** The time of the next automatic retry, in milliseconds. */
  nextRetryAt: number | null;
  /** Whether the phone lacks old sales. It reads those from the server. */
  historyWindowed: boolean;
  /** How many records the first sync has downloaded so far; 0 if it is not running. */
  fetched: number;
  /** How many milliseconds this device's clock is behind that of the store server. Negative if it is ahead. */
  clockBehind: number;
  /** The time of the backup from which the store server was restored, until somebody has read the message about it. */
  restoredTo: number | null;
}

/** The start of the error text if the server did not answer. */
export const NO_CONNECTION = "Couldn't reach the cloud in time.";

/** The error of a phone that can't store anything any more, not even sales. */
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

/**
 * Where the rows of a response come from. 'cloud': a phone got them from the store server. 'local': the phone or the
 * store server used its own. 'local-partial-cloud-unreachable': a phone used its own because it could not reach the
 * server, so rows may be missing.
 */
export type DataSource = 'cloud' | 'local' | 'local-partial-cloud-unreachable';

/** Whether rows may be missing, because the store server could not be reached. */
export const isPartial = (source: string | null | undefined): boolean =>
  source === ('local-partial-cloud-unreachable' satisfies DataSource);
