import { useQuery } from '@tanstack/react-query';
import type { Order, OrderPage } from '../../../domain/sales/orders.ts';
import type { Branch } from '../../../domain/store/branches.ts';
import { useFirstUsualBranch } from '../../catalog/stockPlace.ts';
import { get, query } from '../../shell/api.ts';
import { useOverseenBranches } from '../../store/api.ts';

/** Says where goods count that come back at another branch than the one that has sold them. */
export function SoldElsewhere({ order }: { order: Order }) {
  const here = useFirstUsualBranch();
  const branches = useOverseenBranches();
  const { data: seller } = useQuery({
    queryKey: ['orders', order.id, 'seller'],
    queryFn: () => findSeller(order, branches, here!.id),
    enabled: here !== undefined && branches.length > 0,
  });
  if (!seller || seller.id === here?.id) return null;
  return (
    <p className="text-sm font-medium text-amber">
      Sold at {seller.name}, so the goods count there again. If they stay at another branch, a manager moves them under
      Transfers.
    </p>
  );
}

/** A sale doesn't tell its branch, but each branch finds its own. Mostly it is the one that is asked first. */
async function findSeller(
  { refNumber, createdAt }: Order,
  branches: readonly Branch[],
  likelyId: number,
): Promise<Branch | null> {
  const sale = { search: refNumber, from: createdAt, to: createdAt };
  for (const branch of branches.toSorted((one, other) => Number(other.id === likelyId) - Number(one.id === likelyId))) {
    const { orders } = await get<OrderPage>(`/api/orders/page${query({ ...sale, branchId: branch.id })}`);
    if (orders.length > 0) return branch;
  }
  return null;
}
