import { refusedProducts, type StockTransfer, type TransferStatus } from '../../../domain/catalog/stockTransfers.ts';
import { formatDayAndTime } from '../../../domain/dates.ts';
import type { Branch } from '../../../domain/store/branches.ts';
import { ApiError } from '../../shell/api.ts';
import { useBranches } from '../../store/api.ts';
import { Badge, Facts, Text, type Tone, toast } from '../../ui/index.ts';

/** "🏪 Poblacion", "📦 Warehouse" */
export const branchName = ({ name, isWarehouse }: Branch): string => `${isWarehouse ? '📦' : '🏪'} ${name}`;

/** Names a branch by its id, closed ones too. */
export function useTransferBranchLabel(): (branchId: number) => string {
  const { data: branches = [] } = useBranches();
  return (branchId) => {
    const branch = branches.find(({ id }) => id === branchId);
    return branch ? branchName(branch) : `Branch #${branchId}`;
  };
}

/** Breaks after the arrow before it breaks inside a name. */
export function Route({ transfer: { fromBranchId, toBranchId } }: { transfer: StockTransfer }) {
  const labelOf = useTransferBranchLabel();
  return (
    <>
      <span className="inline-block">
        <Text>{labelOf(fromBranchId)}</Text> <span className="text-ink-3">→</span>
      </span>{' '}
      <span className="inline-block">
        <Text>{labelOf(toBranchId)}</Text>
      </span>
    </>
  );
}

/** What was planned, in the head of a step: only what is known. */
export function Plan({ facts }: { facts: (string | null | false)[] }) {
  const known = facts.filter(Boolean).join(' · ');
  return (
    known && (
      <span className="mt-1 block tabular-nums">
        <Facts>{known}</Facts>
      </span>
    )
  );
}

export const formatTransferTime = (instant: string | null): string => (instant ? formatDayAndTime(instant) : '—');

const statuses: Record<TransferStatus, [label: string, tone: Tone]> = {
  proposed: ['Proposed', 'Amber'],
  approved: ['Approved', 'Accent'],
  sent: ['Sent', 'Accent'],
  received: ['Received', 'Good'],
  rejected: ['Rejected', 'Danger'],
  cancelled: ['Cancelled', 'Neutral'],
};

export function StatusBadge({ status }: { status: TransferStatus }) {
  const [label, tone] = statuses[status] ?? [status, 'Neutral'];
  return (
    <Badge tone={tone} className="uppercase">
      {label}
    </Badge>
  );
}

/** Runs a step of a transfer. What the server has against single products is told product by product. */
export async function namingProducts<Result>(step: Promise<Result>): Promise<Result> {
  try {
    return await step;
  } catch (error) {
    const products = error instanceof ApiError && refusedProducts(error.data);
    throw products ? new Error(products) : error;
  }
}

/** Names what a step has passed over; `outcome` is what that means for the goods. */
export function tellDeleted({ items }: StockTransfer, outcome: string): void {
  const deleted = items.filter(({ isDeleted, qtyReceived }) => isDeleted && qtyReceived !== 0);
  if (deleted.length === 0) return;
  toast(`Deleted products were ${outcome}: ${deleted.map(({ productName }) => productName).join(', ')}.`);
}

/** Stands with a product that was deleted on the way. */
export const DeletedMark = () => (
  <span className="block text-xs leading-4 font-normal text-danger">deleted product, not in stock</span>
);
