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
  const { waiting } = await serviceWorker.register('/sw.js');
  if (!waiting) return;
  serviceWorker.addEventListener('controllerchange', () => location.reload());
  waiting.postMessage({ type: 'SKIP_WAITING' });
}
