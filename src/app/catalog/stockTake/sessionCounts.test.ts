/*
 * Exercises SessionCounts with fake timers against a simulated server. `stored` holds the server's
 * counts: the save callback records each form in `sent`, waits for `answer` and only then changes
 * `stored`, while the keep callback puts the device's copy of the unsaved counts into `kept`. Each
 * test begins with a fresh instance that has read one saved count, 4 for product 1.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StockTakeCountsForm, StockTakeSession } from '../../../domain/catalog/stockTakes.ts';
import { COUNT_SAVE_DEBOUNCE_MS, SessionCounts } from './sessionCounts.ts';

let stored: Record<string, { qty: number; countedAt?: number; isCorrected?: true }>;
let sent: StockTakeCountsForm[];
/**
 * Runs after a form has arrived and before it is stored, so a test can make a save fail or hang by
 * replacing this first.
 */
let answer: () => Promise<unknown>;
let kept: unknown;
let counts: SessionCounts;

/**
 * Copies `stored`, so later changes to it reach the counts only through a save or another read().
 */
const session = (status = 'open') => ({ status, counts: { ...stored } }) as unknown as StockTakeSession;
const quiet = () => vi.advanceTimersByTimeAsync(COUNT_SAVE_DEBOUNCE_MS);

beforeEach(() => {
  vi.useFakeTimers();
  stored = { 1: { qty: 4 } };
  sent = [];
  answer = async () => {};
  counts = open();
});
function open() {
  const counts = new SessionCounts(
    async (form) => {
      sent.push(form);
      await answer();
      for (const [id, qty] of Object.entries(form.counts)) stored[id] = { qty, countedAt: Date.now() };
      for (const id of form.removed ?? []) delete stored[id];
      // Only the form's products go back, as the constructor demands of `save`, so the tests also
      // cover merging them into the other saved counts.
      const saved = Object.keys(form.counts).map((id) => [id, stored[id]]);
      return { ...session(), counts: Object.fromEntries(saved) };
    },
    (typed) => {
      // The JSON round trip takes a snapshot and drops an undefined `count`. A cleared field is
      // thus kept as its time alone, and restore() must still treat it as a removal.
      kept = JSON.parse(JSON.stringify(typed));
    },
  );
  counts.read(session());
  return counts;
}
afterEach(() => vi.useRealTimers());

test('counts typed quickly are sent in one request', async () => {
  counts.type(2, 5);
  counts.type(2, 7);
  counts.type(1, undefined);
  expect([counts.of(1), counts.of(2)]).toEqual([undefined, 7]);
  await quiet();
  expect(sent).toEqual([{ counts: { 2: 7 }, countedAgo: { 2: COUNT_SAVE_DEBOUNCE_MS }, removed: [1] }]);
  expect([counts.isSaved, counts.of(1), counts.of(2)]).toEqual([true, undefined, 7]);
});

test('flush() rejects if a count cannot be saved, and the count is sent again with the next one', async () => {
  answer = () => Promise.reject(new Error('The disk is full.'));
  counts.type(2, 7);
  await expect(counts.flush()).rejects.toThrow();
  expect([counts.error, counts.isSaved, counts.of(2)]).toEqual(['The disk is full.', false, 7]);
  answer = async () => {};
  // The failed count of product 2 is still unsaved, so the next form carries both products.
  counts.type(3, 1);
  await quiet();
  expect(sent.at(-1)?.counts).toEqual({ 2: 7, 3: 1 });
  expect([counts.error, counts.isSaved]).toEqual(['', true]);
});

test('a count typed during a save is sent after it and stays on the screen', async () => {
  let finish = () => {};
  answer = () => new Promise<void>((resolve) => (finish = resolve));
  counts.type(2, 5);
  await quiet();
  counts.type(2, 6);
  // This save queues behind the hanging one, so `sent` still has one form until finish() is
  // called.
  const saved = counts.flush();
  expect(sent).toHaveLength(1);
  // The first save already waits on the old promise. Replacing `answer` now keeps the second one
  // from hanging too.
  answer = async () => {};
  finish();
  await saved;
  expect(sent.map(({ counts }) => counts[2])).toEqual([5, 6]);
  expect(counts.of(2)).toBe(6);
});

test('counts of other people replace an unsaved count only once the session is closed', () => {
  counts.type(2, 5);
  stored = { 1: { qty: 9 }, 2: { qty: 8 } };
  counts.read(session());
  expect([counts.of(1), counts.of(2)]).toEqual([9, 5]);
  counts.read(session('committed'));
  expect(counts.of(2)).toBe(8);
});

test('after a stock correction a product has to be counted again, even if the number stays the same', async () => {
  stored = { 1: { qty: 4, isCorrected: true } };
  counts.read(session());
  expect([counts.of(1), counts.isCorrected(1)]).toEqual([undefined, true]);
  // Typing the same 4 still creates an unsaved entry, which hides the correction and causes a
  // save.
  counts.type(1, 4);
  await quiet();
  expect([counts.of(1), counts.isCorrected(1), sent.length]).toEqual([4, false, 1]);
});

test.each([
  [
    'keeps a recount that was not saved yet, with its time',
    true,
    [{ counts: { 1: 4 }, countedAgo: { 1: 600 + COUNT_SAVE_DEBOUNCE_MS }, removed: [] }],
  ],
  ['does not send a saved count again', false, []],
])('a barcode scanned into the field of a count %s', async (_, isRecounted, expected) => {
  if (isRecounted) counts.type(1, 4);
  // 600 ms is shorter than the save delay, so the recount is still unsent when the scan starts.
  // The scan restarts the delay, so the recount is 600 + 800 = 1400 ms old when it is sent.
  await vi.advanceTimersByTimeAsync(600);
  for (const digits of [4, 48, 480]) counts.type(1, digits);
  counts.putBack(1, 4);
  await quiet();
  expect([sent, counts.of(1), counts.isSaved]).toEqual([expected, 4, true]);
});

test('unsaved counts of a closed page are restored, unless the product was counted again since', async () => {
  counts.type(1, undefined);
  counts.type(2, 5);
  counts.type(3, 6);
  // The server's count is 1 ms newer than the typed one, so restore() skips product 3 and 7 stays.
  stored[3] = { qty: 7, countedAt: Date.now() + 1 };
  const next = open();
  next.restore(kept);
  expect([1, 2, 3].map(next.of)).toEqual([undefined, 5, 7]);
  await next.flush();
  expect([sent, kept]).toEqual([[{ counts: { 2: 5 }, countedAgo: { 2: 0 }, removed: [1] }], []]);
});
