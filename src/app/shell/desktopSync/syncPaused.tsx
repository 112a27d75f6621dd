/*
 * Opens a sign-in dialog when the status says that the sync worker has stopped, and hands the
 * entered account to `resumeSync`. The dialog has no flag for being open: it follows from the
 * polled status, the user's permission and whether it was put off. After a successful sign-in,
 * refreshing the status is what lets it close.
 */
import { useState } from 'react';
import { Button, Dialog } from '../../ui/index.ts';
import { useAuth } from '../auth.ts';
import { refresh } from '../queries.ts';
import { AccountFields, noCredentials } from '../signIn/accountFields.tsx';
import { SendForm } from '../signIn/parts.tsx';
import { resumeSync, useDesktopSyncStatus } from './api.ts';

/** Asks an admin to sign in to the account again, because the background sync of this desktop terminal has stopped. */
export function SyncPausedSignInModal() {
  const { user, may } = useAuth();
  const status = useDesktopSyncStatus({ wanted: may('runTheStore') });
  const [isLater, setLater] = useState(false);
  const [credentials, setCredentials] = useState(noCredentials);
  // The worker must be reported as stopped: if `pull` is missing, the comparison gives `undefined
  // !== false` and nothing is shown.
  if (!may('runTheStore') || isLater || !status?.available || status.pull?.workerRunning !== false) return null;

  async function signIn() {
    if (!credentials.email || !credentials.password) {
      throw new Error('Enter your Orvek Account email and password.');
    }
    await resumeSync(credentials);
    // Reached only if the sign-in succeeded, so a refused one keeps the entries for another try.
    setCredentials(noCredentials);
    await refresh('sync-status');
  }

  return (
    <Dialog
      title="Cloud sync is paused"
      note={`This terminal's background sync stopped and hasn't reconnected on its own — ${user?.fullName ? `${user.fullName}, ` : ''}sign in with the Orvek Account again to resume it. Staff can keep working normally while this is unresolved; nothing here blocks the register.`}
      stays
      onClose={() => setLater(true)}
    >
      <SendForm act="Sign In with Orvek" doing="Signing in…" send={signIn}>
        <AccountFields credentials={credentials} onChange={setCredentials} />
      </SendForm>
      <Button kind="link" className="mt-3" onClick={() => setLater(true)}>
        Remind me later
      </Button>
    </Dialog>
  );
}
