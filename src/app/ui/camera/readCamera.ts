import decoderUrl from 'barcode-decoder.wasm?url';
import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill';
import { scannerVideoElementId } from './scan.ts';

// From the shop itself: the package would fetch it from elsewhere.
prepareZXingModule({ overrides: { locateFile: () => decoderUrl } });

const WEB_SCAN_CAMERA: MediaTrackConstraints = {
  facingMode: 'environment',
  width: { ideal: 1920 },
  height: { ideal: 1080 },
  frameRate: { ideal: 30 },
};

const PAUSE_MS = 50;

/** Reads what is before the camera until the signal comes, and then lets go of it, also when it had only just started. */
export async function readCamera(signal: AbortSignal, onCode: (code: string) => void): Promise<void> {
  const detector = new BarcodeDetector({
    formats: ['ean_13', 'ean_8', 'upc_a', 'upc_e', 'code_128', 'code_39', 'itf', 'qr_code'],
  });
  const stream = await navigator.mediaDevices.getUserMedia({ video: WEB_SCAN_CAMERA });
  try {
    const video = document.getElementById(scannerVideoElementId);
    if (signal.aborted || !(video instanceof HTMLVideoElement)) return;
    video.srcObject = stream;
    await video.play();
    while (!signal.aborted) {
      const [barcode] = await detector.detect(video);
      if (barcode?.rawValue && !signal.aborted) onCode(asTyped(barcode.rawValue));
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    }
  } finally {
    for (const track of stream.getTracks()) track.stop();
  }
}

/** A code of twelve digits is read as one of thirteen that begins with 0. Scanners at the counter type the twelve. */
function asTyped(code: string): string {
  return /^0\d{12}$/.test(code) ? code.slice(1) : code;
}
