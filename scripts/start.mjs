import { build } from './build.mjs';
import { install } from './install.mjs';

install();
build();
endWithNpm();
await import('../dist/server/main.js');

/** Whoever ends `npm` means the shop, but npm's signal reaches only the shell between them. */
function endWithNpm() {
  if (!process.env.npm_lifecycle_event) return;
  const shell = process.ppid;
  setInterval(() => process.ppid !== shell && process.kill(process.pid, 'SIGTERM'), 500).unref();
}
