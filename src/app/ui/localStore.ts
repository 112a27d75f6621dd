declare global {
  /** What the desktop shell offers the page. Each member is declared where it is used. */
  interface OrvekDesktop {
    localStore?: { get(key: string): Promise<unknown>; set(key: string, value: unknown): unknown };
  }
  var orvekDesktop: OrvekDesktop | undefined;
}

/** What this device remembers under `key`; unchecked, for it may come from another version. */
export async function localStoreGet(key: string, fallback?: unknown): Promise<unknown> {
  try {
    const shell = globalThis.orvekDesktop?.localStore;
    if (shell) return (await shell.get(key)) ?? fallback;
    const text = localStorage.getItem(key);
    return text === null ? fallback : JSON.parse(text);
  } catch (error) {
    console.warn(`[localStore.get(${key})] failed:`, error);
    return fallback;
  }
}

/** For preferences: nobody waits for it or learns whether it could be stored. */
export function localStoreSet(key: string, value: unknown): void {
  void store(key, value);
}

async function store(key: string, value: unknown) {
  const shell = globalThis.orvekDesktop?.localStore;
  if (!shell) return storeText(key, JSON.stringify(value));
  try {
    await shell.set(key, value);
  } catch {
    // Costs the preference, not the work.
  }
}

/** A full or forbidden store costs what the browser would have remembered, not the work. */
export function storeText(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch {
    // It holds for this visit, or not at all.
  }
}
