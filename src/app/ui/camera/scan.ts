import { useSyncExternalStore } from 'react';
import { isPhoneLayout } from '../phone.ts';
import { playScanBeep } from './beep.ts';

/** Whether a camera may read barcodes here. Beside a desk there are better scanners. */
export function canCameraScan(): boolean {
  // Missing on pages that a shop serves in its own network without TLS.
  return isPhoneLayout() && navigator.mediaDevices?.getUserMedia !== undefined;
}

/** The barcode that is held before the camera; null when somebody cancels. What it throws is for people to read. */
export async function scanBarcodeOnce(): Promise<string | null> {
  let found: string | null = null;
  await scan(false, (code) => {
    found = code;
    cancelActiveScan();
  });
  return found;
}

/** One barcode after the other, until somebody ends it; only then the promise settles. */
export function startContinuousScan(onCode: (code: string) => void): Promise<void> {
  return scan(true, withoutRepeats(onCode));
}

export const SCAN_DEDUPE_MS = 1500;

/** The camera reads a code many times a second. One that stays before it counts again after a while. */
export function withoutRepeats(onCode: (code: string) => void): (code: string) => void {
  const passedOn = new Map<string, number>();
  return (code) => {
    const now = Date.now();
    if (now - (passedOn.get(code) ?? Number.NEGATIVE_INFINITY) < SCAN_DEDUPE_MS) return;
    passedOn.set(code, now);
    onCode(code);
  };
}

/** Where the picture of the camera goes. */
export const scannerVideoElementId = 'orvek-scanner-video';

interface ActiveScan {
  continuous: boolean;
}

let active: (ActiveScan & { camera: AbortController }) | undefined;
const watchers = new Set<() => void>();

/** The scan that runs, if any. */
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
  // There is one camera.
  cancelActiveScan();
  const camera = new AbortController();
  const { signal } = camera;
  const current = { continuous, camera };
  setActive(current);
  try {
    const ended = new Promise<void>((resolve) => signal.addEventListener('abort', () => resolve()));
    // Whoever cancels doesn't wait for a camera that is still starting.
    await Promise.race([ended, openCamera(signal, onCode)]);
  } catch (error) {
    throw cameraErrorMessage(error);
  } finally {
    camera.abort();
    if (active === current) setActive(undefined);
  }
}

async function openCamera(signal: AbortSignal, onCode: (code: string) => void) {
  // The decoder is large, and most tills never need it.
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
