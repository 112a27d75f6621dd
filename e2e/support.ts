import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, type BrowserContextOptions, chromium, type Locator, type Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { startTestShop, type TestBrowser, type TestShop } from '../src/server/testing.ts';

/**
 * How long a test waits for something on the page before it fails. This is long, because pages are slow on a busy
 * computer.
 */
const TIMEOUT_MS = 30_000;

const executablePath = process.env.CHROMIUM || '/usr/bin/chromium';

/**
 * Keeps Chromium from loading the suggestions of its address bar into each new window, which takes a quarter of the
 * tests' time, and from trying HTTPS first. This replaces Playwright's own list of disabled features, because Chromium
 * reads only the last one.
 */
const DISABLED_FEATURES = '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup,HttpsUpgrades';

/** A shop with its real server, and a browser to open it in. */
export interface OpenShop {
  shop: TestShop;
  /** A page of a browser that nobody has used yet; 1366×768 by default. It closes when the test ends. */
  newPage(options?: PageOptions): Promise<Page>;
  /** Opens the path in a new browser, with this member of staff signed in. */
  pageOf(staff: Pick<TestBrowser, 'cookie' | 'deviceId'>, path: string, options?: PageOptions): Promise<Page>;
  close(): Promise<void>;
}

interface PageOptions extends BrowserContextOptions {
  /** Shows the guides for the first visit to a screen. By default they count as seen. */
  tours?: boolean;
}

export async function openShop(): Promise<OpenShop> {
  // The ports stay the same when the server restarts, because open pages keep their address.
  const shop = await startTestShop({ port: await freePort(), phonePort: await freePort() });
  const browser = await chromium.launch({ executablePath, args: [DISABLED_FEATURES] });
  const open: OpenShop = {
    shop,
    async newPage({ tours, ...options } = {}) {
      const context = await browser.newContext({
        baseURL: shop.url,
        viewport: { width: 1366, height: 768 },
        timezoneId: 'Asia/Manila',
        ...options,
      });
      // An open page would follow each later sale, and slow down the next tests.
      onTestFinished(() => context.close());
      context.setDefaultTimeout(TIMEOUT_MS);
      if (!tours) await context.addInitScript(markToursSeen);
      return context.newPage();
    },
    async pageOf({ cookie, deviceId }, path, options) {
      const page = await open.newPage(options);
      const [name = '', value = ''] = cookie.split('=');
      await page.context().addCookies([{ name, value, url: shop.url }]);
      await page.addInitScript((id) => localStorage.setItem('orvek.deviceId', id), deviceId);
      await page.goto(path);
      return page;
    },
    async close() {
      await browser.close();
      await shop.close();
    },
  };
  return open;
}

/** Runs in the page: marks each `SectionTour` as seen. */
export function markToursSeen() {
  const { getItem } = Storage.prototype;
  Storage.prototype.getItem = function (key) {
    return key.startsWith('section-tour-seen:') ? 'true' : getItem.call(this, key);
  };
}

/** Runs in the page: replaces each text by an element, also later ones, as the translation of a browser does. */
export function translatePage() {
  const replaceTexts = () => {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const found: Text[] = [];
    while (texts.nextNode()) found.push(texts.currentNode as Text);
    for (const text of found) {
      if (text.parentElement?.matches('font, script, style')) continue;
      const font = document.createElement('font');
      font.textContent = text.data;
      text.replaceWith(font);
    }
  };
  replaceTexts();
  new MutationObserver(replaceTexts).observe(document.body, { childList: true, characterData: true, subtree: true });
}

/** A phone with its own browser profile, so nobody is signed in at first. */
export interface Phone {
  context: BrowserContext;
  page: Page;
  /** Crashes the page in the middle of its work, as a phone does when it runs out of memory, and opens a new one. */
  restart(): Promise<void>;
  close(): Promise<void>;
}

export async function openPhone(url: string, timezoneId = 'Asia/Manila'): Promise<Phone> {
  // A stored profile, as people have. A private window would store the page's files elsewhere, and much more slowly.
  const profile = await mkdtemp(join(tmpdir(), 'orvek-phone-'));
  const context = await chromium.launchPersistentContext(profile, {
    executablePath,
    // `phone.test` opens the shop as from another computer: without TLS, browsers trust only their own computer.
    args: [DISABLED_FEATURES, '--host-resolver-rules=MAP phone.test 127.0.0.1'],
    baseURL: url,
    viewport: { width: 390, height: 844 },
    timezoneId,
  });
  context.setDefaultTimeout(TIMEOUT_MS);
  await context.addInitScript(markToursSeen);
  const phone: Phone = {
    context,
    page: context.pages()[0]!,
    async restart() {
      const session = await context.newCDPSession(phone.page);
      // Chromium refuses to crash a page that is navigating, so retry.
      const crash = (): unknown =>
        session.send('Page.crash').catch((error) => /pending navigations/.test(error) && crash());
      crash();
      await phone.page.waitForEvent('crash');
      await phone.page.close();
      phone.page = await context.newPage();
      await phone.page.goto('/');
    },
    async close() {
      await context.close();
      await rm(profile, { recursive: true, maxRetries: 5 });
    },
  };
  await phone.page.goto('/');
  return phone;
}

/**
 * Waits until the till has its products, because it refuses scans before that. Right after the products, the till loads
 * the script of its dialogs, which this function can see.
 */
export async function untilProductsLoaded(page: Page) {
  await page.waitForFunction(() =>
    performance.getEntriesByType('resource').some(({ name }) => /\/dialogs-/.test(name)),
  );
}

/** Lets the server handle the next request to this path, but drops its response. */
export async function loseAnswer(page: Page, path: string) {
  await page.route(path, (route) => route.fetch().then(() => route.abort()), { times: 1 });
  // On a busy machine, the browser may still send the next request past the route. So let it send one that doesn't
  // matter.
  await page.evaluate(() => fetch('/').then((response) => response.text()));
}

/**
 * Enters a number, a date ("2026-12-24") or a time key by key, as people do. Clicks into the field first if the cursor
 * is elsewhere, and always for a date. `fill()` replaces the whole value at once, without pressing keys: use it for
 * text only.
 */
export async function enter(field: Locator, text: string) {
  const { isDate, hasCursor, isCorrected } = await field.evaluate((element: HTMLInputElement) => ({
    isDate: element.type === 'date',
    hasCursor: element === document.activeElement,
    isCorrected: 'typedByHand' in element && element === document.activeElement,
  }));
  const { keyboard } = field.page();
  const [year, month, day] = text.split('-');
  // A date field has three parts. A click at its left end begins with the month.
  if (isDate) await field.click({ position: { x: 16, y: 16 } });
  else if (!hasCursor) await field.click();
  // People select what they have just typed before they correct it.
  else if (isCorrected) await keyboard.press('ControlOrMeta+a');
  for (const key of isDate ? `${month}${day}${year}` : text) await keyboard.press(key, { delay: MS_DOWN });
  if (!text) await keyboard.press('Backspace');
  await field.evaluate((element) => Object.assign(element, { typedByHand: true }));
  lastKeyAt = Date.now();
}

/** How long a key is held down: with the time to send it, ten keys a second, as fast as people type figures. */
const MS_DOWN = 90;
const MS_TO_SCANNER = 500;
let lastKeyAt = 0;

interface Scanner {
  lastKeys?: readonly ('Enter' | 'Tab')[];
  msPerKey?: number;
  /** How long its radio link pauses: after `heldUpAfter` keys, by default in the middle of each barcode. */
  msHeldUp?: number;
  heldUpAfter?: number;
}

/** Types barcodes as a scanner does, each with its Enter. */
export const scan = (page: Page, ...barcodes: string[]) => scanWith({}, page, ...barcodes);

export async function scanWith(scanner: Scanner, page: Page, ...barcodes: string[]) {
  const { lastKeys = ['Enter'], msPerKey = 5, msHeldUp, heldUpAfter } = scanner;
  await page.waitForTimeout(Math.max(0, lastKeyAt + MS_TO_SCANNER - Date.now()));
  for (const barcode of barcodes) {
    await pressKeys(page, [...barcode, ...lastKeys], { msPerKey, msDown: 0, msHeldUp, heldUpAfter });
  }
  // The keys were sent at once, with later timestamps: wait until their time has passed. The page would also take an
  // Enter right after a scan for a second one of the scanner.
  await page.waitForTimeout(150 + (msHeldUp ?? 0));
}

/** Types as fast as people type what they know by heart: each key goes down before the last one is up. */
export const typeByHeart = (page: Page, text: string) =>
  pressKeys(page, [...text, 'Enter'], { msPerKey: 40, msDown: 60 });

/** Sends each key with its own timestamp, so that the page sees the right speed on a busy machine, too. */
async function pressKeys(
  page: Page,
  keys: string[],
  { msPerKey, msDown, msHeldUp = 0, heldUpAfter = keys.length / 2 }: Scanner & { msPerKey: number; msDown: number },
) {
  const keyboard = await page.context().newCDPSession(page);
  const start = Date.now();
  const events = keys.flatMap((key, at) => {
    const press = key === 'Tab' ? { windowsVirtualKeyCode: 9 } : { text: key === 'Enter' ? '\r' : key };
    const ms = at * msPerKey + (at < heldUpAfter ? 0 : msHeldUp);
    return [{ type: 'keyDown', key, ms, ...press } as const, { type: 'keyUp', key, ms: ms + msDown } as const];
  });
  events.sort((one, other) => one.ms - other.ms);
  await Promise.all(
    events.map(({ ms, ...event }) =>
      keyboard.send('Input.dispatchKeyEvent', { ...event, timestamp: (start + ms) / 1000 }),
    ),
  );
  await keyboard.detach();
}

/**
 * Picks a port below the range that the system uses for outgoing connections, so that none of them takes it before the
 * shop opens.
 */
async function freePort(): Promise<number> {
  const port = 11_000 + Math.floor(Math.random() * 20_000);
  const server = createServer();
  const isFree = await new Promise<boolean>((resolve) => {
    server.once('error', () => resolve(false));
    server.listen(port, () => resolve(true));
  });
  if (!isFree) return freePort();
  await new Promise((resolve) => server.close(resolve));
  return port;
}
