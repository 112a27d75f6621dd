/*
 * Confirms the removal of one cash fund entry, deletes it and then refreshes the `cashFund` data.
 */
import { deleteCashFundAdjustment } from '../../register/api.ts';
import { refresh } from '../../shell/queries.ts';
import { ConfirmDialog } from '../../ui/index.ts';

/** Asks before an entry is taken out of the register that recorded it. */
export function DeleteEntry({
  entry: { fundId, time },
  title,
  onClose,
}: {
  /**
   * An entry is addressed by its fund and its time together.
   */
  entry: { fundId: number; time: string };
  title: string;
  onClose: () => void;
}) {
  return (
    <ConfirmDialog
      title={title}
      act="Delete"
      doing="Deleting…"
      onConfirm={async () => {
        await deleteCashFundAdjustment(fundId, time);
        // Must follow the deletion, or the lists could reread the entry.
        await refresh('cashFund');
      }}
      onClose={onClose}
    >
      This affects the closing-report math for the fund it was recorded against.
    </ConfirmDialog>
  );
}
