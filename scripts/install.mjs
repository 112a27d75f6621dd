import { spawnSync } from 'node:child_process';
import { copyFileSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { replaceFolder, root } from './folders.mjs';

const packages = `${root}node_modules`;
/** The system and the lock file for which the packages were installed. Missing until they are complete. */
const installedLock = '/.installed-lock';

/** Installs the packages on a fresh clone, and again when the lock file has changed. */
export function install() {
  exitOnFailure(tryInstall());
}

/** Installs like `install`. Returns 0 on success. After a failure, even a kill, the previous packages still work. */
export function tryInstall() {
  // Some packages are programs of one system, so a folder that was copied to another one needs them again.
  const lock = `${process.platform} ${process.arch}\n${readFileSync(`${root}package-lock.json`, 'utf8')}`;
  const isCurrent = () => isInstalled() && readFileSync(packages + installedLock, 'utf8') === lock;
  return replaceFolder('node_modules', isCurrent, (workshop) => {
    console.log('Installing packages …');
    for (const file of ['package.json', 'package-lock.json']) copyFileSync(root + file, `${workshop}/${file}`);
    // Retry quickly: without a connection, people should not wait minutes for the error.
    const options = ['--no-audit', '--no-fund', '--loglevel=error', '--fetch-retry-mintimeout=1000'];
    const status = run('npm', ['ci', ...options], workshop);
    if (status === 0) writeFileSync(`${workshop}/node_modules${installedLock}`, lock);
    else console.error('The packages could not be installed. Check the internet connection, then start Orvek again.');
    return status;
  });
}

/** Whether packages are installed, be it for this version or for the previous one. */
export const isInstalled = () => existsSync(packages + installedLock);

/** Runs a program and returns its exit status: 0 on success. */
function run(program, args, cwd = root) {
  // Windows starts `npm` only through a shell, which takes one text. Other programs do without, because a shell would
  // cut "C:\Program Files" at the space.
  const shell = process.platform === 'win32' && program === 'npm';
  const [file, list] = shell ? [[program, ...args].join(' '), []] : [program, args];
  const { status, error } = spawnSync(file, list, {
    cwd,
    // With "production", `npm` would leave out the build tools; with "test", the page would be built for development.
    env: { ...process.env, NODE_ENV: undefined },
    stdio: 'inherit',
    shell,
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

/** Runs a tool from the installed packages, and ends this program if it fails. */
export function runTool(name, ...args) {
  exitOnFailure(tryTool(name, ...args));
}

export function tryTool(name, ...args) {
  return run(process.execPath, [`${packages}/${tools[name]}`, ...args]);
}

export function exitOnFailure(status) {
  if (status !== 0) process.exit(status);
}
