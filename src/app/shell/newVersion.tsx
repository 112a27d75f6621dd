import { RefreshCw } from 'lucide-react';
import { useSyncExternalStore } from 'react';
import { useIsSelling } from '../sales/terminal/terminal.ts';
import { StatusPill } from './statusPill.tsx';

/** Offers a new version of the page, but never during a sale. */
export function NewVersionPill() {
  const isThere = useSyncExternalStore(
    (onChange) => {
      addEventListener(NEW_VERSION, onChange);
      return () => removeEventListener(NEW_VERSION, onChange);
    },
    () => isNewVersionThere,
  );
  const isSelling = useIsSelling();
  if (!isThere || isSelling) return null;
  return (
    <StatusPill
      tone="Info"
      icon={RefreshCw}
      iconOnPhone="only"
      label="New version"
      title="There is a new version of Orvek. Tap to open it"
      onClick={() => location.reload()}
    />
  );
}

/** Phones download a new version automatically, and then send this event. */
const NEW_VERSION = 'orvek:new-version';
let isNewVersionThere = false;
addEventListener(NEW_VERSION, () => {
  isNewVersionThere = true;
});

/** Checks whether the server has a new version. Call this when the server may have restarted. */
export async function lookForNewVersion() {
  const script = document.querySelector('script[type="module"][src^="/assets/"]')?.getAttribute('src');
  if (!script) return;
  const page = await fetch('/', { cache: 'no-cache' }).catch(() => undefined);
  if (page?.ok && !(await page.text()).includes(script)) dispatchEvent(new Event(NEW_VERSION));
}
