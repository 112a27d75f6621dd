import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { TestBrowser } from '../src/server/testing.ts';

const folder = mkdtempSync(join(tmpdir(), 'orvek-operation-'));
afterAll(() => rmSync(folder, { recursive: true }));

const owner = { email: 'ana@example.com', password: 'secret1', fullName: 'Ana Reyes', businessName: 'Ana Store' };

test('a backup works while the shop is busy, and ending npm ends the server', async () => {
  const env = { ...process.env, PORT: '0', PHONE_PORT: '0', HOST: '127.0.0.1', DATA_DIR: join(folder, 'data') };
  const npm = spawn('npm', ['start', '--silent'], { env });
  let said = '';
  for await (const text of npm.stdout.iterator({ destroyOnReturn: false })) {
    said += text;
    if (said.includes('is open at')) break;
  }
  const url = /http:\S+/.exec(said)?.[0] ?? '';
  const browser = new TestBrowser(() => url);
  const { body } = await browser.post('/api/orvek/register', owner);
  await browser.post('/api/auth/login', { username: body.posAdminUsername, password: body.posAdminPassword });
  let isBusy = true;
  const writing = (async () => {
    for (let number = 0; isBusy; number++) await browser.post('/api/categories', { name: `Category ${number}` });
  })();

  const stick = join(folder, 'stick');
  mkdirSync(stick);
  // The unfinished files of two backups. Only the new one may still be in progress, so it must stay.
  const [old, young] = ['orvek-2026-12-22-220000.db.part', 'orvek-9.db.part'];
  for (const name of [old, young]) writeFileSync(join(stick, name), '');
  utimesSync(join(stick, old), 0, 0);
  const saving = spawn('npm', ['run', 'backup', '--silent', '--', stick], { env });
  expect(await once(saving, 'exit')).toEqual([0, null]);
  isBusy = false;
  await writing;
  const [name = '', ...others] = readdirSync(stick).sort();
  expect(others).toEqual([young]);
  expect(statSync(join(stick, name)).mode & 0o777).toBe(0o600);

  npm.kill();
  await once(npm, 'exit');
  const isOpen = () =>
    fetch(url).then(
      () => true,
      () => false,
    );
  await expect.poll(isOpen).toBe(false);
});
