import { Ban } from 'lucide-react';
import { useState } from 'react';
import { isAwaitingApproval, isFullyPaid } from '../../../domain/purchasing/orderState.ts';
import type { PurchaseOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, type ButtonProps, ConfirmDialog, ErrorLine, useAct, useIsMobileApp } from '../../ui/index.ts';
import {
  closePurchaseOrderPartial,
  deletePurchaseOrder,
  markPurchaseOrderComplete,
  setPurchaseOrderStatus,
} from '../api.ts';
import { useOpenDialog } from '../dialogs.ts';
import { PayableExpenseDialog } from '../expenses/payableExpenseDialog.tsx';
import { OrderDialog } from './orderDialog.tsx';
import { PayDialog } from './payDialog.tsx';
import { PoPrintMenu } from './printMenu.tsx';
import { ReceiveDialog } from './receiveDialog.tsx';

/** Asked before something is done to an order. */
interface Question {
  title: string;
  text?: string;
  act: string;
  /** Nothing is lost by it. */
  harmless?: boolean;
  run: () => Promise<unknown>;
}

const cancelQuestion = ({ id }: PurchaseOrder): Question => ({
  title: 'Cancel this PO?',
  act: 'Cancel order',
  run: () => setPurchaseOrderStatus(id, 'cancelled'),
});

/** All that can be done with an order. A step that can't be taken now stays in its place and says why. */
export function OrderActions({ order }: { order: PurchaseOrder }) {
  const { isAdmin, hasFullAccess } = useAuth();
  const isPhone = useIsMobileApp();
  const open = useOpenDialog();
  const [question, setQuestion] = useState<Question>();
  const { id, status, expenseCategory, amountPaid } = order;
  const isGoods = expenseCategory === null;
  const isReceived = status === 'received';
  const isCancelled = status === 'cancelled';
  const isOver = isReceived || isCancelled;
  const isPaid = isFullyPaid(order);
  const isWaiting = isAwaitingApproval(order);
  const isPartial = status === 'partially_received';
  const canClose = isGoods && hasFullAccess && (isPartial || status === 'ordered' || status === 'pending');
  const canDelete = status === 'pending' || isCancelled || (!isGoods && amountPaid <= 0);

  /** On the phone the sign stands for the words, which are its title. */
  const step = (label: string, sign: string, props: ButtonProps) => (
    <Button size="small" title={isPhone ? label : undefined} aria-label={label} {...props}>
      {isPhone ? sign : label}
    </Button>
  );

  return (
    <div className="relative flex w-[33.5rem] shrink-0 flex-wrap items-center justify-end gap-1 max-three:order-1 max-three:w-full phone:-order-1 phone:border-b phone:border-line phone:pb-2.5 phone:*:min-w-0 phone:*:flex-1 phone:*:px-0! phone:*:text-xs!">
      {isGoods &&
        (!isOver || isWaiting) &&
        step('Receive', '↙', {
          kind: 'soft',
          obstacle: isWaiting && 'Awaiting manager approval',
          onClick: () => open((close) => <ReceiveDialog order={order} onClose={close} />),
        })}
      {isGoods && !isReceived && status !== 'draft' && <OrderButton order={order} />}
      <Button
        kind="soft"
        size="small"
        obstacle={(isPaid && 'Already fully paid') || (isCancelled && 'Order is cancelled')}
        onClick={() => open((close) => <PayDialog order={order} onClose={close} />)}
      >
        Pay
      </Button>
      {isGoods &&
        step('✓ Complete', '✓', {
          kind: 'soft',
          title: 'Mark this PO as fully received and complete',
          obstacle:
            (isReceived && 'Already complete') ||
            (isCancelled && 'Order is cancelled') ||
            (!isPaid && 'Pay in full before marking complete') ||
            (order.items.length === 0 && 'Add items first — this draft has no products yet') ||
            (!hasFullAccess && 'Only admin or manager can mark a PO as fully received.'),
          onClick: () =>
            setQuestion({
              title: 'Mark this PO as complete?',
              text: 'This finalizes the delivery.',
              act: '✓ Complete',
              harmless: true,
              run: () => markPurchaseOrderComplete(id),
            }),
        })}
      {canClose &&
        step('Close', '⊠', {
          title: isPartial
            ? 'Close partial delivery — marks it complete; remaining items written off'
            : 'Close this order — supplier cannot fulfill it; no stock added, remaining balance written off',
          onClick: () =>
            setQuestion({
              title: isPartial ? 'Close this PO?' : 'Close this order?',
              text: isPartial
                ? 'The supplier will not deliver the remaining items.'
                : 'The supplier cannot fulfill it. No stock will be added. Any advance payments are already recorded.',
              act: 'Close',
              run: () => closePurchaseOrderPartial(id),
            }),
        })}
      {isGoods ? <EditButton order={order} /> : <EditExpenseButton expense={order} />}
      <PoPrintMenu order={order} className={iconButton} />
      <Button
        kind="dangerQuiet"
        size="small"
        className={iconButton}
        title="Cancel order"
        aria-label="Cancel order"
        obstacle={(isCancelled && 'Already cancelled') || (isReceived && 'Already received — cannot cancel')}
        onClick={() => setQuestion(cancelQuestion(order))}
      >
        <Ban className="size-4" aria-hidden="true" />
      </Button>
      {isAdmin && (
        <Button
          kind="dangerQuiet"
          size="small"
          className={iconButton}
          title="Delete"
          aria-label="Delete"
          obstacle={!canDelete && "Can't delete a received or paid PO"}
          onClick={() => setQuestion({ title: 'Delete this PO?', act: 'Delete', run: () => deletePurchaseOrder(id) })}
        >
          ×
        </Button>
      )}
      {question && <Asked order={order} question={question} onClose={() => setQuestion(undefined)} />}
    </div>
  );
}

const iconButton = 'w-9! px-0! phone:w-10!';

function Asked({ order, question, onClose }: { order: PurchaseOrder; question: Question; onClose: () => void }) {
  const { title, text, act, harmless, run } = question;
  return (
    <ConfirmDialog
      title={title}
      act={act}
      harmless={harmless}
      onConfirm={async () => {
        await run();
        await refresh('purchaseOrders');
      }}
      onClose={onClose}
    >
      <p className="font-medium text-ink">
        {order.supplier} · {order.poNumber}
      </p>
      {text && <p className="mt-1">{text}</p>}
    </ConfirmDialog>
  );
}

function EditButton({ order }: { order: PurchaseOrder }) {
  const { isAdmin } = useAuth();
  const isPhone = useIsMobileApp();
  const open = useOpenDialog();
  const isDraft = order.status === 'draft';
  const hasPayments = !isDraft && order.amountPaid > 0;
  const isLocked = hasPayments && !isAdmin;
  const title =
    (isDraft && 'Add line items to complete this draft') ||
    (hasPayments && 'Admin — edit even with recorded payments. Cash amounts not changed.');
  return (
    <Button
      size="small"
      aria-label="Edit"
      title={title || (isPhone ? 'Edit' : undefined)}
      obstacle={isLocked && 'Void all payments first to edit (or ask an admin)'}
      onClick={() => open((close) => <OrderDialog order={order} onClose={close} />)}
    >
      {isLocked ? (isPhone ? '🔒' : '🔒 Edit') : isPhone ? '✏' : 'Edit'}
    </Button>
  );
}

function EditExpenseButton({ expense }: { expense: PurchaseOrder }) {
  const { isAdmin } = useAuth();
  const isPhone = useIsMobileApp();
  const open = useOpenDialog();
  const isPaid = expense.amountPaid > 0;
  if (isPaid && !isAdmin) return null;
  return (
    <Button
      size="small"
      aria-label="Edit"
      title={isPaid ? 'Edit this expense (admin) — recorded payments are preserved' : 'Edit this expense'}
      onClick={() => open((close) => <PayableExpenseDialog expense={expense} onClose={close} />)}
    >
      {isPhone ? '✏' : 'Edit'}
    </Button>
  );
}

/** Sent to the supplier: nothing is asked, and a refusal stands below the buttons. */
function OrderButton({ order: { id, status } }: { order: PurchaseOrder }) {
  const { isBusy, error, act } = useAct();
  async function order() {
    await setPurchaseOrderStatus(id, 'ordered');
    await refresh('purchaseOrders');
  }
  return (
    <>
      <Button
        size="small"
        busy={isBusy && 'Order'}
        obstacle={status !== 'pending' && 'Already ordered'}
        onClick={() => act(order)}
      >
        Order
      </Button>
      {error && (
        <div className="order-last w-full basis-full">
          <ErrorLine>{error}</ErrorLine>
        </div>
      )}
    </>
  );
}

/** The last line of an opened order. */
export function OrderFooter({ order }: { order: PurchaseOrder }) {
  const { isAdmin } = useAuth();
  const open = useOpenDialog();
  const [isCancelling, setCancelling] = useState(false);
  const isCancelled = order.status === 'cancelled';
  const canPay = !isCancelled && !isFullyPaid(order);
  const canCancel = order.expenseCategory === null && (!isCancelled || isAdmin);
  if (!canPay && !canCancel) return null;
  return (
    <div className="flex border-t border-line px-4 py-2.5 phone:px-3">
      {canCancel && (
        <Button kind="dangerQuiet" size="small" onClick={() => setCancelling(true)}>
          <Ban className="size-4" aria-hidden="true" /> Cancel order
        </Button>
      )}
      {canPay && (
        <Button
          kind="soft"
          size="small"
          className="ml-auto px-5!"
          onClick={() => open((close) => <PayDialog order={order} onClose={close} />)}
        >
          Pay
        </Button>
      )}
      {isCancelling && <Asked order={order} question={cancelQuestion(order)} onClose={() => setCancelling(false)} />}
    </div>
  );
}
