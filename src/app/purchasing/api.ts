import { useQuery } from '@tanstack/react-query';
import type { ListedPayment, PaymentForm, PaymentResult } from '../../domain/purchasing/payments.ts';
import type {
  ConversionForm,
  ListedOrder,
  PayableExpenseForm,
  PurchaseDraftForm,
  PurchaseOrder,
  PurchaseOrderForm,
} from '../../domain/purchasing/purchaseOrders.ts';
import type { ReceiveForm } from '../../domain/purchasing/receiving.ts';
import type { RecurringBill, RecurringBillForm } from '../../domain/purchasing/recurringBills.ts';
import { get, patch, post, put, remove } from '../shell/api.ts';

const ORDERS = '/api/purchase-orders';

/** Orders, drafts and bills, the oldest first. */
export const usePurchaseOrders = () =>
  useQuery({
    queryKey: ['purchaseOrders'],
    queryFn: async () => (await get<(ListedOrder | PurchaseOrder)[]>(`${ORDERS}?brief=true`)).map(listed),
  });
/** One order with its details. A new order has no id, so nothing is read. */
export const usePurchaseOrder = (id: number | undefined) =>
  useQuery({
    queryKey: ['purchaseOrders', id],
    queryFn: () => readPurchaseOrder(id),
    enabled: id !== undefined,
  });
export async function readPurchaseOrder(id: number | undefined): Promise<PurchaseOrder> {
  const orders = await get<PurchaseOrder[]>(`${ORDERS}?id=${id}`);
  const order = orders.find((each) => each.id === id);
  if (!order) throw new Error('This order has been deleted.');
  return order;
}

/** The server inside the desktop program ignores `brief` and `id`: it sends all orders with all their details. */
const listed = (order: ListedOrder | PurchaseOrder): ListedOrder =>
  'items' in order ? { ...order, itemCount: order.items.length } : order;

export const createPurchaseOrder = (form: PurchaseOrderForm) => post<PurchaseOrder>(ORDERS, form);
export const updatePurchaseOrder = (id: number, form: PurchaseOrderForm) => put<PurchaseOrder>(`${ORDERS}/${id}`, form);

/** The state of an order that the screen shows. The server refuses a step if this state has changed since. */
export type ShownOrder = Pick<PurchaseOrder, 'id' | 'status' | 'amountPaid'>;

export const markPurchaseOrderOrdered = ({ id, status: shownStatus }: ShownOrder) =>
  patch<PurchaseOrder>(`${ORDERS}/${id}/status`, { status: 'ordered', shownStatus });
/** Reopens a received order, so that its received goods can be corrected or more can be received. */
export const reopenPurchaseOrder = ({ id, status: shownStatus, receivedItems }: PurchaseOrder) =>
  patch<PurchaseOrder>(`${ORDERS}/${id}/status`, {
    status: receivedItems?.length ? 'partially_received' : 'ordered',
    shownStatus,
  });
/**
 * Cancels an order and writes off what is still owed for its goods. `shownOwed` is that amount as the screen has shown
 * it.
 */
export const cancelPurchaseOrder = ({ id, status: shownStatus }: ShownOrder, shownOwed: number) =>
  patch<PurchaseOrder>(`${ORDERS}/${id}/status`, { status: 'cancelled', shownStatus, shownOwed });
export const deletePurchaseOrder = ({ id, status: shownStatus, amountPaid: shownPaid }: ShownOrder) =>
  remove(`${ORDERS}/${id}`, { shownStatus, shownPaid });
export const markPurchaseOrderComplete = ({ id, status: shownStatus }: ShownOrder) =>
  post<PurchaseOrder>(`${ORDERS}/${id}/mark-complete`, { shownStatus });
/** Closes an order for which nothing more will be delivered. */
export const closePurchaseOrderPartial = ({ id, status: shownStatus }: ShownOrder) =>
  post<PurchaseOrder>(`${ORDERS}/${id}/close-partial`, { shownStatus });

export const createPaidDraft = (form: PurchaseDraftForm) => post<PurchaseOrder>(`${ORDERS}/draft`, form);
export const createPayableExpense = (form: PayableExpenseForm) =>
  post<PurchaseOrder>(`${ORDERS}/expense-payable`, form);
export const updatePayableExpense = (id: number, form: PayableExpenseForm) =>
  put<PurchaseOrder>(`${ORDERS}/${id}/expense-payable`, form);
export const convertExpenseToPurchaseOrder = (form: ConversionForm) =>
  post<PurchaseOrder>(`${ORDERS}/convert-from-expense`, form);

export const receivePurchaseOrder = (id: number, form: ReceiveForm) =>
  post<PurchaseOrder>(`${ORDERS}/${id}/receive`, form);
/** Adds the submitted goods to the stock. The order stays open. */
export const approvePurchaseOrderReceive = ({ id, pendingReceiveAt: submittedAt }: PurchaseOrder) =>
  post<PurchaseOrder>(`${ORDERS}/${id}/approve-receive`, { submittedAt, markComplete: false });
export const rejectPurchaseOrderReceive = ({ id, pendingReceiveAt: submittedAt }: PurchaseOrder, reason: string) =>
  post<PurchaseOrder>(`${ORDERS}/${id}/reject-receive`, { submittedAt, reason });

/** The payments for an order, the newest first. */
export const usePurchaseOrderPayments = (id: number) =>
  useQuery({
    queryKey: ['poPayments', id],
    queryFn: () => get<ListedPayment[]>(`${ORDERS}/${id}/payments`),
  });
export const addPurchaseOrderPayment = (id: number, form: PaymentForm) =>
  post<PaymentResult>(`${ORDERS}/${id}/payments`, form);
export const decidePurchaseOrderPayment = (id: number, paymentId: number, decision: 'approve' | 'reject') =>
  post(`${ORDERS}/${id}/payments/${paymentId}/${decision}`);
export const deletePurchaseOrderPayment = (id: number, paymentId: number) =>
  remove(`${ORDERS}/${id}/payments/${paymentId}`);

const BILLS = '/api/recurring-bills';

export const useRecurringBills = (isWanted = true) =>
  useQuery({ queryKey: ['recurringBills'], queryFn: () => get<RecurringBill[]>(BILLS), enabled: isWanted });
export const createRecurringBill = (form: RecurringBillForm) => post<RecurringBill>(BILLS, form);
export const updateRecurringBill = (id: number, form: Partial<RecurringBillForm>) =>
  put<RecurringBill>(`${BILLS}/${id}`, form);
export const deactivateRecurringBill = (id: number) => put<RecurringBill>(`${BILLS}/${id}/deactivate`);
/** Creates expenses for due months. */
export const generateRecurringBill = (id: number) =>
  post<{ generated: unknown[]; bill: RecurringBill }>(`${BILLS}/${id}/generate`);
