/*
 * Runs the page of stock transfers: it filters the list by status, opens the dialogs and approves
 * proposals. A click on a button in Actions goes one of two ways. Approve calls the server
 * directly and then refreshes the list, while the other steps put a dialog and its transfer into
 * `step`, which the page renders below the list. A failed approval has no dialog of its own to
 * show the error in, so the page opens one for it.
 */
import { useState } from 'react';
import type { StockTransfer, TransferStatus } from '../../../domain/catalog/stockTransfers.ts';
import { useAuth } from '../../shell/auth.ts';
import { Page } from '../../shell/page.tsx';
import { refresh } from '../../shell/queries.ts';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import { Button, cx, Dialog, DialogMessage, Loaded, look, Select, useAct } from '../../ui/index.ts';
import { approveTransfer, useStockTransfers } from '../api.ts';
import { CancelTransfer, RejectTransfer } from './endDialogs.tsx';
import { ProposeTransferModal } from './proposeDialog.tsx';
import { ReceiveTransferModal } from './receiveDialog.tsx';
import { SendTransferModal } from './sendDialog.tsx';
import { TRANSFERS_TOUR_STEPS } from './tour.ts';
import { TransferList } from './transferList.tsx';

/** Goods on their way between branches, from the proposal to the receipt. */
export default function TransfersPage() {
  // The empty string stands for "All Statuses" and matches the first entry of FILTER.
  const [status, setStatus] = useState<TransferStatus | ''>('');
  // Turns the empty string into undefined, so that no status is passed on when the filter is off.
  const transfers = useStockTransfers(status || undefined);
  // One value says both whether the proposal dialog is open and in which direction the goods go;
  // undefined means closed.
  const [proposing, setProposing] = useState<StockTransfer['direction']>();
  // Holds the dialog component together with the transfer of the clicked row. The wrapping object
  // matters: a component is a function, and a React state setter would call a bare function as an
  // updater instead of storing it. The transfer stays the one from the click, even if the list is
  // read again meanwhile.
  const [step, setStep] = useState<{ dialog: StepDialog; transfer: StockTransfer }>();
  // This state is shared by the rows, so while one approval runs, the Approve buttons of the other
  // proposed transfers look busy too.
  const { isBusy, error, act, forgetError } = useAct();
  const actions = (transfer: StockTransfer) => (
    <Actions
      transfer={transfer}
      isApproving={isBusy}
      onApprove={async () => {
        // The refresh has to wait for the approval; if both started together, the list could be
        // read with the old status.
        await act(() => approveTransfer(transfer.id));
        await refresh('stockTransfers');
      }}
      onStep={(dialog) => setStep({ dialog, transfer })}
    />
  );
  // JSX needs a capitalised name to render a component from a variable. If it is set, `step` is
  // set too, which is why step.transfer can be read below.
  const StepDialog = step?.dialog;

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
        <Loaded query={transfers} failed="Couldn't load the transfers">
          {(transfers) => <TransferList transfers={transfers} actions={actions} />}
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
      {error && (
        <Dialog
          title="The transfer was not approved"
          onClose={forgetError}
          foot={
            <Button kind="main" autoFocus data-first onClick={forgetError}>
              OK
            </Button>
          }
        >
          <DialogMessage>{error}</DialogMessage>
        </Dialog>
      )}
    </Page>
  );
}

/**
 * `as const` keeps the values as literal types, so that they fit the status state instead of
 * widening to string.
 */
const FILTER = [
  { value: '', label: 'All Statuses' },
  { value: 'proposed', label: 'Proposed' },
  { value: 'approved', label: 'Approved' },
  { value: 'sent', label: 'Sent (in transit)' },
  { value: 'received', label: 'Received' },
  { value: 'rejected', label: 'Rejected' },
  { value: 'cancelled', label: 'Cancelled' },
] as const;

/**
 * The props that the dialogs for reject, cancel, send and receive have in common. Because of them,
 * one place in the page can render whichever is chosen.
 */
type StepDialog = (props: { transfer: StockTransfer; onClose: () => void }) => React.ReactNode;

/** The buttons of a transfer. The next step is tinted, and the steps that end the transfer are red or plain. */
function Actions({
  transfer: { status },
  isApproving,
  onApprove,
  onStep,
}: {
  transfer: StockTransfer;
  isApproving: boolean;
  onApprove: () => void;
  /**
   * Takes the component itself and not a rendered element; the page adds the transfer and onClose.
   */
  onStep: (dialog: StepDialog) => void;
}) {
  // The permission guards Approve and Reject alone; Cancel, Send and Receive depend here on the
  // status. For example, 'proposed' gives Cancel to everybody and two more buttons with the
  // permission, 'approved' gives Cancel and Send, and 'received' gives none, so the empty span is
  // hidden on a phone.
  const { may } = useAuth();
  const isProposed = status === 'proposed';
  return (
    <span className="inline-flex justify-end gap-1 phone:flex phone:pt-1.5 phone:*:flex-1 phone:empty:hidden">
      {isProposed && may('runTheStore') && (
        <>
          <Button kind="soft" size="small" busy={isApproving && 'Approve'} onClick={onApprove}>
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
