import { expect, test } from 'vitest';
import { placeOfScan } from './scans.ts';

test.each([
  // A barcode of the shop belongs into the cart, however short it is.
  ['12345', 'other', true, 'stray'],
  ['12345', 'text', true, 'stray'],
  // Else a long code without a point is a scan, and becomes no amount.
  ['4800012345678', 'other', false, 'stray'],
  ['4800012345678', 'text', false, 'text'],
  ['4800012345678', 'scans', false, 'field'],
  // Nor the reason of a void.
  ['4800012345678', 'lines', false, 'stray'],
  ['spoilage', 'lines', false, 'field'],
  ['1234567.50', 'other', false, 'typed'],
  ['12345', 'other', false, 'typed'],
  ['two words', 'other', false, 'typed'],
] as const)('%s in a field for %s, a product: %s, is %s', (code, kind, isProduct, place) => {
  expect(placeOfScan(code, kind, isProduct)).toBe(place);
});
