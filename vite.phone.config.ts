import { defineConfig, mergeConfig, type Plugin } from 'vite';
import { VitePWA } from 'vite-plugin-pwa';
import { readFinishedSchema } from './src/database/finishedSchema.ts';
import page from './vite.config.ts';

/** The page for phones: it answers `/api` itself and opens without a connection. */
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
        // The engine has to load before the app, which sends requests to it.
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
    // The engine registers the service worker.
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
      // The licenses are not stored for offline use, so that the first start doesn't wait for them.
      globIgnores: ['**/*.map', 'licenses.txt'],
      maximumFileSizeToCacheInBytes: 8_000_000,
      navigateFallback: 'index.html',
      navigateFallbackDenylist: [/^\/api\//, /^\/licenses\.txt$/],
      inlineWorkboxRuntime: true,
      // Control the page from its first visit on, so that screens that are opened later don't need a connection either.
      clientsClaim: true,
      cleanupOutdatedCaches: true,
    },
  });
}
