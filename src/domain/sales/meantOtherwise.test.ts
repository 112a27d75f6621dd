import { expect, test } from 'vitest';
import { meantOtherwise } from './meantOtherwise.ts';

const cash = (amount: string) => `₱${amount} in cash? Choose Cash (F10).`;
const reference = (amount: string) => `₱${amount} in cash? For a reference choose E-Wallet (F11).`;
const name = 'A reference has digits. For a debt choose Credit (F9).';

test.each([
  // Cash typed into the field for a reference number.
  ['ewallet', '48.75', `${cash('48.75')} Else type more digits.`],
  // Cashiers round to the peso.
  ['ewallet', '48', `${cash('48.00')} Else type more digits.`],
  ['ewallet', '49', `${cash('49.00')} Else type more digits.`],
  ['ewallet', '50', `${cash('50.00')} Else type more digits.`],
  ['ewallet', '95', `${cash('95.00')} Else type more digits.`],
  ['ewallet', '1000', `${cash('1,000.00')} Else type more digits.`],
  ['ewallet', 'flores', name],
  // Reference numbers, whole or their last four digits, are accepted.
  ...['0250', '1050', '1100', '105', '45', '51', '3012345678901', 'x', 'AB12'].map(
    (text) => ['ewallet', text] as const,
  ),
  // Cash typed into the search for a customer. Parts of a phone number or a name are accepted.
  ['credit', '49', cash('49.00')],
  ['credit', '50', cash('50.00')],
  ['credit', '0917'],
  ['credit', '4501'],
  ['credit', 'Flores'],
  // Reference numbers typed into the field for cash.
  ['cash', '9137', reference('9,137.00')],
  ['cash', '0250', reference('250.00')],
  ['cash', '1050', reference('1,050.00')],
  ...['50', '0', '0.5', '050', '48.75', '1045', '2000', '1500', '.'].map((text) => ['cash', text] as const),
  ['split', '50'],
] as const)('for ₱48.75 by %s, %j is answered %j', (method, typed, answer = undefined) => {
  expect(meantOtherwise(method, typed, 48.75)).toBe(answer);
});
