import { defineConfig, mergeConfig, type Plugin } from 'vite';
import { VitePWA } from 'vite-plugin-pwa';
import { readFinishedSchema } from './src/database/finishedSchema.ts';
import page from './vite.config.ts';

/** The same page, but it answers `/api` itself and opens without a connection. */
export default defineConfig(
  mergeConfig(page, {
    plugins: [engineFirst(), finishedSchema(), offlinePage()],
    build: { outDir: 'dist/phone' },
  }),
);

function engineFirst(): Plugin {
  return {
    name: 'engine-first',
    transformIndexHtml: {
      order: 'pre',
      handler: () => [
        // It has to stand in the page before the application asks for it.
        { tag: 'script', attrs: { type: 'module', src: '/src/phone/engine.ts' }, injectTo: 'head-prepend' },
        { tag: 'link', attrs: { rel: 'apple-touch-icon', href: '/orvek-icon-maskable.png' }, injectTo: 'head' },
      ],
    },
  };
}

function finishedSchema(): Plugin {
  const name = 'virtual:finished-schema';
  return {
    name: 'finished-schema',
    resolveId: (id) => (id === name ? `\0${name}` : undefined),
    load: async (id) =>
      id === `\0${name}` ? `export default ${JSON.stringify(await readFinishedSchema())}` : undefined,
  };
}

function offlinePage() {
  return VitePWA({
    // The engine registers it.
    injectRegister: false,
    manifest: {
      id: '/',
      name: 'Orvek POS',
      short_name: 'Orvek',
      description: 'Point of Sale System for Philippine small businesses.',
      display: 'standalone',
      background_color: '#ffffff',
      theme_color: '#ffffff',
      icons: [
        { src: 'orvek-icon-192.png', sizes: '192x192', type: 'image/png' },
        { src: 'orvek-icon-512.png', sizes: '512x512', type: 'image/png' },
        { src: 'orvek-icon-maskable.png', sizes: '512x512', type: 'image/png', purpose: 'maskable' },
      ],
    },
    workbox: {
      globPatterns: ['**/*'],
      // Nobody's first start waits for the notices of others: whoever reads them has a connection.
      globIgnores: ['**/*.map', 'licenses.txt'],
      maximumFileSizeToCacheInBytes: 8_000_000,
      navigateFallback: 'index.html',
      navigateFallbackDenylist: [/^\/api\//, /^\/licenses\.txt$/],
      inlineWorkboxRuntime: true,
      // From the first day on: what a screen loads later must not need a connection either.
      clientsClaim: true,
      cleanupOutdatedCaches: true,
    },
  });
}
