import { build } from './build.mjs';
import { findChromium } from './chromium.mjs';
import { install, runTool } from './install.mjs';

install();
process.env.CHROMIUM = findChromium();
build();
runTool('tsx', 'bench/main.ts', ...process.argv.slice(2));
