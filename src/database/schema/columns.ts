import { sql } from 'drizzle-orm';
import { integer, text } from 'drizzle-orm/sqlite-core';

/** The current time in milliseconds, cut to whole seconds. */
export const now = sql`(unixepoch() * 1000)`;

export const flag = (name: string) => integer(name, { mode: 'boolean' });

export const instant = (name: string) => integer(name, { mode: 'timestamp_ms' });

/** Money, quantities and rates are kept as the text that was written, so no digit is lost. */
export const decimal = (name: string) => text(name);

/** A calendar day, "YYYY-MM-DD". */
export const day = (name: string) => text(name);

export const json = <T = unknown>(name: string) => text(name, { mode: 'json' }).$type<T>();

export const id = () => integer('id').primaryKey({ autoIncrement: true });

export const createdAt = () => instant('created_at').notNull().default(now);

export const updatedAt = () => instant('updated_at').notNull().default(now);
