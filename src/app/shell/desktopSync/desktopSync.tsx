import { SyncPausedSignInModal } from './syncPaused.tsx';
import { DesktopSyncPill } from './syncPill.tsx';

/** The sync status of the desktop program. Other devices do not load this script. */
export default function DesktopSync() {
  return (
    <>
      <DesktopSyncPill />
      <SyncPausedSignInModal />
    </>
  );
}
