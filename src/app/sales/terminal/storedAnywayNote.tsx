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
 * Lists the given-up sales that were stored anyway, since the last sale that got an answer. The expected cash of the
 * drawer includes their money.
 */
export function GivenUpSales() {
  const givenUp = useTerminal((terminal) => terminal.givenUp);
  return givenUp.map((syncId) => <GivenUpSale key={syncId} syncId={syncId} />);
}

function GivenUpSale({ syncId }: { syncId: string }) {
  const order = useSentSale(syncId).data?.order;
  return order && !order.voidedAt && <StoredAnywayNote order={order} />;
}
