import { hash, randomBytes } from 'node:crypto';
import type { StaffName } from '../api/frame/host.ts';
import { describeError } from '../api/frame/response.ts';
import { type SessionFields, StaffSession } from '../api/frame/session.ts';
import type { Database } from '../database/database.ts';
import type { EndedSignIn } from '../domain/people.ts';

const DAY = 86_400_000;
/** A browser that is not used for so long signs in anew. */
const LIFETIME = 90 * DAY;
/**
 * A sign-in gives the browser a new secret, but the answer with it may be lost, and the connection be away until the next
 * morning. For so long the one before still belongs to the account, with nobody signed in, unless the new one is used first.
 */
const OVERLAP = DAY;

/** One browser and who works in it. */
export interface BrowserSession {
  /** The hash of the secret in the browser's cookie; empty for a browser without one. */
  id: string;
  /** That of the secret before it, until the browser has used the new one. */
  formerId?: string;
  /** The other way round: the id of the session that has taken the place of this one. */
  replacedBy?: string;
  readonly staff: StaffSession;
  /** The session's keys as the table has them. */
  stored: string;
  signIns: number;
  expires: number;
  /** When it was last noted that the browser is in use. */
  seenAt: number;
}

type StoredSession = SessionFields & Pick<BrowserSession, 'replacedBy'>;

/** All browsers that are bound to an account, or hear why they no longer are. The table has the same, for the next start. */
export class Sessions {
  readonly #database: Database;
  readonly #bound = new Map<string, BrowserSession>();
  /** Called with the id of a browser in which somebody was signed out from elsewhere. */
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

  /** The session of the browser with this secret, for as long as the request runs; a new one for an unknown browser. */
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

  accountOf(id: string): number | undefined {
    return this.#bound.get(id)?.staff.orvekAccountId;
  }

  /** Keeps what a request has changed. After a sign-in the browser needs the new secret that this gives. */
  async save(session: BrowserSession): Promise<string | undefined> {
    const { staff, id: formerId } = session;
    const signedIn = staff.signIns > session.signIns;
    const replacedBy = signedIn ? undefined : session.replacedBy;
    const stored = JSON.stringify({ ...staff, replacedBy } satisfies StoredSession);
    const now = Date.now();
    // Whoever goes on using a secret that was replaced doesn't keep it by that.
    const isReplaced = replacedBy !== undefined;
    const isUsedToday = session.expires > now + LIFETIME - DAY;
    if (!signedIn && stored === session.stored && (isUsedToday || isReplaced)) return undefined;

    const secret = signedIn ? newSecret() : undefined;
    const id = secret ? idOf(secret) : formerId;
    const isKept = staff.orvekAccountId !== undefined || staff.ended !== undefined;
    const expires = isReplaced ? session.expires : now + LIFETIME;
    const former = signedIn ? replacedSession(session, id, now + OVERLAP) : undefined;
    // In memory at once: other requests of this browser may end while the table is written.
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
      // The browser goes on working; the next request tries again.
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
  signOutOthers(asking: StaffSession, { orvekAccountId, userId }: StaffName): Promise<void> {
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

/** What is left of a session under its old secret: the account that it was bound to. */
function replacedSession({ id, stored }: BrowserSession, replacedBy: string, expires: number) {
  const { orvekAccountId, deviceId }: StoredSession = JSON.parse(stored || '{}');
  if (!orvekAccountId) return undefined;
  const staff = new StaffSession({ orvekAccountId, deviceId });
  const kept: StoredSession = { ...staff, replacedBy };
  return { ...newSession(id, staff), replacedBy, stored: JSON.stringify(kept), expires };
}
