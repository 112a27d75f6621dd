import type { Figure } from './figures.ts';
import { LARGE_SHOP } from './largeShop.ts';
import { sell } from './sale.ts';
import type { BenchShop } from './shop.ts';

/** The size of the pull that a phone repeats every half a minute, when nothing has changed. */
export async function pullFigures({ ask }: BenchShop): Promise<Figure[]> {
  const pull = async (secret: string, body: object) => {
    const authorization = `Basic ${Buffer.from(`${LARGE_SHOP.email}:${secret}`).toString('base64')}`;
    const { status, text } = await ask('POST', '/api/sync/pull', body, { authorization });
    if (status !== 200) throw new Error(`The pull was refused: ${text}`);
    return text;
  };
  const { syncToken } = JSON.parse(await pull(LARGE_SHOP.password, { tier: 'identity' }));
  for (let sale = 0; sale < 200; sale++) await sell(ask, sale);
  const { pulledAt, notedAt } = JSON.parse(await pull(syncToken, { since: new Date() }));
  const nothingNew = (await pull(syncToken, { since: pulledAt, sinceNote: notedAt })).length / 1024;
  return [
    {
      name: 'second pull after 200 sales, nothing new',
      took: nothingNew,
      baseline: 0,
      unit: 'KB',
      against: 'uncompressed',
      wanted: '5 KB',
    },
  ];
}
