import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { PASSWORD, startTestShop, type TestBrowser, type TestShop } from './testing.ts';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

/** Opens the page's socket in a browser, and gives everything that it hears. */
async function listen(browser: TestBrowser, headers = {}): Promise<string[]> {
  const heard: string[] = [];
  const socket = new WebSocket(`${shop.url.replace('http', 'ws')}/api/sync`, {
    headers: { cookie: browser.cookie, ...headers },
  });
  socket.on('upgrade', ({ headers }) => {
    browser.cookie = headers['set-cookie']?.[0]?.split(';')[0] ?? browser.cookie;
  });
  socket.on('message', (data) => heard.push(String(data)));
  await new Promise((resolve, reject) => socket.on('open', resolve).on('error', reject));
  return heard;
}

test('a page that connected before the sign-in hears of its own business only, after the commit', async () => {
  const [browser, stranger] = [shop.browser(), shop.browser()];
  const [ours, theirs] = [await listen(browser), await listen(stranger)];
  await browser.signIn('owner2@example.com', 'admin');
  await stranger.signIn('owner3@example.com', 'admin');

  await browser.post('/api/categories', { name: 'Drinks' });
  await browser.post('/api/categories', { name: '' });
  await stranger.post('/api/suppliers', { companyName: 'Acme' });
  await expect.poll(() => theirs).toEqual(['{"event":"sync:suppliers"}']);
  expect(ours).toEqual(['{"event":"sync:categories"}']);

  await browser.post('/api/orvek/login', { email: 'owner3@example.com', password: PASSWORD });
  await stranger.post('/api/suppliers', { companyName: 'Best' });
  await expect.poll(() => ours.at(-1)).toBe('{"event":"sync:suppliers"}');
});

test("a page of another site gets no socket with the browser's cookie", async () => {
  const origin = 'https://evil.example';
  await expect(listen(shop.browser(), { origin })).rejects.toThrow('403');
});
