import { defineConfig } from 'vite';

/** The store server in one file, so that it starts at once; only the database's binary stays a package. */
export default defineConfig({
  publicDir: false,
  build: { ssr: 'src/server/main.ts', outDir: 'dist/server', target: 'node20', emptyOutDir: true },
  ssr: { noExternal: true, external: ['@photostructure/sqlite'] },
});
