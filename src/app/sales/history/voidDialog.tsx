import { useState } from 'react';
import { formatMoney, toCentavos } from '../../../domain/money.ts';
import { amountPaidBy, refundOffDebt } from '../../../domain/sales/refunds.ts';
import { PaidFrom } from '../../register/paidFrom.tsx';
import { refresh } from '../../shell/queries.ts';
import { useSettings } from '../../store/api.ts';
import { DialogMessage, Field, FormDialog, TextArea } from '../../ui/index.ts';
import { voidOrder } from '../api.ts';
import { OtherBranchNote } from './otherBranchNote.tsx';
import { reprintOrder } from './printing.ts';
import { useApprovalBeforeRefund } from './refundApproval.tsx';
import {
  DeletedBuyerNote,
  MoneyBackRows,
  PointsNote,
  type RefundOrVoidProps,
  useRefundOrVoid,
} from './refundOrVoid.tsx';

/** Voids a sale of today. */
export function VoidOrderDialog({ order: latest, otherBranch, onClose }: RefundOrVoidProps) {
  const { data: settings } = useSettings();
  const signOff = useApprovalBeforeRefund('void', settings?.requireApprovalForVoid);
  const { order, owed, send, obstacle } = useRefundOrVoid(latest);
  const [reason, setReason] = useState('');
  const credit = refundOffDebt(order, order.total, owed);
  const ewallet = amountPaidBy(order, 'ewallet');
  const cash = toCentavos(order.total - ewallet - credit) / 100;

  async function confirm() {
    const signedBy = await signOff.ask();
    if (!signedBy) return false;
    let voided = latest;
    await send(async () => {
      // If the answer to an earlier try was lost, the sale may already be voided.
      if (!latest.voidedAt) voided = await voidOrder(order.id, { reason, ...signedBy });
    });
    void refresh('admin-dashboard');
    void reprintOrder(voided, settings);
    return true;
  }

  return (
    <>
      <FormDialog
        title={`Void Order — ${order.refNumber}`}
        act="Confirm Void"
        doing="Voiding…"
        cancel="Keep It"
        kind="danger"
        size="large"
        obstacle={signOff.obstacle || obstacle}
        save={confirm}
        onClose={onClose}
        result={
          <>
            <div className="flex items-center justify-between">
              <span className="font-medium text-ink-2">Order Total</span>
              <span className="money text-2xl font-semibold">{formatMoney(order.total)}</span>
            </div>
            <div className="text-sm text-ink-2">
              <MoneyBackRows
                order={order}
                offDebt={credit}
                cash={cash > 0 ? cash : undefined}
                ewallet={ewallet > 0 ? ewallet : undefined}
              />
            </div>
            <PaidFrom order={order} cash={cash} ewallet={ewallet} />
            <DeletedBuyerNote order={order} />
            <OtherBranchNote branch={otherBranch} />
            <PointsNote />
          </>
        }
      >
        <DialogMessage className="text-ink-2">
          This cancels the entire sale as if it never happened — every line is restocked and the total comes out of
          today's Gross Sales. The invoice number stays burnt; a VOID-stamped reprint is issued as the record. This
          cannot be undone.
        </DialogMessage>
        <Field label="Reason (optional)" className="mt-4">
          <TextArea
            data-waits
            rows={2}
            placeholder="e.g. wrong item rung up, customer changed their mind"
            value={reason}
            onChange={setReason}
          />
        </Field>
      </FormDialog>
      {signOff.dialog}
    </>
  );
}
