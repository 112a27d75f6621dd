import { build } from './build.mjs';
import { install } from './install.mjs';

install();
build();
await import('../dist/server/main.js');
