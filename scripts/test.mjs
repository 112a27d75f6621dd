import { build } from './build.mjs';
import { findChromium } from './chromium.mjs';
import { install, tool } from './install.mjs';

install();
process.env.CHROMIUM = findChromium();
process.env.TZ = 'Asia/Manila';
tool('tsc');
tool('biome', 'check', '--error-on-warnings');
build();
tool('vitest', 'run', ...process.argv.slice(2));
