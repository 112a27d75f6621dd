import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

const server = `http://127.0.0.1:${process.env.PORT ?? 8080}`;

/** The WebAssembly part of the barcode reader, which the shop serves itself, in the version that the package needs. */
function barcodeDecoder(): string {
  const reader = createRequire(import.meta.url).resolve('barcode-detector/ponyfill');
  return createRequire(reader).resolve('zxing-wasm/reader/zxing_reader.wasm');
}

const NOTICES = 'licenses.txt';

/** Licenses that Vite doesn't find: those of fonts, styles and workers, and those in files with unusual names. */
const MORE_NOTICES = {
  // Both fonts have the same license.
  'Inter, and Noto Emoji (Copyright 2013-2026 Google LLC)': '@fontsource-variable/inter/LICENSE',
  '@journeyapps/wa-sqlite': '@journeyapps/wa-sqlite/LICENSE',
  jsbarcode: 'jsbarcode/MIT-LICENSE.txt',
  tailwindcss: 'tailwindcss/LICENSE',
  'workbox-core': 'workbox-core/LICENSE',
  // These packages come without the text of the Apache license, which TypeScript's has.
  'drizzle-orm, zxing-cpp (Apache-2.0)': 'typescript/LICENSE',
};

function moreNotices(): Plugin {
  return {
    name: 'more-notices',
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        const notices = bundle[NOTICES];
        if (notices?.type !== 'asset') return;
        for (const [name, file] of Object.entries(MORE_NOTICES)) {
          const text = readFileSync(new URL(`node_modules/${file}`, import.meta.url), 'utf8');
          notices.source += `\n## ${name}\n\n${text.trim()}\n`;
        }
      },
    },
  };
}

export default defineConfig({
  plugins: [react(), tailwindcss(), moreNotices()],
  resolve: { alias: [{ find: /^barcode-decoder\.wasm/, replacement: barcodeDecoder() }] },
  // A test measures the scripts and styles that the first visit loads.
  build: {
    outDir: 'dist/page',
    // Without this, the stylesheet would contain small fonts, used or not.
    assetsInlineLimit: 0,
    license: { fileName: NOTICES },
    chunkSizeWarningLimit: 2000,
    // Without this, the first visit would load everything that `ui/index.ts` exports, used or not.
    rolldownOptions: { treeshake: { moduleSideEffects: [{ test: /\/src\/app\/ui\//, sideEffects: false }] } },
  },
  server: { proxy: { '/api': { target: server, ws: true } } },
});
