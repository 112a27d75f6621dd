const RELOAD_TRIED = 'orvek-chunk-reload-attempted';

/** These scripts are asked for again. */
const handled = new WeakSet<Error>();
/** Of each error of a script that did not come: whether the server was there. */
const missed = new WeakMap<object, Promise<boolean>>();

/** A screen's files are gone once a new version is deployed: the page fetches that one, but never in circles. */
export async function reloadOnce({ payload }: VitePreloadErrorEvent) {
  const isThere = isServerThere();
  missed.set(payload, isThere);
  // Without a connection there would be no page at all.
  if (!(await isThere) || handled.has(payload) || sessionStorage.getItem(RELOAD_TRIED)) return;
  sessionStorage.setItem(RELOAD_TRIED, '1');
  location.reload();
}

/**
 * For a screen that gave this error. If it only lacked a connection, `onWaiting` is called, and the page is loaded anew
 * once the server answers, unless the function that this gives was called before.
 */
export function reloadWhenConnected(error: unknown, onWaiting: () => void): () => void {
  let isLeft = false;
  async function wait() {
    if ((await missed.get(Object(error))) !== false || isLeft) return;
    onWaiting();
    while (!(await isServerThere())) {
      await pause();
      if (isLeft) return;
    }
    if (!isLeft) location.reload();
  }
  void wait();
  return () => {
    isLeft = true;
  };
}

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
      await pause();
    }
  }
}

const FORM = '.modal-overlay :is(input, select, textarea)';

const RETRY_MS = 2_000;
const PATIENCE_MS = 5_000;

const pause = () => new Promise((resolve) => setTimeout(resolve, RETRY_MS));

const isServerThere = () =>
  fetch('/', { signal: AbortSignal.timeout(PATIENCE_MS) }).then(
    ({ ok }) => ok,
    () => false,
  );
