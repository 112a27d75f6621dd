import { useState } from 'react';
import { CLAIM_TYPE_LABELS, type SupplierReturn } from '../../../../domain/catalog/supplierReturns.ts';
import { shopFormat } from '../../../../domain/dates.ts';
import { formatMoney } from '../../../../domain/money.ts';
import { actionsColumn, Badge, Button, type Column, cx, Empty, Loaded, Table } from '../../../ui/index.ts';
import { useSupplierReturns } from '../../api.ts';
import { PaperSizePicker } from '../claims/paperSizePicker.tsx';
import { SettleClaimDialog } from '../claims/settleClaimDialog.tsx';
import { Panel, panelListHeight } from './panel.tsx';

export const pendingClaims = (claims: readonly SupplierReturn[] = []) =>
  claims.filter(({ status }) => status === 'pending');

export function SupplierReturnsPanel({ onHide }: { onHide: () => void }) {
  const claims = useSupplierReturns();
  const pending = pendingClaims(claims.data);
  const [settling, setSettling] = useState<SupplierReturn>();
  const [printing, setPrinting] = useState<readonly SupplierReturn[]>();
  const actions = actionsColumn<SupplierReturn>({
    width: '7rem',
    cell: (claim) => (
      <>
        <Button
          kind="quiet"
          size="row"
          title="Print BO form for this item"
          aria-label="Print BO form for this item"
          onClick={() => setPrinting([claim])}
        >
          🖨
        </Button>
        {claim.status === 'pending' ? (
          <Button kind="soft" size="row" className="w-16" onClick={() => setSettling(claim)}>
            Settle
          </Button>
        ) : (
          <span className="w-16 text-center text-ink-3">—</span>
        )}
      </>
    ),
  });
  return (
    <Panel
      title="📦 Supplier Returns / Bad Orders"
      note={
        claims.data && (
          <>
            {pending.length > 0 ? (
              <>
                <b className="font-semibold text-amber">{pending.length} pending</b> awaiting supplier action
              </>
            ) : (
              'Recoverable losses — replacements / refunds from suppliers, not write-offs'
            )}
            {` · ${claims.data.length} total`}
          </>
        )
      }
      beside={
        pending.length > 0 && (
          <Button
            size="small"
            title="Print BO / Return form for all pending items"
            onClick={() => setPrinting(pending)}
          >
            🖨 Print Pending BO
          </Button>
        )
      }
      className={cx(pending.length > 0 && 'border-amber!')}
      onHide={onHide}
    >
      <Loaded query={claims} failed="Couldn't load the supplier returns">
        {(claims) => (
          <Table
            label="Supplier returns"
            rows={claims}
            rowKey={({ id }) => id}
            columns={[...facts, actions]}
            className={panelListHeight}
            empty={
              <Empty title="No supplier returns yet. Click Return / BO on a row in the Expiring Soon panel to raise a claim." />
            }
          />
        )}
      </Loaded>
      {settling && <SettleClaimDialog claim={settling} onClose={() => setSettling(undefined)} />}
      {printing && <PaperSizePicker claims={printing} onClose={() => setPrinting(undefined)} />}
    </Panel>
  );
}

const tones = { pending: 'Amber', replaced: 'Good', refunded: 'Good', written_off: 'Neutral' } as const;

const facts: Column<SupplierReturn>[] = [
  {
    name: 'Product',
    width: 'minmax(9rem, 1.6fr)',
    names: true,
    className: 'font-semibold',
    cell: ({ productName }) => productName,
  },
  { name: 'Supplier', width: 'minmax(6rem, 1fr)', phone: 'below', cell: ({ supplierName }) => supplierName ?? '—' },
  { name: 'Type', width: '5.5rem', phone: 'below', cell: ({ type }) => CLAIM_TYPE_LABELS[type] },
  {
    name: 'Reason',
    width: '5.5rem',
    phone: 'below',
    className: 'first-letter:uppercase',
    cell: ({ reason }) => reason,
  },
  { name: 'Qty', width: '3.5rem', number: true, phone: 'named', cell: ({ quantity }) => quantity },
  {
    name: 'Value',
    width: '6.5rem',
    number: true,
    phone: 'amount',
    cell: ({ totalValue }) => (totalValue === null ? '—' : formatMoney(totalValue)),
  },
  {
    name: 'Status',
    width: '11rem',
    phone: 'below',
    className: 'pl-3 phone:pl-0',
    cell: ({ status, refundAmount, replacedQty }) => (
      <>
        <Badge tone={tones[status]}>{status.replace('_', ' ').toUpperCase()}</Badge>{' '}
        <span className="money text-xs text-ink-2">
          {status === 'refunded' && refundAmount !== null && `+${formatMoney(refundAmount)}`}
          {status === 'replaced' && replacedQty !== null && `+${replacedQty} replaced`}
        </span>
      </>
    ),
  },
  {
    name: 'Raised',
    width: 'minmax(7rem, 1fr)',
    phone: 'below',
    cell: ({ createdAt, createdByName }) =>
      shortDay.format(new Date(createdAt)) + (createdByName ? ` by ${createdByName}` : ''),
  },
];

const shortDay = shopFormat('en-PH', { month: 'short', day: 'numeric' });
