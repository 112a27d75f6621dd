const RELOAD_TRIED = 'orvek-chunk-reload-attempted';

/** A screen's files are gone once a new version is deployed: the page fetches that one, but never in circles. */
export async function reloadOnce() {
  if (sessionStorage.getItem(RELOAD_TRIED)) return;
  // Without a connection there would be no page at all.
  if (!(await isServerThere())) return;
  sessionStorage.setItem(RELOAD_TRIED, '1');
  location.reload();
}

const RETRY_MS = 2_000;
const LEAST_BEFORE_RELOAD_MS = 60_000;

/**
 * For what opens over a screen, which must not go with it: asks for the script until it comes. Browsers from before the
 * middle of 2026 never ask again for one that failed; there the page is loaded anew, at most once a minute.
 */
export async function fetchUntilThere<Script>(load: () => Promise<Script>): Promise<Script> {
  for (let isThere = false; ; isThere = await isServerThere()) {
    try {
      return await load();
    } catch {
      if (isThere && performance.now() > LEAST_BEFORE_RELOAD_MS) location.reload();
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  }
}

const isServerThere = () =>
  fetch('/').then(
    ({ ok }) => ok,
    () => false,
  );
