import { build } from './build.mjs';
import { findChromium } from './chromium.mjs';
import { install, tool } from './install.mjs';

install();
process.env.CHROMIUM = findChromium();
build();
tool('tsx', 'bench/main.ts', ...process.argv.slice(2));
