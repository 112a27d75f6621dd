import type { PullState, PushState } from '../../domain/deviceSync.ts';
import { type EngineTransport, getDeviceId } from './api.ts';

declare global {
  interface OrvekDesktop {
    /** The server of the desktop program, if the page came from another one. */
    apiBaseUrl?: string;
    mode?: string;
    devTools?: { reload?(): void; printerSettings?(): void };
  }

  /** The engine of the phone app. Its script runs before the application. */
  var __orvekOffline: OfflineBridge | undefined;
  /** The log that the page shows if the application does not start, and the function that adds a line. */
  var __orvekBootLog: readonly string[] | undefined;
  var __orvekBootStage: ((stage: string) => void) | undefined;
  var __orvekAppMounted: boolean | undefined;
}

interface OfflineBridge {
  ready: Promise<EngineTransport>;
  appVersion: string;
  /** The id of this phone on the store server. */
  deviceId: string;
  /** The reason why the engine did not start. */
  engineError: string | null;
  /** The reason why the page could not be saved on the phone. A page that is not saved does not open offline. */
  pageError: string | null;
  /** Starts a sync now. */
  triggerSync(): Promise<unknown>;
  getPushState(): PushState;
  getPullState(): PullState;
  /** The reason why the data of this device was unreadable and had to be downloaded again. */
  getDbRecovered(): string | null;
  /** Call this when somebody has read why the data were downloaded again. */
  forgetDbRecovered(): void;
  /** Call this when somebody has read that the store server was restored. */
  forgetRestored(): void;
  /**
   * Resolves if another tab uses this device's data. `ready` then waits until that tab is closed or gives the data up.
   */
  openElsewhere: Promise<void>;
  takeOver(): void;
}

export function devicePlatform(): 'desktop' | 'mobile' | 'web' {
  if (globalThis.orvekDesktop) return 'desktop';
  return globalThis.__orvekOffline ? 'mobile' : 'web';
}

/**
 * Whether this is a phone that stores its own data. If its engine could not start, the store server answers the phone's
 * requests.
 */
export const storesItsData = () => devicePlatform() === 'mobile' && !globalThis.__orvekOffline?.engineError;

/** The headers that identify this device to the server. */
export function deviceHeaders() {
  return { 'x-orvek-device-id': getDeviceId(), 'x-orvek-device-platform': devicePlatform() };
}
