import { hash } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShop, type TestShop } from './testing.ts';

const pageDir = mkdtempSync(join(tmpdir(), 'orvek-page-'));
const script = `window.started = 'at ₱1';\n`;
const page = `<!doctype html><script>${script}</script><script type="module" src="/assets/index-AbCd_123.js"></script>`;
const code = 'console.log("Hello");\n'.repeat(500);
let shop: TestShop;

beforeAll(async () => {
  mkdirSync(join(pageDir, 'assets'));
  writeFileSync(join(pageDir, 'index.html'), page);
  writeFileSync(join(pageDir, 'assets/index-AbCd_123.js'), code);
  shop = await startTestShop({ pageDir });
});
afterAll(async () => {
  await shop.close();
  rmSync(pageDir, { recursive: true });
});

test.each(['/', '/stock-take/12?x=1', '/..%2f..%2fetc/passwd', '/%E0%A4%A'])(
  '%s is answered with the page, whose own scripts alone may run',
  async (path) => {
    const { status, body, headers } = await shop.browser().get(path);
    expect([status, body]).toEqual([200, page]);
    expect(headers.get('content-security-policy')).toContain(`'sha256-${hash('sha256', script, 'base64')}';`);
    expect(headers.get('cache-control')).toBe('no-cache');
  },
);

test('built files are compressed and cached for good, and the page is checked each time', async () => {
  const browser = shop.browser();
  for (const encoding of ['br', 'gzip']) {
    const file = await browser.get('/assets/index-AbCd_123.js', { 'accept-encoding': encoding });
    expect(file.headers.get('content-encoding')).toBe(encoding);
    expect(Number(file.headers.get('content-length'))).toBeLessThan(200);
    expect(file.headers.get('cache-control')).toContain('immutable');
    expect(file.body).toBe(code);
  }
  const { headers } = await browser.get('/');
  expect((await browser.get('/', { 'if-none-match': headers.get('etag') ?? '' })).status).toBe(304);
});

test('a missing script is not answered with the page, and not stored by a phone', async () => {
  const path = '/assets/gone-AbCd_123.js';
  const { status, headers } = await shop.browser().get(path);
  expect([status, headers.get('content-type')]).toEqual([200, 'text/javascript; charset=utf-8']);
  expect((await shop.browser().get(path, { 'sec-fetch-dest': 'empty' })).status).toBe(404);
});
