import type { AddressInfo } from 'node:net';
import { createServer } from 'node:net';
import { type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { startTestShop, type TestShop } from '../src/server/testing.ts';

/** A shop with its real server, and a browser to open it in. */
export interface OpenShop {
  shop: TestShop;
  /** A page of a browser that nobody has used yet; 1366×768 unless told otherwise. */
  newPage(options?: BrowserContextOptions): Promise<Page>;
  close(): Promise<void>;
}

export async function openShop(): Promise<OpenShop> {
  // A port that stays the same when the server starts anew, for the pages that are open.
  const shop = await startTestShop({ port: await freePort() });
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || '/usr/bin/chromium' });
  return {
    shop,
    async newPage(options) {
      const context = await browser.newContext({
        baseURL: shop.url,
        viewport: { width: 1366, height: 768 },
        timezoneId: 'Asia/Manila',
        ...options,
      });
      context.setDefaultTimeout(10_000);
      return context.newPage();
    },
    async close() {
      await browser.close();
      await shop.close();
    },
  };
}

async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}
