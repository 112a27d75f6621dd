import { useState } from 'react';
import { longAgo } from '../../domain/dates.ts';
import { type PullState, type PushState, STORAGE_FULL } from '../../domain/deviceSync.ts';
import { Button, type Figure, Figures, Notice } from '../ui/index.ts';
import { useEngineState } from './engineState.ts';
import { KeptDataNotice } from './keptData.tsx';

/** Shows how far this phone has synced. Use `titled` on a page; a dialog has its own title. */
export function SyncStatusCard({ titled }: { titled?: boolean }) {
  const engine = useEngineState();
  const [busy, setBusy] = useState(false);
  if (!engine) return null;
  const { pull, push, readAgain } = engine;

  async function retry() {
    setBusy(true);
    await globalThis.__orvekOffline?.triggerSync().catch(() => {});
    setBusy(false);
    readAgain();
  }

  return (
    <div className="space-y-3">
      {titled && <h2 className="font-semibold">Sync Status</h2>}
      {pull.lastError !== STORAGE_FULL && (
        <p className="text-sm text-ink-2">
          Today's sales still work normally regardless of this. This covers everything ELSE filling in from the cloud:
          your product catalog, older orders, attendance, and payroll history — so a near-empty Inventory list right
          after setup usually means this hasn't finished yet.
        </p>
      )}
      <Figures figures={figuresOf(pull, push)} />
      {pull.lastError && (
        <Notice tone="Danger" className="wrap-anywhere">
          {`Last sync error${attempts(pull.failCount)}: ${pull.lastError}`}
        </Notice>
      )}
      {push.lastError && push.lastError !== pull.lastError && (
        <Notice tone="Danger" className="wrap-anywhere">{`Last upload error: ${push.lastError}`}</Notice>
      )}
      <KeptDataNotice />
      {!pull.lastSyncedAt && (
        <Button kind="soft" disabled={pull.running} busy={(busy || pull.running) && 'Syncing…'} onClick={retry}>
          Retry Now
        </Button>
      )}
    </div>
  );
}

function figuresOf(pull: PullState, push: PushState): Figure[] {
  const { running, lastSyncedAt, failCount, nextRetryAt, fetched } = pull;
  const figures: Figure[] = [
    ['History import', lastSyncedAt ? 'Complete' : running ? 'In progress…' : 'Not complete'],
    ['Last successful sync', longAgo(lastSyncedAt)],
    ['Pending uploads', String(push.pending)],
    ['Upload status', push.running ? 'Sending…' : 'Idle'],
  ];
  if (fetched > 0) figures.push(['Records so far', fetched.toLocaleString('en-PH')]);
  if (failCount > 0) {
    figures.push(['Failed attempts', String(failCount)]);
    if (!running) figures.push(['Next automatic retry', nextRetryAt ? `~${secondsUntil(nextRetryAt)}s` : 'soon']);
  }
  return figures;
}

const attempts = (count: number) => (count > 0 ? ` (${count} ${count === 1 ? 'attempt' : 'attempts'})` : '');

const secondsUntil = (time: number) => Math.max(0, Math.round((time - Date.now()) / 1000));
