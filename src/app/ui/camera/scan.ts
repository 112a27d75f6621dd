import { useSyncExternalStore } from 'react';
import { isPhoneLayout } from '../phone.ts';
import { playScanBeep } from './beep.ts';

/** Whether to offer the camera for barcodes: only in the phone layout, because tills have better scanners. */
export function canCameraScan(): boolean {
  // Without HTTPS, `mediaDevices` may be undefined. Some shops have no HTTPS in their own network.
  return isPhoneLayout() && navigator.mediaDevices?.getUserMedia !== undefined;
}

/**
 * Scans one barcode with the camera. Returns null if the person cancels. The messages of its errors can be shown to
 * people.
 */
export async function scanBarcodeOnce(): Promise<string | null> {
  let found: string | null = null;
  await scan(false, (code) => {
    found = code;
    cancelActiveScan();
  });
  return found;
}

/** Scans barcodes until the person presses Done. The promise settles when the scan has ended. */
export function startContinuousScan(onCode: (code: string) => void): Promise<void> {
  return scan(true, withoutRepeats(onCode));
}

export const SCAN_DEDUPE_MS = 1500;

/** Passes on each code once per `SCAN_DEDUPE_MS`, because the camera reads the same code many times a second. */
export function withoutRepeats(onCode: (code: string) => void): (code: string) => void {
  const passedOn = new Map<string, number>();
  return (code) => {
    const now = Date.now();
    if (now - (passedOn.get(code) ?? Number.NEGATIVE_INFINITY) < SCAN_DEDUPE_MS) return;
    passedOn.set(code, now);
    onCode(code);
  };
}

/** The id of the video element that shows the camera. */
export const scannerVideoElementId = 'orvek-scanner-video';

interface ActiveScan {
  continuous: boolean;
}

let active: (ActiveScan & { camera: AbortController }) | undefined;
const watchers = new Set<() => void>();

/** The running scan, if any. */
export function useActiveScan(): ActiveScan | undefined {
  return useSyncExternalStore(
    (onChange) => {
      watchers.add(onChange);
      return () => watchers.delete(onChange);
    },
    () => active,
  );
}

export function cancelActiveScan() {
  active?.camera.abort();
}

async function scan(continuous: boolean, onCode: (code: string) => void): Promise<void> {
  if (!canCameraScan()) return;
  // The overlay shows only one scan, so end the one that may be running.
  cancelActiveScan();
  const camera = new AbortController();
  const { signal } = camera;
  const current = { continuous, camera };
  setActive(current);
  try {
    const ended = new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()));
    // Cancel works at once, even if the camera is still starting.
    await Promise.race([ended, openCamera(signal, onCode)]);
  } catch (error) {
    throw cameraErrorMessage(error);
  } finally {
    camera.abort();
    if (active === current) setActive(undefined);
  }
}

async function openCamera(signal: AbortSignal, onCode: (code: string) => void) {
  // Load the decoder only when needed: it is large, and most tills never use it.
  const { readCamera } = await import('./readCamera.ts');
  await readCamera(signal, (code) => {
    playScanBeep();
    onCode(code);
  });
}

function setActive(scan: typeof active) {
  active = scan;
  for (const tell of watchers) tell();
}

export function cameraErrorMessage(error: unknown): Error {
  if (!(error instanceof Error)) return new Error('Camera scan failed.');
  const message = messages.find(([names]) => names.includes(error.name))?.[1];
  return message ? new Error(message, { cause: error }) : error;
}

const messages: [names: string[], message: string][] = [
  [
    ['NotAllowedError', 'PermissionDeniedError', 'SecurityError'],
    "Camera permission was denied. Allow camera access for this site in your browser's settings to scan.",
  ],
  [['NotFoundError', 'DevicesNotFoundError', 'OverconstrainedError'], 'No camera found on this device.'],
  [['NotReadableError', 'TrackStartError'], "Couldn't access the camera — it may be in use by another app."],
];
