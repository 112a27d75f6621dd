/*
 * Two dialogs that end a transfer before its goods arrive, one by rejecting it and one by
 * cancelling it. Both send the transfer's id to the API and then refresh the stockTransfers
 * queries; if the API call fails, the refresh is not reached. Rejecting also takes a reason and
 * may need a second press, for which it keeps a flag in its state.
 */
import { useState } from 'react';
import type { StockTransfer } from '../../../domain/catalog/stockTransfers.ts';
import { refresh } from '../../shell/queries.ts';
import { ConfirmDialog, Field, FormDialog, Input, Notice } from '../../ui/index.ts';
import { cancelTransfer, rejectTransfer } from '../api.ts';

interface StepProps {
  transfer: StockTransfer;
  onClose: () => void;
}

/** Rejects a transfer. Without a reason, it asks for a second confirmation. */
export function RejectTransfer({ transfer: { id }, onClose }: StepProps) {
  const [reason, setReason] = useState('');
  const [isAsked, setAsked] = useState(false);
  return (
    <FormDialog
      title={`Reject transfer #${id}?`}
      act="Reject"
      doing="Rejecting…"
      cancel="Keep It"
      kind="danger"
      byEnter
      save={async () => {
        // With an empty reason, the first press sets the flag and returns false before anything is
        // sent; the notice below then appears. The second press passes this check because the flag
        // is set.
        if (!reason && !isAsked) {
          setAsked(true);
          return false;
        }
        await rejectTransfer(id, reason);
        await refresh('stockTransfers');
      }}
      onClose={onClose}
    >
      <Field label="Rejection reason (optional):">
        <Input value={reason} onChange={setReason} />
      </Field>
      {isAsked && !reason && (
        <Notice tone="Amber" role="alert" className="mt-4">
          Reject this transfer with no reason given?
        </Notice>
      )}
    </FormDialog>
  );
}

export function CancelTransfer({ transfer: { id }, onClose }: StepProps) {
  return (
    <ConfirmDialog
      title={`Cancel transfer #${id}?`}
      act="Cancel Transfer"
      doing="Cancelling…"
      cancel="Keep It"
      onConfirm={async () => {
        await cancelTransfer(id);
        await refresh('stockTransfers');
      }}
      onClose={onClose}
    >
      This cannot be undone.
    </ConfirmDialog>
  );
}
