/*
 * Tests the time clock on the sign-in screen, mostly by typing badges at the speed of a scanner
 * while the cursor is somewhere awkward. The tests share one shop, and each creates its own staff.
 * A member of staff is signed in to get an account and a device, then signed out, so that `pageOf`
 * shows the sign-in screen instead of the till.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PASSWORD } from '../src/server/testing.ts';
import { type OpenShop, openShop, scan, scanWith, typeByHeart } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('a badge clocks in on the sign-in screen, wherever the cursor stands', async () => {
  const ana = await open.shop.signedIn('cashier', { fullName: 'Ana Reyes', barcode: 'BADGE-7' });
  await ana.post('/api/auth/logout');
  await open.shop.signedIn('cashier', { fullName: 'Ben Cruz', barcode: 'BADGE-8' });
  const page = await open.pageOf(ana, '/');
  const username = page.getByLabel('Username');
  await username.fill('an');
  await page.getByText('No clock-ins yet today.').waitFor();
  // The next person in the queue doesn't wait for the answer.
  await scan(page, 'badge-7', 'badge-8');
  await page.getByText('Welcome, Ben Cruz — clocked in at').waitFor();
  // Both scans must leave an entry, although the second came before the first was answered.
  // `count()` does not wait, so it is polled.
  await expect.poll(() => page.getByText('→ Clocked In').count()).toBe(2);
  // The scanned characters must not stay in the field that had the cursor.
  expect(await username.inputValue()).toBe('an');

  // A click beside the fields returns the focus to the time clock.
  await page.getByText('Tap your badge').click();
  // "badge-7" and its Enter are 8 keys, so the pause of 400 ms falls after the fourth, "badg".
  // Both halves must still be read as one badge.
  await scanWith({ msHeldUp: 400 }, page, 'badge-7');
  await page.getByText('Ana Reyes is already clocked in').waitFor();
  await scan(page, 'nobody');
  await page.getByText('Badge not recognized').waitFor();
  await page.context().setOffline(true);
  await scan(page, 'badge-7');
  await page.getByText('Time clock not available').waitFor();
});

test('the time clock plays tones if its answer needs attention, but not for the daily question after lunch', async () => {
  const ana = await open.shop.signedIn('cashier');
  await ana.post('/api/auth/logout');
  const page = await open.pageOf(ana, '/');
  await page.getByText('Tap your badge').waitFor();
  // Records each tone in an array that stays in the page, and then plays it as usual. The handle
  // lets the test read the array later; loading the page again would lose both.
  const played = await page.evaluateHandle(() => {
    const tones: OscillatorNode[] = [];
    const { start } = OscillatorNode.prototype;
    OscillatorNode.prototype.start = function (at) {
      tones.push(this);
      start.call(this, at);
    };
    return tones;
  });
  // The route reads this variable when a request arrives, so each round of the loop sets the
  // answer to its own scan.
  let answer = {};
  await page.route('**/api/attendance-scan', (route) =>
    route.fulfill({ json: { ...answer, user: { id: 1, fullName: 'Ana' }, clockTime: '2026-12-23T00:05:00.000Z' } }),
  );
  // The last column is the total so far, because the array is not emptied between rounds: 0, still
  // 0, then 2 from the last answer alone.
  for (const [title, result, tones] of [
    ['Welcome', { action: 'clock_in' }, 0],
    ['Back from your break? Scan again', { action: 'clock_out', isWholeDuty: false, isBackFromBreak: true }, 0],
    ['Just arrived? Scan again', { action: 'clock_out', isWholeDuty: false }, 2],
  ] as const) {
    answer = result;
    await scan(page, 'badge-7');
    await page.getByText(title).waitFor();
    // The title is compared along with the number so that a failure names its case.
    expect([title, await played.evaluate(({ length }) => length)]).toEqual([title, tones]);
  }
});

test('a scan can give somebody a new badge, and a password that is typed fast is not taken for a badge', async () => {
  const lina = await open.shop.signedIn('cashier', { fullName: 'Lina Ramos', barcode: 'BADGE-9' });
  const page = await open.pageOf(await open.shop.signedIn(), '/users');
  await page.getByRole('row', { name: 'Lina Ramos' }).getByRole('button', { name: 'Edit' }).click();
  await page.getByLabel('Time-Clock Barcode').click();
  // The Enter of the scanner must not close the dialog, because Update is still to be clicked.
  await scan(page, 'badge-10');
  await page.getByRole('button', { name: 'Update' }).click();
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  await lina.post('/api/auth/logout');
  const till = await open.pageOf(lina, '/');
  await till.getByLabel('Username').fill(lina.user.username);
  const password = till.getByLabel('Password', { exact: true });
  await password.focus();
  await scan(till, 'badge-10');
  await till.getByText('Welcome, Lina Ramos — clocked in at').waitFor();
  // The badge was typed into the focused password field, and has to be gone before the real
  // password follows.
  expect(await password.inputValue()).toBe('');
  // These keys are 40 ms apart, against 5 ms for a scan. The last one is Enter, which signs in, so
  // the till opens only if the whole password stayed in the field.
  await typeByHeart(till, PASSWORD);
  await till.getByText('Cart is empty').waitFor();
});
