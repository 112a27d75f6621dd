import type { StaffSession } from '../api/frame/session.ts';
import type { Database } from '../database/database.ts';
import { randomId } from '../domain/randomId.ts';
import type { PullMarker } from './pullMarker.ts';
import { readSecret, storeSecret } from './secrets.ts';
import { readStored, readText, storeObject, storeText } from './session.ts';
import type { ShopClock } from './shopClock.ts';
import type { ServerAccess } from './storeServer.ts';

/** This phone: its data, the clock and the session that its requests use, and its access to the store server. */
export interface Device {
  /** The store server knows the device by this id, and the page sends it with its requests. */
  readonly id: string;
  readonly database: Database;
  readonly session: StaffSession;
  readonly access: AccessStore;
  readonly clock: ShopClock;
  /** How far this phone has pulled the data of its business. Absent before the first pull. */
  marker?: PullMarker;
}

interface AccessStore {
  /** Undefined until the phone belongs to a business. */
  read(): Promise<ServerAccess | undefined>;
  keep(access: ServerAccess): Promise<void>;
}

export function getDeviceId(): string {
  const KEY = 'orvek.deviceId';
  const id = readText(KEY) || randomId();
  storeText(KEY, id);
  return id;
}

/**
 * The key in local storage for the server's address and the account's email. They are also needed when the engine
 * doesn't start.
 */
export const SERVER_KEY = 'orvek.offline.sync';
const TOKEN = 'syncToken';

export const browserAccess: AccessStore = {
  async read() {
    const { cloudUrl, email } = readStored<ServerAccess>(SERVER_KEY);
    const secret = await readSecret(TOKEN);
    return cloudUrl && email && secret ? { cloudUrl, email, secret } : undefined;
  },
  async keep({ cloudUrl, email, secret }) {
    await storeSecret(TOKEN, secret);
    storeObject(SERVER_KEY, { cloudUrl, email });
  },
};
