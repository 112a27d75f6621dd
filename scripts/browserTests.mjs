import { build } from './build.mjs';
import { findChromium } from './chromium.mjs';

/** Before tests in a browser, also of a single file: they open the built page, which has to be that of the sources. */
export function setup() {
  process.env.CHROMIUM = findChromium();
  build();
}
