import type { DetectedBarcode } from 'barcode-detector/ponyfill';

type Detected = Pick<DetectedBarcode, 'format' | 'rawValue' | 'boundingBox'>;

/**
 * Returns the code that somebody holds in the middle of the camera's picture, if any. Other codes may belong to other
 * products, so a code outside the middle doesn't count even if it is the only one: the right one may still be blurred.
 */
export function chooseCode(barcodes: Detected[], pictureWidth: number, pictureHeight: number): string | undefined {
  let nearest = Number.POSITIVE_INFINITY;
  let code: string | undefined;
  for (const barcode of barcodes) {
    const { x, y, width, height } = barcode.boundingBox;
    const distance = Math.hypot(x + width / 2 - pictureWidth / 2, y + height / 2 - pictureHeight / 2);
    // Compare with the longer side, because the decoder often reports only a few lines of the bars.
    if (distance >= Math.max(width, height) / 2 || distance >= nearest || isMisread(barcode)) continue;
    nearest = distance;
    code = barcode.rawValue;
  }
  return code;
}

/**
 * Whether the decoder has probably read a part of an EAN-13 code as a UPC-E code. This happens if goods are held at an
 * angle, and gives the same number for many products of one maker. Such a number begins with 01, as real codes of other
 * formats may, too.
 */
function isMisread({ format, rawValue }: Detected): boolean {
  return format === 'upc_e' && rawValue.startsWith('01');
}
