import { isTimeOfDay } from '../../domain/attendance/schedules.ts';
import { parseInstant } from '../../domain/dates.ts';
import type { Body } from './request.ts';
import { refuse } from './response.ts';

/**
 * Reads one field of a request and returns the value to store. It refuses an invalid value, or returns undefined to
 * leave the field as it is.
 */
export type FieldReader = (value: unknown, key: string) => unknown;

type Fields<R extends Record<string, FieldReader>> = { [K in keyof R]?: Exclude<ReturnType<R[K]>, undefined> };

/** Reads the fields of a request that have a reader, in the order of `readers`. It ignores all others. */
export function readFields<R extends Record<string, FieldReader>>(body: Body, readers: R): Fields<R> {
  const fields: Record<string, unknown> = {};
  for (const [key, read] of Object.entries(readers)) {
    const value = body[key] === undefined ? undefined : read(body[key], key);
    if (value !== undefined) fields[key] = value;
  }
  return fields as Fields<R>;
}

export function textField(value: unknown, key: string): string {
  return typeof value === 'object' ? refuse(400, `${key} must be a text.`) : String(value);
}

/** The trimmed text; null if nothing is left or the value is not a text. */
export function optionalText(value: unknown): string | null {
  return typeof value === 'string' ? value.trim() || null : null;
}

/** A username or an email as it is stored: in lower case, and cut at a NUL, where the database would stop reading. */
export function loginName(value: unknown): string {
  return String(value).replace(/\0.*/s, '').trim().toLowerCase();
}

/** The texts in a list. Other values are dropped. */
export function textsOfList(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];
}

export const isTrue = (value: unknown): boolean => value === true;

export function oneOf<T extends string>(...choices: readonly T[]) {
  return (value: unknown, key: string): T =>
    choices.find((choice) => choice === String(value)) ?? refuse(400, `${key} must be one of: ${choices.join(', ')}`);
}

/** Makes a reader that accepts only these choices. Any other value becomes undefined. */
export function knownChoice<const T>(choices: readonly T[]) {
  return (value: unknown): T | undefined => choices.find((choice) => choice === value);
}

/** Makes a reader for a field that null or an empty text clears. */
export function clearable<T>(read: (value: unknown, key: string) => T) {
  return (value: unknown, key: string): T | null => (value === null || value === '' ? null : read(value, key));
}

/** Reads an instant. Any other value becomes undefined. */
export function optionalInstant(value: unknown): Date | undefined {
  const date = parseInstant(typeof value === 'string' ? value : '');
  return Number.isNaN(date.getTime()) ? undefined : date;
}

/**
 * Refuses a decision on a record that has changed since the person saw it. The screen sends the time of the record that
 * it showed.
 */
export function refuseUnseen(time: Date | null, seen: unknown, refusal: string): void {
  if (seen !== undefined && optionalInstant(seen)?.getTime() !== time?.getTime()) refuse(409, refusal);
}

/** Reads "HH:MM" on the 24-hour clock. Any other value leaves the field as it is. */
export function timeOfDay(value: unknown): string | undefined {
  return typeof value === 'string' && isTimeOfDay(value) ? value : undefined;
}

/**
 * Whether a value looks like a day, such as "2026-12-23". The day may not exist, because lists may ask for days until
 * "2026-02-31". Check days that are stored with `isCalendarDay`.
 */
export function looksLikeDay(value: unknown): value is string {
  return typeof value === 'string' && /^\d{4}-\d\d-\d\d$/.test(value);
}

/**
 * Whether a text is a data URL of the type PNG, JPEG or WebP. Product photos also have links of their own, and other
 * text could open there as a page with scripts.
 */
export function isImage(text: string): boolean {
  return /^data:image\/(png|jpeg|jpg|webp);base64,[A-Za-z0-9+/]*={0,2}$/.test(text);
}

/** Whether a value is a number, or a text with a number and perhaps spaces around it. */
export function isNumeric(value: unknown): value is number | string {
  if (typeof value !== 'string') return Number.isFinite(value);
  return Number.isFinite(Number(value)) && Number(value) === Number.parseFloat(value);
}

/** Reads the texts of a list, which may also be sent as JSON text. */
export function textsIn(value: unknown): string[] {
  if (typeof value !== 'string') return textsOfList(value);
  try {
    return textsOfList(JSON.parse(value));
  } catch {
    return [];
  }
}
