import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { TestBrowser } from './testing.ts';

const dataDir = mkdtempSync(join(tmpdir(), 'orvek-main-'));
const started: ChildProcess[] = [];
afterAll(() => {
  for (const server of started) server.kill('SIGKILL');
});

/** Starts the real process, and returns its first output. */
async function start(
  port: string,
  ...options: string[]
): Promise<{ server: ChildProcess; output: string; url: string }> {
  const env = { ...process.env, PORT: port, PHONE_PORT: '0', HOST: '127.0.0.1', DATA_DIR: dataDir, TZ: 'UTC' };
  const server = spawn(process.execPath, ['--import', 'tsx', ...options, 'src/server/main.ts'], { env });
  started.push(server);
  const said = await Promise.race([once(server.stdout, 'data'), once(server.stderr, 'data')]);
  const output = String(said[0]);
  return { server, output, url: /http:\S+/.exec(output)?.[0] ?? '' };
}

test('answered changes survive kill -9, and a second start does not disturb the first', async () => {
  const first = await start('0');
  const browser = new TestBrowser(() => first.url);
  const owner = { email: 'ana@example.com', password: 'secret1', fullName: 'Ana Reyes', businessName: 'Ana Store' };
  const { body } = await browser.post('/api/orvek/register', owner);
  await browser.post('/api/auth/login', { username: body.posAdminUsername, password: body.posAdminPassword });
  const { port } = new URL(first.url);
  const second = await start(port);
  expect(second.output).toBe(
    `Port ${port} is already in use. Stop the program that uses it, or set PORT to another port.\n`,
  );
  expect(await once(second.server, 'exit')).toEqual([1, null]);
  const elsewhere = await start('0');
  expect(elsewhere.output).toMatch(/^Another Orvek is using this data folder/);
  expect(await once(elsewhere.server, 'exit')).toEqual([1, null]);

  // The terminal is closed, and then the server has something to log.
  first.server.stdout!.destroy();
  first.server.stderr!.destroy();
  await browser.post('/api/cash-funds/open', { openAmount: 0, deviceId: browser.deviceId });
  const items = [{ productName: 'Ice', unitPrice: 5, quantity: 1, subtotal: 5 }];
  expect((await browser.post('/api/orders', { items, total: 5 })).status).toBe(201);
  expect((await browser.post('/api/categories', { name: 'Drinks' })).status).toBe(201);
  first.server.kill('SIGKILL');
  await once(first.server, 'exit');

  const again = await start(port);
  expect((await browser.get('/api/categories')).body).toMatchObject([{ name: 'Drinks' }]);
  expect((await browser.get('/api/orvek/me')).body.id).toBe(2);
  again.server.kill('SIGTERM');
  // Windows has no signals, so it ends the process at once.
  expect(await once(again.server, 'exit')).toEqual(process.platform === 'win32' ? [null, 'SIGTERM'] : [0, null]);
});

test('the shop opens only once the clock of a computer that starts in 2020 is corrected', async () => {
  const clock = `const { now } = Date;
    Date.now = () => Date.UTC(2020, 0, 1);
    process.stdin.once('data', () => { Date.now = now; });`;
  const { server, output } = await start('0', '--import', `data:text/javascript,${encodeURIComponent(clock)}`);
  expect(output).toBe('The clock of this computer says Jan 1, 2020, 8:00 AM. Set it right, and Orvek opens.\n');
  const opened = once(server.stdout!, 'data');
  server.stdin!.write('corrected');
  expect(String(await opened)).toMatch(/^Orvek is open at http/);
});
