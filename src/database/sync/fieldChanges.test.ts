import { expect, test } from 'vitest';
import { cashFundsTable as t } from '../schema/index.ts';
import { fieldChanges, mergeChange } from './fieldChanges.ts';

test('entries without a name are kept, each of them, beside what two devices add', () => {
  const old = [null, { amount: 1 }, { amount: 2 }];
  const { adjustments } = fieldChanges(t, { adjustments: old }, { adjustments: [...old, { id: 'a', amount: 3 }] });
  expect(mergeChange(t, 'adjustments', [...old, { id: 'b' }], adjustments!)).toEqual([
    ...old,
    { id: 'b' },
    { id: 'a', amount: 3 },
  ]);
});
