import { useState } from 'react';
import { Button, ConfirmDialog, cx, look } from '../../ui/index.ts';
import { deleteProduct, updateCachedProducts, withProductRefetchPaused } from '../api.ts';

/** The actions for all ticked products. They are below the table, because the first tick must not move its rows. */
export function SelectionActions({ selectedIds, onClear }: { selectedIds: ReadonlySet<number>; onClear: () => void }) {
  const [deleting, setDeleting] = useState<readonly number[]>();

  async function deleteThem(ids: readonly number[]) {
    const failed = await withProductRefetchPaused(() => deleteProducts(ids));
    const deleted = new Set(ids.filter((id) => !failed.has(id)));
    updateCachedProducts((products) => products.filter(({ id }) => !deleted.has(id)));
    onClear();
    if (failed.size === 0) return;
    // The dialog stays open with this message, and its button retries the failed products.
    setDeleting([...failed]);
    throw new Error(
      `Deleted ${deleted.size} of ${ids.length} products. ` +
        `${failed.size} failed — they may have already been removed elsewhere.`,
    );
  }

  return (
    <>
      {selectedIds.size > 0 && (
        <div className={cx(look.card, 'flex shrink-0 items-center gap-1 py-1 pr-1 pl-4')}>
          <span className="money mr-auto text-sm font-medium">{selectedIds.size.toLocaleString()} selected</span>
          <Button kind="dangerQuiet" className="px-2.5!" onClick={() => setDeleting([...selectedIds])}>
            Delete Selected
          </Button>
          <Button kind="quiet" className="px-2.5!" onClick={onClear}>
            Clear
          </Button>
        </div>
      )}
      {deleting && (
        <ConfirmDialog
          title={`Delete ${deleting.length.toLocaleString()} selected product${deleting.length === 1 ? '' : 's'}?`}
          act="Delete"
          doing="Deleting…"
          onConfirm={() => deleteThem(deleting)}
          onClose={() => setDeleting(undefined)}
        >
          This cannot be undone.
        </ConfirmDialog>
      )}
    </>
  );
}

/**
 * Deletes products and returns the ids of those whose request failed. Only a few requests are in flight at a time,
 * because a browser refuses thousands at once.
 */
async function deleteProducts(ids: readonly number[]): Promise<Set<number>> {
  const failed = new Set<number>();
  const waiting = ids.values();
  const deleteNext = async () => {
    for (const id of waiting) await deleteProduct(id).catch(() => failed.add(id));
  };
  await Promise.all(Array.from({ length: 6 }, deleteNext));
  return failed;
}
