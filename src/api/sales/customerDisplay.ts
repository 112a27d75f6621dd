import { and, asc, eq, inArray, sql } from 'drizzle-orm';
import { posSettingsTable, syncOutboxTable, customerDisplayAdsTable as t } from '../../database/schema/index.ts';
import {
  type CustomerDisplayAd,
  type CustomerDisplayState,
  DEFAULT_DISPLAY,
  MAX_IMAGE_BYTES,
  MAX_TEXT_ADS,
  MAX_VIDEO_BYTES,
} from '../../domain/sales/customerDisplay.ts';
import {
  belongsToAccount,
  deleteRow,
  deleteRows,
  ensureSyncId,
  findRow,
  insertRow,
  publishChange,
  updateRow,
} from '../frame/changes.ts';
import { isNumeric, optionalText, readFields } from '../frame/fields.ts';
import { sendMedia } from '../frame/media.ts';
import type { Body, RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import { answerIfCached } from '../frame/unchanged.ts';
import type { Work } from '../frame/work.ts';
import { readSettings } from '../store/settingsRecord.ts';

/** Routes for the screen that the customer sees, and for its ads. */
export const customerDisplay = Router();

type Ad = typeof t.$inferSelect;

const NOT_FOUND = 'Ad not found';

customerDisplay.get('/state', answerIfCached('sync:customerDisplayAds', 'sync:settings'), async (req, res) => {
  const settings = await displaySettings(req);
  const ads = await listAds(req, eq(t.active, true));
  res.json<CustomerDisplayState>({ ...settings, ads: ads.map((ad) => adRecord(req, ad)) });
});

async function displaySettings(work: Work): Promise<Omit<CustomerDisplayState, 'ads'>> {
  const s = posSettingsTable;
  const hasSettings = await work.db.select({ id: s.id }).from(s).where(belongsToAccount(work, s)).get();
  if (!hasSettings) return DEFAULT_DISPLAY;
  const { ewalletAccounts, storeName, currencySymbol, customerDisplayMessage, customLogoBase64 } = await readSettings(
    work,
    'ewalletAccounts',
    'storeName',
    'currencySymbol',
    'customerDisplayMessage',
    'customLogoBase64',
  );
  return {
    storeName,
    currencySymbol: currencySymbol || DEFAULT_DISPLAY.currencySymbol,
    customerDisplayMessage: customerDisplayMessage || DEFAULT_DISPLAY.customerDisplayMessage,
    customLogoBase64,
    ewalletAccounts: ewalletAccounts.flatMap(({ id, label, provider, qrCodeBase64, active }) =>
      active !== false && qrCodeBase64 ? [{ id, label, provider, qrCodeBase64 }] : [],
    ),
  };
}

customerDisplay.get('/ads', async (req, res) => {
  res.json<CustomerDisplayAd[]>((await listAds(req)).map((ad) => adRecord(req, ad)));
});

const listAds = (work: Work, condition?: ReturnType<typeof eq>): Promise<Ad[]> =>
  work.db
    .select()
    .from(t)
    .where(and(belongsToAccount(work, t), condition))
    .orderBy(asc(t.displayOrder), asc(t.createdAt), asc(t.id));

/**
 * An ad as routes return it. With `?media=links` it has an address instead of its picture or video, so that browsers
 * can cache the file.
 */
function adRecord(req: RouteRequest, ad: Ad): CustomerDisplayAd {
  const { id, imageData, mediaType, caption, displayOrder, active, createdAt } = ad;
  const { textEyebrow, textHeadline1, textHeadline2, textSubtext } = ad;
  const isLinked = req.query.media === 'links' && imageData !== '';
  return {
    id,
    imageData: isLinked ? `/api/customer-display/ads/${id}/media?${ad.imageSha256 ?? ''}` : imageData,
    mediaType: (mediaType || 'image') as CustomerDisplayAd['mediaType'],
    caption,
    textEyebrow,
    textHeadline1,
    textHeadline2,
    textSubtext,
    displayOrder,
    active,
    createdAt: createdAt.toISOString(),
  };
}

customerDisplay.get('/ads/:id/media', async (req, res) => {
  const { imageData } = (await findRow(req, t, req.params.id)) ?? refuse(404, NOT_FOUND);
  const [, type, data] = MEDIA.exec(imageData) ?? refuse(404, NOT_FOUND);
  sendMedia(req, res, type!, data!);
});

/** Pictures and videos of types that a browser never runs as code. */
const MEDIA =
  /^data:((?:image\/(?:png|jpeg|jpg|webp|gif)|video\/(?:mp4|webm|quicktime|ogg)));base64,([A-Za-z0-9+/]*={0,2})$/;

/** For support: how many ads there are, and the latest ones without their pictures. */
customerDisplay.get('/diag', async (req, res) => {
  const columns = {
    id: t.id,
    syncId: t.syncId,
    mediaType: t.mediaType,
    caption: t.caption,
    displayOrder: t.displayOrder,
    active: t.active,
    createdAt: t.createdAt,
    updatedAt: t.updatedAt,
    mediaBytes: sql<number>`length(${t.imageData})`,
  };
  const ads = await req.db.select(columns).from(t).where(belongsToAccount(req, t)).orderBy(asc(t.id));
  const adsWithSyncId = ads.filter(({ syncId }) => syncId).length;
  res.json<unknown>({
    dialect: 'sqlite',
    tenantId: req.orvekAccountId,
    totalAds: ads.length,
    activeAds: ads.filter(({ active }) => active).length,
    adsWithSyncId,
    adsWithoutSyncId: ads.length - adsWithSyncId,
    mostRecent: ads.slice(-5),
  });
});

customerDisplay.post('/ads', async (req, res) => {
  const { body } = req;
  const displayOrder = typeof body.displayOrder === 'number' ? body.displayOrder : 0;
  if (body.mediaType === 'text') {
    const ad = await insertRow(req, t, { ...(await readTextAd(req)), displayOrder });
    return res.status(201).json<CustomerDisplayAd>(adRecord(req, ad));
  }
  const { imageData, mediaType } = readMedia(body);
  const imageSha256 = await imageContentHash(imageData);
  const [same] = await listAds(req, eq(t.imageSha256, imageSha256));
  if (same) return res.json<CustomerDisplayAd>(adRecord(req, same));
  const caption = optionalText(body.caption);
  const ad = await insertRow(req, t, { imageData, imageSha256, mediaType, caption, displayOrder });
  res.status(201).json<CustomerDisplayAd>(adRecord(req, ad));
});

async function readTextAd(req: RouteRequest) {
  const { textEyebrow, textHeadline1, textHeadline2, textSubtext } = req.body;
  const headline = optionalText(textHeadline1) ?? refuse(400, 'Headline is required for a text ad.');
  const isText = and(belongsToAccount(req, t), eq(t.mediaType, 'text'));
  if ((await req.db.select({ id: t.id }).from(t).where(isText)).length >= MAX_TEXT_ADS) {
    refuse(400, `Maximum of ${MAX_TEXT_ADS} text ads reached. Delete one before adding another.`);
  }
  return {
    imageData: '',
    mediaType: 'text',
    textEyebrow: optionalText(textEyebrow),
    textHeadline1: headline,
    textHeadline2: optionalText(textHeadline2),
    textSubtext: optionalText(textSubtext),
  };
}

function readMedia({ imageData }: Body): { imageData: string; mediaType: 'image' | 'video' } {
  if (typeof imageData !== 'string' || !imageData) refuse(400, 'Media data is required.');
  if (!MEDIA.test(imageData)) refuse(400, 'Media must be an image or video (mp4 / webm).');
  const isVideo = imageData.startsWith('data:video/');
  if (!isVideo && imageData.length > MAX_IMAGE_BYTES) refuse(400, 'Image is too large. Please use a smaller one.');
  if (isVideo && imageData.length > MAX_VIDEO_BYTES) {
    const megabytes = Math.round((MAX_VIDEO_BYTES / 1_000_000) * 0.75);
    refuse(400, `Video is too large (max ~${megabytes}MB raw). Please trim or compress it first.`);
  }
  return { imageData, mediaType: isVideo ? 'video' : 'image' };
}

async function imageContentHash(imageData: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(imageData));
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

customerDisplay.put('/ads/:id', async (req, res) => {
  const ad = await updateRow(req, t, req.params.id, readFields(req.body, editable));
  res.json<CustomerDisplayAd>(adRecord(req, ad ?? refuse(404, NOT_FOUND)));
});

const editable = {
  caption: optionalText,
  displayOrder: (value: unknown) => (isNumeric(value) ? Number(value) : undefined),
  active: Boolean,
  textEyebrow: optionalText,
  textHeadline1: (value: unknown) => optionalText(value) ?? undefined,
  textHeadline2: optionalText,
  textSubtext: optionalText,
};

/** Deletes duplicates: of several ads with the same picture, only the first stays. */
customerDisplay.post('/ads/dedupe', async (req, res) => {
  const ads = await listAds(req);
  let backfilled = 0;
  const seen = new Set<string>();
  const surplus: number[] = [];
  for (const { id, imageData, imageSha256 } of ads) {
    if (!imageData) continue;
    const hash = imageSha256 ?? (await imageContentHash(imageData));
    if (!imageSha256) {
      await req.silent.update(t).set({ imageSha256: hash }).where(eq(t.id, id));
      backfilled++;
    }
    if (seen.has(hash)) surplus.push(id);
    seen.add(hash);
  }
  const deleted = await deleteRows(req, t, inArray(t.id, surplus));
  res.json<unknown>({ ok: true, backfilled, deleted: deleted.length });
});

/** On a phone, sends its ads once more, because some may never have reached the store server. */
customerDisplay.post('/resync', async (req, res) => {
  const result = { scanned: 0, syncIdsMinted: 0, enqueued: 0, skipped: 0 };
  const o = syncOutboxTable;
  for (const ad of await listAds(req)) {
    result.scanned++;
    if (!ad.syncId) result.syncIdsMinted++;
    const syncId = await ensureSyncId(req, t, ad);
    const isSame = and(eq(o.tableName, 'customer_display_ads'), eq(o.syncId, syncId));
    const isWaiting = await req.db.select({ id: o.id }).from(o).where(isSame).limit(1).get();
    if (!isWaiting) await publishChange(req, t, 'insert', ad);
    result[isWaiting ? 'skipped' : 'enqueued']++;
  }
  res.json<unknown>({ ok: true, dialect: 'sqlite', result });
});

customerDisplay.delete('/ads/:id', async (req, res) => {
  if (!(await deleteRow(req, t, req.params.id))) refuse(404, NOT_FOUND);
  res.status(204).end();
});
