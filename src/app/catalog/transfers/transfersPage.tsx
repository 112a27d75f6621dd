import { ChevronDown, Truck } from 'lucide-react';
import { useState } from 'react';
import {
  type StockTransfer,
  type TransferStatus,
  transferTotalUnits,
  transferTotalValue,
} from '../../../domain/catalog/stockTransfers.ts';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { useAuth } from '../../shell/auth.ts';
import { Page } from '../../shell/page.tsx';
import { refresh } from '../../shell/queries.ts';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import {
  Button,
  type Column,
  cx,
  Dialog,
  DialogMessage,
  Empty,
  Facts,
  Loaded,
  look,
  refusalMessage,
  Select,
  Table,
  useHasWidth,
} from '../../ui/index.ts';
import { approveTransfer, useStockTransfers } from '../api.ts';
import { CancelTransfer, RejectTransfer } from './endDialogs.tsx';
import { ProposeTransferModal } from './proposeDialog.tsx';
import { ReceiveTransferModal } from './receiveDialog.tsx';
import { SendTransferModal } from './sendDialog.tsx';
import { TRANSFERS_TOUR_STEPS } from './tour.ts';
import { TransferDetails } from './transferDetails.tsx';
import { formatTransferTime, Route, StatusBadge } from './transferParts.tsx';

/** Goods on their way between branches, from the proposal to the receipt. */
export default function TransfersPage() {
  const [status, setStatus] = useState<TransferStatus | ''>('');
  const transfers = useStockTransfers(status || undefined);
  const [proposing, setProposing] = useState<StockTransfer['direction']>();
  const [step, setStep] = useState<{ dialog: StepDialog; transfer: StockTransfer }>();
  const approval = useApproval();
  const actions = (transfer: StockTransfer) => (
    <Actions transfer={transfer} approval={approval} onStep={(dialog) => setStep({ dialog, transfer })} />
  );
  const StepDialog = step?.dialog;
  const hasRoom = useHasWidth(1160);
  const hasRoomForTimes = useHasWidth(1360);

  return (
    <Page>
      <header className={look.pageHead}>
        <h1
          className={cx(look.pageTitle, 'mr-auto phone:w-full')}
          title="Move stock between branches. Manager or admin can propose; only admin can approve or reject."
        >
          Stock Transfers
        </h1>
        <Select
          aria-label="Status"
          className="transfers-status-filter w-44 phone:w-full"
          options={FILTER}
          value={status}
          onChange={setStatus}
        />
        <div className="transfers-propose-btn flex gap-2 phone:w-full phone:*:flex-1 phone:*:px-2!">
          <Button onClick={() => setProposing('request')}>+ Request Stock</Button>
          <Button kind="main" onClick={() => setProposing('push')}>
            + Send Stock
          </Button>
        </div>
      </header>
      <section data-card className={cx(look.card, 'transfers-table overflow-clip')}>
        <Loaded query={transfers} failed="The transfers did not load">
          {(transfers) => (
            <Table
              tall
              label="Transfers"
              rows={transfers}
              rowKey={({ id }) => id}
              columns={columnsOf(actions).filter(({ name }) => hasRoomForTimes || name !== 'Sent / Received')}
              blocks={!hasRoom}
              phone={(transfer) => <TransferCard transfer={transfer} actions={actions} />}
              phoneHeight={150}
              details={(transfer) => <TransferDetails transfer={transfer} />}
              className="border-t-0!"
              empty={<Empty icon={Truck} title="No transfers yet." />}
            />
          )}
        </Loaded>
      </section>
      <SectionTour
        sectionKey="transfers"
        title="Transfers"
        intro="Move stock between branches or the warehouse — propose a transfer, get admin approval, then confirm it sent and received on each side."
        steps={TRANSFERS_TOUR_STEPS}
      />
      {proposing && <ProposeTransferModal direction={proposing} onClose={() => setProposing(undefined)} />}
      {StepDialog && <StepDialog transfer={step.transfer} onClose={() => setStep(undefined)} />}
      {approval.refused && (
        <Dialog
          title="The transfer was not approved"
          onClose={approval.forget}
          foot={
            <Button kind="main" autoFocus data-first onClick={approval.forget}>
              OK
            </Button>
          }
        >
          <DialogMessage>{approval.refused}</DialogMessage>
        </Dialog>
      )}
    </Page>
  );
}

const FILTER = [
  { value: '', label: 'All Statuses' },
  { value: 'proposed', label: 'Proposed' },
  { value: 'approved', label: 'Approved' },
  { value: 'sent', label: 'Sent (in transit)' },
  { value: 'received', label: 'Received' },
  { value: 'rejected', label: 'Rejected' },
  { value: 'cancelled', label: 'Cancelled' },
] as const;

type StepDialog = (props: { transfer: StockTransfer; onClose: () => void }) => React.ReactNode;

interface Approval {
  /** The transfer that is being approved. */
  id?: number;
  /** Why the last one was refused. */
  refused: string;
  approve(id: number): void;
  forget(): void;
}

/** One press approves, without a question. */
function useApproval(): Approval {
  const [approving, setApproving] = useState<number>();
  const [refused, setRefused] = useState('');
  async function approve(id: number) {
    setApproving(id);
    try {
      await approveTransfer(id);
    } catch (error) {
      setRefused(refusalMessage(error));
    }
    await refresh('stockTransfers');
    setApproving(undefined);
  }
  return { id: approving, refused, approve, forget: () => setRefused('') };
}

/** The next step is tinted; what ends the transfer is red or bare. */
function Actions({
  transfer: { id, status },
  approval,
  onStep,
}: {
  transfer: StockTransfer;
  approval: Approval;
  onStep: (dialog: StepDialog) => void;
}) {
  const { isAdmin } = useAuth();
  const isProposed = status === 'proposed';
  return (
    <span className="inline-flex justify-end gap-1 phone:flex phone:pt-1.5 phone:*:flex-1 phone:empty:hidden">
      {isProposed && isAdmin && (
        <>
          <Button
            kind="soft"
            size="small"
            busy={approval.id === id && 'Approving…'}
            disabled={approval.id !== undefined && approval.id !== id}
            onClick={() => approval.approve(id)}
          >
            Approve
          </Button>
          <Button kind="dangerQuiet" size="small" onClick={() => onStep(RejectTransfer)}>
            Reject
          </Button>
        </>
      )}
      {(isProposed || status === 'approved') && (
        <Button kind="quiet" size="small" onClick={() => onStep(CancelTransfer)}>
          Cancel
        </Button>
      )}
      {status === 'approved' && (
        <Button kind="soft" size="small" onClick={() => onStep(SendTransferModal)}>
          Send
        </Button>
      )}
      {status === 'sent' && (
        <Button kind="soft" size="small" onClick={() => onStep(ReceiveTransferModal)}>
          Receive
        </Button>
      )}
    </span>
  );
}

type ActionsOf = (transfer: StockTransfer) => React.ReactNode;

const columnsOf = (actions: ActionsOf): Column<StockTransfer>[] => [
  { name: '#', width: '3.5rem', cell: ({ id }) => <span className="money text-ink-3">#{id}</span> },
  {
    name: 'From → To',
    width: 'minmax(12rem, 1fr)',
    names: true,
    cell: (transfer) => <RouteAndMark transfer={transfer} className="line-clamp-2 leading-5 font-medium" />,
  },
  {
    name: 'Items',
    width: 'minmax(6rem, 10rem)',
    cell: (transfer) => (
      <span className="text-ink-2 tabular-nums">
        <Facts>{contentOf(transfer)}</Facts>
      </span>
    ),
  },
  {
    name: 'Total Value',
    width: '7.5rem',
    number: true,
    className: 'font-semibold',
    cell: (transfer) => formatMoney(transferTotalValue(transfer)),
  },
  { name: 'Status', width: '6.75rem', className: 'pl-3', cell: ({ status }) => <StatusBadge status={status} /> },
  {
    name: 'Sent / Received',
    width: '9.5rem',
    cell: (transfer) => (
      <span className="money text-xs leading-4 text-ink-2">
        {timesOf(transfer).map((time) => (
          <span key={time} className="block">
            {time}
          </span>
        ))}
        {!transfer.sentAt && '—'}
      </span>
    ),
  },
  { name: 'Actions', width: '13.5rem', className: 'text-right!', cell: actions },
];

/** A transfer on the phone. */
function TransferCard({ transfer, actions }: { transfer: StockTransfer; actions: ActionsOf }) {
  const times = timesOf(transfer);
  return (
    <div className="space-y-0.5">
      <div className="flex items-center gap-3">
        <span className="money flex-1 text-ink-3">#{transfer.id}</span>
        <StatusBadge status={transfer.status} />
        <ChevronDown className={look.opensArrow} aria-hidden="true" />
      </div>
      <RouteAndMark transfer={transfer} className="block text-base leading-5 font-medium" />
      <div className="flex items-baseline gap-3">
        <span className="flex-1 text-ink-2 tabular-nums">
          <Facts>{contentOf(transfer)}</Facts>
        </span>
        <span className="money font-semibold">{formatMoney(transferTotalValue(transfer))}</span>
      </div>
      {times.length > 0 && <div className="money text-xs text-ink-2">{times.join(' · ')}</div>}
      {actions(transfer)}
    </div>
  );
}

function RouteAndMark({ transfer, className }: { transfer: StockTransfer; className: string }) {
  return (
    <span className={className}>
      <Route transfer={transfer} />{' '}
      {transfer.direction === 'request' && (
        <span
          title="The destination branch requested this stock"
          className="inline-block rounded-sm border border-amber px-1 text-xs leading-4 font-medium text-amber"
        >
          Requested
        </span>
      )}
    </span>
  );
}

const contentOf = (transfer: StockTransfer) =>
  `${countOf(transfer.items.length, 'item')} · ${transferTotalUnits(transfer)} units`;

function timesOf({ sentAt, receivedAt }: StockTransfer): string[] {
  return [
    ...(sentAt ? [`Sent ${formatTransferTime(sentAt)}`] : []),
    ...(receivedAt ? [`Recv ${formatTransferTime(receivedAt)}`] : []),
  ];
}
