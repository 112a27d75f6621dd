import { index, sqliteTable, text } from 'drizzle-orm/sqlite-core';
import { instant, json } from './columns.ts';

/** Browser sessions of the store server. */
export const sessionTable = sqliteTable(
  'session',
  {
    sid: text('sid').primaryKey(),
    sess: json('sess').notNull(),
    expire: instant('expire').notNull(),
  },
  (t) => [index('IDX_session_expire').on(t.expire)],
);
