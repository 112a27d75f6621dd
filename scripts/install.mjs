import { spawnSync } from 'node:child_process';
import { copyFileSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { replaceFolder, root } from './folders.mjs';

const packages = `${root}node_modules`;
/** Beside complete packages: the lock file that they are of. */
const installedLock = '/.installed-lock';

/** Installs the packages on a fresh clone, and again when the lock file has changed. */
export function install() {
  endUnless0(tryInstall());
}

/** Answers 0 when all went well. Else the packages of before are still there, also when this is ended in the middle. */
export function tryInstall() {
  const lock = readFileSync(`${root}package-lock.json`, 'utf8');
  const isCurrent = () => isInstalled() && readFileSync(packages + installedLock, 'utf8') === lock;
  return replaceFolder('node_modules', isCurrent, (workshop) => {
    console.log('Installing packages …');
    for (const file of ['package.json', 'package-lock.json']) copyFileSync(root + file, `${workshop}/${file}`);
    // Who has no connection shall not wait for minutes to hear of it.
    const options = ['--no-audit', '--no-fund', '--loglevel=error', '--fetch-retry-mintimeout=1000'];
    const status = run('npm', ['ci', ...options], workshop);
    if (status === 0) writeFileSync(`${workshop}/node_modules${installedLock}`, lock);
    else console.error('The packages could not be installed. Check the internet connection, then start Orvek again.');
    return status;
  });
}

/** Whether there are packages, be they of this version or of the one before. */
export const isInstalled = () => existsSync(packages + installedLock);

/** Runs a program. Answers 0 when all went well. */
function run(program, args, cwd = root) {
  const { status, error } = spawnSync(program, args, {
    cwd,
    // With it `npm` would leave out what builds the page, and a test would have it built for developers.
    env: { ...process.env, NODE_ENV: undefined },
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (error) console.error(`${program} could not be started: ${error.message}`);
  return status ?? 1;
}

const tools = {
  biome: '@biomejs/biome/bin/biome',
  knip: 'knip/bin/knip.js',
  tsc: 'typescript/bin/tsc',
  tsx: 'tsx/dist/cli.mjs',
  vite: 'vite/bin/vite.js',
  vitest: 'vitest/vitest.mjs',
};

/** Runs a tool that the project has installed, and ends this program when that fails. */
export function tool(name, ...args) {
  endUnless0(tryTool(name, ...args));
}

export function tryTool(name, ...args) {
  return run(process.execPath, [`${packages}/${tools[name]}`, ...args]);
}

export function endUnless0(status) {
  if (status !== 0) process.exit(status);
}
