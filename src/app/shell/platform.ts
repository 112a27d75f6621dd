import { type EngineTransport, getDeviceId } from './api.ts';

declare global {
  interface OrvekDesktop {
    /** The shell's own server, when it isn't where the page came from. */
    apiBaseUrl?: string;
    mode?: string;
    devTools?: { reload?(): void };
  }

  /** The phone app's engine, published by its script before the application's own. */
  var __orvekOffline: OfflineBridge | undefined;
  /** Adds a line to the log that the page shows when the application doesn't start. */
  var __orvekBootStage: ((stage: string) => void) | undefined;
  var __orvekAppMounted: boolean | undefined;
}

interface OfflineBridge {
  ready?: Promise<EngineTransport>;
  /** Why the engine did not start. */
  engineError: string | null;
  triggerSync?(): Promise<unknown>;
}

export function devicePlatform(): 'desktop' | 'mobile' | 'web' {
  if (globalThis.orvekDesktop) return 'desktop';
  return globalThis.__orvekOffline ? 'mobile' : 'web';
}

/** What the business's account knows a device by. */
export function deviceHeaders() {
  return { 'x-orvek-device-id': getDeviceId(), 'x-orvek-device-platform': devicePlatform() };
}
