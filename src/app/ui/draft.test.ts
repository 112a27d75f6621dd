import { expect, test } from 'vitest';
import { differences } from './draft.ts';

const saved = { name: 'Mini Mart', categories: ['Utilities', 'Rent'], fee: 10 };

test.each([
  ['typed and put back again', { name: 'Mini Mart' }, {}],
  ['a list built anew with the same entries', { categories: ['Utilities', 'Rent'] }, {}],
  ['an emptied field', { name: '', fee: 10 }, { name: '' }],
  ['a list in another order', { categories: ['Rent', 'Utilities'] }, { categories: ['Rent', 'Utilities'] }],
])('%s', (_, typed, changes) => {
  expect(differences(saved, typed)).toEqual(changes);
});
