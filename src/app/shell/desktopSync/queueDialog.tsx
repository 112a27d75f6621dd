/*
 * Lays out the dialog behind the sync pill from one status object: target server, pulls from the
 * cloud, a check of both sides, push health and the queue. Parts whose data is missing from the
 * status are left out, while the queue falls back to zero counts. The dialog doesn't fetch the
 * status itself, so its figures change when its parent passes newer ones. Only `CloudData` starts
 * work here: it requests a pull, shows the result and then refreshes the cached data.
 */
import { useState } from 'react';
import { compactAgo } from '../../../domain/dates.ts';
import {
  type DesktopPull,
  type DesktopPush,
  type DesktopSyncStatus,
  describePullCounts,
  type PullResult,
} from '../../../domain/desktopSync.ts';
import { Button, CloseButton, Dialog, Notice } from '../../ui/index.ts';
import { refresh, refreshEverything } from '../queries.ts';
import { requestPullNow } from './api.ts';
import { Box } from './box.tsx';
import { isOldServer } from './oldServer.ts';
import { SyncQueue } from './queue.tsx';
import { VerifySync } from './verifySync.tsx';

/**
 * Picked from the status type, so that the caller can spread the whole status into the dialog.
 */
type Props = Pick<DesktopSyncStatus, 'counts' | 'pull' | 'push' | 'targetUrl'> & { onClose: () => void };

/** Shows the background sync of the desktop program, and what to do if it is stuck. */
export default function SyncQueueDialog({ counts = NONE, pull, push, targetUrl, onClose }: Props) {
  return (
    <Dialog
      title="Sync queue"
      note="Entries are queued locally and pushed to the cloud in the background. You can manually retry or discard stuck ones."
      beside={<CloseButton onClick={onClose} />}
      onClose={onClose}
      className="max-w-2xl! wide:ml-auto wide:h-full"
    >
      <div className="space-y-3">
        {targetUrl && <Target url={targetUrl} />}
        {pull && <CloudData {...pull} />}
        <VerifySync />
        {push && <PushHealth {...push} />}
        <SyncQueue counts={counts} />
      </div>
    </Dialog>
  );
}

/**
 * Stands in when the status has no counts, so that the tabs of the queue show 0 and open at
 * `pending`.
 */
const NONE = { pending: 0, syncing: 0, failed: 0, dead: 0 };

function Target({ url }: { url: string }) {
  if (!isOldServer(url)) {
    return (
      <p className="text-sm text-ink-2 wrap-anywhere">
        Syncing to <span className="font-mono text-ink">{url.replace(/^https?:\/\//, '')}</span>
      </p>
    );
  }
  return (
    <Notice tone="Amber">
      <p className="min-w-0 wrap-anywhere">
        <b className="font-semibold">⚠ Old backend:</b> this terminal is still syncing to{' '}
        <span className="font-mono">{url}</span> — it will not see changes from your other devices until this is fixed.
      </p>
    </Notice>
  );
}

function CloudData(pull: DesktopPull) {
  const { workerRunning, lastPullAt, nextMode, lastSyncedAt, lastPullError, lastPullErrorAt } = pull;
  // Tells which of the two buttons started the running pull. That button shows as busy and the
  // other is disabled, so that a delta pull and a full one don't overlap.
  const [pulling, setPulling] = useState<'new' | 'all'>();
  const [result, setResult] = useState<PullResult>();
  // Only a delta pull has a starting point, so the addition is left out for other modes, and also
  // if nothing has been synced yet.
  const since = nextMode === 'delta' && lastSyncedAt ? ` · only rows newer than ${compactAgo(lastSyncedAt)}` : '';

  // Both buttons get this as the reason why they can't be used. Undefined means that nothing
  // stands in the way.
  const obstacle = workerRunning ? undefined : 'Sync worker is not running.';

  async function fetchNow(what: 'new' | 'all') {
    setPulling(what);
    try {
      // `requestPullNow` returns a server's refusal as a result with `ok: false` instead of
      // throwing it. A refused pull is therefore shown by `Pulled` too, and the refreshes below
      // still run.
      setResult(await requestPullNow(what === 'all'));
      await refresh('sync-status');
      // A pull can change the data behind other screens as well, so refreshing the sync status
      // alone would leave them with old rows.
      await refreshEverything();
    } catch (error) {
      // This result has no `ok`, which `Pulled` treats as a failure. The fixed text covers errors
      // without a message.
      setResult({ error: (error instanceof Error && error.message) || 'pull failed' });
    }
    setPulling(undefined);
  }

  return (
    <Box title="Cloud data">
      {workerRunning ? (
        <>
          <p>Last pull: {lastPullAt ? compactAgo(lastPullAt) : 'never (worker just started)'}</p>
          <p>
            Next pull mode: {nextMode}
            {since}
          </p>
        </>
      ) : (
        <p className="text-amber">
          Sync worker is not running — your device and staff logins are unaffected. It retries automatically every
          couple of minutes; restart the app if it doesn't clear on its own.
        </p>
      )}
      <div className="flex flex-wrap gap-2">
        <Button
          size="small"
          obstacle={obstacle}
          disabled={pulling === 'all'}
          busy={pulling === 'new' && 'Pulling…'}
          onClick={() => fetchNow('new')}
        >
          Pull from cloud now
        </Button>
        <Button
          size="small"
          obstacle={obstacle}
          disabled={pulling === 'new'}
          busy={pulling === 'all' && 'Pulling…'}
          onClick={() => fetchNow('all')}
        >
          Force full pull
        </Button>
      </div>
      {result && <Pulled {...result} />}
      {lastPullError && (
        <p className="text-danger">
          Background pull error{lastPullErrorAt ? ` (${compactAgo(lastPullErrorAt)})` : ''}:{' '}
          <span className="font-mono text-xs wrap-anywhere">{lastPullError}</span>
        </p>
      )}
    </Box>
  );
}

/**
 * Any mode other than `delta` is described as a full snapshot. Counts are shown only on success,
 * and the error only on failure.
 */
function Pulled({ ok, mode, counts, error }: PullResult) {
  return (
    <Notice role="status" tone={ok ? 'Good' : 'Danger'}>
      <div className="min-w-0 wrap-anywhere">
        {ok ? (
          <>
            <p>{`Pulled ${mode === 'delta' ? 'delta' : 'full snapshot'} successfully.`}</p>
            <p>{describePullCounts(counts)}</p>
          </>
        ) : (
          error
        )}
      </div>
    </Notice>
  );
}

/** Warns if whole batches have failed. */
function PushHealth(push: DesktopPush) {
  const { lastBatchError, lastBatchErrorAt, consecutiveBatchFailures: failures = 0 } = push;
  // Missing sizes become 0, and a size of 0 never counts as shrunk. With a configured size of 50,
  // an effective size of 5 is reported, but 50 or a missing one isn't.
  const { effectiveBatchSize: size = 0, configuredBatchSize: fullSize = 0 } = push;
  const isShrunk = size > 0 && size < fullSize;
  // The box stays hidden while there is nothing to report; any one of the three signs is enough to
  // show it.
  if (!lastBatchError && failures === 0 && !isShrunk) return null;
  return (
    <Box title="Push health">
      {failures > 0 && (
        <p>{`Whole-batch push has failed ${failures} consecutive ${failures === 1 ? 'time' : 'times'}.`}</p>
      )}
      {isShrunk && (
        <p>
          {`Batch size shrunk to ${size} (from ${fullSize}) to isolate the failing entry. Will reset on the next successful push.`}
        </p>
      )}
      {lastBatchError && (
        <p className="text-danger wrap-anywhere">
          {`Last error${lastBatchErrorAt ? ` (${compactAgo(lastBatchErrorAt)})` : ''}: ${lastBatchError}`}
        </p>
      )}
    </Box>
  );
}
