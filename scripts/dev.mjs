/*
 * Runs the server, restarted on changes, beside Vite's development server. When one ends or a
 * signal arrives, both are stopped.
 */
import { spawn } from 'node:child_process';
import { root } from './folders.mjs';
import { install } from './install.mjs';

install();
const children = [
  ['node_modules/tsx/dist/cli.mjs', 'watch', 'src/server/main.ts'],
  ['node_modules/vite/bin/vite.js'],
].map((args) => spawn(process.execPath, args, { cwd: root, stdio: 'inherit' }));

for (const child of children) {
  // The code is null after a signal, which counts as success.
  child.on('exit', (code) => {
    for (const other of children) other.kill();
    process.exitCode = code ?? 0;
  });
}
for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, () => {
    for (const child of children) child.kill();
  });
}
