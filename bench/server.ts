import { spawn } from 'node:child_process';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { brotliCompressSync } from 'node:zlib';
import { type Figure, median } from './figures.ts';
import { type BenchShop, openBareServer } from './shop.ts';

const dist = fileURLToPath(new URL('../dist', import.meta.url));

export async function serverFigures({ folder, server, ask }: BenchShop): Promise<Figure[]> {
  const bare = await openBareServer(() => server.database.all('SELECT * FROM pos_users WHERE id = ?', [1]));
  const me = await median(() => ask('GET', '/api/auth/me'), 2000);
  const point = await median(() => bare.ask('GET', '/'), 2000);
  bare.close();

  const start = performance.now();
  const answers = await Promise.all(Array.from({ length: 500 }, () => ask('GET', '/api/auth/me')));
  const crowd = performance.now() - start;
  const refused = answers.filter(({ status }) => status !== 200).length;
  if (refused) throw new Error(`${refused} of 500 requests at once were not answered`);

  return [
    { name: 'who am I', took: me, beside: point, unit: 'ms', against: 'one point read over HTTP', wanted: '2 ×' },
    { name: '500 requests at once', took: crowd, beside: 0, unit: 'ms', against: 'all answered', wanted: 'no error' },
    {
      name: 'start on a database that is up to date',
      took: await median(() => timeToAnswer(folder), 5),
      beside: await median(() => run(['-e', '0']), 5),
      unit: 'ms',
      against: 'node -e 0',
      wanted: '500 ms more',
    },
    { name: 'first load of the sign-in page', took: firstLoad(), beside: 0, unit: 'KB', against: '', wanted: '200 KB' },
  ];
}

function run(args: string[]): Promise<void> {
  return new Promise((resolve) => spawn(process.execPath, args).on('exit', () => resolve()));
}

/** From the command to the first line that says where the shop is open. */
async function timeToAnswer(folder: string): Promise<void> {
  const env = { ...process.env, PORT: '0', PHONE_PORT: '0', HOST: '127.0.0.1', DATA_DIR: folder };
  const child = spawn(process.execPath, [join(dist, 'server/main.js')], { env });
  await new Promise((resolve) => child.stdout.once('data', resolve));
  child.kill('SIGKILL');
}

/** Scripts and styles that the page names, compressed. */
function firstLoad(): number {
  const page = join(dist, 'page');
  const files = [
    ...readFileSync(join(page, 'index.html'), 'utf8').matchAll(/(?:src|href)="\/(assets\/[^"]+\.(?:js|css))"/g),
  ];
  if (files.length === 0 || !existsSync(join(page, 'assets'))) throw new Error(`No page in ${readdirSync(dist)}`);
  return files.reduce((sum, [, file]) => sum + brotliCompressSync(readFileSync(join(page, file!))).length / 1024, 0);
}
