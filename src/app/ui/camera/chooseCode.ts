import type { DetectedBarcode } from 'barcode-detector/ponyfill';

type Detected = Pick<DetectedBarcode, 'format' | 'rawValue'>;

/** Returns the code that counts among those that the decoder has found in one picture, if any. */
export function chooseCode(barcodes: Detected[]): string | undefined {
  return barcodes.find((barcode) => !isMisread(barcode))?.rawValue;
}

/**
 * Whether the decoder has probably read a part of an EAN-13 code as a UPC-E code. This happens if goods are held at an
 * angle, and gives the same number for many products of one maker. Such a number begins with 01, as real codes of other
 * formats may, too.
 */
function isMisread({ format, rawValue }: Detected): boolean {
  return format === 'upc_e' && rawValue.startsWith('01');
}
