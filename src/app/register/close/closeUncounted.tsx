import { formatMoney } from '../../../domain/money.ts';
import { ConfirmDialog } from '../../ui/index.ts';

/**
 * Asks before a close with an empty count, which records the whole drawer as short. Call `beginCount` before this
 * dialog opens, because "Count First" returns the focus to where it was.
 */
export function CloseUncounted({
  expectedCash,
  onConfirm,
  onClose,
}: {
  expectedCash: number;
  onConfirm: () => unknown;
  onClose: () => void;
}) {
  return (
    <ConfirmDialog
      over
      title="Close without counting the cash?"
      act="Close Without Counting"
      doing="Closing…"
      cancel="Count First"
      onConfirm={onConfirm}
      onClose={onClose}
    >
      {formatMoney(expectedCash)} should be in the drawer. If you don't count it, all of it is recorded as short.
    </ConfirmDialog>
  );
}
