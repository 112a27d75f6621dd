/*
 * Lists the sync queue in three tabs and lets people retry or discard stuck entries, singly or all
 * at once. The numbers on the tabs come in through `counts`, while the rows come from a separate
 * query for the chosen tab, which repeats while the list is shown. Every action calls the server
 * before `refreshQueue`, so that rows and counts are then read again together. Entries in the
 * pending tab have no actions, because the buttons are drawn only in the other two tabs.
 */
import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useState } from 'react';
import { compactAgo } from '../../../domain/dates.ts';
import { friendlySyncError, type QueueCounts, type SyncQueueEntry } from '../../../domain/desktopSync.ts';
import { countOf } from '../../../domain/numbers.ts';
import {
  Badge,
  Button,
  ConfirmDialog,
  Empty,
  ErrorLine,
  Loaded,
  Notice,
  refusalMessage,
  Tabs,
} from '../../ui/index.ts';
import { refresh } from '../queries.ts';
import {
  discardAllSyncEntries,
  discardSyncEntry,
  fetchSyncEntries,
  retryAllSyncEntries,
  retrySyncEntry,
  type StuckOrWaiting,
} from './api.ts';

const REFETCH_MS = 3000;

/** The list of changes that wait to be sent or have failed. */
export function SyncQueue({ counts }: { counts: QueueCounts }) {
  // The function runs on the first render only, so the list opens at the worst state that has
  // entries, and later counts don't move people off their tab. With 0 dead and 2 failed it opens
  // at `failed`; with neither, at `pending`.
  const [tab, setTab] = useState<StuckOrWaiting>(() =>
    counts.dead > 0 ? 'dead' : counts.failed > 0 ? 'failed' : 'pending',
  );
  // The tab is part of the key, so the rows of one tab are never cached as those of another. The
  // request asks for 200 rows at most, so with 350 failed entries the label says 350 but the list
  // stops at 200.
  const entries = useQuery({
    queryKey: ['sync-entries', tab],
    queryFn: () => fetchSyncEntries(tab),
    refetchInterval: REFETCH_MS,
  });
  // The entry that the open confirmation is about. Undefined means that no confirmation is shown.
  const [discarding, setDiscarding] = useState<SyncQueueEntry>();
  // The id of the entry being retried. While it is set, the Retry buttons of all rows are
  // disabled, so that only one retry runs at a time.
  const [retrying, setRetrying] = useState<number>();
  const [error, setError] = useState('');

  async function retry(id: number) {
    setRetrying(id);
    setError('');
    // A refusal is turned into the error line here instead of leaving the function, so the lines
    // below still refresh the list and release the buttons.
    await retrySyncEntry(id).catch((reason) => setError(refusalMessage(reason)));
    await refreshQueue();
    setRetrying(undefined);
  }

  return (
    <Tabs
      label="Entries"
      tabs={[
        { value: 'pending', label: `Pending (${counts.pending})` },
        { value: 'failed', label: `Failed (${counts.failed})` },
        { value: 'dead', label: `Dead (${counts.dead})` },
      ]}
      chosen={tab}
      onChange={setTab}
    >
      {tab !== 'pending' && <AllOfThem stuck={counts.failed + counts.dead} />}
      {error && <ErrorLine>{error}</ErrorLine>}
      <Loaded query={entries} failed="Couldn't load the queue">
        {(entries) =>
          entries.length === 0 ? (
            <Empty title={NOTHING[tab]} />
          ) : (
            <ul className="divide-y divide-line">
              {entries.map((entry) => (
                <SyncEntryRow key={entry.id} entry={entry}>
                  {tab !== 'pending' && (
                    <>
                      <Button size="small" disabled={retrying !== undefined} onClick={() => retry(entry.id)}>
                        Retry
                      </Button>
                      <Button size="small" kind="dangerQuiet" onClick={() => setDiscarding(entry)}>
                        Discard
                      </Button>
                    </>
                  )}
                </SyncEntryRow>
              ))}
            </ul>
          )
        }
      </Loaded>
      {discarding && (
        <ConfirmDialog
          title="Discard this entry?"
          act="Discard"
          doing="Discarding…"
          over
          onConfirm={async () => {
            // If the server refuses, the error passes on to the dialog through `onConfirm`, and
            // the refresh is skipped.
            await discardSyncEntry(discarding.id);
            await refreshQueue();
          }}
          onClose={() => setDiscarding(undefined)}
        >
          Local data stays — only the sync queue entry is removed.
        </ConfirmDialog>
      )}
    </Tabs>
  );
}

const NOTHING: Record<StuckOrWaiting, string> = {
  pending: 'Nothing waiting to sync.',
  failed: 'No failed entries.',
  dead: 'No dead-letter entries.',
};

/**
 * Both are needed: the first covers the rows, the second the status that the counts on the tabs
 * are taken from.
 */
const refreshQueue = () => refresh('sync-entries', 'sync-status');

/** The buttons that retry or discard all failed changes. */
function AllOfThem({ stuck }: { stuck: number }) {
  const [asked, setAsked] = useState<'push' | 'discard'>();
  const [done, setDone] = useState('');
  const close = () => setAsked(undefined);

  async function act(task: () => Promise<string>) {
    setDone('');
    // The message appears only once the task has succeeded, and it uses the number that the server
    // reports, which may differ from `stuck`. If the task fails, there is no message or refresh,
    // and the error goes to the dialog.
    setDone(await task());
    await refreshQueue();
  }

  // The message is drawn outside the check of `stuck`, because a successful action can bring the
  // count to 0. The buttons then vanish, but the result stays readable.
  return (
    <>
      {stuck > 0 && (
        <div className="flex gap-2 pt-3">
          <Button size="small" onClick={() => setAsked('push')}>
            Push All
          </Button>
          <Button size="small" kind="dangerQuiet" onClick={() => setAsked('discard')}>
            Discard All
          </Button>
        </div>
      )}
      {done && (
        <Notice role="status" tone="Good" className="mt-3">
          {done}
        </Notice>
      )}
      {asked === 'push' && (
        <ConfirmDialog
          title={`Push all ${stuck} failed + dead entries?`}
          act="Push All"
          doing="Pushing…"
          harmless
          over
          onConfirm={() =>
            act(
              async () => `Re-queued ${countOf((await retryAllSyncEntries()).retried, 'entry', 'entries')} for retry.`,
            )
          }
          onClose={close}
        >
          They'll be reset to pending and the worker will retry them on the next tick.
        </ConfirmDialog>
      )}
      {asked === 'discard' && (
        <ConfirmDialog
          title={`Discard all ${stuck} failed + dead entries?`}
          act="Discard All"
          doing="Discarding…"
          over
          onConfirm={() =>
            act(async () => `Discarded ${countOf((await discardAllSyncEntries()).discarded, 'entry', 'entries')}.`)
          }
          onClose={close}
        >
          The local data stays, but these write notifications will be lost from the sync stream permanently.
        </ConfirmDialog>
      )}
    </>
  );
}

function SyncEntryRow({ entry, children }: { entry: SyncQueueEntry; children: ReactNode }) {
  const { tableName, op, attempts, syncId, enqueuedAt, lastError } = entry;
  // A missing error is passed as an empty text. For a known error, the row shows the raw text
  // below the friendly one, so that the details aren't lost.
  const { friendly, isKnown } = friendlySyncError(lastError ?? '');
  return (
    <li className="space-y-1.5 py-3 text-sm">
      <div className="flex items-center gap-2">
        <b className="font-semibold">{tableName}</b>
        <Badge className="uppercase">{op}</Badge>
        <span className="money ml-auto text-xs text-ink-2">attempts: {attempts}</span>
      </div>
      <p className="font-mono text-xs text-ink-3">
        {`${syncId.slice(0, 8)}… · ${enqueuedAt ? compactAgo(enqueuedAt) : ''}`}
      </p>
      {friendly && (
        <Notice tone="Danger">
          <div className="min-w-0 wrap-anywhere">
            <p>{friendly}</p>
            {isKnown && <p className="font-mono text-xs">{lastError}</p>}
          </div>
        </Notice>
      )}
      <div className="flex gap-2 empty:hidden">{children}</div>
    </li>
  );
}
