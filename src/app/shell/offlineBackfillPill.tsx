import { CircleAlert, History } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button, Dialog } from '../ui/index.ts';
import { useEngineState } from './engineState.ts';
import { StatusPill } from './statusPill.tsx';
import { SyncStatusCard } from './syncStatusCard.tsx';

/** After so many failures a phone that has all its data speaks up. */
const FAILURES_TOLERATED = 3;

/** On phones: why not everything is here, or does not get any further. Silent while all is well. */
export function OfflineBackfillPill() {
  const engine = useEngineState();
  if (!engine) return null;
  const { pull, engineError, recoveryReason } = engine;

  if (engineError) {
    return (
      <TellingPill
        tone="Danger"
        label="Offline mode unavailable — tap for details"
        hint={`Offline mode failed to start on this device: ${engineError}. An internet connection is required for every action until this is resolved — restarting the app may help.`}
        title="Offline mode unavailable"
      >
        <p>
          This device couldn't start offline mode, so it needs an internet connection for every action (signing in or
          out, opening or closing the register, ringing up sales) until this is resolved. Restarting the app may help —
          if it keeps happening, share this with support:
        </p>
        <Reason>{engineError}</Reason>
      </TellingPill>
    );
  }
  if (recoveryReason) {
    return (
      <TellingPill
        tone="Amber"
        label="Local data was reset — tap for details"
        hint={`This device's local data was reset after a database error: ${recoveryReason}. It will resync automatically the next time it's online.`}
        title="Local data was reset"
      >
        <p>
          This device's locally-stored products, customers, and history couldn't be opened, so they were reset to
          recover the app. Nothing on the cloud was affected — connect to the internet and this device will resync
          automatically. If this keeps happening, share this with support:
        </p>
        <Reason>{recoveryReason}</Reason>
      </TellingPill>
    );
  }

  const { lastSyncedAt, lastError, running, failCount, fetched } = pull;
  if (lastError && !running && (!lastSyncedAt || failCount >= FAILURES_TOLERATED)) {
    return (
      <TellingPill tone="Danger" label="Sync trouble — tap to view" hint={lastError} title="Sync Status">
        <SyncStatusCard />
      </TellingPill>
    );
  }
  if (lastSyncedAt) return null;
  return (
    <StatusPill
      tone="Info"
      icon={History}
      turning={running}
      label="Loading your account…"
      figure={fetched ? fetched.toLocaleString('en-PH') : undefined}
      title="Setting up your account — products, customers, and history are loading in the background and will appear shortly."
    />
  );
}

/** A pill that a tap explains. */
function TellingPill({
  tone,
  label,
  hint,
  title,
  children,
}: {
  tone: 'Danger' | 'Amber';
  label: string;
  hint: string;
  title: string;
  children: ReactNode;
}) {
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  return (
    <>
      <StatusPill tone={tone} icon={CircleAlert} label={label} title={hint} onClick={() => setOpen(true)} />
      {open && (
        <Dialog title={title} onClose={close} foot={<Button onClick={close}>Close</Button>}>
          {children}
        </Dialog>
      )}
    </>
  );
}

function Reason({ children }: { children: string }) {
  return <p className="mt-3 rounded-md bg-surface-2 p-3 font-mono text-xs wrap-anywhere">{children}</p>;
}
