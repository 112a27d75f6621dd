import { useState } from 'react';
import { countOf } from '../../../domain/numbers.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, ConfirmDialog, ErrorLine, Notice, useAct } from '../../ui/index.ts';
import { mergeDuplicateAds, resyncAds } from './api.ts';

/** Two buttons: one sends ads again that other devices lack, the other deletes duplicate ads. */
export function AdRepair({ count }: { count: number }) {
  const { isBusy, error, act } = useAct();
  const [asking, setAsking] = useState(false);
  const [done, setDone] = useState('');

  async function resync() {
    setDone('');
    const { dialect, result } = await resyncAds();
    const { scanned, syncIdsMinted, enqueued, skipped } = result;
    const next =
      enqueued > 0
        ? 'The sync worker will push them within ~5 seconds — check the Sync Queue pill in the header.'
        : 'No orphan ads found — everything was already in the outbox or already on the cloud.';
    setDone(
      `Resync complete on ${dialect}. Scanned ${scanned}, minted ${syncIdsMinted} new sync_ids, enqueued ${enqueued}, skipped ${skipped} (already queued). ${next}`,
    );
  }

  async function merge() {
    const { backfilled, deleted } = await mergeDuplicateAds();
    await refresh('customer-display-ads');
    const lines = [
      'Dedupe complete.',
      `Backfilled hash on ${countOf(backfilled, 'ad')}.`,
      `Deleted ${countOf(deleted, 'duplicate')}.`,
    ];
    setDone(lines.join('\n'));
  }

  return (
    <div className="space-y-2 border-t border-line pt-4">
      <h3 className="font-semibold">Force resync ads to cloud</h3>
      <p className="text-sm text-ink-2">
        Re-enqueues any local ads that aren't on the cloud yet. Safe to click — idempotent.
      </p>
      <div className="flex flex-wrap gap-2">
        <Button
          title="Re-enqueue local ads that have no outbox entry (uploaded before v0.3.24)"
          busy={isBusy && 'Resyncing…'}
          onClick={() => act(resync)}
        >
          🔄 Force Resync
        </Button>
        <Button
          title="Detect ads with identical image content and merge duplicates"
          obstacle={count < 2 && 'You need at least two ads to merge duplicates.'}
          onClick={() => setAsking(true)}
        >
          🧹 Merge Duplicate Ads
        </Button>
      </div>
      {error && <ErrorLine>{`Resync failed: ${error}`}</ErrorLine>}
      {done && (
        <Notice role="status" tone="Good" className="whitespace-pre-line">
          {done}
        </Notice>
      )}
      {asking && (
        <ConfirmDialog
          title="Find ads with identical content and collapse duplicates down to one copy?"
          act="Merge"
          doing="Deduping…"
          onConfirm={merge}
          onClose={() => setAsking(false)}
        >
          <p>
            Survivor in each group: lowest display order, then earliest upload. Duplicates are deleted from the cloud
            and from every device on next sync.
          </p>
          <p className="mt-3">This cannot be undone.</p>
        </ConfirmDialog>
      )}
    </div>
  );
}
