import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { markToursSeen } from '../e2e/support.ts';
import { LARGE_SHOP } from './largeShop.ts';
import { type BenchShop, DEVICE } from './shop.ts';

export interface BenchPage {
  page: Page;
  /**
   * Measures how many milliseconds the page's scripts run because of an action. Other programs don't change the result.
   */
  scriptOf(act: () => Promise<unknown>): Promise<number>;
  close(): Promise<void>;
}

/** A page of the large shop, its administrator signed in. */
export async function openBenchPage({ folder, server }: BenchShop, path: string): Promise<BenchPage> {
  // A stored profile, as people have: a private window does not cache a response as large as the list of products.
  const context = await chromium.launchPersistentContext(join(folder, 'browser'), {
    executablePath: process.env.CHROMIUM || '/usr/bin/chromium',
    baseURL: server.url,
    viewport: { width: 1366, height: 768 },
  });
  await context.addInitScript(markToursSeen);
  await context.addInitScript((id) => localStorage.setItem('orvek.deviceId', id), DEVICE);
  const { email, password } = LARGE_SHOP;
  await context.request.post('/api/orvek/login', { data: { email, password } });
  await context.request.post('/api/auth/login', { data: { username: 'admin', password } });
  const page = context.pages()[0]!;
  await page.goto(path);
  return { page, scriptOf: await scriptMeter(page), close: () => context.close() };
}

export async function scriptMeter(page: Page): Promise<BenchPage['scriptOf']> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const scriptSoFar = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? Number.NaN);
  };
  return async (act) => {
    const before = await scriptSoFar();
    await act();
    await page.waitForTimeout(100);
    return (await scriptSoFar()) - before;
  };
}
