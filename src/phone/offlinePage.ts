/**
 * Keeps the page itself on the device, so that it opens without a connection. A new version is fetched while the till is
 * in use and takes its place at the next start, never in the middle of a sale.
 */
export async function keepPageOffline(opened: Promise<unknown>): Promise<void> {
  const { serviceWorker } = navigator;
  // Absent on pages that are not secure.
  if (!serviceWorker) return;
  // The first time it copies the whole page, which would hold up what people are waiting for.
  if (!serviceWorker.controller) await opened.catch(() => undefined);
  const copy = () => serviceWorker.register('/sw.js').catch(() => undefined);
  const waiting = (await copy())?.waiting;
  if (waiting) {
    serviceWorker.addEventListener('controllerchange', () => location.reload());
    waiting.postMessage({ type: 'SKIP_WAITING' });
  }
  // Over a weak signal the first copy may fail, and a phone without one has no till when it starts anew.
  while (!(await serviceWorker.getRegistration())?.active) {
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    await copy();
  }
}

const RETRY_MS = 15_000;
