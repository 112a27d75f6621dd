const RELOAD_TRIED = 'orvek-chunk-reload-attempted';

/** These scripts are asked for again. */
const handled = new WeakSet<Error>();

/** A screen's files are gone once a new version is deployed: the page fetches that one, but never in circles. */
export async function reloadOnce({ payload }: VitePreloadErrorEvent) {
  if (sessionStorage.getItem(RELOAD_TRIED)) return;
  // Without a connection there would be no page at all.
  if (!(await isServerThere()) || handled.has(payload)) return;
  sessionStorage.setItem(RELOAD_TRIED, '1');
  location.reload();
}

const RETRY_MS = 2_000;

/**
 * For what opens over a screen, which must not go with it: asks for the script until it comes. After an update it never
 * does, nor in browsers from before the middle of 2026 once it has failed. There the page is loaded anew when nobody fills
 * in a form, and only once for each script.
 */
export async function fetchUntilThere<Script>(load: () => Promise<Script>): Promise<Script> {
  // The function names the file, and so its version.
  const tried = `${RELOAD_TRIED} ${load}`;
  for (let isThere = false; ; isThere = await isServerThere()) {
    try {
      const script = await load();
      sessionStorage.removeItem(tried);
      return script;
    } catch (error) {
      if (error instanceof Error) handled.add(error);
      if (isThere && !sessionStorage.getItem(tried) && !document.querySelector(FORM)) {
        sessionStorage.setItem(tried, '1');
        location.reload();
      }
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  }
}

const FORM = '.modal-overlay :is(input, select, textarea)';

const isServerThere = () =>
  fetch('/').then(
    ({ ok }) => ok,
    () => false,
  );
