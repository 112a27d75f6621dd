import type { EndedSignIn, Role } from '../../domain/people.ts';

export interface SessionFields {
  /** The business account that this browser or device is bound to. */
  orvekAccountId?: number;
  /** The device id that the browser or device sent when it was bound to the account. */
  deviceId?: string;
  userId?: number;
  userRole?: Role;
  userName?: string;
  /** Who was signed out by the system, and why. The sign-in page shows this until somebody signs in. */
  ended?: EndedSignIn;
}

/**
 * The session of a browser or device: the account that it is bound to, and who is signed in. Private fields are not
 * stored.
 */
export class StaffSession implements SessionFields {
  declare orvekAccountId?: number;
  declare deviceId?: string;
  declare userId?: number;
  declare userRole?: Role;
  declare userName?: string;
  declare ended?: EndedSignIn;
  #signIns = 0;

  constructor(fields: SessionFields = {}) {
    Object.assign(this, fields);
  }

  /** How often an account was bound or somebody signed in. The store server then gives the browser a new secret. */
  get signIns(): number {
    return this.#signIns;
  }

  /** Binds the account. If it is another one, the staff member of the old account is signed out. */
  bind(orvekAccountId: number, deviceId?: string): void {
    if (this.orvekAccountId !== orvekAccountId) {
      this.signOut();
      delete this.ended;
    }
    this.orvekAccountId = orvekAccountId;
    if (deviceId) this.deviceId = deviceId;
    this.#signIns++;
  }

  signIn(user: { id: number; role: string; fullName: string; username: string }): void {
    this.userId = user.id;
    this.userRole = user.role as Role;
    this.userName = user.fullName || user.username;
    delete this.ended;
    this.#signIns++;
  }

  /** Signs the staff member out; the account stays bound. The next sign-in page shows `why`, if given. */
  signOut(why?: EndedSignIn['why']): void {
    if (this.userId && why) this.ended = { name: this.userName, why };
    delete this.userId;
    delete this.userRole;
    delete this.userName;
  }

  /**
   * Signs this person out, because they may no longer work here. Does nothing if somebody else has signed in by now.
   */
  dismiss(userId: number): void {
    if (this.userId === userId) this.signOut('dismissed');
  }

  clear(): void {
    this.signOut();
    delete this.orvekAccountId;
    delete this.deviceId;
    delete this.ended;
  }
}

export function getSession(req: { session?: SessionFields }): SessionFields {
  const { userId, userRole, orvekAccountId, userName } = req.session ?? {};
  return { userId, userRole, orvekAccountId, userName };
}
