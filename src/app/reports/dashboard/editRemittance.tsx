/*
 * Edits a recorded remittance in a draft and saves the draft's changes. `formOf` turns the record
 * into form values, `useDraft` holds what is typed, and the fields read from and write to that
 * draft. The sums and the notice about the drawer are given the draft, so they follow the typing
 * before anything is saved. After a save the remittance data is refreshed, so the lists behind the
 * dialog show the correction.
 */
import { currencySymbol } from '../../../domain/money.ts';
import type { RemittanceTransaction } from '../../../domain/register/remittance.ts';
import { updateRemittance } from '../../register/api.ts';
import { CashOrEwallet } from '../../register/cashOrEwallet.tsx';
import {
  DirectionChoice,
  DrawerNotice,
  People,
  platformsWith,
  RemittanceSums,
  statusOptions,
  withDirection,
} from '../../register/remittance/parts.tsx';
import { refresh } from '../../shell/queries.ts';
import { Badge, cx, Field, FormDialog, Input, look, NumericInput, Select, TextArea, useDraft } from '../../ui/index.ts';

/**
 * Lists the fields that can be edited; the id and the transaction number stay out, so they can't
 * end up in the changes. Missing names, contacts, reference and notes become '' because a text
 * input needs a string, while the amount and the fee stay as they are for the numeric inputs.
 */
const formOf = (transaction: RemittanceTransaction) => ({
  direction: transaction.direction,
  customerPaymentMethod: transaction.customerPaymentMethod,
  feePaymentMethod: transaction.feePaymentMethod,
  platform: transaction.platform,
  senderName: transaction.senderName ?? '',
  senderContact: transaction.senderContact ?? '',
  recipientName: transaction.recipientName ?? '',
  recipientContact: transaction.recipientContact ?? '',
  recipientAccount: transaction.recipientAccount,
  amount: transaction.amount,
  serviceFee: transaction.serviceFee,
  referenceNumber: transaction.referenceNumber ?? '',
  status: transaction.status,
  notes: transaction.notes ?? '',
});

/** Corrects a recorded remittance. Its fee can be typed here, while the remittance page computes it from the amount. */
export function EditRemittance({ transaction, onClose }: { transaction: RemittanceTransaction; onClose: () => void }) {
  const { values: form, set: change, changes } = useDraft(formOf(transaction));
  // Read from the draft, not from the record, so the title, colours, badge and total label switch
  // as soon as another direction is picked.
  const isSend = form.direction === 'send';
  // The direction choice passes the recorded transaction to `withDirection`, so what it sets
  // doesn't depend on edits made since the dialog opened. The status options are likewise built
  // from the recorded status and stay the same while another one is selected. The platform
  // options, in contrast, are built from the draft's platform. `DrawerNotice` gets both the draft
  // and the record, since it needs the two to compare them.
  return (
    <FormDialog
      stays
      className={cx(
        'max-w-4xl! *:first:pb-4 phone:max-w-none!',
        isSend ? '*:first:bg-info-soft' : '*:first:bg-good-soft',
      )}
      title={
        <span className="flex flex-wrap items-center gap-x-2">
          {`${isSend ? '↑' : '↓'} Edit Remittance`}
          <span className={cx(look.reference, 'text-sm font-normal')}>{transaction.txnNumber}</span>
          <Badge tone={isSend ? 'Info' : 'Good'}>{isSend ? 'SEND' : 'RECEIVE'}</Badge>
        </span>
      }
      act="Save Changes"
      size="large"
      obstacle={!form.recipientAccount.trim() && 'Enter the recipient account or number'}
      save={async () => {
        // Only `changes` is sent, together with the id from the record. A failure here skips the
        // refresh.
        await updateRemittance(transaction.id, changes);
        // Awaited, so the save counts as done only after the refreshed remittances are in.
        await refresh('/api/remittance');
      }}
      onClose={onClose}
    >
      <div className="grid grid-cols-2 items-start gap-x-8 gap-y-3.5 pt-4 phone:grid-cols-1">
        <div className="space-y-3.5">
          <DirectionChoice
            chosen={form.direction}
            onChange={(direction) => change(withDirection(transaction, direction))}
          />
          <CashOrEwallet
            label="Customer Pays Via"
            chosen={form.customerPaymentMethod}
            onChange={(customerPaymentMethod) => change({ customerPaymentMethod })}
          />
          <Field label="Platform">
            <Select
              options={platformsWith(form.platform)}
              value={form.platform}
              onChange={(platform) => change({ platform })}
            />
          </Field>
          <People typed={form} onChange={change} />
        </div>
        <div className="space-y-3.5">
          <div className="grid grid-cols-2 gap-3">
            <Field required label={`Amount (${currencySymbol()})`}>
              <NumericInput money blank value={form.amount} onChange={(amount) => change({ amount })} />
            </Field>
            <Field label={`Service Fee (${currencySymbol()})`}>
              <NumericInput money blank value={form.serviceFee} onChange={(serviceFee) => change({ serviceFee })} />
            </Field>
          </div>
          <RemittanceSums remittance={form} total={isSend ? 'Total to Collect' : 'Total Collected'} />
          <div className="grid grid-cols-[1fr_9rem] gap-3">
            <Field required label="Reference Number">
              <Input
                autoComplete="off"
                placeholder="Transaction / confirmation no."
                className="money"
                value={form.referenceNumber}
                onChange={(referenceNumber) => change({ referenceNumber })}
              />
            </Field>
            <Field label="Status">
              <Select
                options={statusOptions(transaction.status, 'completed', 'pending', 'cancelled')}
                value={form.status}
                onChange={(status) => change({ status })}
              />
            </Field>
          </div>
          <DrawerNotice {...form} recorded={transaction} />
          <Field label="Fee Paid By">
            <Select
              options={[
                { value: 'cash', label: 'Cash' },
                { value: 'ewallet', label: 'E-Wallet' },
              ]}
              value={form.feePaymentMethod}
              onChange={(feePaymentMethod) => change({ feePaymentMethod })}
            />
          </Field>
          <Field label="Notes (optional)">
            <TextArea
              rows={2}
              placeholder="Any additional notes"
              value={form.notes}
              onChange={(notes) => change({ notes })}
            />
          </Field>
        </div>
      </div>
    </FormDialog>
  );
}
