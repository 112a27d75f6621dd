import { Repeat } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import {
  Button,
  canCameraScan,
  cancelActiveScan,
  ScanIconButton,
  scanBarcodeOnce,
  startContinuousScan,
  toast,
  useActiveScan,
  useLatest,
} from '../../ui/index.ts';

declare global {
  /** Set by another screen that opens the terminal in order to scan at once. */
  var __orvekPendingAutoScan: boolean | undefined;
}

export interface CameraScans {
  /** Scans one product. */
  once(): void;
  /** Scans one product after the other, until this is called again or somebody taps Done. */
  continuously(): void;
}

/** Passes what the camera reads to `take`. A scan that another screen asked for starts once the terminal `isReady`. */
export function useCameraScans(take: (code: string, goesOn: boolean) => void, isReady: boolean): CameraScans {
  const latest = useLatest({ take, isScanning: useActiveScan()?.continuous });
  const scans = useMemo<CameraScans>(
    () => ({
      once: () => tell(scanBarcodeOnce().then((code) => code && latest.current.take(code, false))),
      continuously() {
        if (latest.current.isScanning) cancelActiveScan();
        else if (!canCameraScan()) toast("Camera scanning isn't available here.");
        else tell(startContinuousScan((code) => latest.current.take(code, true)));
      },
    }),
    [latest],
  );
  useEffect(() => {
    if (!isReady || !globalThis.__orvekPendingAutoScan) return;
    globalThis.__orvekPendingAutoScan = undefined;
    scans.once();
  }, [scans, isReady]);
  return scans;
}

function tell(scan: Promise<unknown>) {
  scan.catch((error) => toast(error.message));
}

export function CameraButtons({ once, continuously }: CameraScans) {
  const isScanning = useActiveScan()?.continuous === true;
  if (!canCameraScan()) return null;
  return (
    <div className="absolute inset-y-0 right-0.5 flex items-center">
      <ScanIconButton
        title="Scan barcode with camera"
        aria-label="Camera barcode scan"
        className="w-10!"
        onClick={once}
      />
      <Button
        kind="quiet"
        size="icon"
        className="w-10!"
        title={
          isScanning ? 'Stop continuous scanning' : 'Start continuous scanning — keeps the camera open between items'
        }
        aria-label="Continuous barcode scan"
        aria-pressed={isScanning}
        onClick={continuously}
      >
        <Repeat className="size-5" />
      </Button>
    </div>
  );
}
