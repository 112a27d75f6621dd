import { expect, test } from 'vitest';
import {
  stockTakeSessionsTable as sessions,
  posSettingsTable as settings,
  cashFundsTable as t,
} from '../schema/index.ts';
import { fieldChanges, mergeChange } from './fieldChanges.ts';

test('list entries without an id are all kept when two devices add to the list', () => {
  const old = [null, { amount: 1 }, { amount: 2 }];
  const { adjustments } = fieldChanges(t, { adjustments: old }, { adjustments: [...old, { id: 'a', amount: 3 }] });
  expect(mergeChange(t, 'adjustments', [...old, { id: 'b' }], adjustments!)).toEqual([
    ...old,
    { id: 'b' },
    { id: 'a', amount: 3 },
  ]);
});

test('an edited entry keeps what was edited elsewhere, unless an older app version sends it', () => {
  const wallet = { id: 'a', label: 'Counter', last4: '4821', qrCodeBase64: 'old' };
  const renamed = { id: 'a', label: 'Stall', qrCodeBase64: 'old' };
  const { ewalletAccounts } = fieldChanges(settings, { ewalletAccounts: [wallet] }, { ewalletAccounts: [renamed] });
  const sent = JSON.stringify(ewalletAccounts);
  const inOffice = [{ ...wallet, qrCodeBase64: 'new' }];
  const merged = (text: string) => mergeChange(settings, 'ewalletAccounts', inOffice, JSON.parse(text));
  expect(merged(sent)).toEqual([{ id: 'a', label: 'Stall', qrCodeBase64: 'new' }]);
  expect(merged(sent.replace('"edited"', '"unknown"'))).toEqual([renamed]);
});

const count = (qty: number, countedAt: number) => ({ qty, countedAt });

test.each([
  ['the first count of a product, made later', {}, { 1: count(8, 20) }, { 1: count(5, 10) }, { 1: count(8, 20) }],
  ['the first count of a product, made earlier', {}, { 1: count(8, 5) }, { 1: count(5, 10) }, { 1: count(5, 10) }],
  [
    'a new count of a product whose count was cleared',
    { 1: count(5, 10) },
    { 1: count(8, 20) },
    {},
    { 1: count(8, 20) },
  ],
  ['a cleared count', { 1: count(5, 10) }, {}, { 1: count(5, 10) }, {}],
  [
    'a cleared count of a product that somebody has counted again',
    { 1: count(5, 10) },
    {},
    { 1: count(8, 20) },
    { 1: count(8, 20) },
  ],
])('%s arrives at another device', (_, before, after, there, result) => {
  const { counts } = fieldChanges(sessions, { counts: before }, { counts: after });
  expect(mergeChange(sessions, 'counts', there, JSON.parse(JSON.stringify(counts)))).toEqual(result);
});
