import { lazy, useEffect, useState } from 'react';
import { fetchUntilThere } from './missedScripts.ts';
import { LoadedOnOpen } from './notThereYet.tsx';

const CheckPriceModal = lazy(() => fetchUntilThere(() => import('../catalog/checkPrice.tsx')));

/** Opens the price check with F8, except on the till, which handles this key itself. */
export function PriceCheckShortcut({ path }: { path: string }) {
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  const isTill = path === '/';
  useEffect(() => {
    if (isTill) return;
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'F8') return;
      event.preventDefault();
      if (!event.repeat) setOpen((isOpen) => !isOpen);
    };
    window.addEventListener('keydown', onKey);
    return () => {
      window.removeEventListener('keydown', onKey);
      setOpen(false);
    };
  }, [isTill]);
  return (
    open && (
      <LoadedOnOpen onClose={close}>
        <CheckPriceModal onClose={close} />
      </LoadedOnOpen>
    )
  );
}
