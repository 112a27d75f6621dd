import { type ChildProcess, spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { WebSocket } from 'ws';
import { type Figure, median, medianUnderLoad } from './figures.ts';
import { LARGE_SHOP } from './largeShop.ts';
import { sell } from './sale.ts';
import { type Ask, client, openTill } from './shop.ts';

/** Measures the server as it runs in a shop: in its own process, while others send requests, too. */
export async function counterFigures(folder: string): Promise<Figure[]> {
  const start = await median(async () => (await openServer(folder)).close(), 5);
  const node = await median(() => ended(spawn(process.execPath, ['-e', '0'])), 5);
  const server = await openServer(folder);
  try {
    const till = await openTill(server.url, 'counter');
    const slowest = (path: string) => slowestSale(till, () => till('GET', path, undefined, PACKED));
    const limit = { baseline: 0, unit: 'ms', against: '', wanted: '50 ms' } as const;
    const phone = await bindPhone(server.phoneUrl, 'new phone');
    return [
      {
        name: 'start on a database that is up to date',
        took: start,
        baseline: node,
        unit: 'ms',
        against: 'node -e 0',
        wanted: '500 ms more',
      },
      { name: 'slowest sale while a month of sales is read', took: await slowest(salesOf(30)), ...limit },
      { name: 'slowest sale while a year of sales is read', took: await slowest(salesOf(365)), ...limit },
      {
        name: 'slowest sale while a till loads its products',
        took: await slowest('/api/products?stock=false'),
        ...limit,
      },
      { name: 'slowest sale while the shop is exported', took: await slowest('/api/export/all'), ...limit },
      {
        name: 'slowest sale while a new phone fetches the shop',
        took: await slowestSale(till, phone.fetchAll),
        ...limit,
      },
      { name: "slowest sale while the fund's years are listed", took: await slowest('/api/fund/entries'), ...limit },
      ...(await cashierFigures(till, await openTill(server.url, 'office'))),
      {
        name: 'sales of five lines that are stored',
        took: await salesPerSecond(server),
        baseline: 0,
        unit: 'per s',
        against: `${TILLS} tills and ${PHONES} phones connected`,
        wanted: '100 per s',
      },
    ];
  } finally {
    await server.close();
  }
}

/** Asks for compressed responses, as browsers do. The benchmark also has less to read then. */
const PACKED = { 'accept-encoding': 'gzip' };

const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10);
const salesOf = (days: number) => `/api/orders?from=${daysAgo(days)}`;

/** How long a cashier waits while an owner reads a whole year in the dashboard. */
async function cashierFigures(till: Ask, owner: Ask): Promise<Figure[]> {
  const { id } = JSON.parse((await till('GET', '/api/cash-funds/current?deviceId=counter')).text);
  const year = () => owner('GET', `/api/dashboard?from=${daysAgo(365)}&recentOrders=false`, undefined, PACKED);
  const waits = [
    ['the close of a register', `/api/cash-funds/${id}/takings`, '/api/dashboard/zreport-context'],
    ['customers for a credit sale', '/api/customers'],
    ['products of a till that opens', '/api/products?stock=false'],
  ] as const;
  const figures: Figure[] = [];
  for (const [name, ...paths] of waits) {
    const wait = () => Promise.all(paths.map((path) => till('GET', path, undefined, PACKED)));
    const alone = await median(wait, 8);
    const took = await medianUnderLoad([year, year], wait, 8);
    const against = 'while no owner reads a year';
    figures.push({ name: `${name}, while one does`, took, baseline: alone, unit: 'ms', against, wanted: '2 ×' });
  }
  return figures;
}

async function slowestSale(till: Ask, read: () => Promise<{ status: number }>): Promise<number> {
  for (let run = 0; run < 100; run++) await sell(till, run);
  let isRead = false;
  const reading = read().then(({ status }) => {
    isRead = true;
    if (status !== 200) throw new Error(`The read was answered with ${status}`);
  });
  let slowest = 0;
  for (let run = 0; !isRead; run++) {
    const start = performance.now();
    await sell(till, run);
    slowest = Math.max(slowest, performance.now() - start);
  }
  await reading;
  return slowest;
}

const TILLS = 20;
const PHONES = 10;
const SECONDS = 10;

/** Tills sell as fast as the server responds, and are notified of each other's sales. Meanwhile, phones pull. */
async function salesPerSecond({ url, phoneUrl }: OpenServer): Promise<number> {
  const tills = await Promise.all(Array.from({ length: TILLS }, (_, at) => openTill(url, `till ${at}`)));
  const sockets = await Promise.all(tills.map((till) => listen(url, till)));
  const phones = await Promise.all(Array.from({ length: PHONES }, (_, at) => bindPhone(phoneUrl, `phone ${at}`)));
  const end = performance.now() + SECONDS * 1000;
  let sales = 0;
  let heard = 0;
  for (const socket of sockets) socket.on('message', () => heard++);
  const fetching = phones.map(async ({ fetchNews }, at) => {
    await new Promise((resolve) => setTimeout(resolve, (at * SECONDS * 1000) / PHONES));
    await fetchNews();
  });
  await Promise.all(
    tills.map(async (till, at) => {
      for (let run = at * 1000; performance.now() < end; run++) {
        await sell(till, run);
        sales++;
      }
    }),
  );
  await Promise.all(fetching);
  for (const socket of sockets) socket.terminate();
  if (heard < sales) throw new Error('The tills did not hear of the sales');
  return sales / SECONDS;
}

async function listen(url: string, till: Ask): Promise<WebSocket> {
  const { cookie } = await till('GET', '/api/auth/me');
  const socket = new WebSocket(`${url.replace(/^http/, 'ws')}/api/sync`, { headers: { cookie, origin: url } });
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject));
  return socket;
}

/** Signs a phone in to the account. Returns its first pull, and the one that it repeats. */
async function bindPhone(url: string, deviceId: string) {
  const { email, password } = LARGE_SHOP;
  const ask = client(url, deviceId);
  const pull = async (secret: string, body: object, headers = {}) => {
    const authorization = `Basic ${btoa(`${email}:${secret}`)}`;
    const answer = await ask('POST', '/api/sync/pull', body, { authorization, ...headers });
    if (answer.status !== 200) throw new Error(`A phone was answered with ${answer.status}`);
    return answer;
  };
  const { syncToken, pulledAt } = JSON.parse((await pull(password, { tier: 'identity' })).text);
  return {
    fetchAll: () => pull(syncToken, { windowDays: 60 }, PACKED),
    fetchNews: () => pull(syncToken, { since: pulledAt }, PACKED),
  };
}

interface OpenServer {
  url: string;
  phoneUrl: string;
  close(): Promise<void>;
}

const PROGRAM = fileURLToPath(new URL('../dist/server/main.js', import.meta.url));

/** Starts the server, and waits until it prints its addresses. */
async function openServer(folder: string): Promise<OpenServer> {
  const env = { ...process.env, PORT: '0', PHONE_PORT: '0', HOST: '127.0.0.1', DATA_DIR: folder };
  const child = spawn(process.execPath, [PROGRAM], { env, stdio: ['ignore', 'pipe', 'inherit'] });
  let said = '';
  await new Promise<void>((resolve, reject) => {
    child.once('exit', () => reject(new Error('The server did not open')));
    child.stdout.on('data', (text) => {
      said += text;
      if (said.includes('Emails are')) resolve();
    });
  });
  const [url = '', phoneUrl = ''] = said.match(/http:\/\/[\w.]+:\d+/g) ?? [];
  return {
    url,
    phoneUrl,
    close() {
      child.kill('SIGKILL');
      return ended(child);
    },
  };
}

const ended = (child: ChildProcess) => new Promise<void>((resolve) => child.once('exit', () => resolve()));
