import { useEffect, useRef, useState } from 'react';
import { useLocation } from 'wouter';
import { ConfirmDialog } from './confirmDialog.tsx';

// The window calls its listeners in the order in which they came: this one has to be there before the router's.
let onBack: ((event: PopStateEvent) => void) | undefined;
globalThis.addEventListener?.('popstate', (event) => onBack?.(event));

/**
 * Asks before somebody leaves a page with something typed and not saved: by the menu, by "Back", or by closing it.
 * `<LeaveWarning when={form.changed.length > 0} />`. A `SaveBar` brings its own.
 */
export function LeaveWarning({ when }: { when: boolean }) {
  const [leave, setLeave] = useState<{ go(): void }>();
  const [, navigate] = useLocation();
  const leaving = useRef(false);

  useEffect(() => {
    if (!when) return;
    const here = location.href;
    // The browser asks by itself, in its own words.
    const onUnload = (event: BeforeUnloadEvent) => leaving.current || event.preventDefault();
    const onClick = (event: MouseEvent) => {
      const link = event.target instanceof Element && event.target.closest<HTMLAnchorElement>('a[href]');
      if (!link || link.target || link.hasAttribute('download') || event.ctrlKey || event.metaKey || event.shiftKey)
        return;
      if (link.origin !== location.origin || link.pathname === location.pathname) return;
      // The link itself hears of the click, and closes the menu that it is in.
      event.preventDefault();
      setLeave({ go: () => navigate(link.pathname + link.search + link.hash) });
    };
    // "Back" has happened by now. So the page is put on top again, before the router hears of it.
    onBack = (event) => {
      if (leaving.current) return;
      event.stopImmediatePropagation();
      history.pushState(null, '', here);
      setLeave({ go: () => history.back() });
    };
    window.addEventListener('beforeunload', onUnload);
    document.addEventListener('click', onClick, { capture: true });
    return () => {
      window.removeEventListener('beforeunload', onUnload);
      onBack = undefined;
      document.removeEventListener('click', onClick, { capture: true });
    };
  }, [when, navigate]);

  if (!leave) return null;
  return (
    <ConfirmDialog
      title="Leave without saving?"
      act="Leave"
      over
      onConfirm={() => {
        leaving.current = true;
        leave.go();
      }}
      onClose={() => setLeave(undefined)}
    >
      What you have changed on this page will be lost.
    </ConfirmDialog>
  );
}
