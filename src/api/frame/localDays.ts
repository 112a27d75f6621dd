import { and, gte, lte, type SQL } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';
import { isCalendarDay, parseInstant, SHOP_ZONE } from '../../domain/dates.ts';
import { queryText, type RouteRequest } from './request.ts';
import { refuse } from './response.ts';

/** The time zone for requests that name none. */
export const LOCAL_TZ_NAME = SHOP_ZONE;
export const LOCAL_TZ_HHMM = '+08:00';

export const getDefaultTz = (): string => LOCAL_TZ_NAME;

/** The time zone of a request's days: the one that its `x-orvek-tz` header names, or the shop's. */
export const timeZoneOf = (req: RouteRequest): string => resolveTz(req.header('x-orvek-tz'));

/** Reads the value of an `x-orvek-tz` header. */
export function resolveTz(raw?: string): string {
  const name = raw?.trim();
  if (!name) return LOCAL_TZ_NAME;
  if (!/^[A-Za-z0-9_+\-/]+$/.test(name)) {
    throw new Error(`Invalid IANA timezone: ${JSON.stringify(name)} — must match /[A-Za-z0-9_+\\-/]+/.`);
  }
  return name;
}

export function offsetForTz(tz: string, at: Date): string {
  try {
    const parts = offsetFormat(tz).formatToParts(at);
    const name = parts.find((part) => part.type === 'timeZoneName')?.value ?? '';
    const match = /^GMT([+-])(\d{1,2})(?::(\d{2}))?$/.exec(name);
    return match ? `${match[1]}${match[2]?.padStart(2, '0')}:${match[3] ?? '00'}` : '+00:00';
  } catch {
    return LOCAL_TZ_HHMM;
  }
}

export function localDateString(at: Date, tz: string): string {
  return dayFormat(tz).format(at);
}

/** The first instant of a local day. A text with a time is returned as that instant. */
export function parseLocalDayStart(input: string, tz?: string): Date {
  return localInstant(input, '00:00:00.000', tz);
}

export function parseLocalDayEnd(input: string, tz?: string): Date {
  return localInstant(input, '23:59:59.999', tz);
}

/**
 * A period from the start of one local day to the end of another, or between two instants. Without `from` or `to`, it
 * is open at that end.
 */
export interface Period {
  from?: string;
  to?: string;
  tz: string;
}

export function isDuring(column: SQLiteColumn, { from, to, tz }: Period): SQL | undefined {
  return and(
    from ? gte(column, parseLocalDayStart(from, tz)) : undefined,
    to ? lte(column, parseLocalDayEnd(to, tz)) : undefined,
  );
}

/** Reads a day or instant of a query. It refuses an invalid one, because the report would wrongly be empty. */
export function queryDay(req: Pick<RouteRequest, 'query'>, name: string): string | undefined {
  const text = queryText(req, name);
  if (text && Number.isNaN(parseLocalDayStart(text).getTime())) {
    refuse(400, `"${text.slice(0, 40)}" is not a day. Write it like 2026-12-31.`);
  }
  return text;
}

function localInstant(input: string, time: string, tz?: string): Date {
  if (input.includes('T')) return parseInstant(input);
  if (!isCalendarDay(input)) return new Date(Number.NaN);
  const offset = tz ? offsetForTz(tz, new Date(`${input}T12:00:00Z`)) : LOCAL_TZ_HHMM;
  return new Date(`${input}T${time}${offset}`);
}

const formats = new Map<string, Intl.DateTimeFormat>();
function cached(key: string, make: () => Intl.DateTimeFormat): Intl.DateTimeFormat {
  const format = formats.get(key) ?? make();
  formats.set(key, format);
  return format;
}
const dayFormat = (timeZone: string) =>
  cached(`day ${timeZone}`, () => {
    return new Intl.DateTimeFormat('en-CA', { timeZone, year: 'numeric', month: '2-digit', day: '2-digit' });
  });
const offsetFormat = (timeZone: string) =>
  cached(`offset ${timeZone}`, () => new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'shortOffset' }));
