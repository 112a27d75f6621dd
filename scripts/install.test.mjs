/*
 * Tests that installing, building and starting survive failures, kills and programs running at
 * once. Each test gets a temporary project with a copy of these scripts, and runs them there in
 * separate processes, so that a kill or an exit does not end the test itself. A fake npm, a
 * replaced file function or a fake build tool causes the fault. The tests then look at the exit
 * status, at the folders left behind and at the messages.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test } from 'vitest';

let project;
const inProject = (name) => join(project, name);
const installedVersion = () => readFileSync(inProject('node_modules/version'), 'utf8').trim();

beforeEach(() => {
  project = mkdtempSync(join(tmpdir(), 'orvek-install-'));
  // The scripts take the folder above their own as the project, so the copy works on the temporary
  // project and leaves the real one alone.
  cpSync(fileURLToPath(new URL('.', import.meta.url)), inProject('scripts'), { recursive: true });
  writeFileSync(inProject('package.json'), '{}');
});
afterEach(() => rmSync(project, { recursive: true }));

/** Installs this version with a fake `npm` that writes the packages, then runs `ending`. Returns the exit status. */
async function start(version, ending) {
  writeFileSync(inProject('package-lock.json'), version);
  // The script runs in the temporary folder of the install, where the lock file was copied. The
  // packages are therefore already written when `ending` fails, and only the replacing of the old
  // ones is still to come.
  const npm = `#!/bin/sh\nmkdir node_modules && cp package-lock.json node_modules/version\n${ending}\n`;
  writeFileSync(inProject('npm'), npm, { mode: 0o755 });
  const program = "import('./scripts/install.mjs').then(({ install }) => install())";
  // The project comes first in PATH, so its fake is found before the real npm.
  const env = { ...process.env, PATH: project + delimiter + process.env.PATH };
  const [status, signal] = await once(spawn(process.execPath, ['-e', program], { cwd: project, env }), 'exit');
  // A killed program has no status but a signal, such as SIGKILL, which is not 0 either.
  return signal ?? status;
}

// The parent process of the fake npm is the program that installs, so the second case kills that
// program before it can clean up.
test.each([
  ['without a connection', 'exit 1'],
  ['that is ended in the middle', 'kill -9 $PPID'],
])('an update %s leaves the previous packages in place', async (_, ending) => {
  expect(await start('old', 'exit 0')).toBe(0);
  expect(await start('new', ending)).not.toBe(0);
  expect(installedVersion()).toBe('old');
  // The lock file is back to the installed version, so npm is not run and its `exit 1` has no
  // effect. This start also removes the temporary folder that a killed update left.
  expect(await start('old', 'exit 1')).toBe(0);
  expect(readdirSync(project).filter((name) => name.includes('.new-'))).toEqual([]);
  expect(await start('new', 'exit 0')).toBe(0);
  expect(installedVersion()).toBe('new');
});

test('two programs that start at once on a fresh clone do not disturb each other', async () => {
  // The pause makes both installs overlap. The check after it fails if the other program has
  // deleted this one's temporary folder in the meantime.
  const isSlow = 'sleep 0.5 && test -e node_modules/version';
  expect(await Promise.all([start('new', isSlow), start('new', isSlow)])).toEqual([0, 0]);
  expect(installedVersion()).toBe('new');
});

// EPERM counts as a folder in use and is retried for up to 60 seconds, so a refusal of 1.5 seconds
// is outlasted. ENOSPC is given up after one second, with status 1.
test.each([
  ['waits for a virus scanner that reads the new files', 'EPERM', 1500, 0, ['new']],
  ['keeps the old folder if the new one can never be moved', 'ENOSPC', Infinity, 1, ['old']],
])('an update on Windows %s', async (_, code, refusedMs, status, content) => {
  mkdirSync(inProject('packages/old'), { recursive: true });
  // Only moving the new folder into place is refused. The old folder can still be moved away and
  // back, which the second case needs to restore it. `syncBuiltinESMExports` passes the replaced
  // function on to modules that import `renameSync` by name.
  const program = `
    import fs from 'node:fs';
    import { syncBuiltinESMExports } from 'node:module';
    import { replaceFolder } from './scripts/folders.mjs';
    Object.defineProperty(process, 'platform', { value: 'win32' });
    const { renameSync } = fs;
    const end = Date.now() + ${refusedMs};
    fs.renameSync = (from, to) => {
      if (from.includes('.new-') && !from.endsWith('old') && Date.now() < end) throw { code: '${code}' };
      renameSync(from, to);
    };
    syncBuiltinESMExports();
    const status = replaceFolder('packages', () => false, (workshop) => {
      fs.mkdirSync(workshop + '/packages/new', { recursive: true });
      return 0;
    });
    process.exit(status);`;
  const update = spawn(process.execPath, ['--input-type=module', '-e', program], { cwd: project, stdio: 'ignore' });
  expect(await once(update, 'exit')).toEqual([status, null]);
  expect(readdirSync(inProject('packages'))).toEqual(content);
  expect(readdirSync(project).filter((name) => name.includes('.new-'))).toEqual([]);
});

test('packages that another system has installed are installed again', async () => {
  expect(await start('same', 'exit 0')).toBe(0);
  const lock = inProject('node_modules/.installed-lock');
  // The lock begins with the system's name, so this makes the packages look like those of Windows.
  writeFileSync(lock, readFileSync(lock, 'utf8').replace(process.platform, 'win32'));
  // Status 3 can only come from the fake npm, so it proves that the install was not skipped.
  expect(await start('same', 'exit 3')).toBe(3);
});

// The first fault is in the fake Vite, which kills itself. The second stops the build earlier,
// when its temporary folder is to be created.
test.each([
  ['if the system kills a build', '', /too little free memory: /],
  [
    "if it can't write into its folder",
    `import fs from 'node:fs';
    import { syncBuiltinESMExports } from 'node:module';
    fs.mkdirSync = () => { throw new Error('EACCES: permission denied'); };
    syncBuiltinESMExports();`,
    /^Orvek's folder could not be updated: EACCES: permission denied\n/,
  ],
])('the shop opens with the previous version %s', async (_, fault, reason) => {
  // The lock matches this system, so the install is skipped and only the build can fail.
  const files = {
    'package-lock.json': 'new',
    'node_modules/.installed-lock': `${process.platform} ${process.arch}\nnew`,
    'node_modules/vite/bin/vite.js': "process.kill(process.pid, 'SIGKILL')",
    'dist/built': '',
    'dist/server/main.js': "console.log('The version before is open.')",
  };
  const sources = ['index.html', 'vite.config.ts', 'vite.phone.config.ts', 'vite.server.config.ts'];
  for (const folder of ['src', 'public']) mkdirSync(inProject(folder));
  // The sources are written after `dist/built`, so the stamp is not newer than they are and the
  // start has to try a build.
  for (const [path, content] of [...Object.entries(files), ...sources.map((path) => [path, ''])]) {
    mkdirSync(dirname(inProject(path)), { recursive: true });
    writeFileSync(inProject(path), content);
  }
  // Node runs this module before the start script, so the function is replaced before anything
  // uses it. Without a fault the module is empty.
  const options = ['--import', `data:text/javascript,${encodeURIComponent(fault)}`];
  const shop = spawn(process.execPath, [...options, 'scripts/start.mjs'], { cwd: project });
  // Both outputs are read until they end.
  const [said, complained] = await Promise.all([text(shop.stdout), text(shop.stderr)]);
  expect(said).toContain('The version before is open.');
  expect(complained).toMatch(reason);
  expect(complained).toMatch(/\nUntil then, Orvek runs the previous version\.\n$/);
});
