/**
 * Keeps the page itself on the device, so that it opens without a connection. A new version is fetched while the till is
 * in use and takes its place at the next start, never in the middle of a sale. Until then the page offers it.
 *
 * `onRefused` is told why the browser won't keep the page.
 */
export async function keepPageOffline(opened: Promise<unknown>, onRefused: (reason: string) => void): Promise<void> {
  const { serviceWorker } = navigator;
  // Absent on pages that are not secure.
  if (!serviceWorker) return;
  // The browser may put the new version in place by itself, at any moment of the start.
  if (serviceWorker.controller) openNewVersions(serviceWorker);
  // The first time it copies the whole page, which would hold up what people are waiting for.
  else await opened.catch(() => undefined);
  const copy = () =>
    serviceWorker.register('/sw.js').catch((error: Error) => {
      if (error.name === 'SecurityError') onRefused("This phone can't keep the page: its certificate is not trusted");
    });
  const registration = await copy();
  registration?.waiting?.postMessage({ type: 'SKIP_WAITING' });
  // Over a weak signal the first copy may fail, and a phone without one has no till when it starts anew.
  let kept = await serviceWorker.getRegistration();
  while (!kept?.active) {
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    await copy();
    kept = await serviceWorker.getRegistration();
  }
  followVersions(kept);
}

const RETRY_MS = 15_000;
const LOOK_MS = 30 * 60_000;

/** A phone that is never closed looks for a new version now and then, and tells of one once it has copied it. */
function followVersions(registration: ServiceWorkerRegistration) {
  const follow = () => {
    const { installing } = registration;
    installing?.addEventListener('statechange', () => installing.state === 'installed' && tellNewVersion());
  };
  follow();
  registration.addEventListener('updatefound', follow);
  setInterval(() => void registration.update().catch(() => undefined), LOOK_MS);
}

/** Somebody who is at work already goes on with the page that they have. */
function openNewVersions(serviceWorker: ServiceWorkerContainer) {
  let isInUse = false;
  const note = () => {
    isInUse = true;
  };
  for (const input of ['pointerdown', 'keydown']) addEventListener(input, note, { capture: true, once: true });
  serviceWorker.addEventListener('controllerchange', () => (isInUse ? tellNewVersion() : location.reload()));
}

const tellNewVersion = () => dispatchEvent(new Event('orvek:new-version'));
