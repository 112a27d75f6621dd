import decoderUrl from 'barcode-decoder.wasm?url';
import { BarcodeDetector, prepareZXingModule } from 'barcode-detector/ponyfill';
import { chooseCode } from './chooseCode.ts';
import { scannerVideoElementId } from './scan.ts';

// Load the decoder from our own server. By default the package fetches it from the internet.
prepareZXingModule({ overrides: { locateFile: () => decoderUrl } });

const WEB_SCAN_CAMERA: MediaTrackConstraints = {
  facingMode: 'environment',
  width: { ideal: 1920 },
  height: { ideal: 1080 },
  frameRate: { ideal: 30 },
};

const PAUSE_MS = 50;

/** Reads codes from the camera until `signal` aborts, and then releases the camera. */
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
      const code = chooseCode(await detector.detect(video), video.videoWidth, video.videoHeight);
      if (code && !signal.aborted) onCode(asTyped(code));
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
    }
  } finally {
    for (const track of stream.getTracks()) track.stop();
  }
}

/** Removes the first 0 of a 13-digit code. The camera adds it to 12-digit codes, but hand scanners do not. */
function asTyped(code: string): string {
  return /^0\d{12}$/.test(code) ? code.slice(1) : code;
}
