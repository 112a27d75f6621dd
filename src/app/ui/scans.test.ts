import { expect, test } from 'vitest';
import { placeOfScan } from './scans.ts';

const known = { isKnown: true };
const byHand = { isByHand: true };
const wanted = { isKnown: true, isWanted: true };

test.each([
  // A long number without a decimal point is a scan, and must not become an amount.
  ['4800012345678', 'other', {}, 'stray'],
  ['4800012345678', 'text', {}, 'text'],
  ['4800012345678', 'search', {}, 'field'],
  ['1234567.50', 'other', {}, 'typed'],
  ['12345', 'other', {}, 'typed'],
  ['two words', 'other', {}, 'typed'],
  // The QR code on the counter must not pay a sale by its Enter.
  ['5912ALING NENA 6304A13F', 'text', {}, 'text'],
  ['5912ALING NENA 6304A13F', 'other', {}, 'stray'],
  ['5912ALING NENA 6304A13F', 'text', byHand, 'text'],
  // A password manager types as fast as a scanner.
  ['aling nena pays friday', 'password', {}, 'typed'],
  // A scan must not become the reason of a void.
  ['4800012345678', 'lines', {}, 'stray'],
  ['spoilage', 'lines', {}, 'typed'],
  // A short number is a scan if the shop has such a barcode. A text field keeps it, because people type such numbers,
  // too.
  ['123', 'other', known, 'stray'],
  ['123', 'lines', known, 'stray'],
  ['123', 'text', known, 'text'],
  ['123', 'other', { ...wanted, isByHand: true }, 'typed'],
  // A code that the screen wants is taken out of a text field.
  ['123', 'text', wanted, 'stray'],
  ['123', 'scans', wanted, 'field'],
  // A field for new barcodes also takes a short one that the shop doesn't know.
  ['123', 'codes', {}, 'field'],
  // People type passwords and names as fast as a scanner, but not amounts or barcodes.
  ['hal', 'scans', byHand, 'typed'],
  ['noodles', 'scans', byHand, 'typed'],
  ['cashier1', 'text', { ...byHand, isWanted: true }, 'typed'],
  ['123456', 'password', { ...byHand, isWanted: true }, 'typed'],
  ['123456', 'other', byHand, 'stray'],
  ['4800012345678', 'scans', byHand, 'field'],
  // The end of a barcode that the radio link interrupted must not confirm a dialog.
  ['6000028', 'text', { isAmidTyping: true }, 'text'],
  // A badge clocks in, wherever the cursor stands.
  ['STAFF-A4F2K9', 'password', { isWanted: true }, 'stray'],
] as const)('the text %s in a field of kind "%s" (%o) is treated as "%s"', (code, kind, is, place) => {
  expect(placeOfScan(code, kind, is)).toBe(place);
});
