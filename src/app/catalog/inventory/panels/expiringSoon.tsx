import { useState } from 'react';
import type { ExpiringProduct } from '../../../../domain/catalog/productReports.ts';
import type { ProductRecord } from '../../../../domain/catalog/products.ts';
import { expiringInStock } from '../../../../domain/catalog/stockSummary.ts';
import { formatDay } from '../../../../domain/dates.ts';
import { actionsColumn, Button, type Column, cx, Empty, Loaded, Table } from '../../../ui/index.ts';
import { useExpiringSoon } from '../../api.ts';
import { SupplierReturnDialog } from '../claims/supplierReturnDialog.tsx';
import { StockBadge } from '../stockBadge.tsx';
import { Panel, panelListHeight } from './panel.tsx';

export function ExpiringSoonPanel({
  products,
  stockOf,
  branchId,
  onAdjust,
  onHide,
}: {
  products: readonly ProductRecord[];
  stockOf: (product: ProductRecord) => number;
  branchId: number | undefined;
  onAdjust: (product: ProductRecord) => void;
  onHide: () => void;
}) {
  const expiring = useExpiringSoon();
  const [returned, setReturned] = useState<ProductRecord>();
  const withProduct = (id: number, act: (product: ProductRecord) => void) => {
    const product = products.find((product) => product.id === id);
    if (product) act(product);
  };
  const actions = actionsColumn<ExpiringProduct>({
    width: '11rem',
    cell: ({ id }) => (
      <>
        <Button
          kind="soft"
          size="row"
          title="Return to supplier or label as Bad Order — claim against the supplier instead of writing off as a loss"
          onClick={() => withProduct(id, setReturned)}
        >
          Return / BO
        </Button>
        <Button kind="quiet" size="row" onClick={() => withProduct(id, onAdjust)}>
          Adjust
        </Button>
      </>
    ),
  });
  return (
    <Panel
      title="⏰ Expiring Soon (next 7 days)"
      note="Based on (last receive date + shelf life). Flag a product's shelf life in its edit modal to include it here."
      onHide={onHide}
    >
      <Loaded query={expiring} failed="Couldn't load expiring products">
        {(items) => (
          <Table
            label="Expiring soon"
            rows={expiringInStock(items, products, stockOf)}
            rowKey={({ id }) => id}
            columns={[...facts, actions]}
            className={panelListHeight}
            empty={<Empty title="Nothing expiring in the next 7 days." />}
          />
        )}
      </Loaded>
      {returned && (
        <SupplierReturnDialog
          product={returned}
          stock={stockOf(returned)}
          branchId={branchId}
          onClose={() => setReturned(undefined)}
        />
      )}
    </Panel>
  );
}

const facts: Column<ExpiringProduct>[] = [
  { name: 'Product', width: 'minmax(9rem, 2fr)', names: true, className: 'font-semibold', cell: ({ name }) => name },
  { name: 'Category', width: 'minmax(6rem, 1fr)', phone: 'below', cell: ({ categoryName }) => categoryName ?? '—' },
  { name: 'Stock', width: '4.5rem', number: true, phone: 'named', cell: ({ stock }) => <StockBadge stock={stock} /> },
  {
    name: 'Last received',
    width: '8rem',
    phone: 'named',
    className: 'money pl-4 phone:pl-0',
    cell: ({ lastReceivedAt }) => (lastReceivedAt ? formatDay(lastReceivedAt) : '—'),
  },
  {
    name: 'Expires',
    width: '7rem',
    phone: 'named',
    className: 'money',
    cell: ({ expiresAt }) => formatDay(expiresAt),
  },
  {
    name: 'Days',
    width: '5rem',
    number: true,
    phone: 'amount',
    cell: ({ daysRemaining: days }) => (
      <span className={cx(days <= 2 && 'font-semibold', days < 0 ? 'text-danger' : days <= 2 && 'text-amber')}>
        {days === 0 ? 'today' : days > 0 ? `${days}d` : `${-days}d ago`}
      </span>
    ),
  },
];
