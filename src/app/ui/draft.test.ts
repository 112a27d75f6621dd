/*
 * Checks how edits typed into a form combine with a record that others save meanwhile, on plain
 * objects without rendering a component. Edits pass through `addTyped` into a map of changed
 * fields, from which `withTyped` builds the shown values and `changesToSend` the request. The
 * cases share `opened` as the common starting point, and none of them modifies it.
 */
import { expect, test } from 'vitest';
import { addTyped, changesToSend, latestOf, typedSince, withTyped } from './draft.ts';

const opened = {
  name: 'Rice',
  price: '50',
  barcodes: 'A\nB',
  shelves: [{ branchId: 1, reorder: 5 }],
  limits: { low: 1, high: 9 },
};
type Fields = typeof opened;

/**
 * Changes are compared after this conversion, so a price typed as "50.0" equals the saved "50" and
 * is not sent.
 */
const sent = ({ price, barcodes, ...rest }: Fields) => ({
  ...rest,
  price: Number(price),
  barcodes: barcodes.split('\n'),
});

test.each<[string, Partial<Fields>, Partial<Fields>, object]>([
  ['nothing typed: nothing is sent', {}, { price: '60' }, {}],
  ['a value typed and put back again', { name: 'Rice', price: '50.0' }, { name: 'Rice 1kg' }, {}],
  ['two fields', { name: 'Red rice' }, { price: '60' }, { name: 'Red rice' }],
  ['one field: the later save wins', { price: '55' }, { price: '60' }, { price: 55 }],
  ['an emptied field', { name: '' }, {}, { name: '' }],
  ['each adds and removes a line', { barcodes: 'A\nC' }, { barcodes: 'A\nB\nD' }, { barcodes: ['A', 'C', 'D'] }],
  [
    'entries of a list: one changed here, one added by the other person',
    { shelves: [{ branchId: 1, reorder: 7 }] },
    {
      shelves: [
        { branchId: 1, reorder: 5 },
        { branchId: 2, reorder: 3 },
      ],
    },
    {
      shelves: [
        { branchId: 1, reorder: 7 },
        { branchId: 2, reorder: 3 },
      ],
    },
  ],
  [
    'an entry that the other person deleted comes back only if it was changed here',
    {
      shelves: [
        { branchId: 1, reorder: 5 },
        { branchId: 3, reorder: 1 },
      ],
    },
    { shelves: [] },
    { shelves: [{ branchId: 3, reorder: 1 }] },
  ],
  [
    'fields within a field',
    { limits: { low: 2, high: 9 } },
    { limits: { low: 1, high: 8 } },
    { limits: { low: 2, high: 8 } },
  ],
])('two people edit one record: %s', (_, mine, theirs, changes) => {
  // The edits are recorded against `opened`, before the other save is applied. So in the barcodes
  // case the merge starts from A, B and sees C for B here and D added there, which gives A, C, D.
  const typed = addTyped(opened, {}, mine);
  const latest = { ...opened, ...theirs };
  expect(changesToSend(latest, typed, sent)).toEqual(changes);
});

test('a form shows what others have saved, and never changes what somebody is typing', () => {
  let typed = addTyped(opened, {}, { price: '55', barcodes: 'A\nB\nC' });
  const latest = { ...opened, name: 'Red rice', price: '60', barcodes: 'A\nB\nD' };
  // Somebody types 500. After two keys the field has 50, the value with which the form was opened.
  for (const change of [{ price: '50' }, { barcodes: 'A\nB\nC2' }]) typed = addTyped(latest, typed, change);
  // Price 50 stays a change because it is compared with the saved 60, not with the opened 50.
  expect(withTyped(latest, typed)).toEqual({ ...latest, price: '50', barcodes: 'A\nB\nC2' });
  // The barcodes keep A, B from the first change as their base. With the newer A, B, D as base, D
  // would count as removed here.
  expect(changesToSend(latest, typed, sent)).toEqual({ price: 50, barcodes: ['A', 'B', 'C2', 'D'] });
  expect(addTyped(latest, typed, { price: '60', barcodes: latest.barcodes })).toEqual({});
});

test('what is typed while a form is saved stays, even if it is the old value', () => {
  const sent = { name: 'Red rice', price: '55', barcodes: 'A' };
  // `then` and `now` share the untouched `barcodes` entry, and `typedSince` drops a field by that
  // identity. The name has no entry in `now`, so it is restored as a change from "Red rice" to
  // "Rice".
  const then = addTyped(opened, {}, sent);
  const now = addTyped(opened, then, { name: 'Rice', price: '60' });
  const saved = { ...opened, ...sent };
  expect(withTyped(saved, typedSince(opened, now, then, sent))).toEqual({ ...saved, name: 'Rice', price: '60' });
});

test('latestOf returns the record from the list, or the opened one if the list lacks it', () => {
  const [old, current] = [
    { id: 1, name: 'old' },
    { id: 1, name: 'new' },
  ];
  expect(latestOf(old, [current])).toBe(current);
  expect(latestOf(old, undefined)).toBe(old);
  expect(latestOf(old, [])).toBe(old);
  expect(latestOf(undefined, [current])).toBeUndefined();
});
