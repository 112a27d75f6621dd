import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenShop, openShop } from './support.ts';

let open: OpenShop;
beforeAll(async () => {
  open = await openShop();
});
afterAll(() => open.close());

test('a desktop terminal lists stuck changes, retries them, and compares its data with the cloud', async () => {
  const { page, server } = await openDesktop();
  await page.getByRole('button', { name: '2 stuck' }).click();
  const panel = page.getByRole('dialog', { name: 'Sync queue' });
  // The page derives this sentence from the entry's lastError, STALE_TOMBSTONED.
  await panel.getByText('This record was deleted on the cloud — this change is safe to discard.').waitFor();

  await panel.getByRole('button', { name: 'Push All' }).click();
  await page.getByRole('dialog', { name: 'Push all 2 failed + dead entries?' }).waitFor();
  await page.keyboard.press('Enter');
  await panel.getByText('Re-queued 2 entries for retry.').waitFor();
  await panel.getByRole('tab', { name: 'Dead (0)' }).waitFor();

  await panel.getByRole('button', { name: 'Pull from cloud now' }).click();
  await panel.getByText('pull-now 500').waitFor();
  await panel.getByRole('button', { name: 'Verify Sync' }).click();
  await panel.getByText('Investigate: 1 mismatch.').waitFor();
  // The local side of the compared row: 7 orders with a sum of 120.5.
  await panel.getByRole('cell', { name: '7 / ₱120.50' }).waitFor();
  expect(server.asked).toContain('POST /api/sync/entries/retry-all');
});

test('a desktop terminal that has stopped syncing asks for a new sign-in to the account', async () => {
  const { page, server } = await openDesktop({ workerRunning: false });
  const prompt = page.getByRole('dialog', { name: 'Cloud sync is paused' });
  await prompt.getByRole('button', { name: 'Sign In with Orvek' }).click();
  await prompt.getByText('Enter your Orvek Account email and password.').waitFor();
  await prompt.getByLabel('Email Address').fill('owner2@example.com');
  await prompt.getByLabel('Password', { exact: true }).fill('secret1');
  await page.keyboard.press('Enter');
  // The prompt goes away because the login sets isRunning, which the status then reports as a
  // running worker.
  await prompt.waitFor({ state: 'detached' });
  expect(server.asked).toContain('POST /api/orvek/login');
});

/** The page as the desktop shell shows it, with a stand-in for the sync of the shell's own server. */
async function openDesktop({ workerRunning = true } = {}) {
  const page = await open.newPage();
  const owner = await open.shop.signedIn();
  // The cookie has the form name=value. Only the first two pieces are used, so the value must not
  // contain an equals sign itself.
  const [name = '', value = ''] = owner.cookie.split('=');
  await page.context().addCookies([{ name, value, url: open.shop.url }]);
  const shell = { apiBaseUrl: open.shop.url, mode: 'offline', deviceId: owner.deviceId };
  // An init script runs before the page's own scripts, also after a reload, so the app finds the
  // shell's settings as soon as it starts.
  await page.addInitScript(`globalThis.orvekDesktop = ${JSON.stringify(shell)}`);
  // The routes have to be in place before the page loads, or its first status call would go to the
  // real shop.
  const server = await standInFor(page, workerRunning);
  await page.goto('/');
  return { page, server };
}

async function standInFor(page: Page, isRunning: boolean) {
  const stuck = { id: 1, tableName: 'products', op: 'update', attempts: 9, syncId: '0a1b2c3d-4e5f' };
  const server = { asked: [] as string[], isRunning, dead: [{ ...stuck, lastError: 'STALE_TOMBSTONED' }] };
  // Maps method and path to an answer. These are functions, so that a call sees the current state
  // and can change it. An object is sent as JSON, and a number becomes the status of a failed
  // call.
  const answers: Record<string, () => object | number> = {
    'GET /api/sync/status': () => ({
      available: true,
      counts: { pending: 0, syncing: 0, failed: server.dead.length, dead: server.dead.length },
      targetUrl: 'https://cloud.example.com',
      pull: { workerRunning: server.isRunning, nextMode: 'delta' },
    }),
    'GET /api/sync/entries': () => server.dead,
    'POST /api/sync/entries/retry-all': () => {
      server.dead = [];
      return { retried: 2 };
    },
    'POST /api/sync/pull-now': () => 500,
    'GET /api/sync/reconcile': () => ({
      summary: { in_sync: 0, local_ahead: 0, cloud_ahead: 0, mismatch: 1, cloud_unreachable: 0 },
      rows: [
        {
          table: 'orders',
          local: { count: 7, sum: 120.5 },
          cloud: { count: 6, sum: 90 },
          delta: 1,
          verdict: 'mismatch',
        },
      ],
    }),
    'POST /api/orvek/login': () => {
      server.isRunning = true;
      return { ok: true };
    },
  };
  await page.route(/\/api\/(sync|orvek\/login)/, (route) => {
    // Leaves out the query string, so a call with parameters still finds its answer.
    const call = `${route.request().method()} ${new URL(route.request().url()).pathname}`;
    server.asked.push(call);
    // A sync call that isn't in the table gets 404.
    const answer = answers[call]?.() ?? 404;
    return typeof answer === 'number' ? route.fulfill({ status: answer, body: 'no' }) : route.fulfill({ json: answer });
  });
  return server;
}
