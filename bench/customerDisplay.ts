import type { Figure } from './figures.ts';
import type { BenchShop } from './shop.ts';

const ADS = 10;
const STATE = '/api/customer-display/state?media=links';

/** In a browser, the customer's screen polls every ten seconds, so the response must not contain the ads' files. */
export async function customerDisplayFigures({ ask }: BenchShop): Promise<Figure[]> {
  const ids: number[] = [];
  for (let ad = 0; ad < ADS; ad++) {
    const imageData = `data:image/jpeg;base64,${String(ad).repeat(1_000_000)}`;
    ids.push(JSON.parse((await ask('POST', '/api/customer-display/ads', { imageData, displayOrder: ad })).text).id);
  }
  const first = await ask('GET', STATE);
  const again = await ask('GET', STATE, undefined, { 'if-none-match': String(first.headers.etag) });
  await ask('PUT', `/api/customer-display/ads/${ids[0]}`, { displayOrder: ADS });
  const moved = await ask('GET', STATE, undefined, { 'if-none-match': String(first.headers.etag) });
  for (const id of ids) await ask('DELETE', `/api/customer-display/ads/${id}`);

  const against = `${ADS} ads of 1 MB`;
  const unit = 'KB';
  return [
    {
      name: 'customer display, nothing new',
      took: again.text.length / 1024,
      baseline: 0,
      unit,
      against,
      wanted: '0 KB',
    },
    {
      name: 'the same after an ad was moved',
      took: moved.text.length / 1024,
      baseline: 0,
      unit,
      against,
      wanted: '5 KB',
    },
  ];
}
