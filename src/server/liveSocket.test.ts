import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { startTestShop, type TestBrowser, type TestShop } from './testing.ts';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop();
});
afterAll(() => shop.close());

/** Opens the page's socket in a browser, and returns the list of everything that it receives. */
async function listen(browser: TestBrowser, headers = {}): Promise<string[]> {
  const heard: string[] = [];
  const socket = new WebSocket(`${shop.url.replace('http', 'ws')}/api/sync`, {
    headers: { cookie: browser.cookie, ...headers },
  });
  socket.on('upgrade', ({ headers }) => {
    browser.cookie = headers['set-cookie']?.[0]?.split(';')[0] ?? browser.cookie;
  });
  socket.on('message', (data) => heard.push(String(data)));
  socket.on('close', () => heard.push('closed'));
  await new Promise((resolve, reject) => socket.on('open', resolve).on('error', reject));
  return heard;
}

test('a page is notified only of committed changes in its own business', async () => {
  const [browser, stranger] = [await shop.signedIn(), await shop.stranger()];
  const [ours, theirs] = [await listen(browser), await listen(stranger)];

  await browser.post('/api/categories', { name: 'Drinks' });
  await browser.post('/api/categories', { name: '' });
  await stranger.post('/api/suppliers', { companyName: 'Acme' });
  await expect.poll(() => theirs).toEqual(['{"event":"sync:suppliers"}']);
  expect(ours).toEqual(['{"event":"sync:categories"}']);
});

test('somebody who planted a cookie before the sign-in gets no messages after it', async () => {
  const browser = shop.browser();
  const planted = await listen(browser);
  await browser.signIn('owner2@example.com', 'admin');
  const own = await listen(browser);
  await browser.post('/api/categories', { name: 'Snacks' });
  await expect.poll(() => own).toEqual(['{"event":"sync:categories"}']);
  expect(planted).toEqual(['closed']);
});

test("a page of another site gets no socket with the browser's cookie", async () => {
  const origin = 'https://evil.example';
  await expect(listen(shop.browser(), { origin })).rejects.toThrow('403');
});
