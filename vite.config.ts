import { createRequire } from 'node:module';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

const server = `http://127.0.0.1:${process.env.PORT ?? 8080}`;

/** The part of the barcode reader that the shop has to serve itself, in the version that its package works with. */
function barcodeDecoder(): string {
  const reader = createRequire(import.meta.url).resolve('barcode-detector/ponyfill');
  return createRequire(reader).resolve('zxing-wasm/reader/zxing_reader.wasm');
}

export default defineConfig({
  plugins: [react(), tailwindcss()],
  resolve: { alias: [{ find: /^barcode-decoder\.wasm/, replacement: barcodeDecoder() }] },
  // Every font and picture stays a file: the page's security policy takes no fonts from within a stylesheet.
  // How much the first visit loads is measured by a test.
  build: {
    outDir: 'dist/page',
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 2000,
    // Else whatever is named beside what is used, as in `ui/index.ts`, comes with the first visit.
    rolldownOptions: { treeshake: { moduleSideEffects: [{ test: /\/src\/app\/ui\//, sideEffects: false }] } },
  },
  server: { proxy: { '/api': { target: server, ws: true } } },
});
