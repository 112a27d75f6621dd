/**
 * A random UUID. Browsers offer `crypto.randomUUID` only over HTTPS, and some shops run without it in their own
 * network.
 */
export function randomId(): string {
  return 'xxxxxxxx-xxxx-4xxx-8xxx-xxxxxxxxxxxx'.replace(/x/g, () =>
    ((crypto.getRandomValues(new Uint8Array(1))[0] ?? 0) & 15).toString(16),
  );
}
