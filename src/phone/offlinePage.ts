/**
 * Stores the page itself on the device with a service worker, so that it opens without a connection. A new version is
 * copied while the till is in use. It takes the place of the old one at a later start, and until then the page offers
 * it.
 *
 * `onRefused` is called with the reason if the browser throws a `SecurityError`.
 */
export async function keepPageOffline(opened: Promise<unknown>, onRefused: (reason: string) => void): Promise<void> {
  const { serviceWorker } = navigator;
  // `serviceWorker` is undefined on pages that were opened without HTTPS.
  if (!serviceWorker) return;
  // A page that came from the service worker listens at once, because the browser may activate a new version at any
  // moment.
  if (serviceWorker.controller) openNewVersions(serviceWorker);
  // Copying the whole page for the first time would slow down the start, so it waits until the start is over.
  else await opened.catch(() => undefined);
  const copy = () =>
    serviceWorker.register('/sw.js').catch((error: Error) => {
      if (error.name === 'SecurityError')
        onRefused("This phone can't save Orvek for offline use: the certificate is not trusted");
    });
  const registration = await copy();
  registration?.waiting?.postMessage({ type: 'SKIP_WAITING' });
  // Retries the first copy until it succeeds. It may fail over a weak signal, and without it the phone can't open the
  // till offline.
  let kept = await serviceWorker.getRegistration();
  while (!kept?.active) {
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    await copy();
    kept = await serviceWorker.getRegistration();
  }
  followVersions(kept);
}

const RETRY_MS = 15_000;
const CHECK_MS = 30 * 60_000;

/**
 * Checks for a new version every half hour, because some phones never close the page, and offers it once it is copied.
 */
function followVersions(registration: ServiceWorkerRegistration) {
  const follow = () => {
    const { installing } = registration;
    installing?.addEventListener('statechange', () => installing.state === 'installed' && offerNewVersion());
  };
  follow();
  registration.addEventListener('updatefound', follow);
  setInterval(() => void registration.update().catch(() => undefined), CHECK_MS);
}

/**
 * Reloads the page when a new version takes over. If somebody has already tapped or typed, the version is only offered.
 */
function openNewVersions(serviceWorker: ServiceWorkerContainer) {
  let isInUse = false;
  const note = () => {
    isInUse = true;
  };
  for (const input of ['pointerdown', 'keydown']) addEventListener(input, note, { capture: true, once: true });
  serviceWorker.addEventListener('controllerchange', () => (isInUse ? offerNewVersion() : location.reload()));
}

const offerNewVersion = () => dispatchEvent(new Event('orvek:new-version'));
