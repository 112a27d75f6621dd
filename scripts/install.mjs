import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));
const installed = `${root}node_modules/.installed-lock`;

/** Installs the packages on a fresh clone, and again when the lock file has changed. */
export function install() {
  const lock = readFileSync(`${root}package-lock.json`, 'utf8');
  if (existsSync(installed) && readFileSync(installed, 'utf8') === lock) return;
  console.log('Installing packages …');
  endUnless0(run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error']));
  writeFileSync(installed, lock);
}

/** Runs a program in the project's folder. Answers 0 when all went well. */
function run(program, args) {
  const { status, error } = spawnSync(program, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (error) console.error(`${program} could not be started: ${error.message}`);
  return status ?? 1;
}

const tools = {
  biome: '@biomejs/biome/bin/biome',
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
  return run(process.execPath, [`${root}node_modules/${tools[name]}`, ...args]);
}

function endUnless0(status) {
  if (status !== 0) process.exit(status);
}
