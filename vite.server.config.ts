import { defineConfig } from 'vite';

/** Builds the store server into one file, so that it starts fast. Only the packages with binaries stay outside. */
export default defineConfig({
  publicDir: false,
  build: { ssr: 'src/server/main.ts', outDir: 'dist/server', target: 'node20', emptyOutDir: true },
  ssr: { noExternal: true, external: ['@photostructure/sqlite', '@node-rs/bcrypt'] },
});
