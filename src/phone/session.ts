import { type SessionFields, StaffSession } from '../api/frame/session.ts';
import type { EndedSignIn } from '../domain/people.ts';

const KEY = 'orvek.offline.session';

/** The one session of this device: whose business it belongs to, and who works on it. It survives restarts. */
export function openSession(): StaffSession {
  return new KeptSession(readStored<SessionFields>(KEY));
}

/** Stores a sign-out at once, because the page may be closed before the next request would store it. */
class KeptSession extends StaffSession {
  override signOut(why?: EndedSignIn['why']): void {
    super.signOut(why);
    storeSession(this);
  }

  override clear(): void {
    super.clear();
    storeSession(this);
  }
}

export function storeSession(session: StaffSession): void {
  storeObject(KEY, session);
}

/** Reads a stored object. It is empty if there is none, or if it can't be read. */
export function readStored<T extends object>(key: string): Partial<T> {
  try {
    const value = JSON.parse(readText(key) ?? '{}');
    return value instanceof Object ? value : {};
  } catch {
    return {};
  }
}

export const storeObject = (key: string, value: object): void => storeText(key, JSON.stringify(value));

/** Texts that the browser could not store. They are used until the page is closed. */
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
