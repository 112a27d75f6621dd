declare global {
  /** What the desktop program offers to the page. Other files declare further members. */
  interface OrvekDesktop {
    localStore?: { get(key: string): Promise<unknown>; set(key: string, value: unknown): unknown };
  }
  var orvekDesktop: OrvekDesktop | undefined;
}

/** Reads a value that this device has stored. Check it, because another version may have written it. */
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

/** Stores a value on this device. It does not wait, and ignores failures. */
export function localStoreSet(key: string, value: unknown): void {
  void store(key, value);
}

async function store(key: string, value: unknown) {
  const shell = globalThis.orvekDesktop?.localStore;
  if (!shell) return storeText(key, JSON.stringify(value));
  try {
    await shell.set(key, value);
  } catch {
    // The value is not stored.
  }
}

/** Stores a text in the browser. If its storage is full or not allowed, the page goes on without it. */
export function storeText(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch {
    // The value is not stored.
  }
}
