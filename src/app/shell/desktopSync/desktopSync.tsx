import { SyncPausedSignInModal } from './syncPaused.tsx';
import { DesktopSyncPill } from './syncPill.tsx';

/** How a desktop terminal with a server of its own stands with the cloud. No other device fetches this. */
export default function DesktopSync() {
  return (
    <>
      <DesktopSyncPill />
      <SyncPausedSignInModal />
    </>
  );
}
