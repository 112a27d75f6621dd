import { existsSync, readFileSync, rmSync } from 'node:fs';
import { build } from './build.mjs';
import { findChromium } from './chromium.mjs';
import { root } from './folders.mjs';
import { install, tool, tryTool } from './install.mjs';

install();
process.env.CHROMIUM = findChromium();
const outcome = `${root}dist/tests.json`;
process.env.TEST_OUTCOME = outcome;

/** Without these no test runs, and the last line says so as it does for tests. */
let checking = true;
process.on('exit', () => checking && console.log('0 passed, 1 failed'));
tool('tsc');
tool('biome', 'check', '--error-on-warnings');
// What nothing uses any more.
tool('knip');
build();
checking = false;
rmSync(outcome, { force: true });
const status = tryTool('vitest', 'run', ...process.argv.slice(2));
process.exit(status && (runAgain() ?? status));

/** A machine that stalls for seconds looks like a fault in a browser. What fails once more, by itself, is one. */
function runAgain() {
  const { onlyInBrowser, files, passed } = existsSync(outcome) ? JSON.parse(readFileSync(outcome, 'utf8')) : {};
  if (!onlyInBrowser || files.length > 5) return;
  console.log(`\nOnce more, by themselves: ${files.join(', ')}`);
  process.env.PASSED_BEFORE = passed;
  return tryTool('vitest', 'run', '--project', 'browser', '--maxWorkers', '1', ...files);
}
