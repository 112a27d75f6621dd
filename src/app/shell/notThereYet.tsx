import { type ReactNode, Suspense, useEffect, useState } from 'react';
import { Button, Dialog, DialogMessage } from '../ui/index.ts';

/** Wraps a part whose script is loaded when somebody opens it. */
export function LoadedOnOpen({ children, onClose }: { children: ReactNode; onClose: () => void }) {
  return <Suspense fallback={<NotThereYet onClose={onClose} />}>{children}</Suspense>;
}

const PATIENCE_MS = 500;

/** Shown while the script of an opened part is loading. */
export function NotThereYet({ onClose }: { onClose: () => void }) {
  const [isLate, setLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    isLate && (
      <Dialog title="No connection" onClose={onClose} foot={<Button onClick={onClose}>Close</Button>}>
        <DialogMessage>
          This opens automatically when the connection is back. If it doesn't, save your work and reload the page. Your
          cart is kept.
        </DialogMessage>
      </Dialog>
    )
  );
}
