import { expect, test } from 'vitest';
import { meantOtherwise } from './meantOtherwise.ts';

const cash = (amount: string) => `₱${amount} in cash? Choose Cash (F10).`;
const reference = (amount: string) => `₱${amount} in cash? For a reference choose E-Wallet (F11).`;
const name = 'A reference has digits. For a debt choose Credit (F9).';

test.each([
  // Money where a reference is asked for.
  ['ewallet', '48.75', `${cash('48.75')} Else type more digits.`],
  // A till rounds to the peso.
  ['ewallet', '48', `${cash('48.00')} Else type more digits.`],
  ['ewallet', '49', `${cash('49.00')} Else type more digits.`],
  ['ewallet', '50', `${cash('50.00')} Else type more digits.`],
  ['ewallet', '95', `${cash('95.00')} Else type more digits.`],
  ['ewallet', '1000', `${cash('1,000.00')} Else type more digits.`],
  ['ewallet', 'flores', name],
  // References: the last four digits, also where they are an odd amount, and whole ones.
  ...['0250', '1050', '1100', '105', '45', '51', '3012345678901', 'x', 'AB12'].map(
    (text) => ['ewallet', text] as const,
  ),
  // Money where a customer is looked for, by a part of their number or their name.
  ['credit', '49', cash('49.00')],
  ['credit', '50', cash('50.00')],
  ['credit', '0917'],
  ['credit', '4501'],
  ['credit', 'Flores'],
  // References where the cash is.
  ['cash', '9137', reference('9,137.00')],
  ['cash', '0250', reference('250.00')],
  ['cash', '1050', reference('1,050.00')],
  ...['50', '0', '0.5', '050', '48.75', '1045', '2000', '1500', '.'].map((text) => ['cash', text] as const),
  ['split', '50'],
] as const)('for ₱48.75 by %s, %j is answered %j', (method, typed, answer = undefined) => {
  expect(meantOtherwise(method, typed, 48.75)).toBe(answer);
});
