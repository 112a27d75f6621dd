/*
 * Shows a delivery that waits for approval as a table of ordered against received quantities, and
 * lets people with the right permission decide on it. The panel reads the pending fields from the
 * order it is given and keeps no state of its own. Its two buttons open dialogs that get the same
 * order. Each dialog sends its decision to the server and then refreshes the purchase orders, so
 * the panel changes through new data from its parent and not through a local update.
 */
import { useState } from 'react';
import { formatDateTime } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { wholesaleText } from '../../../domain/purchasing/labels.ts';
import type { PurchaseOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, ConfirmDialog, cx, EmojiText, Field, FormDialog, Input, PlainTable, Td, Th } from '../../ui/index.ts';
import { approvePurchaseOrderReceive, rejectPurchaseOrderReceive } from '../api.ts';
import { useOpenDialog } from '../dialogs.ts';
import { differenceTone } from '../tones.ts';

/** A submitted delivery. Its goods are added to the stock when a manager or admin approves it. */
export function SubmittedDelivery({ order }: { order: PurchaseOrder }) {
  // Without 'manageBuying' the buttons give way to a line of text, so the submitter can still read
  // the table but has nothing to press.
  const { may } = useAuth();
  // Takes a function that gets a close callback and returns the dialog. Both dialogs below pass
  // that callback on as onClose.
  const open = useOpenDialog();
  // These fields may be absent: with no items the table body stays empty, a missing name shows as
  // a dash, and a missing time is left out together with its separator.
  const { pendingReceiveItems, pendingReceiveByName, pendingReceiveAt } = order;
  // An order can be received while a submission is still pending. The approve button then offers
  // to dismiss the submission and loses its main styling.
  const isReceived = order.status === 'received';
  return (
    <section className="m-3 overflow-hidden rounded-md bg-amber-soft text-sm">
      <div className="px-3 py-2.5 text-amber">
        <h3 className="font-semibold">
          <EmojiText>⏳ Pending Manager Approval</EmojiText>
        </h3>
        <p className="text-ink-2">
          submitted by {pendingReceiveByName ?? '—'}
          {pendingReceiveAt && ` · ${formatDateTime(pendingReceiveAt)}`}
        </p>
      </div>
      <PlainTable className="bg-surface">
        <thead>
          <tr>
            <Th>Product</Th>
            <Th number>Ordered</Th>
            <Th number>Received</Th>
            <Th number>Unit Cost</Th>
          </tr>
        </thead>
        <tbody>
          {pendingReceiveItems?.map(({ productName, orderedQty, receivedQty, unitCost, ...unit }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a product may stand in several lines
            <tr key={at}>
              <Td className="whitespace-normal!">
                {productName}
                {unit.orderMode === 'wholesale' && (
                  <span className="block text-xs leading-4 text-ink-3">{wholesaleText(unit, receivedQty)}</span>
                )}
              </Td>
              <Td number>{orderedQty}</Td>
              <Td number className={cx('font-semibold', differenceTone(receivedQty, orderedQty))}>
                {receivedQty}
              </Td>
              <Td number>{formatMoney(unitCost)}</Td>
            </tr>
          ))}
        </tbody>
      </PlainTable>
      {may('manageBuying') ? (
        <div className="flex flex-wrap justify-end gap-2 p-2.5">
          <Button
            kind="dangerQuiet"
            size="small"
            onClick={() => open((close) => <RejectDialog order={order} onClose={close} />)}
          >
            ✗ Reject
          </Button>
          <Button
            kind={isReceived ? 'plain' : 'main'}
            size="small"
            onClick={() => open((close) => <ApproveDialog order={order} onClose={close} />)}
          >
            {isReceived ? '✓ Dismiss Pending (already received)' : '✓ Approve + Commit to Inventory'}
          </Button>
        </div>
      ) : (
        <p className="px-3 py-2.5 text-ink-2">Waiting for a manager or admin to review.</p>
      )}
    </section>
  );
}

/**
 * Serves both approving and dismissing. Title, button and explanation depend on the order's
 * status, while the request is the same in both cases. Keep the status test in step with the one
 * in SubmittedDelivery, or the button and the dialog it opens will announce different things.
 */
function ApproveDialog({ order, onClose }: { order: PurchaseOrder; onClose: () => void }) {
  const isReceived = order.status === 'received';
  return (
    <ConfirmDialog
      harmless
      title={isReceived ? 'Dismiss this submission?' : 'Approve this receive?'}
      act={isReceived ? 'Dismiss' : 'Approve'}
      doing="Processing…"
      onConfirm={async () => {
        // Gets no hint whether this is an approval or a dismissal beyond the order itself, so the
        // promise that no stock is added twice is kept behind this call and not in the dialog.
        await approvePurchaseOrderReceive(order);
        // Runs after the approval has been awaited, so the lists are reloaded with its result. If
        // the approval throws, this step is skipped.
        await refresh('purchaseOrders');
      }}
      onClose={onClose}
    >
      {isReceived
        ? 'This PO was already received directly. This dismisses the pending submission without adding stock again.'
        : 'Stock and cost basis will update immediately.'}
    </ConfirmDialog>
  );
}

/**
 * Collects an optional reason before rejecting. The field is limited to 200 characters and takes
 * the focus at once.
 */
function RejectDialog({ order, onClose }: { order: PurchaseOrder; onClose: () => void }) {
  // Lives as long as the dialog is mounted, so a reason typed and then abandoned isn't kept for
  // the next opening.
  const [reason, setReason] = useState('');
  return (
    <FormDialog
      title="Reject this receive?"
      act="✗ Reject"
      kind="danger"
      byEnter
      save={async () => {
        // The reason is passed on as typed, without trimming, even when it was left blank.
        await rejectPurchaseOrderReceive(order, reason);
        await refresh('purchaseOrders');
      }}
      onClose={onClose}
    >
      <Field label="Reason for rejecting (optional, shown to cashier)">
        <Input autoFocus maxLength={200} value={reason} onChange={setReason} />
      </Field>
    </FormDialog>
  );
}
