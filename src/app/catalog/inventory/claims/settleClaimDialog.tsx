import { useState } from 'react';
import {
  CLAIM_TYPE_LABELS,
  type ClaimSettlement,
  type ClaimSettlementForm,
  replacementStockRule,
  type SupplierReturn,
} from '../../../../domain/catalog/supplierReturns.ts';
import { currencySymbol, formatMoney } from '../../../../domain/money.ts';
import { readNumber } from '../../../../domain/numbers.ts';
import { refresh } from '../../../shell/queries.ts';
import { Field, FormDialog, look, MoneyField, TextArea } from '../../../ui/index.ts';
import { STOCK_RESOURCES, settleClaim, useProducts } from '../../api.ts';
import { QuantityInput } from './claimForm.tsx';

const settlements: { action: ClaimSettlement; label: string; hint: string }[] = [
  { action: 'replaced', label: 'Replaced', hint: 'Supplier sent new stock' },
  { action: 'refunded', label: 'Refunded', hint: 'Supplier paid us back' },
  { action: 'written_off', label: 'Written off', hint: "Supplier won't honor — permanent loss" },
];

/** Records what the supplier gave for bad goods, if anything. */
export function SettleClaimDialog({ claim, onClose }: { claim: SupplierReturn; onClose: () => void }) {
  const { productName, quantity, type, reason, supplierName, totalValue } = claim;
  const product = useProducts().data?.find(({ id }) => id === claim.productId);
  const [chosen, setChosen] = useState(settlements[0]!);
  const [replacedQty, setReplacedQty] = useState(quantity);
  const [refundAmount, setRefundAmount] = useState(totalValue ?? '');
  const [notes, setNotes] = useState('');
  const { action } = chosen;
  const given: Partial<ClaimSettlementForm> =
    action === 'replaced'
      ? { replacedQty }
      : action === 'refunded'
        ? { refundAmount: readNumber(refundAmount) ?? 0 }
        : {};

  async function save() {
    const form = { action, ...given, notes: notes.trim() || undefined };
    // Refresh after a refusal, too, because somebody else may have settled the claim.
    await settleClaim(claim.id, form).finally(() => refresh(...STOCK_RESOURCES));
  }

  return (
    <FormDialog
      title="Settle Claim"
      note={
        <>
          <span className="font-medium text-ink wrap-anywhere">{`${productName} · ${quantity} units`}</span>
          <br />
          {`${CLAIM_TYPE_LABELS[type]} (${reason})`}
          {supplierName && ` · Supplier: ${supplierName}`}
          {totalValue !== null && ` · Original value: ${formatMoney(totalValue)}`}
        </>
      }
      act={`Mark as ${chosen.label.toLowerCase()}`}
      doing="Settling…"
      save={save}
      onClose={onClose}
    >
      <div className="space-y-4">
        <fieldset>
          <legend className={look.label}>How was the claim resolved?</legend>
          <div className="divide-y divide-line rounded-md border border-line">
            {settlements.map((settlement) => (
              <label key={settlement.action} className="flex min-h-11 items-center gap-3 px-3 py-1.5 text-sm">
                <input
                  type="radio"
                  name="settlement"
                  className="size-4 accent-accent"
                  checked={settlement === chosen}
                  onChange={() => setChosen(settlement)}
                />
                <span>
                  <span className="font-medium">{settlement.label}</span>{' '}
                  <span className="text-ink-2">{settlement.hint}</span>
                </span>
              </label>
            ))}
          </div>
        </fieldset>
        {action === 'replaced' && (
          <Field
            label="Quantity replaced"
            hint={`Will add +${replacedQty} back to product stock. Can differ from original ${quantity} if supplier honored only partially.`}
          >
            <QuantityInput of={replacementStockRule(claim, product)} value={replacedQty} onChange={setReplacedQty} />
          </Field>
        )}
        {action === 'refunded' && (
          <Field
            label={`Refund amount (${currencySymbol()})`}
            hint="For cash, also record a Pay In. If it comes off a bill, enter it there as a discount (Reopen, then Edit). Stock stays at the post-return level (goods are gone). This records the cash recovery only."
          >
            <MoneyField value={refundAmount} onChange={setRefundAmount} />
          </Field>
        )}
        {action === 'written_off' && (
          <p className={look.hint}>
            The outgoing stock adjustment will remain as a permanent loss. Use this when the supplier refused the claim
            or the recovery isn't worth pursuing.
          </p>
        )}
        <Field label="Notes (optional)">
          <TextArea
            rows={2}
            placeholder="e.g. credit memo #, refund reference, who picked up the replacement"
            value={notes}
            onChange={setNotes}
          />
        </Field>
      </div>
    </FormDialog>
  );
}
