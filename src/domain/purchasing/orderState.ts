import { groupedPesos, pesos } from '../money.ts';
import { isCovered, TOLERANCE } from './payments.ts';
import { isOrderOver, type ListedOrder, type PurchaseOrder } from './purchaseOrders.ts';

type Owed = Pick<PurchaseOrder, 'totalCost' | 'amountPaid' | 'amountToApprove'>;
type Paid = Owed & Pick<PurchaseOrder, 'paymentStatus'>;
type State = Paid & Pick<PurchaseOrder, 'status' | 'pendingReceiveItems'>;

export const remainingOf = ({ totalCost, amountPaid }: Owed): number => Math.max(0, totalCost - amountPaid);

/**
 * The amount left to pay. Payments that wait for approval are already deducted, because the supplier has the money.
 */
export const payableOf = (order: Owed): number => Math.max(0, remainingOf(order) - (order.amountToApprove ?? 0));

/** The reason why this amount can't be paid, if it is more than what is left to pay. */
export function overpaymentObstacle(order: Owed, amount: number): string | false {
  const payable = payableOf(order);
  const waiting = order.amountToApprove ? ` (${pesos(order.amountToApprove)} is awaiting approval)` : '';
  return (
    amount > payable + TOLERANCE && `Amount ${pesos(amount)} exceeds remaining balance ${pesos(payable)}${waiting}.`
  );
}

/** Whether `amountPaid` covers the cost of an order. An order that costs nothing needs a payment, too. */
export const isFullyPaid = ({ totalCost, amountPaid }: Owed): boolean =>
  (totalCost > 0 || amountPaid > 0) && isCovered(totalCost, amountPaid);

/** Whether somebody only marked an order as paid, for example by cheque, without a recorded payment. */
export const isMarkedPaid = ({ paymentStatus, amountPaid, amountToApprove }: Omit<Paid, 'totalCost'>): boolean =>
  paymentStatus === 'paid' && amountPaid <= 0 && !amountToApprove;

/**
 * Whether a person may choose this payment status. Only people who `maySettle` orders can choose "Paid". Others record
 * payments with "Pay".
 */
export const mayChooseStatus = (paymentStatus: PurchaseOrder['paymentStatus'], maySettle: boolean): boolean =>
  maySettle || paymentStatus !== 'paid';

/**
 * The reason why somebody can't change the payment notes of an order. People who `maySettle` orders can mark it as not
 * paid first. Others can't change the notes of an order with payment splits either: if its total has become smaller,
 * the splits could now cover it and mark it as paid.
 */
export function paymentNoteObstacle(
  {
    status,
    paymentStatus,
    paymentSplits,
  }: Pick<PurchaseOrder, 'status' | 'paymentStatus'> & { paymentSplits: readonly unknown[] | null },
  maySettle: boolean,
): string | false {
  if (status === 'draft') return false;
  if (paymentStatus === 'paid') return 'Payment details are locked — this PO is already marked as Paid.';
  return !maySettle && !!paymentSplits?.length && 'Only an admin or manager can change what is noted here.';
}

/** The payment status of an order. Without any payment, it is the stored one, but never "partial". */
export function paymentStatusOf(order: Paid): PurchaseOrder['paymentStatus'] {
  if (isFullyPaid(order)) return 'paid';
  if (order.amountPaid > 0) return 'partial';
  return order.paymentStatus === 'partial' ? 'not_paid' : order.paymentStatus;
}

/** The badges that show how an order is paid, with their colours. */
export function paymentBadges(order: Paid): [text: string, tone: 'Good' | 'Amber' | 'Danger'][] {
  const { amountPaid, amountToApprove } = order;
  const badges: ReturnType<typeof paymentBadges> = [];
  if (isFullyPaid(order)) badges.push(['Paid', 'Good']);
  else if (amountPaid > 0) badges.push([`Partial · ${pesos(remainingOf(order))} left`, 'Amber']);
  if (amountToApprove) badges.push([`⏳ ${pesos(amountToApprove)} paid, for approval`, 'Amber']);
  if (badges.length > 0) return badges;
  return isMarkedPaid(order) ? [['Marked Paid', 'Good']] : [['Not Paid', 'Danger']];
}

/**
 * Says by how much an order was overpaid: in advance, before its price was corrected, or for goods that were taken out
 * again. Payments that wait for approval are included, so that the approver sees it.
 */
export function overpaidText({
  status,
  expenseCategory,
  totalCost,
  amountPaid,
  amountToApprove,
}: Owed & Pick<PurchaseOrder, 'status' | 'expenseCategory'>): string | false {
  const excess = amountPaid + (amountToApprove ?? 0) - totalCost;
  const owed = expenseCategory ? 'the bill says' : isOrderOver(status) ? 'the received goods cost' : 'the order costs';
  return excess >= TOLERANCE && `${groupedPesos(excess)} more was paid than ${owed}.`;
}

/** The reason why an order can't be paid. */
export const payObstacle = (order: Owed & Pick<PurchaseOrder, 'status'>): string | false =>
  (isFullyPaid(order) && 'Already fully paid') || (order.status === 'cancelled' && 'Order is cancelled');

/** Why a draft from the register can't be received or completed yet. */
export const NOTHING_ORDERED = 'Add items first — this draft has no products yet';

/** Whether a submitted delivery waits for a supervisor. */
export const hasDeliveryToApprove = ({ pendingReceiveItems }: Pick<PurchaseOrder, 'pendingReceiveItems'>): boolean =>
  !!pendingReceiveItems?.length;

/** Whether a supervisor has to approve a delivery or a payment. */
export const needsApproval = (order: Pick<ListedOrder, 'pendingReceiveItems' | 'amountToApprove'>): boolean =>
  hasDeliveryToApprove(order) || !!order.amountToApprove;

/** Whether to show that the last submitted delivery was rejected. */
export const isDeliveryRejected = (
  order: Pick<PurchaseOrder, 'pendingReceiveItems' | 'pendingReceiveNotes'>,
): boolean => !hasDeliveryToApprove(order) && !!order.pendingReceiveNotes?.startsWith('REJECTED');

/** The urgency of an order. 0 is the most urgent, 4 counts as paid, 5 is cancelled. */
export function poUrgencyRank(order: State): 0 | 1 | 2 | 3 | 4 | 5 {
  if (order.status === 'cancelled') return 5;
  if (isFullyPaid(order) || isMarkedPaid(order)) return 4;
  if (hasDeliveryToApprove(order)) return 0;
  if (order.amountPaid > 0) return 2;
  return order.totalCost > 0 ? 1 : 3;
}

export const isStillToPay = (order: State): boolean => poUrgencyRank(order) < 4;

/** The queues of purchase orders, with their labels. `isInQueue` says which orders are in each. */
export const ORDER_QUEUES = {
  attention: 'Needs Attention',
  approval: 'For Approval',
  drafts: 'Drafts',
  complete: 'Complete',
  all: 'All',
};
export type OrderQueue = keyof typeof ORDER_QUEUES;

export function isInQueue(
  order: Owed & Pick<ListedOrder, 'status' | 'pendingReceiveItems'>,
  queue: OrderQueue,
): boolean {
  const isDraft = order.status === 'draft';
  const isPaidBill = order.status === 'expense' && isFullyPaid(order);
  const isComplete = isOrderOver(order.status) || isPaidBill;
  switch (queue) {
    case 'attention':
      return !isDraft && !isComplete && !hasDeliveryToApprove(order);
    case 'approval':
      return needsApproval(order);
    case 'drafts':
      return isDraft;
    case 'complete':
      return isComplete;
    case 'all':
      return true;
  }
}

export interface OrderFilter {
  queue: OrderQueue;
  /** Empty for all suppliers. */
  supplier: string;
  paymentStatus: PurchaseOrder['paymentStatus'] | '';
  sort: OrderSort;
}

export type OrderSort = 'urgency' | 'newest' | 'oldest' | 'amount_desc';

/** The orders that match a filter, sorted. Orders that compare as equal stay in the order of the list. */
export function shownOrders(
  orders: readonly ListedOrder[],
  { queue, supplier, paymentStatus, sort }: OrderFilter,
): ListedOrder[] {
  return orders
    .filter(
      (order) =>
        (!supplier || order.supplier === supplier) &&
        (!paymentStatus || paymentStatusOf(order) === paymentStatus) &&
        isInQueue(order, queue),
    )
    .sort(ORDERS_BY[sort]);
}

type Compare = (a: ListedOrder, b: ListedOrder) => number;

const byAge: Compare = (a, b) => (a.createdAt < b.createdAt ? -1 : a.createdAt > b.createdAt ? 1 : 0);

const ORDERS_BY: Record<OrderSort, Compare> = {
  urgency: (a, b) => poUrgencyRank(a) - poUrgencyRank(b) || byAge(b, a),
  newest: (a, b) => byAge(b, a),
  oldest: byAge,
  amount_desc: (a, b) => b.totalCost - a.totalCost,
};
