import { build } from './build.mjs';
import { findChromium } from './chromium.mjs';
import { install, tool } from './install.mjs';

install();
process.env.CHROMIUM = findChromium();
process.env.TZ = 'Asia/Manila';

/** Without these no test runs, and the last line says so as it does for tests. */
let checking = true;
process.on('exit', () => checking && console.log('0 passed, 1 failed'));
tool('tsc');
tool('biome', 'check', '--error-on-warnings');
build();
checking = false;
tool('vitest', 'run', ...process.argv.slice(2));
