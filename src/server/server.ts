import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Database } from '../database/database.ts';
import { SettingError, type Settings } from './settings.ts';
import { openShop } from './shop.ts';

export interface RunningServer {
  /** Where this machine opens the shop. */
  url: string;
  /** Where mails go, in words. */
  mailsGoTo: string;
  database: Database;
  /** Answers what has been asked, then ends. */
  close(): Promise<void>;
}

export async function startServer(settings: Settings): Promise<RunningServer> {
  const http = createServer({ keepAliveTimeout: KEEP_ALIVE });
  // The port comes first: a second start must not touch the database of the first.
  const url = await listen(http, settings);
  const opening = openShop(settings, url);
  http.on('request', (request, response) => opening.then((shop) => shop.answer(request, response)));
  http.on('upgrade', (request, socket, head) => opening.then((shop) => shop.connect(request, socket, head)));

  const shop = await opening.catch((error) => {
    http.close();
    throw error;
  });
  return {
    url,
    mailsGoTo: shop.mailsGoTo,
    database: shop.database,
    async close() {
      shop.disconnect();
      await new Promise((resolve) => {
        http.close(resolve);
        setTimeout(() => http.closeAllConnections(), LAST_ANSWERS).unref();
      });
      await shop.database.close();
    },
  };
}

/** Longer than proxies keep theirs, so that none sends a request into a connection that is being closed. */
const KEEP_ALIVE = 75_000;
const LAST_ANSWERS = 5000;

async function listen(http: Server, { port, host }: Settings): Promise<string> {
  await new Promise<void>((resolve, reject) => {
    http.once('error', ({ code, message }: NodeJS.ErrnoException) => {
      const reasons: Record<string, string> = {
        EADDRINUSE: `Port ${port} is taken. End the program that uses it, or set PORT to another.`,
        EACCES: `Port ${port} may not be used by this user. Set PORT to one above 1023.`,
      };
      reject(new SettingError(reasons[code ?? ''] ?? `The server could not be started: ${message}`));
    });
    http.listen(port, host, resolve);
  });
  const name = !host || host === '0.0.0.0' || host === '::' ? 'localhost' : host.includes(':') ? `[${host}]` : host;
  return `http://${name}:${(http.address() as AddressInfo).port}`;
}
