import { type Column, type SQL, sql } from 'drizzle-orm';

/** SQL: the day of an instant in the shop's calendar. */
export const dayBucket = (column: Column | SQL, _tz?: string): SQL<string> =>
  sql<string>`strftime('%Y-%m-%d', ${column} / 1000, 'unixepoch', '+8 hours')`;

/** SQL: the local hour of an instant, 0 to 23. */
export const hourBucket = (column: Column | SQL, _tz?: string): SQL<number> =>
  sql<number>`CAST(strftime('%H', ${column} / 1000, 'unixepoch', '+8 hours') AS INTEGER)`;

/** SQL: a column with decimal text, for use in a sum, which reads the text as a number. Comparisons need `realCast`. */
export const numCast = (column: Column | SQL): SQL => sql`${column}`;
export const realCast = (column: Column | SQL): SQL<number> => sql<number>`CAST(${column} AS REAL)`;
export const intCast = (expression: Column | SQL): SQL<number> => sql<number>`CAST(${expression} AS INTEGER)`;
