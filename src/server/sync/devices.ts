import { hash } from 'node:crypto';
import { deviceIdOf } from '../../api/frame/guards.ts';
import type { RouteRequest } from '../../api/frame/request.ts';
import { refuse } from '../../api/frame/response.ts';
import type { Work } from '../../api/frame/work.ts';
import type { Row, Statements } from '../../database/database.ts';
import { verifyOwner } from '../accountRecords.ts';
import { newSecret } from '../sessions.ts';

/** A device that keeps a copy of the shop and works without a connection. */
export interface PairedDevice {
  /** Selects the range from which the device takes the ids of new rows. */
  number: number;
  /** The account to which the device belongs. */
  orvekAccountId: number;
  /** The time from which the device has sales and other history. */
  historyFrom: number;
  lastSeenAt: number;
}

export const DEVICES_TABLE = `
  CREATE TABLE IF NOT EXISTS paired_devices (
    number integer PRIMARY KEY AUTOINCREMENT,
    orvek_account_id integer NOT NULL REFERENCES orvek_accounts (id) ON DELETE CASCADE,
    device_id text NOT NULL,
    platform text,
    token_hash text NOT NULL UNIQUE,
    first_seen_at integer NOT NULL,
    last_seen_at integer NOT NULL,
    revoked_at integer,
    history_from integer NOT NULL DEFAULT 0,
    UNIQUE (orvek_account_id, device_id)
  );`;

const COLUMNS = 'number, orvek_account_id, history_from, last_seen_at';

/**
 * Pairs a device whose user has typed the account's password, and returns the token that the device sends with its
 * later requests.
 */
export async function pairDevice(req: RouteRequest): Promise<{ device: PairedDevice; syncToken: string }> {
  const { email, secret: password } = credentialsOf(req.header('authorization'));
  const account = await verifyOwner(req, email, password);
  const deviceId = deviceIdOf(req) ?? refuse(400, 'This device does not tell its id.');
  const platform = req.header('x-orvek-device-platform') ?? null;
  const syncToken = newSecret();
  const values = [account.id, deviceId, platform, hash('sha256', syncToken), Date.now()];
  const [row = []] = await req.transaction(({ sql }) => sql.all(PAIR, values));
  const device = deviceIn(row);
  req.orvekAccountId = device.orvekAccountId;
  return { device, syncToken };
}

const PAIR = `
  INSERT INTO paired_devices
    (orvek_account_id, device_id, platform, token_hash, first_seen_at, last_seen_at) VALUES (?1, ?2, ?3, ?4, ?5, ?5)
  ON CONFLICT (orvek_account_id, device_id) DO UPDATE
    SET platform = ?3, token_hash = ?4, last_seen_at = ?5, revoked_at = NULL
  RETURNING ${COLUMNS}`;

/**
 * Authenticates the device that sends a request, and runs the request for the account of that device. `statusOfRevoked`
 * is the status of the refusal if the device was removed from its account.
 */
export async function authenticateDevice(req: RouteRequest, statusOfRevoked: 401 | 403): Promise<PairedDevice> {
  const device = await findDevice(req.sql, req.header('authorization'), statusOfRevoked);
  req.orvekAccountId = device.orvekAccountId;
  return device;
}

/**
 * Finds the device by the token in the `authorization` header of its request. An unknown or removed device is refused.
 * The e-mail address beside the token is ignored, because the owner may have changed it since.
 */
export async function findDevice(
  sql: Statements,
  authorization: string | undefined,
  statusOfRevoked: 401 | 403,
): Promise<PairedDevice> {
  const [row] = await sql.all(
    `SELECT ${COLUMNS}, revoked_at FROM paired_devices WHERE token_hash = ?
       AND EXISTS (SELECT 1 FROM orvek_accounts WHERE id = orvek_account_id AND deleted_at IS NULL)`,
    [hash('sha256', credentialsOf(authorization).secret)],
  );
  // If the token is unknown, the device may also have been paired after the backup from which this server was restored.
  if (!row) return refuse(401, 'This device is not signed in.', { isRemoved: true });
  const revokedAt = row.at(-1);
  if (revokedAt !== null) {
    refuse(statusOfRevoked, 'This device was removed from the account. Sign in again to use it.', { isRemoved: true });
  }
  return deviceIn(row);
}

function deviceIn([number, orvekAccountId, historyFrom, lastSeenAt]: Row): PairedDevice {
  return {
    number: Number(number),
    orvekAccountId: Number(orvekAccountId),
    historyFrom: Number(historyFrom),
    lastSeenAt: Number(lastSeenAt),
  };
}

const MINUTE = 60_000;

/** Stores the time from which a device has the history, and when the device was last seen, to the minute. */
export async function noteVisit(work: Work, device: PairedDevice, historyFrom: number): Promise<void> {
  const now = Date.now();
  if (historyFrom === device.historyFrom && now - device.lastSeenAt < MINUTE) return;
  const values = [now, historyFrom, device.number];
  await work.transaction(({ sql }) =>
    sql.run('UPDATE paired_devices SET last_seen_at = ?, history_from = ? WHERE number = ?', values),
  );
}

/** Reads the credentials from the HTTP Basic header of a request. They are in UTF-8. */
function credentialsOf(authorization = ''): { email: string; secret: string } {
  const [, encoded = ''] = /^Basic ([\w+/]+=*)$/i.exec(authorization) ?? [];
  const [, email = '', secret = ''] = /^([^:]*):(.*)$/s.exec(Buffer.from(encoded, 'base64').toString()) ?? [];
  return email && secret ? { email, secret } : refuse(401, 'Not authenticated');
}
