import { expect, test } from 'vitest';
import { startTestShop } from '../../server/testing.ts';
import { startTestDevice } from '../testing.ts';

const picture = (text: string, type = 'image/png') => `data:${type};base64,${btoa(text)}`;

test('the customer display shows the shop, its active ads in order, and the active e-wallets', async () => {
  const { ask, takeOutbox } = await startTestDevice();
  const state = async () => (await ask('GET', '/customer-display/state')).body;
  expect(await state()).toMatchObject({ storeName: 'Orvek POS', customLogoBase64: null, ads: [] });

  const wallet = { id: 'w', label: 'Counter', provider: 'GCash', qrCodeBase64: picture('qr') };
  await ask('PUT', '/settings', {
    storeName: 'Sampaguita Mart',
    ewalletAccounts: [wallet, { ...wallet, id: 'off', active: false }, { ...wallet, id: 'bare', qrCodeBase64: '' }],
  });
  takeOutbox();
  const add = (ad: object) => ask('POST', '/customer-display/ads', ad);
  const rice = await add({ imageData: picture('rice'), caption: ' Rice ', displayOrder: 2 });
  expect(rice).toMatchObject({ status: 201, body: { mediaType: 'image', caption: 'Rice' } });
  const clip = await add({ imageData: picture('clip', 'video/mp4'), displayOrder: 1 });
  // A second upload of the same picture adds no ad, even if the first is hidden.
  await ask('PUT', `/customer-display/ads/${rice.body.id}`, { active: false });
  expect(await add({ imageData: picture('rice') })).toMatchObject({ status: 200, body: { id: rice.body.id } });
  expect(takeOutbox().map(({ op }) => op)).toEqual(['insert', 'insert', 'update']);

  expect(await state()).toMatchObject({
    storeName: 'Sampaguita Mart',
    ads: [{ id: clip.body.id, mediaType: 'video' }],
    ewalletAccounts: [{ id: 'w', label: 'Counter', provider: 'GCash', qrCodeBase64: picture('qr') }],
  });
  const linked = (await ask('GET', '/customer-display/state?media=links')).body.ads[0].imageData;
  expect(linked).toMatch(/^\/api\/customer-display\/ads\/\d+\/media\?\w{64}$/);
});

test('a video is sent whole, or in the ranges that a browser requests', async () => {
  const shop = await startTestShop();
  try {
    const owner = await shop.signedIn();
    await owner.post('/api/customer-display/ads', { imageData: picture('a short clip', 'video/mp4') });
    const [{ imageData }] = (await owner.get('/api/customer-display/ads?media=links')).body;
    const fetched = async (range?: string) => {
      const { status, body, headers } = await owner.get(imageData, range ? { range } : {});
      return [status, body, headers.get('content-range')];
    };
    expect(await fetched()).toEqual([200, 'a short clip', null]);
    expect(await fetched('bytes=0-1')).toEqual([206, 'a ', 'bytes 0-1/12']);
    expect(await fetched('bytes=8-')).toEqual([206, 'clip', 'bytes 8-11/12']);
    expect(await fetched('bytes=99-')).toEqual([200, 'a short clip', null]);
    const long = { imageData: picture('x'.repeat(7_000_000), 'video/mp4') };
    expect(await owner.post('/api/customer-display/ads', long)).toMatchObject({ status: 201 });
  } finally {
    await shop.close();
  }
});

test.each([
  [{}, 'Media data is required.'],
  [{ imageData: 'data:text/html;base64,AAAA' }, 'Media must be an image or video (mp4 / webm).'],
  [{ imageData: 'data:image/svg+xml;base64,AAAA' }, 'Media must be an image or video (mp4 / webm).'],
  [{ imageData: picture('x'.repeat(1_125_000)) }, 'Image is too large. Please use a smaller one.'],
  [
    { imageData: picture('x'.repeat(7_500_000), 'video/mp4') },
    'Video is too large (max ~8MB raw). Please trim or compress it first.',
  ],
  [{ mediaType: 'text', textHeadline1: ' ' }, 'Headline is required for a text ad.'],
])('an ad that cannot be shown is refused (%#)', async (ad, error) => {
  const { ask } = await startTestDevice();
  expect(await ask('POST', '/customer-display/ads', ad)).toEqual({ status: 400, body: { error } });
});

test('there are at most five text ads, and each keeps a headline', async () => {
  const { ask } = await startTestDevice();
  const add = (textHeadline1: string) =>
    ask('POST', '/customer-display/ads', { mediaType: 'text', textHeadline1, textEyebrow: 'New' });
  const { id } = (await add('Ice cream')).body;
  for (const headline of ['Bread', 'Eggs', 'Fish', 'Soap']) await add(headline);
  expect((await add('Salt')).body.error).toBe('Maximum of 5 text ads reached. Delete one before adding another.');
  const { body } = await ask('PUT', `/customer-display/ads/${id}`, { textHeadline1: ' ', textEyebrow: '' });
  expect(body).toMatchObject({ textHeadline1: 'Ice cream', textEyebrow: null });
});

test('of duplicate ads only the first in order stays', async () => {
  const { ask, database, takeOutbox } = await startTestDevice();
  const data = picture('rice');
  const columns = 'sync_id, orvek_account_id, image_data, display_order, created_at';
  await database.run(
    `INSERT INTO customer_display_ads (${columns}) VALUES ('late', 2, ?, 0, 9), ('first', 2, ?, 0, 5), ('last', 2, ?, 1, 1)`,
    [data, data, data],
  );
  expect((await ask('POST', '/customer-display/ads/dedupe')).body).toEqual({ ok: true, backfilled: 3, deleted: 2 });
  expect(
    takeOutbox()
      .map(({ op, syncId }) => `${op} ${syncId}`)
      .sort(),
  ).toEqual(['delete last', 'delete late']);
  expect((await ask('POST', '/customer-display/resync')).body.result).toMatchObject({ scanned: 1, enqueued: 1 });
});
