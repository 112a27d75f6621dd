import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { screens } from './screens.ts';
import { installEngineTransport, setApiBaseUrl } from './shell/api.ts';
import { App } from './shell/app.tsx';
import { followSignOuts } from './shell/auth.ts';
import { startLiveSync } from './shell/liveSync.ts';
import { reloadOnce } from './shell/missedScripts.ts';
import { OpenElsewhere } from './shell/openElsewhere.tsx';
import { watchWindowFocus } from './shell/queries.ts';
import { Starting } from './shell/starting.tsx';
import { addMissingEmojiFont, applyTheme, readInitialTheme, watchFocus, watchPresses, watchScans } from './ui/index.ts';
import './theme.css';

applyTheme(readInitialTheme());
addMissingEmojiFont();
findServer();
watchScans();
watchPresses();
watchFocus();
watchWindowFocus();
window.addEventListener('vite:preloadError', reloadOnce);
window.addEventListener('keydown', showPress);
void startApp();

async function startApp() {
  const root = createRoot(document.getElementById('root')!);
  const show = (page: ReactNode) => {
    clearTimeout(patience);
    root.render(page);
    globalThis.__orvekAppMounted = true;
  };
  const patience = setTimeout(() => show(<Starting />), 500);
  void globalThis.__orvekOffline?.openElsewhere.then(() => {
    // Another tab uses the phone's data. Screens that need no sign-in work without them.
    const isOpen = screens.some(({ path, open }) => open && path === location.pathname);
    show(isOpen ? <App /> : <OpenElsewhere />);
  });
  await startEngine();
  startLiveSync();
  followSignOuts();
  globalThis.__orvekBootStage?.('frontend:mounting');
  show(<App />);
  globalThis.__orvekBootStage?.('frontend:mounted');
}

/** Sends requests to the page's own origin, unless the device names another server. */
function findServer() {
  const base = globalThis.orvekDesktop?.apiBaseUrl;
  if (base) setApiBaseUrl(base);
  if (!globalThis.__orvekOffline) return;
  try {
    // This server answers while the phone's engine isn't running. Usually the page comes from it, too.
    const { cloudUrl } = JSON.parse(localStorage.getItem('orvek.offline.sync') ?? '{}');
    if (cloudUrl && cloudUrl !== location.origin) setApiBaseUrl(cloudUrl);
  } catch {
    // Ignore settings that can't be read.
  }
}

/** Waits until the phone's data are open. If that fails, the app still works over the network. */
async function startEngine() {
  const engine = globalThis.__orvekOffline;
  if (!engine) return;
  try {
    installEngineTransport(await engine.ready);
  } catch (error) {
    console.error('[offline] engine failed to start', error);
    const { message, stack } = error instanceof Error ? error : { message: String(error) };
    globalThis.__orvekBootStage?.(`ENGINE FAILED: ${message}\n${stack ?? ''}`);
    engine.engineError = message;
  }
}

const PRESS_MS = 260;
const PRESSED = 'brightness-90';

/** Browsers show a button as pressed under a finger or the mouse, but not under the Enter key. */
function showPress({ key }: KeyboardEvent) {
  const button = document.activeElement;
  if (key !== 'Enter' || !(button instanceof HTMLButtonElement)) return;
  button.classList.add(PRESSED);
  setTimeout(() => button.classList.remove(PRESSED), PRESS_MS);
}
