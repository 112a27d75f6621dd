/**
 * A random UUID. Browsers may lack `crypto.randomUUID` without HTTPS, which some shops don't use in their own network.
 */
export function randomId(): string {
  return 'xxxxxxxx-xxxx-4xxx-8xxx-xxxxxxxxxxxx'.replace(/x/g, () =>
    ((crypto.getRandomValues(new Uint8Array(1))[0] ?? 0) & 15).toString(16),
  );
}
