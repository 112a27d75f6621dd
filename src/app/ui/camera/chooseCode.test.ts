import { expect, test } from 'vitest';
import { chooseCode } from './chooseCode.ts';

const SAUCE = { format: 'ean_13', rawValue: '4801277000252' } as const;
/** What the decoder also sees in the bars of `SAUCE` if the bottle is held at an angle. */
const MISREAD = { format: 'upc_e', rawValue: '0180127000074' } as const;

test.each([
  ['a misread part of a code is ignored', [MISREAD, SAUCE], SAUCE.rawValue],
  ['a misread part alone is no code', [MISREAD], undefined],
  ['other UPC-E codes count', [{ format: 'upc_e', rawValue: '0012345000065' }], '0012345000065'],
  ['codes of other formats may begin with 01', [{ format: 'code_128', rawValue: '0180127000074' }], '0180127000074'],
] as const)('%s', (_, barcodes, code) => {
  expect(chooseCode([...barcodes])).toBe(code);
});
