import { expect, test } from 'vitest';
import { paymentMethodHint } from './paymentMethodHint.ts';

const cash = 'For cash, choose Cash (F10).';
const cashOrReference = `${cash} A reference number needs more digits.`;
const reference = 'Check the amount. For a reference number, choose E-Wallet (F11).';
const name = 'A reference number has digits. To sell on credit, choose Credit (F9).';

test.each([
  // Cash typed into the field for a reference number.
  ['ewallet', '48.75', cashOrReference],
  // Cashiers round to the peso.
  ['ewallet', '48', cashOrReference],
  ['ewallet', '49', cashOrReference],
  ['ewallet', '50', cashOrReference],
  ['ewallet', '95', cashOrReference],
  ['ewallet', '1000', cashOrReference],
  ['ewallet', 'flores', name],
  // Other texts are accepted, such as a reference number or its last four digits.
  ...['0250', '1050', '1100', '105', '45', '51', '3012345678901', 'x', 'AB12'].map(
    (text) => ['ewallet', text] as const,
  ),
  // Cash typed into the search for a customer. Parts of a phone number or a name are accepted.
  ['credit', '49', cash],
  ['credit', '50', cash],
  ['credit', '0917'],
  ['credit', '4501'],
  ['credit', 'Flores'],
  // Reference numbers typed into the field for cash.
  ['cash', '9137', reference],
  ['cash', '0250', reference],
  ['cash', '1050', reference],
  ...['50', '0', '0.5', '050', '48.75', '1045', '2000', '1500', '.'].map((text) => ['cash', text] as const),
  ['split', '50'],
] as const)('for ₱48.75 by %s, the text %j gets the hint %j', (method, typed, hint = undefined) => {
  expect(paymentMethodHint(method, typed, 48.75)).toBe(hint);
});
