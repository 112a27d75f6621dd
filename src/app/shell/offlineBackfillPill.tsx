import { CircleAlert, History } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { formatDateTime } from '../../domain/dates.ts';
import type { PullState } from '../../domain/deviceSync.ts';
import { Button, Dialog } from '../ui/index.ts';
import { useEngineState } from './engineState.ts';
import { askToKeepData } from './keptData.tsx';
import { StatusPill } from './statusPill.tsx';
import { SyncStatusCard } from './syncStatusCard.tsx';

/** On a phone that has all its data, the pill shows sync errors after this many. */
const FAILURES_TOLERATED = 3;

/** Shows a phone's first download, and problems with its sync or offline use. */
export default function OfflineBackfillPill() {
  const engine = useEngineState();
  // Keep the opened explanation, because the next sync may remove its pill.
  const [opened, setOpened] = useState<Explanation>();
  useEffect(() => void askToKeepData(), []);
  if (!engine) return null;
  const trouble = troubleOf(engine);
  return (
    <>
      {trouble && (
        <StatusPill
          tone={trouble.tone}
          icon={CircleAlert}
          label={trouble.label}
          title={trouble.hint}
          onClick={() => {
            setOpened(trouble.explanation);
            trouble.onRead?.();
          }}
        />
      )}
      {!trouble && !engine.pull.lastSyncedAt && <LoadingPill {...engine.pull} />}
      {opened && (
        <Dialog
          title={opened.title}
          onClose={() => setOpened(undefined)}
          foot={<Button onClick={() => setOpened(undefined)}>Close</Button>}
        >
          {opened.text}
        </Dialog>
      )}
    </>
  );
}

function LoadingPill({ running, fetched }: PullState) {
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

interface Explanation {
  title: string;
  text: ReactNode;
}

interface Trouble {
  tone: 'Danger' | 'Amber';
  label: string;
  hint: string;
  explanation: Explanation;
  /** Called when somebody has read the message, which then disappears. */
  onRead?: () => void;
}

function troubleOf({
  pull,
  engineError,
  pageError,
  recoveryReason,
}: NonNullable<ReturnType<typeof useEngineState>>): Trouble | undefined {
  if (engineError) {
    return {
      tone: 'Danger',
      label: 'Offline mode unavailable — tap for details',
      hint: `Offline mode failed to start on this device: ${engineError}. An internet connection is required for every action until this is resolved — restarting the app may help.`,
      explanation: {
        title: 'Offline mode unavailable',
        text: (
          <>
            <p>
              This device couldn't start offline mode, so it needs an internet connection for every action (signing in
              or out, opening or closing the register, ringing up sales) until this is resolved. Restarting the app may
              help — if it keeps happening, share this with support:
            </p>
            <Reason>{engineError}</Reason>
          </>
        ),
      },
    };
  }
  if (pageError) {
    return {
      tone: 'Amber',
      label: "Won't open offline — tap for details",
      hint: pageError,
      explanation: {
        title: 'This phone opens Orvek only with a connection',
        text: (
          <>
            <p>{pageError}. You can sell as usual, but after you close Orvek, it needs a connection to open again.</p>
            <p className="mt-2">
              Install the certificate of the shop's server on this phone, then close Orvek and open it again. Ask the
              person who runs the server for the file.
            </p>
          </>
        ),
      },
    };
  }
  if (recoveryReason) {
    return {
      tone: 'Amber',
      onRead: () => globalThis.__orvekOffline?.forgetDbRecovered(),
      label: 'Local data was reset — tap for details',
      hint: `This device's local data was reset after a database error: ${recoveryReason}. It will resync automatically the next time it's online.`,
      explanation: {
        title: 'Local data was reset',
        text: (
          <>
            <p>
              This device's locally-stored products, customers, and history couldn't be opened, so they were reset to
              recover the app. Nothing on the cloud was affected — connect to the internet and this device will resync
              automatically. Sales that this device had not sent yet are missing: compare the drawer with Sales History.
              If this keeps happening, share this with support:
            </p>
            <Reason>{recoveryReason}</Reason>
          </>
        ),
      },
    };
  }
  const { lastSyncedAt, lastError, running, failCount, restoredTo } = pull;
  if (restoredTo !== null) {
    const then = restoredTo ? `to how it was on ${formatDateTime(restoredTo)}` : 'from an older backup';
    return {
      tone: 'Amber',
      onRead: () => globalThis.__orvekOffline?.forgetRestored(),
      label: 'Restored — tap for details',
      hint: `The shop's server was restored ${then}. This phone is sending back what is missing.`,
      explanation: {
        title: 'The shop was restored from a backup',
        text: (
          <>
            <p>
              The shop's server was restored {then}. This phone is sending again everything it still has from after
              that: sales, debts, payments, customers, products.
            </p>
            <p className="mt-2">
              Prices and other changes made in a browser after that are lost. Make them again, and count your
              best-selling products: the stock may be wrong.
            </p>
          </>
        ),
      },
    };
  }
  if (!lastError || running || (lastSyncedAt && failCount < FAILURES_TOLERATED)) return undefined;
  return {
    tone: 'Danger',
    label: 'Sync trouble — tap to view',
    hint: lastError,
    explanation: { title: 'Sync Status', text: <SyncStatusCard /> },
  };
}

function Reason({ children }: { children: string }) {
  return <p className="mt-3 rounded-md bg-surface-2 p-3 font-mono text-xs wrap-anywhere">{children}</p>;
}
