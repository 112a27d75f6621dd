import type { Order } from '../../../domain/sales/orders.ts';
import { Notice } from '../../ui/index.ts';
import { useSentSale } from '../api.ts';
import { describeSale } from './payment/completeSale.ts';
import { useTerminal } from './terminal.ts';

/** About a sale that was given up at the till without an answer. */
export function StoredToo({ order }: { order: Order }) {
  return (
    <Notice tone="Amber" className="mb-3">
      Sale {describeSale(order)} was saved too. If it is a duplicate or did not happen, void it.
    </Notice>
  );
}

/** All of them since the last sale that was answered: the drawer should hold their money. */
export function GivenUpSales() {
  const givenUp = useTerminal((terminal) => terminal.givenUp);
  return givenUp.map((syncId) => <GivenUpSale key={syncId} syncId={syncId} />);
}

function GivenUpSale({ syncId }: { syncId: string }) {
  const order = useSentSale(syncId).data?.order;
  return order && !order.voidedAt && <StoredToo order={order} />;
}
