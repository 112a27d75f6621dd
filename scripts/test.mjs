import { existsSync, readFileSync, rmSync } from 'node:fs';
import { build } from './build.mjs';
import { ensureChromium } from './chromium.mjs';
import { root } from './folders.mjs';
import { install, runTool, tryTool } from './install.mjs';

install();
process.env.CHROMIUM = ensureChromium();
const outcome = `${root}dist/tests.json`;
process.env.TEST_OUTCOME = outcome;

/** True until the tests start. If the program exits meanwhile, the last line reports a failure, as after a test run. */
let checking = true;
process.on('exit', () => checking && console.log('0 passed, 1 failed'));
runTool('tsc');
runTool('biome', 'check', '--error-on-warnings');
// Reports unused files, exports and dependencies.
runTool('knip');
build();
checking = false;
rmSync(outcome, { force: true });
const status = tryTool('vitest', 'run', ...process.argv.slice(2));
process.exit(status && (runAgain() ?? status));

/** Retries failed browser tests separately, because a machine that stalls for seconds can fail them, too. */
function runAgain() {
  const { onlyInBrowser, files, passed } = existsSync(outcome) ? JSON.parse(readFileSync(outcome, 'utf8')) : {};
  if (!onlyInBrowser || files.length > 5) return;
  console.log(`\nOnce more, by themselves: ${files.join(', ')}`);
  process.env.PASSED_BEFORE = passed;
  return tryTool('vitest', 'run', '--project', 'browser', '--no-file-parallelism', ...files);
}
