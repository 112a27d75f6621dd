import type { PullState, PushState } from '../../domain/deviceSync.ts';
import { type EngineTransport, getDeviceId } from './api.ts';

declare global {
  interface OrvekDesktop {
    /** The shell's own server, when it isn't where the page came from. */
    apiBaseUrl?: string;
    mode?: string;
    devTools?: { reload?(): void; printerSettings?(): void };
  }

  /** The phone app's engine, published by its script before the application's own. */
  var __orvekOffline: OfflineBridge | undefined;
  /** The log that the page shows when the application doesn't start, and what adds a line to it. */
  var __orvekBootLog: readonly string[] | undefined;
  var __orvekBootStage: ((stage: string) => void) | undefined;
  var __orvekAppMounted: boolean | undefined;
}

interface OfflineBridge {
  ready: Promise<EngineTransport>;
  appVersion: string;
  /** The store server knows this phone by it. */
  deviceId: string;
  /** Why the engine did not start. */
  engineError: string | null;
  /** Why the page itself is not kept: it won't open without a connection. */
  pageError: string | null;
  /** Sends and fetches now. */
  triggerSync(): Promise<unknown>;
  getPushState(): PushState;
  getPullState(): PullState;
  /** Why the data on this device could not be read and was begun anew. */
  getDbRecovered(): string | null;
  /** Somebody has read it. */
  forgetDbRecovered(): void;
  /** Somebody has read that the store server was restored. */
  forgetRestored(): void;
  /** Settles when another tab has this device's data. `ready` then waits until that one is closed or gives it up. */
  openElsewhere: Promise<void>;
  takeOver(): void;
}

export function devicePlatform(): 'desktop' | 'mobile' | 'web' {
  if (globalThis.orvekDesktop) return 'desktop';
  return globalThis.__orvekOffline ? 'mobile' : 'web';
}

/** What the business's account knows a device by. */
export function deviceHeaders() {
  return { 'x-orvek-device-id': getDeviceId(), 'x-orvek-device-platform': devicePlatform() };
}
