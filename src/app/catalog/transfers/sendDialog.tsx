/*
 * Confirms that an approved proposal is now on its way, showing its route, items and total for a
 * last look. The items are read-only here; just the transporter's details can be changed, and they
 * start from what the transfer already holds. Saving sends those details with the id, reports
 * products that were left out because they are deleted, and then refreshes transfers and stock.
 */
import { useState } from 'react';
import {
  formatTransferQty,
  type StockTransfer,
  transferTotalUnits,
  transferTotalValue,
} from '../../../domain/catalog/stockTransfers.ts';
import { formatMoney } from '../../../domain/money.ts';
import { refresh } from '../../shell/queries.ts';
import { DialogMessage, Field, FormDialog, Input } from '../../ui/index.ts';
import { STOCK_RESOURCES, sendTransfer } from '../api.ts';
import { PlannedFacts, Route, toastDeletedProducts, withProductErrors } from './transferParts.tsx';
import { TransporterFields } from './transporterFields.tsx';

/** Sends a transfer: its goods leave the source branch. */
export function SendTransferModal({ transfer, onClose }: { transfer: StockTransfer; onClose: () => void }) {
  const { id, items, assignedDispatcherName, plannedTransferDate } = transfer;
  // The fields of a transfer may be null, but controlled inputs need strings, hence the empty
  // defaults. The object is read as the initial state on the first render, so a later change of
  // the transfer does not replace what was typed.
  const [transporter, setTransporter] = useState({
    logisticsName: transfer.logisticsName ?? '',
    logisticsContact: transfer.logisticsContact ?? '',
    logisticsIdType: transfer.logisticsIdType ?? '',
    logisticsIdNumber: transfer.logisticsIdNumber ?? '',
  });
  // Lays the changes over the values of the current render, so that a field can report itself
  // alone. Fields that change together belong in one call, because each call starts from those
  // same values.
  const set = (changes: Partial<typeof transporter>) => setTransporter({ ...transporter, ...changes });
  // An unplanned dispatcher or date leaves an empty entry, which is handed to PlannedFacts as it
  // is.
  const plan = [
    assignedDispatcherName && `Planned dispatcher: ${assignedDispatcherName}`,
    plannedTransferDate && `Planned date: ${plannedTransferDate}`,
  ];
  // The obstacle is false as soon as the name holds more than spaces, and otherwise it is the
  // message. A transfer that arrives without a transporter therefore needs one typed in before it
  // can be sent.
  return (
    <FormDialog
      className="max-w-xl! phone:max-w-none!"
      title={`Send Transfer #${id}`}
      act="Confirm Send"
      doing="Sending…"
      size="large"
      byEnter
      obstacle={!transporter.logisticsName.trim() && 'Logistics / Transporter is required.'}
      save={async () => {
        // The wrapper goes around the request itself, so that errors about products are handled
        // before the toast sees a result. If the request still fails, the toast and the refresh
        // are skipped. The stock resources are refreshed as well, because sending deducts from the
        // source branch.
        toastDeletedProducts(await withProductErrors(sendTransfer(id, transporter)), 'not sent');
        await refresh('stockTransfers', ...STOCK_RESOURCES);
      }}
      onClose={onClose}
    >
      <DialogMessage className="text-ink-2">
        <span className="font-medium text-ink">
          <Route transfer={transfer} />
        </span>
        . This deducts stock from the source branch now.
        <PlannedFacts facts={plan} />
      </DialogMessage>
      <ul className="mt-3 divide-y divide-line rounded-md border border-line px-3">
        {items.map((item, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a product may have several lines, and they never move
          <li key={at} className="flex min-h-9 items-center justify-between gap-3 py-1.5">
            <span className="min-w-0 font-medium wrap-anywhere">{item.productName}</span>
            <span className="money text-ink-2">{formatTransferQty(item)}</span>
          </li>
        ))}
        <li className="flex min-h-9 items-center justify-between font-semibold">
          <span>Total:</span>
          <span className="money">
            {transferTotalUnits(transfer)} units · {formatMoney(transferTotalValue(transfer))}
          </span>
        </li>
      </ul>
      <div className="mt-4 grid grid-cols-2 gap-3 phone:grid-cols-1">
        <Field required label="Transferred by / Logistics">
          <Input
            placeholder="e.g. Rider name, delivery van plate no."
            value={transporter.logisticsName}
            onChange={(logisticsName) => set({ logisticsName })}
          />
        </Field>
        <TransporterFields
          contactLabel="Contact (optional)"
          idTypeLabel="ID type (optional)"
          values={transporter}
          set={set}
        />
      </div>
    </FormDialog>
  );
}
