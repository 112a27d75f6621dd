import { isBuilt, tryBuild } from './build.mjs';
import { isInstalled, tryInstall } from './install.mjs';

if (tryInstall() !== 0 || tryBuild() !== 0) {
  if (!isInstalled() || !isBuilt()) process.exit(1);
  console.error('Until then, Orvek runs the previous version.');
}
endWithNpm();
await import('../dist/server/main.js');

/**
 * Ends the server once the shell between `npm` and the server has gone. A signal to `npm` alone may reach only that
 * shell.
 */
function endWithNpm() {
  if (!process.env.npm_lifecycle_event) return;
  const shell = process.ppid;
  setInterval(() => process.ppid !== shell && process.kill(process.pid, 'SIGTERM'), 500).unref();
}
