import type { Order } from '../../../domain/sales/orders.ts';
import { Notice } from '../../ui/index.ts';
import { useSentSale } from '../api.ts';
import { describeSale } from './payment/completeSale.ts';
import { useTerminal } from './terminal.ts';

/** Says that a sale was stored, although the till got no answer and the cashier gave it up. */
export function StoredAnywayNote({ order }: { order: Order }) {
  return (
    <Notice tone="Amber" className="mb-3">
      Sale {describeSale(order)} was saved too. If it is a duplicate or did not happen, void it.
    </Notice>
  );
}

/**
 * Warns of sales that were saved although the cashier got no answer and emptied the cart. The expected cash includes
 * their money. The next completed sale ends the warning.
 */
export function GivenUpSales() {
  const givenUp = useTerminal((terminal) => terminal.givenUp);
  return givenUp.map((syncId) => <GivenUpSale key={syncId} syncId={syncId} />);
}

function GivenUpSale({ syncId }: { syncId: string }) {
  const order = useSentSale(syncId).data?.order;
  return order && !order.voidedAt && <StoredAnywayNote order={order} />;
}
