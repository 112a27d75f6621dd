import { countOf } from '../numbers.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/** How long a register has been open. After a day it is `stale`: somebody has probably forgotten to close it. */
export function openRegisterAge(
  openTime: string | null | undefined,
  now = Date.now(),
): { text: string; stale: boolean } {
  if (!openTime) return { text: 'unknown', stale: false };
  const elapsed = now - Date.parse(openTime);
  const hours = Math.floor(elapsed / HOUR);
  if (hours >= 24) return { text: `${countOf(Math.floor(hours / 24), 'day')} ago`, stale: true };
  if (hours >= 1) return { text: `${countOf(hours, 'hour')} ago`, stale: false };
  return { text: `${countOf(Math.max(1, Math.floor(elapsed / MINUTE)), 'minute')} ago`, stale: false };
}
