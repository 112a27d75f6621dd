import { useState } from 'react';
import type { ProductRecord } from '../../../domain/catalog/products.ts';
import { STOCK_ADJUST_REASONS } from '../../../domain/catalog/stockAdjustments.ts';
import { readNumber, withoutRoundingNoise } from '../../../domain/numbers.ts';
import { useRecording } from '../../shell/recording.ts';
import { cx, EmojiText, Field, FormDialog, Input, NumberField, Segments, Select } from '../../ui/index.ts';
import { adjustStock, STOCK_RESOURCES } from '../api.ts';
import { useShelf } from '../stockPlace.ts';

const MAX_NOTE = 200;

/** Changes the stock without a sale or a delivery, for a reason that the person chooses. */
export function StockAdjustDialog({
  product,
  branchId: shownBranchId,
  onClose,
}: {
  product: ProductRecord;
  /** The branch that is chosen on the page. */
  branchId: number | undefined;
  onClose: () => void;
}) {
  const [reason, setReason] = useState(STOCK_ADJUST_REASONS[0]!);
  const [sign, setSign] = useState(reason.sign);
  const [digits, setDigits] = useState('');
  const [note, setNote] = useState('');
  const { branchId, stock, beside, hint } = useShelf(product, shownBranchId);
  const { record, mayBeStored } = useRecording(...STOCK_RESOURCES);
  const quantity = readNumber(digits) ?? 0;
  const delta = sign * quantity;
  const written = `${sign > 0 ? '+' : ''}${delta}`;

  return (
    <FormDialog
      title="Adjust Stock"
      note={
        <>
          <span className="font-medium text-ink wrap-anywhere">{product.name}</span>
          <br />
          Current stock: <span className="money">{stock ?? '…'}</span> {beside}
          {hint && <span className="block">{hint}</span>}
        </>
      }
      result={quantity > 0 && stock !== undefined && <NewStock stock={stock} delta={delta} written={written} />}
      act={`Record ${written} adjustment`}
      kind={sign < 0 ? 'danger' : 'main'}
      obstacle={
        quantity > 0
          ? stock === undefined && hint
          : `Quantity must be a positive ${product.allowFraction ? 'number' : 'whole number'}.`
      }
      byEnter
      save={() =>
        record((syncId) =>
          adjustStock({
            syncId,
            productId: product.id,
            deltaQty: delta,
            reason: reason.code,
            note: note.trim() || undefined,
            branchId,
          }),
        )
      }
      onClose={onClose}
    >
      <fieldset disabled={mayBeStored} className="space-y-4">
        <Field required label="Reason" hint={reason.hint}>
          <Select
            options={STOCK_ADJUST_REASONS.map(({ code, label }) => ({ value: code, label }))}
            value={reason.code}
            onChange={(code) => {
              const next = STOCK_ADJUST_REASONS.find((each) => each.code === code) ?? reason;
              setReason(next);
              setSign(next.sign);
            }}
          />
        </Field>
        <div className="flex items-end gap-2">
          <Segments
            label="Direction"
            options={[
              { value: 'remove', label: '−', title: 'Remove from stock', className: 'aria-pressed:text-danger!' },
              { value: 'add', label: '+', title: 'Add to stock', className: 'aria-pressed:text-good!' },
            ]}
            chosen={sign < 0 ? 'remove' : 'add'}
            onChange={(direction) => setSign(direction === 'remove' ? -1 : 1)}
            partClass="min-w-11 text-lg!"
          />
          <Field required label="Quantity" className="flex-1">
            <NumberField
              autoFocus
              allowDecimal={product.allowFraction}
              placeholder="0"
              className="font-semibold"
              value={digits}
              onChange={setDigits}
            />
          </Field>
        </div>
        <Field label="Note (optional)">
          <Input
            maxLength={MAX_NOTE}
            placeholder="e.g. found water damage in storage room"
            value={note}
            onChange={setNote}
          />
        </Field>
      </fieldset>
    </FormDialog>
  );
}

function NewStock({ stock, delta, written }: { stock: number; delta: number; written: string }) {
  const next = withoutRoundingNoise(stock + delta);
  return (
    <>
      <p className="money text-base">
        {stock} → <b className={cx('font-semibold', next < 0 && 'text-danger')}>{next}</b>{' '}
        <span className="text-ink-2">({written})</span>
      </p>
      {next < 0 && (
        <p className="text-sm text-danger">
          <EmojiText>⚠ Stock will go negative. Allowed for correcting over-sold inventory.</EmojiText>
        </p>
      )}
    </>
  );
}
