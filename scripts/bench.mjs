/*
 * Prepares packages, browser and build, then runs the benchmark with this command's arguments.
 */
import { build } from './build.mjs';
import { ensureChromium } from './chromium.mjs';
import { install, runTool } from './install.mjs';

install();
process.env.CHROMIUM = ensureChromium();
build();
runTool('tsx', 'bench/main.ts', ...process.argv.slice(2));
