import { refusedProducts, type StockTransfer, type TransferStatus } from '../../../domain/catalog/stockTransfers.ts';
import { formatDayAndTime } from '../../../domain/dates.ts';
import type { Branch } from '../../../domain/store/branches.ts';
import { ApiError } from '../../shell/api.ts';
import { useBranches } from '../../store/api.ts';
import { Badge, EmojiText, Facts, type Tone, toast } from '../../ui/index.ts';

/** The name of a branch with its emoji: "🏪 Poblacion", "📦 Warehouse". */
export const branchWithIcon = ({ name, isWarehouse }: Branch): string => `${isWarehouse ? '📦' : '🏪'} ${name}`;

/** Returns a function that names a branch by its id, even if the branch is closed. */
export function useTransferBranchLabel(): (branchId: number) => string {
  const { data: branches = [] } = useBranches();
  return (branchId) => {
    const branch = branches.find(({ id }) => id === branchId);
    return branch ? branchWithIcon(branch) : `Branch #${branchId}`;
  };
}

/** The two branches of a transfer. If they need two lines, the break is after the arrow and not inside a name. */
export function Route({ transfer: { fromBranchId, toBranchId } }: { transfer: StockTransfer }) {
  const labelOf = useTransferBranchLabel();
  return (
    <>
      <span className="inline-block">
        <EmojiText>{labelOf(fromBranchId)}</EmojiText> <span className="text-ink-3">→</span>
      </span>{' '}
      <span className="inline-block">
        <EmojiText>{labelOf(toBranchId)}</EmojiText>
      </span>
    </>
  );
}

/** The plan of a transfer, at the top of a dialog. Unknown parts are left out. */
export function PlannedFacts({ facts }: { facts: (string | null | false)[] }) {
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

/** Waits for a step of a transfer. If single products are refused, the error names each of them. */
export async function withProductErrors<Result>(step: Promise<Result>): Promise<Result> {
  try {
    return await step;
  } catch (error) {
    const products = error instanceof ApiError && refusedProducts(error.data);
    throw products ? new ApiError(error.response, error, { error: products }) : error;
  }
}

/** Shows which deleted products a step has skipped. `outcome` says what that means for their goods: "not sent". */
export function toastDeletedProducts({ items }: StockTransfer, outcome: string): void {
  const deleted = items.filter(({ isDeleted, qtyReceived }) => isDeleted && qtyReceived !== 0);
  if (deleted.length === 0) return;
  toast(`Deleted products were ${outcome}: ${deleted.map(({ productName }) => productName).join(', ')}.`);
}

/** Marks a product that was deleted during the transfer. */
export const DeletedMark = () => (
  <span className="block text-xs leading-4 font-normal text-danger">deleted product, not in stock</span>
);
