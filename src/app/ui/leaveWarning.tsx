import { useEffect, useRef, useState } from 'react';
import { useLocation } from 'wouter';
import { ConfirmDialog } from './confirmDialog.tsx';

// Add this listener before the router adds its own, because the window calls them in this order.
let onBack: ((event: PopStateEvent) => void) | undefined;
globalThis.addEventListener?.('popstate', (event) => onBack?.(event));

/**
 * Asks before somebody leaves a page with unsaved changes by the menu, by "Back", or by closing it:
 * `<LeaveWarning when={form.changed.length > 0} />`. A `SaveBar` includes this warning.
 */
export function LeaveWarning({ when }: { when: boolean }) {
  const [leave, setLeave] = useState<{ go(): void }>();
  const [, navigate] = useLocation();
  const leaving = useRef(false);

  useEffect(() => {
    if (!when) return;
    const here = location.href;
    // When the page is closed or reloaded, `preventDefault` makes the browser ask.
    const onUnload = (event: BeforeUnloadEvent) => leaving.current || event.preventDefault();
    const onClick = (event: MouseEvent) => {
      const link = event.target instanceof Element && event.target.closest<HTMLAnchorElement>('a[href]');
      if (!link || link.target || link.hasAttribute('download') || event.ctrlKey || event.metaKey || event.shiftKey)
        return;
      if (link.origin !== location.origin || link.pathname === location.pathname) return;
      // Do not stop the event: the link still needs it to close its menu.
      event.preventDefault();
      setLeave({ go: () => navigate(link.pathname + link.search + link.hash) });
    };
    // "Back" has already changed the address. Restore it before the router reacts.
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
      Your changes on this page will be lost.
    </ConfirmDialog>
  );
}
