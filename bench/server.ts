import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { brotliCompressSync } from 'node:zlib';
import { type Figure, median } from './figures.ts';
import { type BenchShop, openBareServer } from './shop.ts';

const dist = fileURLToPath(new URL('../dist', import.meta.url));

export async function serverFigures({ server, ask }: BenchShop): Promise<Figure[]> {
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
    { name: 'who am I', took: me, baseline: point, unit: 'ms', against: 'one point read over HTTP', wanted: '2 ×' },
    { name: '500 requests at once', took: crowd, baseline: 0, unit: 'ms', against: 'all answered', wanted: 'no error' },
    {
      name: 'first load of the sign-in page',
      took: firstLoad(),
      baseline: 0,
      unit: 'KB',
      against: '',
      wanted: '200 KB',
    },
  ];
}

/** The size of the scripts and styles that the sign-in page loads first, compressed, in KB. */
function firstLoad(): number {
  const page = join(dist, 'page');
  const files = [
    ...readFileSync(join(page, 'index.html'), 'utf8').matchAll(/(?:src|href)="\/(assets\/[^"]+\.(?:js|css))"/g),
  ];
  if (files.length === 0 || !existsSync(join(page, 'assets'))) throw new Error(`No page in ${readdirSync(dist)}`);
  return files.reduce((sum, [, file]) => sum + brotliCompressSync(readFileSync(join(page, file!))).length / 1024, 0);
}
