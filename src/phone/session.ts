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
    const value = JSON.parse(readText(key) ?? '{}');
    return value instanceof Object ? value : {};
  } catch {
    return {};
  }
}

export const store = (key: string, value: object): void => storeText(key, JSON.stringify(value));

/** What the browser had no room for: it holds until the page is closed. */
const notStored = new Map<string, string>();

export function readText(key: string): string | null {
  try {
    return notStored.get(key) ?? localStorage.getItem(key);
  } catch {
    return null;
  }
}

export function storeText(key: string, text: string): void {
  if (readText(key) === text) return;
  try {
    localStorage.setItem(key, text);
    notStored.delete(key);
  } catch (error) {
    notStored.set(key, text);
    console.warn(`[offline] ${key} could not be stored:`, error);
  }
}
