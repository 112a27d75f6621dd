const RELOAD_TRIED = 'orvek-chunk-reload-attempted';

/** Errors that `fetchUntilThere` handles itself, by loading the script again. */
const handled = new WeakSet<Error>();
/** For each error of a script that could not be loaded: whether the page could be loaded. */
const missed = new WeakMap<object, Promise<boolean>>();

/**
 * Reloads the page if an update seems to have removed a script. It does so only once, to avoid a loop.
 * `fetchUntilThere` handles its own scripts.
 */
export async function reloadOnce({ payload }: VitePreloadErrorEvent) {
  const isThere = isServerThere();
  missed.set(payload, isThere);
  // Do not reload if there would be no page at all.
  if (!(await isThere) || handled.has(payload) || sessionStorage.getItem(RELOAD_TRIED)) return;
  sessionStorage.setItem(RELOAD_TRIED, '1');
  location.reload();
}

/**
 * Handles the error of a screen that could not be loaded. If the page can't be loaded either, it calls `onWaiting`, and
 * reloads the page when that is possible. Call the returned function to cancel that.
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
 * Loads the script for a part of the screen, such as a dialog. It retries until it succeeds, because a reload would
 * lose the screen. Retries are useless if an update has removed the script, and in browsers that never load a failed
 * script again, such as Firefox 153. So if a reload would work and no dialog with fields is open, the page is reloaded
 * after all, but not in a loop.
 */
export async function fetchUntilThere<Script>(load: () => Promise<Script>): Promise<Script> {
  // The text of the function contains the file name, which changes with the script.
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

/** Whether the server answers, so that the page can be reloaded. */
export const isServerThere = () =>
  fetch('/', { signal: AbortSignal.timeout(PATIENCE_MS) }).then(
    ({ ok }) => ok,
    () => false,
  );
