import { expect, test } from 'vitest';
import { chooseCode } from './chooseCode.ts';

/** What the decoder finds: format, code, and the code's left and upper edge, width and height in the picture. */
type Found = [
  format: 'ean_13' | 'upc_e' | 'code_128' | 'qr_code',
  code: string,
  ...box: [number, number, number, number],
];

const SAUCE = '4801277000252';
const SAUCE_IN_MIDDLE: Found = ['ean_13', SAUCE, 390, 930, 300, 60];
/** What the decoder also sees in the bars of the sauce if the bottle is held at an angle. */
const MISREAD: Found = ['upc_e', '0180127000074', 430, 900, 180, 2];

test.each<[rule: string, found: Found[], code: string | undefined]>([
  ['a misread part of a code is ignored', [MISREAD, ['ean_13', SAUCE, 390, 1010, 300, 60]], SAUCE],
  ['a misread part alone is no code', [MISREAD], undefined],
  ['other UPC-E codes count', [['upc_e', '0012345000065', 430, 930, 180, 60]], '0012345000065'],
  ['codes of other formats may begin with 01', [['code_128', '0180127000074', 430, 930, 180, 60]], '0180127000074'],
  ['a code in the middle counts, not one above it', [['qr_code', 'tax', 440, 300, 200, 200], SAUCE_IN_MIDDLE], SAUCE],
  ['a lone code outside the middle does not count', [['ean_13', SAUCE, 390, 780, 300, 60]], undefined],
  ['a few lines of a code are enough, near its upper end', [['ean_13', SAUCE, 390, 820, 300, 2]], SAUCE],
  ['the nearest of several codes counts', [['ean_13', '4800016000027', 390, 850, 300, 60], SAUCE_IN_MIDDLE], SAUCE],
  ['a code on its side counts', [['ean_13', SAUCE, 510, 700, 2, 300]], SAUCE],
])('%s', (_, found, code) => {
  const barcodes = found.map(([format, rawValue, x, y, width, height]) => {
    return { format, rawValue, boundingBox: { x, y, width, height } as DOMRectReadOnly };
  });
  expect(chooseCode(barcodes, 1080, 1920)).toBe(code);
});
