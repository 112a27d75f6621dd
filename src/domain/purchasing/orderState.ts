import { groupedPesos, pesos } from '../money.ts';
import { isCovered, TOLERANCE } from './payments.ts';
import { isDelivered, type ListedOrder, type PurchaseOrder } from './purchaseOrders.ts';

type Owed = Pick<PurchaseOrder, 'totalCost' | 'amountPaid' | 'amountToApprove'>;
type Paid = Owed & Pick<PurchaseOrder, 'paymentStatus'>;
type State = Paid & Pick<PurchaseOrder, 'status' | 'pendingReceiveItems'>;

export const remainingOf = ({ totalCost, amountPaid }: Owed): number => Math.max(0, totalCost - amountPaid);

/** What is left to pay. The supplier has what a cashier paid, whether or not anybody has approved it. */
export const payableOf = (order: Owed): number => Math.max(0, remainingOf(order) - (order.amountToApprove ?? 0));

/** Why so much can't be paid. */
export function overpaymentObstacle(order: Owed, amount: number): string | false {
  const payable = payableOf(order);
  const waiting = order.amountToApprove ? ` (${pesos(order.amountToApprove)} is awaiting approval)` : '';
  return (
    amount > payable + TOLERANCE && `Amount ${pesos(amount)} exceeds remaining balance ${pesos(payable)}${waiting}.`
  );
}

/** What costs nothing is not paid, unless it was paid in advance. */
export const isFullyPaid = ({ totalCost, amountPaid }: Owed): boolean =>
  (totalCost > 0 || amountPaid > 0) && isCovered(totalCost, amountPaid);

/** Somebody has noted that it is paid, for instance by cheque, and no money was recorded. */
export const isMarkedPaid = ({ paymentStatus, amountPaid, amountToApprove }: Omit<Paid, 'totalCost'>): boolean =>
  paymentStatus === 'paid' && amountPaid <= 0 && !amountToApprove;

/** Only who `maySettle` orders can note that one is paid. Others record what was paid with "Pay". */
export const mayNote = (paymentStatus: PurchaseOrder['paymentStatus'], maySettle: boolean): boolean =>
  maySettle || paymentStatus !== 'paid';

/**
 * Why somebody can't change what is noted of an order's payment. Who `maySettle` orders can say first that it is not paid. To
 * others its parts are closed too: with a lower quantity they might cover all of it.
 */
export function noteObstacle(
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

/** How it is paid: by what was recorded, and where nothing was, by what somebody has noted. */
export function paymentStatusOf(order: Paid): PurchaseOrder['paymentStatus'] {
  if (isFullyPaid(order)) return 'paid';
  if (order.amountPaid > 0) return 'partial';
  return order.paymentStatus === 'partial' ? 'not_paid' : order.paymentStatus;
}

/** What an order says of its payment, and in which colour. */
export function paymentBadges(order: Paid): [text: string, tone: 'Good' | 'Amber' | 'Danger'][] {
  const { amountPaid, amountToApprove } = order;
  const badges: ReturnType<typeof paymentBadges> = [];
  if (isFullyPaid(order)) badges.push(['Paid', 'Good']);
  else if (amountPaid > 0) badges.push([`Partial · ${pesos(remainingOf(order))} left`, 'Amber']);
  if (amountToApprove) badges.push([`⏳ ${pesos(amountToApprove)} paid, to approve`, 'Amber']);
  if (badges.length > 0) return badges;
  return isMarkedPaid(order) ? [['Marked Paid', 'Good']] : [['Not Paid', 'Danger']];
}

/**
 * By how much too much was paid, in words: in advance, before somebody corrected the price, or for goods that went back. Also
 * what a cashier paid, for whoever approves it.
 */
export function paidTooMuch({
  status,
  expenseCategory,
  totalCost,
  amountPaid,
  amountToApprove,
}: Owed & Pick<PurchaseOrder, 'status' | 'expenseCategory'>): string | false {
  const excess = amountPaid + (amountToApprove ?? 0) - totalCost;
  const isOver = isDelivered(status) || status === 'cancelled';
  const owed = expenseCategory ? 'the bill says' : isOver ? 'came' : 'the order says';
  return excess >= TOLERANCE && `${groupedPesos(excess)} more was paid than ${owed}.`;
}

/** Why nothing can be paid for an order. */
export const payObstacle = (order: Owed & Pick<PurchaseOrder, 'status'>): string | false =>
  (isFullyPaid(order) && 'Already fully paid') || (order.status === 'cancelled' && 'Order is cancelled');

/** Of a draft from the register: why nothing can be received or completed yet. */
export const NOTHING_ORDERED = 'Add items first — this draft has no products yet';

/** Somebody has submitted a delivery that a supervisor has not looked at. */
export const isAwaitingApproval = ({ pendingReceiveItems }: Pick<PurchaseOrder, 'pendingReceiveItems'>): boolean =>
  !!pendingReceiveItems?.length;

/** A supervisor has something to decide: a delivery, or what a cashier paid. */
export const needsApproval = (order: Pick<ListedOrder, 'pendingReceiveItems' | 'amountToApprove'>): boolean =>
  isAwaitingApproval(order) || !!order.amountToApprove;

/** What was submitted last was refused. */
export const isRejected = (order: Pick<PurchaseOrder, 'pendingReceiveItems' | 'pendingReceiveNotes'>): boolean =>
  !isAwaitingApproval(order) && !!order.pendingReceiveNotes?.startsWith('REJECTED');

/** 0 is looked at first; from 4 on an order is settled. */
export function poUrgencyRank(order: State): 0 | 1 | 2 | 3 | 4 | 5 {
  if (order.status === 'cancelled') return 5;
  if (isFullyPaid(order) || isMarkedPaid(order)) return 4;
  if (isAwaitingApproval(order)) return 0;
  if (order.amountPaid > 0) return 2;
  return order.totalCost > 0 ? 1 : 3;
}

export const isStillToPay = (order: State): boolean => poUrgencyRank(order) < 4;

/** The piles that orders lie on, by where their goods are. */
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
  const isComplete = order.status === 'received' || order.status === 'cancelled' || isPaidBill;
  switch (queue) {
    case 'attention':
      return !isDraft && !isComplete && !isAwaitingApproval(order);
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
  /** Empty for all. */
  supplier: string;
  paymentStatus: PurchaseOrder['paymentStatus'] | '';
  sort: OrderSort;
}

export type OrderSort = 'urgency' | 'newest' | 'oldest' | 'amount_desc';

/** What a filter lets through, in its order. Orders that are equal stay as they came, the oldest first. */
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
