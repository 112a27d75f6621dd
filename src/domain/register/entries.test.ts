import { expect, test } from 'vitest';
import { prepaidLoadFee, soundsLikeAdvance, soundsLikeEwallet } from './entries.ts';

test.each([
  ['Top up for MAYA', true],
  ['G-Cash float', true],
  ['unremitted', true],
  ['Load', true],
  ['reload of the printer', false],
  ['Bank deposit', false],
])('"%s" sounds like the e-wallet: %s', (reason, sounds) => {
  expect(soundsLikeEwallet(reason)).toBe(sounds);
});

test.each([
  ['Cash ADVANCE Ben', true],
  ['vale500 (Ana)', true],
  ['Bale', true],
  ['Flowers for Valentine, delivered to Valencia', false],
  ['Peñabale, balance of the ice', false],
])('"%s" sounds like an advance on pay: %s', (reason, sounds) => {
  expect(soundsLikeAdvance(reason)).toBe(sounds);
});

test.each([
  [0, 0],
  [100, 5],
  [100.01, 10],
])('a load of %d costs a fee of %d', (amount, fee) => {
  const fees = { prepaidLoadFeeLow: 5, prepaidLoadFeeHigh: 10, prepaidLoadBreakpoint: 100 };
  expect(prepaidLoadFee(amount, fees)).toBe(fee);
});
