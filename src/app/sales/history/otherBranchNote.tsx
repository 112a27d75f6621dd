import { useQuery } from '@tanstack/react-query';
import type { Order, OrderPage } from '../../../domain/sales/orders.ts';
import type { Branch } from '../../../domain/store/branches.ts';
import { useFixedUsualBranch } from '../../catalog/stockPlace.ts';
import { get, query } from '../../shell/api.ts';
import { useAuth } from '../../shell/auth.ts';
import { useOverseenBranches } from '../../store/api.ts';

/** The branch that made a sale. Undefined if it is this branch or not known yet. */
export function useOtherBranchOfSale(order: Order | undefined): Branch | undefined {
  const here = useFixedUsualBranch();
  const branches = useOverseenBranches();
  const { data: branch } = useQuery({
    queryKey: ['seller', order?.id],
    queryFn: () => findBranchOfSale(order!, here!.id, branches),
    enabled: order !== undefined && here !== undefined && branches.length > 0,
  });
  return branch && branch.id !== here?.id ? branch : undefined;
}

/**
 * Finds the branch of a sale. The sale itself doesn't name it, so the branches are asked for the sale. This branch is
 * asked first, because it has made most of the sales that people look up here.
 */
async function findBranchOfSale({ refNumber, createdAt }: Order, hereId: number, branches: readonly Branch[]) {
  const sale = { search: refNumber, from: createdAt, to: createdAt };
  for (const isHere of [true, false]) {
    const asked = branches.filter(({ id }) => (id === hereId) === isHere);
    const pages = await Promise.all(
      asked.map(({ id }) => get<OrderPage>(`/api/orders/page${query({ ...sale, branchId: id })}`)),
    );
    const branch = asked.find((_, at) => pages[at]!.orders.length > 0);
    if (branch) return branch;
  }
  return null;
}

/** Says to which branch's stock returned goods go, if another branch sold them. */
export function OtherBranchNote({ branch }: { branch: Branch | undefined }) {
  const { may } = useAuth();
  if (!branch) return null;
  return (
    <p className="text-sm font-medium text-amber">
      Sold at {branch.name}, so the items go back to that branch's stock. If they stay at another branch,{' '}
      {may('manageCatalog') ? 'move' : 'ask a manager to move'} them under Transfers.
    </p>
  );
}
