/*
 * Lets the user count a delivery and book it at the destination branch. The counts sit in an array
 * that runs parallel to the lines of the transfer, starting from what was requested. That pair of
 * arrays feeds both the warning about missing goods, worked out anew on each render, and the
 * request that is sent on saving. Afterwards the transfers and the stock queries are refreshed
 * together, since receiving changes both.
 */
import { useState } from 'react';
import {
  formatTransferQty,
  missingOnArrival,
  receivedByProduct,
  type StockTransfer,
} from '../../../domain/catalog/stockTransfers.ts';
import { refresh } from '../../shell/queries.ts';
import {
  cx,
  DialogMessage,
  EmojiText,
  Field,
  FormDialog,
  Input,
  inColumn,
  Notice,
  NumericInput,
  PlainTable,
  Td,
  Th,
} from '../../ui/index.ts';
import { receiveTransfer, STOCK_RESOURCES } from '../api.ts';
import { DeletedMark, PlannedFacts, toastDeletedProducts, useTransferBranchLabel } from './transferParts.tsx';

/** Records how much of each product has arrived at the destination. */
export function ReceiveTransferModal({ transfer, onClose }: { transfer: StockTransfer; onClose: () => void }) {
  const { id, items, toBranchId, logisticsName, plannedReceiveDate } = transfer;
  const labelOf = useTransferBranchLabel();
  // Entry n belongs to items[n], in the same unit as qtyRequested. Lines of 10 and 4 where the
  // second product is deleted start as [10, 0]. The function runs on the first render only, so a
  // later change of the transfer does not overwrite counts that were already typed. Edits go
  // through with(), which copies the array and so gives React a new value to render.
  const [arrived, setArrived] = useState(() =>
    items.map(({ isDeleted, qtyRequested }) => (isDeleted ? 0 : qtyRequested)),
  );
  // Starts with the planned receiver, if there is one, and can be overwritten by whoever really
  // took the delivery.
  const [receivedContactName, setContact] = useState(transfer.assignedReceiverName ?? '');
  // A missing name or date leaves an empty entry in its place, so PlannedFacts has to cope with
  // such entries.
  const plan = [logisticsName && `Via: ${logisticsName}`, plannedReceiveDate && `Planned date: ${plannedReceiveDate}`];
  const missing = missingOnArrival(items, arrived);
  // The input of a line turns amber when its count differs from the request in either direction,
  // so both 8 and 12 stand out against 10. The warning below depends on missingOnArrival instead
  // and is shown when that returns at least one product.
  return (
    <FormDialog
      className="max-w-xl! phone:max-w-none!"
      title={`Receive Transfer #${id}`}
      act="Confirm Receive"
      doing="Receiving…"
      size="large"
      save={async () => {
        // The counts are kept per line, but a product may have several lines, so receivedByProduct
        // builds the items of the request from both arrays. If the request fails, neither the
        // toast about deleted products nor the refresh runs, and the counts stay in the state.
        const form = { items: receivedByProduct(items, arrived), receivedContactName };
        toastDeletedProducts(await receiveTransfer(id, form), 'not added to stock');
        await refresh('stockTransfers', ...STOCK_RESOURCES);
      }}
      onClose={onClose}
      result={missing.length > 0 && <Missing products={missing} />}
    >
      <DialogMessage className="text-ink-2">
        Receiving at{' '}
        <span className="font-medium text-ink">
          <EmojiText>{labelOf(toBranchId)}</EmojiText>
        </span>
        . Adjust quantities if what arrived differs from what was sent — this becomes the actual stock added.
        <PlannedFacts facts={plan} />
      </DialogMessage>
      <div className="-mx-5 my-4 phone:-mx-4">
        <PlainTable>
          <thead>
            <tr className="*:border-t *:border-t-line">
              <Th className="pl-5! phone:pl-4!">Product</Th>
              <Th number className="phone:hidden">
                Requested
              </Th>
              <Th number className="pr-5! phone:pr-4!">
                Received
              </Th>
            </tr>
          </thead>
          <tbody>
            {items.map((item, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a product may have several lines, and they never move
              <tr key={at}>
                <Td className="h-13! w-full pl-5! leading-5 font-medium whitespace-normal! wrap-anywhere phone:h-16! phone:pl-4!">
                  {item.productName}
                  {item.isDeleted && <DeletedMark />}
                  <span className="money block text-xs font-normal text-ink-2 wide:hidden">
                    Requested {formatTransferQty(item)}
                  </span>
                </Td>
                <Td number className="text-ink-2 phone:hidden">
                  {formatTransferQty(item)}
                </Td>
                <Td number className="pr-5! phone:pr-4!">
                  <NumericInput
                    {...inColumn('received')}
                    aria-label={`Received of ${item.productName}`}
                    value={arrived[at] ?? 0}
                    onChange={(quantity) => setArrived(arrived.with(at, quantity))}
                    className={cx(
                      'h-9! w-24! text-base! font-semibold phone:h-12!',
                      arrived[at] !== item.qtyRequested && 'border-amber! bg-amber-soft! text-amber',
                    )}
                  />
                </Td>
              </tr>
            ))}
          </tbody>
        </PlainTable>
      </div>
      <Field label="Received by — contact name (optional)">
        <Input
          placeholder="e.g. name of the staff who physically counted the delivery"
          value={receivedContactName}
          onChange={setContact}
        />
      </Field>
    </FormDialog>
  );
}

/**
 * Lists what is missing before somebody confirms it, because missing goods are taken off the stock for good. People
 * also notice here if they entered cases instead of pieces.
 */
function Missing({ products }: { products: ReturnType<typeof missingOnArrival> }) {
  // The product id is the key, so the list must hold a product no more than once. A comma goes
  // before every entry but the first, as in "2 × Rice, 1 × Oil". The bdi element isolates the
  // name, so a right-to-left name cannot reorder the quantities and commas around it.
  return (
    <Notice tone="Amber" className="max-h-36 overflow-y-auto">
      <div className="min-w-0 wrap-anywhere">
        Missing items are taken off your total stock. If some were sent back, add them to the stock of the branch that
        has them.
        <b className="mt-1 block font-semibold">
          Missing:{' '}
          {products.map(({ productId, productName, quantity }, at) => (
            <span key={productId}>
              {at > 0 && ', '}
              {quantity} × <bdi>{productName}</bdi>
            </span>
          ))}
        </b>
      </div>
    </Notice>
  );
}
