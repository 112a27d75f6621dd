import { index, integer, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { accountId } from './accountId.ts';
import { createdAt, flag, id, updatedAt } from './columns.ts';

/** What the customer display shows between sales. */
export const customerDisplayAdsTable = sqliteTable(
  'customer_display_ads',
  {
    id: id(),
    syncId: text('sync_id'),
    orvekAccountId: accountId(),
    /** The picture or video as a data URL. Empty if the ad is a text. */
    imageData: text('image_data').notNull(),
    mediaType: text('media_type').notNull().default('image'),
    textEyebrow: text('text_eyebrow'),
    textHeadline1: text('text_headline_1'),
    textHeadline2: text('text_headline_2'),
    textSubtext: text('text_subtext'),
    /** The hash of the picture or video, to notice if the same one is uploaded twice. */
    imageSha256: text('image_sha256'),
    caption: text('caption'),
    displayOrder: integer('display_order').notNull().default(0),
    active: flag('active').notNull().default(true),
    createdAt: createdAt(),
    updatedAt: updatedAt(),
  },
  (t) => [
    index('customer_display_ads_hash_idx').on(t.orvekAccountId, t.imageSha256),
    index('customer_display_ads_tenant_idx').on(t.orvekAccountId),
  ],
);
