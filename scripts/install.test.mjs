import { spawnSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test } from 'vitest';

let project;
const inProject = (name) => join(project, name);
const installedVersion = () => readFileSync(inProject('node_modules/version'), 'utf8').trim();

beforeEach(() => {
  project = mkdtempSync(join(tmpdir(), 'orvek-install-'));
  mkdirSync(inProject('scripts'));
  cpSync(fileURLToPath(new URL('install.mjs', import.meta.url)), inProject('scripts/install.mjs'));
  writeFileSync(inProject('package.json'), '{}');
});
afterEach(() => rmSync(project, { recursive: true }));

/** Starts this version with an `npm` that lays down its packages and then ends like this. */
function start(version, ending) {
  writeFileSync(inProject('package-lock.json'), version);
  const npm = `#!/bin/sh\nmkdir node_modules && cp package-lock.json node_modules/version\n${ending}\n`;
  writeFileSync(inProject('npm'), npm, { mode: 0o755 });
  const program = "import('./scripts/install.mjs').then(({ install }) => install())";
  const env = { ...process.env, PATH: project + delimiter + process.env.PATH };
  return spawnSync(process.execPath, ['-e', program], { cwd: project, env }).status;
}

test.each([
  ['without a connection', 'exit 1'],
  ['that is ended in the middle', 'kill -9 $PPID'],
])('an update %s leaves the packages of before', (_, ending) => {
  expect(start('old', 'exit 0')).toBe(0);
  expect(start('new', ending)).not.toBe(0);
  expect(installedVersion()).toBe('old');
  expect(start('old', 'exit 1')).toBe(0);
  expect(existsSync(inProject('node_modules.new'))).toBe(false);
  expect(start('new', 'exit 0')).toBe(0);
  expect(installedVersion()).toBe('new');
});
