import { expect, test } from 'vitest';
import { placeOfScan } from './scans.ts';

const known = { isKnown: true };
const byHand = { isByHand: true };
const wanted = { isKnown: true, isWanted: true };

test.each([
  // A long code without a point is a scan, and becomes no amount.
  ['4800012345678', 'other', {}, 'stray'],
  ['4800012345678', 'text', {}, 'text'],
  ['4800012345678', 'search', {}, 'field'],
  ['1234567.50', 'other', {}, 'typed'],
  ['12345', 'other', {}, 'typed'],
  ['two words', 'other', {}, 'typed'],
  // Nor the reason of a void.
  ['4800012345678', 'lines', {}, 'stray'],
  ['spoilage', 'lines', {}, 'typed'],
  // The shop knows its barcodes, however short they are; but people type such numbers, too.
  ['123', 'other', known, 'stray'],
  ['123', 'lines', known, 'stray'],
  ['123', 'text', known, 'text'],
  ['123', 'other', { ...wanted, isByHand: true }, 'typed'],
  // What the screen itself wants is not left in a text.
  ['123', 'text', wanted, 'stray'],
  ['123', 'scans', wanted, 'field'],
  // A new barcode is known to nobody.
  ['123', 'codes', {}, 'field'],
  // People type their passwords and names as fast, but not numbers.
  ['hal', 'scans', byHand, 'typed'],
  ['noodles', 'scans', byHand, 'typed'],
  ['cashier1', 'text', { ...byHand, isWanted: true }, 'typed'],
  ['123456', 'password', { ...byHand, isWanted: true }, 'typed'],
  ['123456', 'other', byHand, 'stray'],
  ['4800012345678', 'scans', byHand, 'field'],
  // The end of a barcode whose radio link stumbled confirms no dialog.
  ['6000028', 'text', { isAmidTyping: true }, 'text'],
  // A badge clocks in, wherever the cursor stands.
  ['STAFF-A4F2K9', 'password', { isWanted: true }, 'stray'],
] as const)('%s in a field for %s, %o, is %s', (code, kind, is, place) => {
  expect(placeOfScan(code, kind, is)).toBe(place);
});
