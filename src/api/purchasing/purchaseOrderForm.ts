import { numberOrZero } from '../../domain/numbers.ts';
import { computePoTotal } from '../../domain/purchasing/orderTotals.ts';
import { paymentFieldsOf } from '../../domain/purchasing/payments.ts';
import type { ExtraCharge, PaymentSplit, PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import { isNumeric, knownChoice, optionalInstant, optionalText } from '../frame/fields.ts';
import { assertSaneMoney, assertSaneQty } from '../frame/moneyGuard.ts';
import type { Body } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';

/** Reads the goods of an order, their cost and its dates from a request, in the form in which they are stored. */
export function readGoods(body: Body) {
  const goods = {
    items: objectsIn<PurchaseOrder['items'][number]>(body.items).map(saneLine),
    discountAmount: numberOrZero(body.discountAmount),
    discountType: body.discountType === 'percent' ? ('percent' as const) : ('amount' as const),
    extraCharges: readCharges(body.extraCharges),
  };
  const { total } = computePoTotal(goods);
  assertSaneMoney(goods.discountAmount, 'Supplier discount');
  assertSaneMoney(total, 'Order total');
  return {
    ...goods,
    discountAmount: String(goods.discountAmount),
    discountPropagateToCost: body.discountPropagateToCost !== false,
    extraChargesPropagateToCost: body.extraChargesPropagateToCost !== false,
    totalCost: String(total),
    supplierContact: optionalText(body.supplierContact),
    orderDate: optionalInstant(body.orderDate) ?? null,
    expectedDeliveryDate: optionalInstant(body.expectedDeliveryDate) ?? null,
  };
}

function saneLine(line: PurchaseOrder['items'][number]) {
  const name = optionalText(line.productName) ?? refuse(400, 'Every line needs the name of its product.');
  assertSaneGoods(name, line.quantity, line.unitCost);
  return line;
}

export function assertSaneGoods(name: string, quantity: unknown, unitCost: unknown): void {
  assertSaneQty(quantity, `Quantity of ${name}`);
  assertSaneMoney(unitCost, `Unit cost of ${name}`);
}

/** The objects in a list. Empty if the value is not a list. */
export const objectsIn = <T extends object>(value: unknown): T[] =>
  Array.isArray(value) ? value.filter((entry) => entry instanceof Object) : [];

function readCharges(value: unknown): ExtraCharge[] {
  return objectsIn<{ label?: unknown; amount?: unknown }>(value)
    .map(({ label, amount }) => {
      assertSaneMoney(amount, 'Extra charge');
      return { label: String(label ?? '').slice(0, 80), amount: numberOrZero(amount) };
    })
    .filter(({ amount }) => amount > 0);
}

type PaymentLabels = Pick<PurchaseOrder, 'paymentStatus' | 'paymentType' | 'paymentReference'>;

/**
 * Reads how an order is or will be paid. If the payment is split into parts, its status and type follow from them.
 * Otherwise they come from the request, and `otherwise` has the values that the request leaves out.
 */
export function readPaymentLabels(body: Body, totalCost: string, otherwise: PaymentLabels) {
  const splits = normalizeSplits(body.paymentSplits);
  if (splits.length > 0) return { paymentSplits: splits, ...paymentFieldsOf(splits, Number(totalCost)) };
  return {
    paymentSplits: null,
    paymentStatus: knownChoice(PAYMENT_STATUSES)(body.paymentStatus) ?? otherwise.paymentStatus,
    paymentType: optionalText(body.paymentType) ?? otherwise.paymentType,
    paymentReference: optionalText(body.paymentReference) ?? otherwise.paymentReference,
  };
}

/** Whether a request says how its order is or will be paid. */
export const saysHowPaid = ({ paymentStatus, paymentSplits }: Body): boolean =>
  knownChoice(PAYMENT_STATUSES)(paymentStatus) !== undefined || normalizeSplits(paymentSplits).length > 0;

const PAYMENT_STATUSES = ['not_paid', 'partial', 'paid', 'on_credit'] as const;

export const UNPAID: PaymentLabels = { paymentStatus: 'not_paid', paymentType: null, paymentReference: null };

function normalizeSplits(value: unknown): PaymentSplit[] {
  return objectsIn<Record<string, unknown>>(value)
    .map(({ type, amount, reference }) => {
      assertSaneMoney(amount, 'Payment');
      return {
        type: optionalText(type) ?? 'cash',
        amount: numberOrZero(amount),
        reference: optionalText(reference) ?? undefined,
      };
    })
    .filter(({ amount }) => amount > 0);
}

export const requiredSupplier = (value: unknown): string => optionalText(value) ?? refuse(400, 'Supplier is required.');

export function positiveAmount(value: unknown, label: string): number {
  const amount = isNumeric(value) && Number(value) > 0 ? Number(value) : refuse(400, 'A positive amount is required.');
  assertSaneMoney(amount, label);
  return amount;
}

/** The branch of an order, or null if the request names none. */
export function readBranchId(value: unknown): number | null {
  return isNumeric(value) && Number.isSafeInteger(Number(value)) ? Number(value) : null;
}
