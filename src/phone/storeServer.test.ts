/*
 * Runs `askServer` against a local server that begins its answer only when the connection check
 * arrives.
 */
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from 'vitest';
import { askServer } from './storeServer.ts';

test('an answer that has begun arrives whole, even if a check of the connection fails meanwhile', async () => {
  let answer: ServerResponse;
  const server = createServer(({ method }, response) => {
    if (method === 'GET') {
      answer = response;
      return;
    }
    // The check gets no answer. The requested data begins to arrive during the check, and ends after it.
    answer.write('half, ');
    response.on('close', () => answer.end('whole'));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const cloudUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // The check begins after 500 ms and gives up after another 500, which closes its response. By
  // then the first half has come, so `isWaiting` is false and nothing is aborted.
  const response = await askServer({ cloudUrl, email: 'a@b.c', secret: 'x' }, '/api/orders', { connectMs: 1000 });
  expect(await response.text()).toBe('half, whole');
  server.close();
});
