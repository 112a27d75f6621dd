import { type SessionFields, StaffSession } from '../api/frame/session.ts';
import type { EndedSignIn } from '../domain/people.ts';

const KEY = 'orvek.offline.session';

/** The one session of this device: whose business it belongs to, and who works on it. It survives restarts. */
export function openSession(): StaffSession {
  return new KeptSession(readStored<SessionFields>(KEY));
}

/** What ends is ended at once: the page may be gone before the next request. */
class KeptSession extends StaffSession {
  override signOut(why?: EndedSignIn['why']): void {
    super.signOut(why);
    keepSession(this);
  }

  override clear(): void {
    super.clear();
    keepSession(this);
  }
}

export function keepSession(session: StaffSession): void {
  store(KEY, session);
}

/** What a key of the web storage holds; nothing when it can't be read. */
export function readStored<T extends object>(key: string): Partial<T> {
  try {
    const value = JSON.parse(localStorage.getItem(key) ?? '{}');
    return value instanceof Object ? value : {};
  } catch {
    return {};
  }
}

/** Without room for it the change holds until the page is closed. */
export function store(key: string, value: object): void {
  const text = JSON.stringify(value);
  try {
    if (localStorage.getItem(key) !== text) localStorage.setItem(key, text);
  } catch (error) {
    console.warn(`[offline] ${key} could not be stored:`, error);
  }
}
