import { hash, randomBytes } from 'node:crypto';
import type { StaffKey } from '../api/frame/host.ts';
import { describeError } from '../api/frame/response.ts';
import { type SessionFields, StaffSession } from '../api/frame/session.ts';
import type { Database } from '../database/database.ts';
import type { EndedSignIn } from '../domain/people.ts';

const DAY = 86_400_000;
/** In a browser that was not used for this long, the account's password must be typed again. */
const LIFETIME = 90 * DAY;
/**
 * How long the old secret of a browser stays bound to the account after a sign-in, with nobody signed in. Each sign-in
 * gives the browser a new secret, but that answer may be lost, and the connection may be gone until the next morning.
 * The first use of the new secret ends the old one.
 */
const OVERLAP = DAY;

/** One browser and who works in it. */
export interface BrowserSession {
  /** The hash of the secret in the browser's cookie; empty for a browser without one. */
  id: string;
  /** The id that belongs to the previous secret, until the browser has used the new one. */
  formerId?: string;
  /** Set on the session of an old secret: the id of the session that has replaced it. */
  replacedBy?: string;
  readonly staff: StaffSession;
  /** The session's fields as they are stored in the table. */
  stored: string;
  signIns: number;
  expires: number;
  /** Limits how often visits are stored. */
  seenAt: number;
}

type StoredSession = SessionFields & Pick<BrowserSession, 'replacedBy'>;

/**
 * The sessions of all browsers that are bound to an account, or still have to be shown why they no longer are. Also
 * stored in the `session` table, for the next start.
 */
export class Sessions {
  readonly #database: Database;
  readonly #bound = new Map<string, BrowserSession>();
  /** Called with the id of a session whose pages have to connect again. */
  onSignedOut: (id: string) => void = () => undefined;

  private constructor(database: Database) {
    this.#database = database;
  }

  static async open(database: Database): Promise<Sessions> {
    const sessions = new Sessions(database);
    await database.run('DELETE FROM session WHERE expire < ?', [Date.now()]);
    for (const [id, stored, expires] of await database.all('SELECT sid, sess, expire FROM session')) {
      const { replacedBy, ...fields }: StoredSession = JSON.parse(String(stored));
      const session = newSession(String(id), new StaffSession(fields));
      sessions.#bound.set(String(id), { ...session, replacedBy, stored: String(stored), expires: Number(expires) });
    }
    for (const { id, replacedBy } of sessions.#bound.values()) {
      const session = replacedBy && sessions.#bound.get(replacedBy);
      if (session) session.formerId = id;
    }
    return sessions;
  }

  /**
   * Finds the session of the browser with this secret, and ends the session of the browser's previous secret. An
   * unknown browser gets a new session, which lasts only if an account is bound.
   */
  find(secret: string | undefined): BrowserSession {
    if (!secret) return newSession('');
    const id = idOf(secret);
    const session = this.#bound.get(id);
    if (session?.formerId) this.#endFormer(session);
    return session && session.expires > Date.now() ? session : newSession(id);
  }

  #endFormer(session: BrowserSession): void {
    const former = this.#bound.get(session.formerId!);
    session.formerId = undefined;
    former?.staff.clear();
    if (former) void this.#saveAll([former]);
  }

  orvekAccountIdOf(id: string): number | undefined {
    return this.#bound.get(id)?.staff.orvekAccountId;
  }

  /**
   * Stores what a request has changed in a session. After a sign-in it returns a new secret, which the browser needs
   * from then on.
   */
  async save(session: BrowserSession): Promise<string | undefined> {
    const { staff, id: formerId } = session;
    const signedIn = staff.signIns > session.signIns;
    const replacedBy = signedIn ? undefined : session.replacedBy;
    const stored = JSON.stringify({ ...staff, replacedBy } satisfies StoredSession);
    const now = Date.now();
    // Using a replaced secret does not extend its time.
    const isReplaced = replacedBy !== undefined;
    const isUsedToday = session.expires > now + LIFETIME - DAY;
    if (!signedIn && stored === session.stored && (isUsedToday || isReplaced)) return undefined;

    const secret = signedIn ? newSecret() : undefined;
    const id = secret ? idOf(secret) : formerId;
    const isKept = staff.orvekAccountId !== undefined || staff.ended !== undefined;
    const expires = isReplaced ? session.expires : now + LIFETIME;
    const former = signedIn ? replacedSession(session, id, now + OVERLAP) : undefined;
    // The session in memory changes before the table does, because other requests of this browser may end in the
    // meantime.
    Object.assign(session, { id, formerId: former?.id, replacedBy, stored, signIns: staff.signIns, expires });
    this.#bound.delete(formerId);
    if (isKept) this.#bound.set(id, session);
    if (former) this.#bound.set(formerId, former);
    if (signedIn) this.#forgetExpired(now);
    try {
      await this.#database.withTransaction(async (tx) => {
        await tx.run('DELETE FROM session WHERE sid = ? OR expire < ?', [formerId, now]);
        const insert = 'INSERT INTO session VALUES (?, ?, ?)';
        if (isKept) await tx.run(insert, [id, stored, expires]);
        if (former) await tx.run(insert, [formerId, former.stored, former.expires]);
      });
    } catch (error) {
      // The browser goes on working, and its next request tries again to store the session.
      session.stored = '';
      console.error('[sessions] a sign-in could not be stored:', describeError(error));
    }
    return secret;
  }

  #forgetExpired(now: number): void {
    for (const [id, { expires }] of this.#bound) {
      if (expires < now) this.#bound.delete(id);
    }
  }

  /** Unbinds all browsers of an account but the one that asks. */
  unbindOthers(orvekAccountId: number, asking: StaffSession, why?: EndedSignIn['why']): Promise<void> {
    const others = this.#others(asking, (staff) => staff.orvekAccountId === orvekAccountId);
    for (const { staff } of others) {
      staff.clear();
      if (why) staff.ended = { why };
    }
    return this.#saveAll(others);
  }

  /** Unbinds a device that was removed from its account. */
  unbindDevice(orvekAccountId: number, deviceId: string): Promise<void> {
    const isMeant = (staff: StaffSession) => staff.orvekAccountId === orvekAccountId && staff.deviceId === deviceId;
    const removed = [...this.#bound.values()].filter(({ staff }) => isMeant(staff));
    for (const { staff } of removed) staff.clear();
    return this.#saveAll(removed);
  }

  /** Signs somebody out in all browsers but the one that asks; they stay bound to the account. */
  signOutOthers(asking: StaffSession, { orvekAccountId, userId }: StaffKey): Promise<void> {
    const others = this.#others(asking, (staff) => staff.orvekAccountId === orvekAccountId && staff.userId === userId);
    for (const { staff } of others) staff.signOut('newPassword');
    return this.#saveAll(others);
  }

  #others(asking: StaffSession, isMeant: (staff: StaffSession) => boolean): BrowserSession[] {
    return [...this.#bound.values()].filter(({ staff }) => staff !== asking && isMeant(staff));
  }

  async #saveAll(sessions: BrowserSession[]): Promise<void> {
    for (const session of sessions) {
      await this.save(session);
      this.onSignedOut(session.id);
    }
  }
}

export const newSecret = (): string => randomBytes(32).toString('base64url');

const idOf = (secret: string): string => hash('sha256', secret);

function newSession(id: string, staff = new StaffSession()): BrowserSession {
  return { id, staff, stored: '{}', signIns: 0, expires: Date.now() + LIFETIME, seenAt: 0 };
}

/** Makes the session that remains for the old secret: bound to the account, with nobody signed in. */
function replacedSession({ id, stored }: BrowserSession, replacedBy: string, expires: number) {
  const { orvekAccountId, deviceId }: StoredSession = JSON.parse(stored || '{}');
  if (!orvekAccountId) return undefined;
  const staff = new StaffSession({ orvekAccountId, deviceId });
  const kept: StoredSession = { ...staff, replacedBy };
  return { ...newSession(id, staff), replacedBy, stored: JSON.stringify(kept), expires };
}
