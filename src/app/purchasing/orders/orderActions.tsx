import { Ban } from 'lucide-react';
import { isThisMonth } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import {
  hasDeliveryToApprove,
  isFullyPaid,
  isMarkedPaid,
  NOTHING_ORDERED,
  overpaidText,
  payObstacle,
} from '../../../domain/purchasing/orderState.ts';
import { isOrderOver, type ListedOrder, type PurchaseOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import {
  cancelObstacle,
  hasGoodsHere,
  isCostFinal,
  isReceivedByMistake,
  leavesGoodsOrMoney,
  owedForGoods,
  receivedQuantity,
  receivedTooMany,
  receivedTotal,
} from '../../../domain/purchasing/receivedGoods.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, type ButtonProps, ConfirmDialog, cx, ErrorLine, useAct } from '../../ui/index.ts';
import {
  cancelPurchaseOrder,
  closePurchaseOrderPartial,
  deletePurchaseOrder,
  markPurchaseOrderComplete,
  markPurchaseOrderOrdered,
  readPurchaseOrder,
  reopenPurchaseOrder,
} from '../api.ts';
import { useOpenDialog } from '../dialogs.ts';
import { PayableExpenseDialog } from '../expenses/payableExpenseDialog.tsx';
import { OrderDialog } from './orderDialog.tsx';
import { PayDialog } from './payDialog.tsx';
import { PoPrintMenu } from './printMenu.tsx';
import { ReceiveDialog } from './receiveDialog.tsx';

/** A question that somebody has to confirm before a step of an order. */
interface Question {
  title: string;
  text?: string;
  act: string;
  cancel?: string;
  /** Set this if nothing is lost. Enter then confirms the question. */
  harmless?: boolean;
  run: () => Promise<unknown>;
}

/**
 * Moves the focus to the order's name before a dialog that Enter confirms. The focus returns there when the dialog
 * closes. If it returned to the button, pressing Enter once too often would start the same step again, for this order
 * or the next.
 */
function focusName() {
  const card = document.activeElement?.closest('article');
  card?.querySelector<HTMLElement>('button[aria-expanded]')?.focus({ preventScroll: true });
}

/**
 * Asks a question before a step. The page holds the dialog, because the card may move to another queue before somebody
 * answers.
 */
function useAsk(order: ListedOrder) {
  const open = useOpenDialog();
  return (question: Question) => {
    if (question.harmless) focusName();
    open((close) => <Asked order={order} question={question} onClose={close} />);
    return false;
  };
}

function cancelQuestion(order: PurchaseOrder): Question {
  const owed = owedForGoods(order);
  const debt = owed > 0 ? `, and the ${formatMoney(owed)} not yet paid for them no longer counts as owed` : '';
  const paid = `The goods were taken out of stock again. The ${formatMoney(order.amountPaid)} already paid stays on record.`;
  return {
    title: 'Cancel this PO?',
    text: hasGoodsHere(order)
      ? `Goods were received. They stay in stock${debt}.`
      : leavesGoodsOrMoney(order)
        ? paid
        : undefined,
    act: 'Cancel Order',
    cancel: 'Keep It',
    run: () => cancelPurchaseOrder(order, owed),
  };
}

/** Says what the received goods cost, and whether too much was paid. Empty if no delivery was recorded. */
function finalCost(order: PurchaseOrder): string {
  if (!order.receivedItems) return '';
  const totalCost = receivedTotal(order);
  const excess = overpaidText({ ...order, totalCost, status: 'received' });
  return ` The received goods cost ${formatMoney(totalCost)} in total.${excess ? ` ${excess}` : ''}`;
}

/**
 * Warns if more was received than ordered. Somebody may have entered the same delivery on a phone and on a till, and
 * the shop would pay for it twice.
 */
function excessOf(order: PurchaseOrder): string {
  const products = receivedTooMany(order).map(
    ({ name, came, ordered }) => `${name} (${came} received, ${ordered} ordered)`,
  );
  if (products.length === 0) return '';
  return ` More was received than ordered: ${products.join(', ')}. If a delivery was entered twice, first correct it in Receive: enter the extra quantity with a minus (-).`;
}

function completeQuestion(order: PurchaseOrder): Question {
  const hasReceivedGoods = receivedQuantity(order.receivedItems ?? []) > 0;
  const excess = excessOf(order);
  return {
    title: 'Mark this PO as complete?',
    text: hasReceivedGoods
      ? `This finalizes the delivery.${finalCost(order)}${excess}`
      : 'No received goods were entered, so the stock will not change. Use Receive first.',
    act: '✓ Complete',
    harmless: hasReceivedGoods && !excess,
    run: () => markPurchaseOrderComplete(order),
  };
}

function closeQuestion(order: PurchaseOrder): Question {
  // This button isn't called "Cancel", because cancelling is another step of an order.
  const rest = { act: 'Close Order', cancel: 'Keep It', run: () => closePurchaseOrderPartial(order) };
  if (!leavesGoodsOrMoney(order)) {
    const text = 'The supplier cannot fulfill it. No stock will be added. Any advance payments are already recorded.';
    return { title: 'Close this order?', text, ...rest };
  }
  const state = isCostFinal(order)
    ? 'Everything that was ordered has arrived.'
    : 'The supplier will not deliver the remaining items.';
  const text = `${state}${finalCost(order)}${excessOf(order)}`;
  return { title: 'Close this PO?', text, ...rest };
}

function reopenQuestion(order: PurchaseOrder): Question {
  const isOfThisMonth = !!order.receivedAt && isThisMonth(order.receivedAt);
  const day = isReceivedByMistake(order)
    ? 'It is not in the Purchase Book until it is complete again.'
    : `It keeps its old date in the Purchase Book.${isOfThisMonth ? ' If you take all its goods out of stock again this month, it gets a new one.' : ''} For goods that arrive in a later month, make a new PO.`;
  return {
    title: 'Reopen this PO?',
    text: `It goes back to Needs Attention. Use Receive there to correct mistakes. ${day}`,
    act: 'Reopen',
    harmless: true,
    run: () => reopenPurchaseOrder(order),
  };
}

function usePay(order: ListedOrder) {
  const open = useOpenDialog();
  return () => {
    focusName();
    open((close) => <PayDialog order={order} onClose={close} />);
  };
}

/** The buttons for the steps of an order. A step that isn't possible now keeps its button, which says why. */
export function OrderActions({ order }: { order: ListedOrder }) {
  const { may } = useAuth();
  const open = useOpenDialog();
  const ask = useAsk(order);
  const pay = usePay(order);
  const { id, status, expenseCategory, amountPaid } = order;
  const isGoods = expenseCategory === null;
  const isReceived = status === 'received';
  const isCancelled = status === 'cancelled';
  const isPaid = isFullyPaid(order);
  const isWaiting = hasDeliveryToApprove(order);
  const isPartial = status === 'partially_received';
  const canClose = isGoods && may('manageBuying') && (isPartial || status === 'ordered' || status === 'pending');
  const canDelete = status === 'pending' || isCancelled || (!isGoods && amountPaid <= 0);

  return (
    <div className="relative z-1 flex w-[33.5rem] shrink-0 flex-wrap items-center justify-end gap-1 max-three:order-1 max-three:w-full phone:-order-1 phone:border-b phone:border-line phone:pb-2.5 phone:*:flex-auto phone:[&_button]:px-1.5! phone:[&_button]:text-xs!">
      {isGoods && (!isOrderOver(status) || isWaiting) && (
        <Step
          label="Receive"
          kind="soft"
          obstacle={(isWaiting && 'Awaiting manager approval') || (order.itemCount === 0 && NOTHING_ORDERED)}
          act={async () => {
            const whole = await readPurchaseOrder(id);
            open((close) => <ReceiveDialog order={whole} onClose={close} />);
            return false;
          }}
        />
      )}
      {isGoods && !isReceived && status !== 'draft' && (
        <Step
          // The status is the key, so that an old error disappears once the order is placed.
          key={status}
          label="Order"
          obstacle={status !== 'pending' && 'Already ordered'}
          act={async () => {
            await markPurchaseOrderOrdered(order);
            await refresh('purchaseOrders');
          }}
        />
      )}
      <Step label="Pay" kind="soft" obstacle={payObstacle(order)} onClick={pay} />
      {isGoods && (
        <Step
          label="✓ Complete"
          kind="soft"
          title="Mark this PO as fully received and complete"
          obstacle={
            (isReceived && 'Already complete') ||
            (isCancelled && 'Order is cancelled') ||
            (!may('manageBuying') && 'Only admin or manager can mark a PO as fully received.') ||
            (order.itemCount === 0 && NOTHING_ORDERED) ||
            (isMarkedPaid(order) && 'No payment is recorded here. Press Close when everything has arrived.') ||
            (!isPaid &&
              'Pay in full before marking complete. Or press Close when everything has arrived, and pay later.')
          }
          act={async () => ask(completeQuestion(await readPurchaseOrder(id)))}
        />
      )}
      {canClose && (
        <Step
          label="Close"
          // When everything has arrived and isn't paid yet, this is the next step.
          kind={order.receivedAt && !isPaid ? 'plain' : 'quiet'}
          title={
            isPartial
              ? 'Close partial delivery — marks it complete; remaining items written off'
              : 'Close this order — supplier cannot fulfill it; no stock added, remaining balance written off'
          }
          act={async () => ask(closeQuestion(await readPurchaseOrder(id)))}
        />
      )}
      {isGoods && isReceived && may('manageBuying') && (
        <Step
          label="Reopen"
          kind="quiet"
          title="Correct mistakes made when receiving"
          act={async () => ask(reopenQuestion(await readPurchaseOrder(id)))}
        />
      )}
      <div className="contents phone:flex phone:flex-wrap phone:gap-1 phone:*:flex-1">
        {isGoods ? <EditButton order={order} /> : <EditExpenseButton expense={order} />}
        <PoPrintMenu order={order} className={cx(iconButton, quietFrame)} />
        <CancelButton
          order={order}
          className={iconButton}
          title="Cancel order"
          aria-label="Cancel order"
          obstacle={(isCancelled && 'Already cancelled') || (isReceived && 'Already received — cannot cancel')}
        />
        {may('runTheStore') && (
          <Button
            kind="dangerQuiet"
            size="small"
            className={iconButton}
            title="Delete"
            aria-label="Delete"
            obstacle={!canDelete && "Can't delete a received or paid PO"}
            onClick={() => ask({ title: 'Delete this PO?', act: 'Delete', run: () => deletePurchaseOrder(order) })}
          >
            ×
          </Button>
        )}
      </div>
    </div>
  );
}

/**
 * A button for one step of an order. It is quiet if the step isn't possible now, or if `kind` says so, because the step
 * is seldom the next one. If `act` fails, the error stands below the buttons.
 */
function Step({ label, act, kind, ...props }: ButtonProps & { label: string; act?: () => Promise<unknown> }) {
  const { isBusy, error, act: run } = useAct();
  const isQuiet = !!props.obstacle || kind === 'quiet';
  return (
    <>
      <Button
        kind={isQuiet ? 'quiet' : kind}
        size="small"
        className={cx(isQuiet && quietFrame)}
        aria-label={label}
        busy={isBusy && label}
        onClick={act && (() => run(act))}
        {...props}
      >
        {label}
      </Button>
      {error && <ErrorLine className={belowAll}>{error}</ErrorLine>}
    </>
  );
}

const iconButton = 'w-9! px-0! phone:w-10!';
/** The border of a quiet button. Touch screens show it, because bare text would not look like a button there. */
const quietFrame = 'border border-transparent phone:enabled:border-line finger:enabled:border-line';
/** Puts the error of a step below the buttons. */
const belowAll = 'order-last w-full basis-full!';

/** Cancels an order. `cancelObstacle` says when only an admin can. */
function CancelButton({ order, children, ...props }: ButtonProps & { order: ListedOrder }) {
  const { may } = useAuth();
  const ask = useAsk(order);
  const { error, act } = useAct('Cancel order');

  async function cancel() {
    const whole = await readPurchaseOrder(order.id);
    const obstacle = !may('runTheStore') && cancelObstacle(whole);
    if (obstacle) throw new Error(obstacle);
    return ask(cancelQuestion(whole));
  }
  return (
    <>
      <Button kind="dangerQuiet" size="small" onClick={() => act(cancel)} {...props}>
        <Ban className="size-4" aria-hidden="true" /> {children}
      </Button>
      {error && <ErrorLine className={belowAll}>{error}</ErrorLine>}
    </>
  );
}

function Asked({ order, question, onClose }: { order: ListedOrder; question: Question; onClose: () => void }) {
  const { title, text, run, ...rest } = question;
  return (
    <ConfirmDialog
      {...rest}
      title={title}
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

function EditButton({ order }: { order: ListedOrder }) {
  const { may } = useAuth();
  const open = useOpenDialog();
  const isDraft = order.status === 'draft';
  const hasPayments = !isDraft && order.amountPaid > 0;
  const isLocked = hasPayments && !may('runTheStore');
  return (
    <Step
      label={isLocked ? '🔒 Edit' : 'Edit'}
      kind="quiet"
      aria-label="Edit"
      title={
        (isDraft && 'Add line items to complete this draft') ||
        (hasPayments && 'Admin — edit even with recorded payments. Cash amounts not changed.') ||
        undefined
      }
      obstacle={isLocked && 'Void all payments first to edit (or ask an admin)'}
      act={async () => {
        const whole = await readPurchaseOrder(order.id);
        open((close) => <OrderDialog order={whole} onClose={close} />);
        return false;
      }}
    />
  );
}

function EditExpenseButton({ expense }: { expense: ListedOrder }) {
  const { may } = useAuth();
  const open = useOpenDialog();
  const isPaid = expense.amountPaid > 0;
  if (isPaid && !may('runTheStore')) return null;
  return (
    <Step
      label="Edit"
      kind="quiet"
      title={isPaid ? 'Edit this expense (admin) — recorded payments are preserved' : 'Edit this expense'}
      act={async () => {
        const whole = await readPurchaseOrder(expense.id);
        open((close) => <PayableExpenseDialog expense={whole} onClose={close} />);
        return false;
      }}
    />
  );
}

/** The last row of an opened card, with the buttons to cancel the order and to pay it. */
export function OrderFooter({ order }: { order: ListedOrder }) {
  const { may } = useAuth();
  const pay = usePay(order);
  const isCancelled = order.status === 'cancelled';
  const canPay = !payObstacle(order);
  const canCancel = order.expenseCategory === null && (!isCancelled || may('runTheStore'));
  if (!canPay && !canCancel) return null;
  return (
    <div className="flex flex-wrap border-t border-line px-4 py-2.5 phone:px-3">
      {canCancel && <CancelButton order={order}>Cancel order</CancelButton>}
      {canPay && (
        <Button kind="soft" size="small" className="ml-auto px-5!" onClick={pay}>
          Pay
        </Button>
      )}
    </div>
  );
}
