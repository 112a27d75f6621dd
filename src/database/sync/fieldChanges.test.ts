import { expect, test } from 'vitest';
import { stockTakeSessionsTable as sessions, cashFundsTable as t } from '../schema/index.ts';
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

const count = (qty: number, countedAt: number) => ({ qty, countedAt });

test.each([
  ['the first count of a product, made later', {}, { 1: count(8, 20) }, { 1: count(5, 10) }, { 1: count(8, 20) }],
  ['the first count of a product, made earlier', {}, { 1: count(8, 5) }, { 1: count(5, 10) }, { 1: count(5, 10) }],
  ['a new count of what was cleared', { 1: count(5, 10) }, { 1: count(8, 20) }, {}, { 1: count(8, 20) }],
  ['a cleared count', { 1: count(5, 10) }, {}, { 1: count(5, 10) }, {}],
  ['a cleared count that was made anew', { 1: count(5, 10) }, {}, { 1: count(8, 20) }, { 1: count(8, 20) }],
])('%s arrives at another device', (_, before, after, there, result) => {
  const { counts } = fieldChanges(sessions, { counts: before }, { counts: after });
  expect(mergeChange(sessions, 'counts', there, JSON.parse(JSON.stringify(counts)))).toEqual(result);
});
