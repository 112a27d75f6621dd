import { LOSS_REASONS_TEXT, type ProductLosses } from '../../../../domain/catalog/stockAdjustments.ts';
import { formatMoney } from '../../../../domain/money.ts';
import { countOf } from '../../../../domain/numbers.ts';
import { capitalized } from '../../../../domain/texts.ts';
import { type Column, Empty, Loaded, Table } from '../../../ui/index.ts';
import { useTopLosses } from '../../api.ts';
import { Panel, panelListHeight } from './panel.tsx';

export function TopLossesPanel({ onHide }: { onHide: () => void }) {
  const losses = useTopLosses();
  const total = losses.data?.total;
  return (
    <Panel
      title="📉 Top Losses (last 30 days)"
      note={
        total &&
        `${capitalized(LOSS_REASONS_TEXT)}. Total impact: ${formatMoney(total.value)} across ${countOf(total.products, 'product')}.`
      }
      onHide={onHide}
    >
      <Loaded query={losses} failed="Couldn't load the losses">
        {({ items }) => (
          <Table
            label="Top losses"
            rows={items.map((item, at) => ({ ...item, place: at + 1 }))}
            rowKey={({ productId }) => productId}
            columns={columns}
            className={panelListHeight}
            empty={<Empty title="No losses recorded in the past 30 days. 🎉" />}
          />
        )}
      </Loaded>
    </Panel>
  );
}

const columns: Column<ProductLosses & { place: number }>[] = [
  { name: '#', width: '2.5rem', className: 'money text-ink-2', cell: ({ place }) => `#${place}` },
  {
    name: 'Product',
    width: 'minmax(9rem, 2fr)',
    names: true,
    className: 'font-semibold',
    cell: ({ productName }) => productName,
  },
  { name: 'Lost qty', width: '5rem', number: true, phone: 'named', cell: ({ totalLossQty }) => totalLossQty },
  {
    name: 'Impact',
    width: '7rem',
    number: true,
    phone: 'amount',
    cell: ({ totalLossValue }) => <span className="font-semibold text-danger">{formatMoney(totalLossValue)}</span>,
  },
  {
    name: 'Reasons',
    width: 'minmax(8rem, 1.5fr)',
    phone: 'below',
    className: 'money pl-3 whitespace-pre! text-ink-2 phone:pl-0',
    cell: ({ byReason }) =>
      Object.entries(byReason)
        .sort(([, one], [, other]) => other - one)
        .map(([reason, quantity]) => `${reason}:${quantity}`)
        .join('  '),
  },
  { name: '# events', width: '5rem', number: true, phone: 'named', cell: ({ adjustmentCount }) => adjustmentCount },
];
