/*
 * Polls the sync status, turns it into a pill and opens the queue dialog on a click. The dialog
 * gets the same status as the pill, so each new answer updates both. If there is no status or no
 * pill for it, nothing is drawn, not even an open dialog.
 */
import { Cloud, CloudOff, LoaderCircle, type LucideIcon, TriangleAlert } from 'lucide-react';
import { lazy, useState } from 'react';
import { type SyncPill, syncPillState } from '../../../domain/desktopSync.ts';
import { fetchUntilThere } from '../missedScripts.ts';
import { LoadedOnOpen } from '../notThereYet.tsx';
import { StatusPill } from '../statusPill.tsx';
import { useDesktopSyncStatus } from './api.ts';
import { isOldServer } from './oldServer.ts';

/**
 * Loaded on first use, since the dialog is rendered only after a click.
 */
const SyncQueueDialog = lazy(() => fetchUntilThere(() => import('./queueDialog.tsx')));

const OPEN_REFETCH_MS = 3000;

/** Shows in the desktop program whether this terminal is synced with the cloud. A click shows the queue. */
export function DesktopSyncPill() {
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  // Polls every 3 seconds while the dialog is open; the empty object falls back to the hook's own
  // 10 seconds.
  const status = useDesktopSyncStatus(open ? { refetchMs: OPEN_REFETCH_MS } : {});
  const pill = status && syncPillState(status, isOldServer(status.targetUrl));
  if (!pill) return null;
  return (
    <>
      <StatusPill
        tone={pill.tone}
        icon={signs[pill.sign]}
        turning={pill.sign === 'busy'}
        label={pill.label}
        title={pill.tooltip}
        onClick={() => setOpen(true)}
      />
      {open && (
        <LoadedOnOpen onClose={close}>
          <SyncQueueDialog {...status} onClose={close} />
        </LoadedOnOpen>
      )}
    </>
  );
}

const signs: Record<SyncPill['sign'], LucideIcon> = {
  warning: TriangleAlert,
  'cut off': CloudOff,
  busy: LoaderCircle,
  cloud: Cloud,
};
