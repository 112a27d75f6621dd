import { type ReactNode, Suspense, useEffect, useState } from 'react';
import { Button, Dialog, DialogMessage } from '../ui/index.ts';

/** Around what somebody opens whose script is fetched only then. */
export function Opened({ children, onClose }: { children: ReactNode; onClose: () => void }) {
  return <Suspense fallback={<NotThereYet onClose={onClose} />}>{children}</Suspense>;
}

const PATIENCE_MS = 500;

/** In place of what was opened. */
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
          This opens by itself as soon as the server answers. If it doesn't, save what you are typing and reload the
          page. A cart stays as it is.
        </DialogMessage>
      </Dialog>
    )
  );
}
