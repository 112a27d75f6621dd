import { useQuery } from '@tanstack/react-query';
import type { Order, OrderPage } from '../../../domain/sales/orders.ts';
import type { Branch } from '../../../domain/store/branches.ts';
import { useFirstUsualBranch } from '../../catalog/stockPlace.ts';
import { get, query } from '../../shell/api.ts';
import { useAuth } from '../../shell/auth.ts';
import { useOverseenBranches } from '../../store/api.ts';

/** The branch that has made a sale, where it is another than this one. */
export function useOtherSeller(order: Order | undefined): Branch | undefined {
  const here = useFirstUsualBranch();
  const branches = useOverseenBranches();
  const { data: seller } = useQuery({
    queryKey: ['seller', order?.id],
    queryFn: () => findSeller(order!, here!.id, branches),
    enabled: order !== undefined && here !== undefined && branches.length > 0,
  });
  return seller && seller.id !== here?.id ? seller : undefined;
}

/** A sale doesn't tell its branch, but each branch finds its own. Mostly it is this one, so the others are asked after it. */
async function findSeller({ refNumber, createdAt }: Order, hereId: number, branches: readonly Branch[]) {
  const sale = { search: refNumber, from: createdAt, to: createdAt };
  for (const isHere of [true, false]) {
    const asked = branches.filter(({ id }) => (id === hereId) === isHere);
    const pages = await Promise.all(
      asked.map(({ id }) => get<OrderPage>(`/api/orders/page${query({ ...sale, branchId: id })}`)),
    );
    const seller = asked.find((_, at) => pages[at]!.orders.length > 0);
    if (seller) return seller;
  }
  return null;
}

/** Says where goods count that come back at another branch than the one that has sold them. */
export function SoldElsewhere({ seller }: { seller: Branch | undefined }) {
  const { may } = useAuth();
  if (!seller) return null;
  return (
    <p className="text-sm font-medium text-amber">
      Sold at {seller.name}, so the items go back to that branch's stock. If they stay at another branch,{' '}
      {may('manageCatalog') ? 'move' : 'ask a manager to move'} them under Transfers.
    </p>
  );
}
