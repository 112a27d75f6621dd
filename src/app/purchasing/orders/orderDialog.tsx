/*
 * Shows one dialog for three jobs: creating a purchase order, editing one, and converting an
 * expense into one. The stored order or the blank values become the saved side of a form draft,
 * and each part below reads that draft and writes back through the same change function. Totals
 * are worked out again from the draft on each render. Saving goes through record, which calls send
 * with an id, and send picks the API call that fits the job.
 */
import { useMemo } from 'react';
import { formatMoney } from '../../../domain/money.ts';
import {
  BLANK_ORDER,
  type OrderDraft,
  purchaseOrderFormToPayload,
  purchaseOrderToForm,
} from '../../../domain/purchasing/orderForm.ts';
import type { ConversionForm, PurchaseOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { applyOrderEdit, hasGoodsHere } from '../../../domain/purchasing/receivedGoods.ts';
import { refresh } from '../../shell/queries.ts';
import { useRecording } from '../../shell/recording.ts';
import {
  Field,
  FormDialog,
  FormPart,
  MobileDatePicker,
  Notice,
  TextArea,
  unfinishedForms,
  useFormDraft,
} from '../../ui/index.ts';
import {
  convertExpenseToPurchaseOrder,
  createPurchaseOrder,
  readPurchaseOrder,
  updatePurchaseOrder,
  usePurchaseOrder,
} from '../api.ts';
import { DiscountAndCharges, OrderTotals } from './orderCharges.tsx';
import { OrderItems } from './orderItems.tsx';
import { OrderPayment } from './orderPayment.tsx';
import { OrderSupplier } from './orderSupplier.tsx';

/** An expense of a register that was a purchase of goods, and is therefore turned into an order. */
export interface ConvertedExpense extends Pick<ConversionForm, 'fundId' | 'expenseTime'> {
  /**
   * Shown only in the notice, as the total to aim for. The conversion request takes fundId and
   * expenseTime from the expense, but not this amount.
   */
  amount: number;
}

/**
 * Created once for the module, so each opening of the dialog works with the same store of drafts.
 * The key given to useFormDraft tells the drafts apart.
 */
const unfinished = unfinishedForms<OrderDraft>();

/** Creates an order, edits the given one, or turns an expense into an order. */
export function OrderDialog({
  order: opened,
  expense,
  prefilled,
  onClose,
}: {
  order?: PurchaseOrder;
  expense?: ConvertedExpense;
  /** The values that a new order begins with. */
  prefilled?: Partial<OrderDraft>;
  onClose: () => void;
}) {
  // The order handed in is used until the query has data, so the fields are filled at once. For a
  // new order both are undefined.
  const { data: order = opened } = usePurchaseOrder(opened?.id);
  // Memoized so that the saved values keep their identity until the order or the prefilled values
  // change. Prefilled values override the blank ones field by field.
  const saved = useMemo(
    () => (order ? purchaseOrderToForm(order) : { ...BLANK_ORDER, ...prefilled }),
    [order, prefilled],
  );
  // The key is the order id, else the time of the expense, else the prefilled supplier. A plain
  // new order has the key undefined.
  const form = useFormDraft(unfinished, order?.id ?? expense?.expenseTime ?? prefilled?.supplier, saved);
  const { values: draft, set: change } = form;
  const { record, mayBeStored } = useRecording('purchaseOrders');
  const isReceived = order?.status === 'received';
  const hasGoods = !!order && hasGoodsHere(order);
  // Totals come from the order with the draft applied, so they follow unsaved edits to items and
  // charges.
  const { totals } = applyOrderEdit(order, draft);
  const part = { draft, change };

  // The id comes from record. A new order carries it as syncId and a conversion as requestId,
  // while an edit is addressed by the order's own id and ignores it.
  async function send(id: string) {
    if (order) {
      // Read the order again, because the route clears fields that are left out.
      const latest = purchaseOrderToForm(await readPurchaseOrder(order.id));
      return updatePurchaseOrder(order.id, purchaseOrderFormToPayload(form.over(latest)));
    }
    const sent = purchaseOrderFormToPayload(draft);
    if (!expense) return createPurchaseOrder({ ...sent, syncId: id });
    const { fundId, expenseTime } = expense;
    return convertExpenseToPurchaseOrder({ ...sent, requestId: id, fundId, expenseTime });
  }

  // The refresh runs only after record has resolved, so a failed save skips it. It is not awaited,
  // so the dialog does not wait for the cash fund or the notifications to load.
  async function save() {
    await record(send);
    void refresh('cashFund', 'notifications');
  }

  // The outer fieldset disables every part while mayBeStored is true. The two inner ones lock
  // supplier, dates, items and charges of a received order, and OrderPayment stands between them
  // so that it stays open.
  return (
    <FormDialog
      title={expense ? 'Convert Expense → Purchase Order' : order ? `Edit ${order.poNumber}` : 'New Purchase Order'}
      className="max-w-4xl! phone:max-w-none!"
      act={expense ? 'Convert to PO (paid)' : order ? 'Save Changes' : 'Create PO'}
      size="large"
      obstacle={
        (!draft.supplier.trim() && 'Supplier name is required') || (draft.items.length === 0 && 'Add at least one item')
      }
      draft={form}
      save={save}
      onClose={onClose}
    >
      {expense && (
        <Notice tone="Info" className="mb-4 block!">
          Cash already left the drawer ({formatMoney(expense.amount)}). This PO will be marked <b>paid</b> — add the
          items received. Aim for a total near {formatMoney(expense.amount)}.
        </Notice>
      )}
      {isReceived && (
        <Notice tone="Good" className="mb-4">
          ✅ This PO has been received. Only payment details can be updated.
        </Notice>
      )}
      <fieldset disabled={mayBeStored}>
        <fieldset disabled={isReceived} className="pb-4">
          <FormPart title="Supplier">
            <OrderSupplier {...part} />
          </FormPart>
          <FormPart title="Dates">
            <Field label="Order Date">
              <MobileDatePicker
                value={draft.orderDate}
                onChange={(orderDate) => change({ orderDate })}
                className="w-full!"
              />
            </Field>
            <Field label="Expected Delivery Date">
              <MobileDatePicker
                value={draft.expectedDeliveryDate}
                onChange={(expectedDeliveryDate) => change({ expectedDeliveryDate })}
                className="w-full!"
              />
            </Field>
          </FormPart>
        </fieldset>
        <OrderPayment {...part} total={totals.total} order={order} />
        <fieldset disabled={isReceived}>
          <OrderItems {...part} isReceived={isReceived} hasGoods={hasGoods} />
          <DiscountAndCharges {...part} isReceived={isReceived} hasGoods={hasGoods} />
        </fieldset>
        <OrderTotals draft={draft} totals={totals} />
        <Field label="Notes" className="mt-4">
          <TextArea
            rows={2}
            placeholder="Delivery instructions, terms, etc."
            value={draft.notes}
            onChange={(notes) => change({ notes })}
          />
        </Field>
      </fieldset>
    </FormDialog>
  );
}
