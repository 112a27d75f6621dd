import { deviceIdOf } from '../api/frame/guards.ts';
import type { RouteRequest } from '../api/frame/request.ts';
import { describeError } from '../api/frame/response.ts';
import type { Database } from '../database/database.ts';
import type { BrowserSession } from './sessions.ts';

/** Binds a browser to the account whose password was typed in it, and lists the browser among the account's devices. */
export async function bindBrowser(req: RouteRequest, orvekAccountId: number): Promise<void> {
  const deviceId = deviceIdOf(req);
  const values = [orvekAccountId, deviceId, req.header('x-orvek-device-platform') ?? 'web', Date.now()];
  if (deviceId) await req.transaction(({ sql }) => sql.run(LIST, values));
  req.session.bind(orvekAccountId, deviceId);
}

/**
 * SQL: adds a browser to the account's devices, or updates its entry. A browser has no token, so it gets a random hash
 * that no token matches.
 */
const LIST = `
  INSERT INTO paired_devices (orvek_account_id, device_id, platform, token_hash, first_seen_at, last_seen_at)
  VALUES (?1, ?2, ?3, hex(randomblob(32)), ?4, ?4)
  ON CONFLICT (orvek_account_id, device_id) DO UPDATE SET platform = ?3, last_seen_at = ?4, revoked_at = NULL`;

const MINUTE = 60_000;

/** Stores when a browser was last in use, to the minute. */
export async function storeBrowserVisit(database: Database, session: BrowserSession): Promise<void> {
  const { orvekAccountId, deviceId } = session.staff;
  const now = Date.now();
  if (!orvekAccountId || !deviceId || now - session.seenAt < MINUTE) return;
  session.seenAt = now;
  const text = 'UPDATE paired_devices SET last_seen_at = ? WHERE orvek_account_id = ? AND device_id = ?';
  try {
    await database.withTransaction((tx) => tx.run(text, [now, orvekAccountId, deviceId]));
  } catch (error) {
    console.error('[sessions] a visit could not be noted:', describeError(error));
  }
}
