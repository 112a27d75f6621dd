import { build } from './build.mjs';
import { ensureChromium } from './chromium.mjs';

/** Runs before browser tests, even before a single file: they open the built page, so it has to be up to date. */
export function setup() {
  process.env.CHROMIUM = ensureChromium();
  build();
}
