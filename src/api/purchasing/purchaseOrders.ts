/*
 * Serves the list, creation, editing, status changes and deletion of purchase orders, and mounts
 * the routers for drafts, bills, converted expenses, receiving and payments. A request first
 * passes the check of its branch. The handlers then read the stored order, refuse what its state
 * or the person's rights forbid, and only then write. Changes to an order answer with the record
 * read anew from the database. Payment labels of an edited order depend on its recorded payments,
 * so the total has to be final before they are worked out.
 */
import { and, eq } from 'drizzle-orm';
import { purchaseOrdersTable as t } from '../../database/schema/index.ts';
import { may } from '../../domain/people.ts';
import { mayChooseStatus, paymentNoteObstacle } from '../../domain/purchasing/orderState.ts';
import { isCovered } from '../../domain/purchasing/payments.ts';
import type { ListedOrder, PurchaseOrder, PurchaseOrderForm } from '../../domain/purchasing/purchaseOrders.ts';
import { applyOrderEdit, cancelObstacle, isReceivedByMistake } from '../../domain/purchasing/receivedGoods.ts';
import { BRANCH_DENIED, branchPredicate, requestedBranchScope, scopedBranchIds } from '../frame/branchScope.ts';
import { deleteRow, findBySyncId, findRow, updateRow } from '../frame/changes.ts';
import { knownChoice, optionalText } from '../frame/fields.ts';
import { requireAuthenticated, requireRight } from '../frame/guards.ts';
import { longReadUnless } from '../frame/longRead.ts';
import { queryNumber, type RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { type Handler, Router } from '../frame/router.ts';
import { releaseExpense } from '../register/purchaseExpenses.ts';
import { convertedExpenses } from './convertedExpenses.ts';
import { purchaseDrafts } from './drafts.ts';
import { payableExpenses } from './payableExpenses.ts';
import { purchasePayments } from './payments.ts';
import {
  readBranchId,
  readGoods,
  readPaymentLabels,
  requiredSupplier,
  saysHowPaid,
  UNPAID,
} from './purchaseOrderForm.ts';
import {
  insertOrder,
  listOrders,
  purchaseOrderRecord,
  readOrder,
  refuseChanged,
  type StoredPurchaseOrder,
  withParsedDiscount,
} from './purchaseOrderRecords.ts';
import { NOT_RECEIVED, receivedIfComplete } from './receivedDay.ts';
import { totalAfterReceipt } from './receiveGoods.ts';
import { receiving } from './receiving.ts';

/** Routes for purchase orders: what the shop owes its suppliers, and what they still have to bring. */
export const purchaseOrders = Router();

/**
 * Runs before every route with the id of an order. People who are limited to some branches reach only the orders of
 * these.
 */
const ofOwnBranches: Handler = async (req, _, next) => {
  // Null means that the person is not limited, and no order is read. An order that isn't found
  // passes, so the route itself decides how to answer. An order without a branch counts as branch
  // 0 and is refused unless the scope holds 0.
  const scope = req.params.id ? await scopedBranchIds(req) : null;
  const order = scope && (await findRow(req, t, req.params.id));
  if (order && !scope.includes(order.branchId ?? 0)) refuse(403, BRANCH_DENIED);
  return next();
};
purchaseOrders.use(ofOwnBranches);

/**
 * With `brief=true` each order has only the fields that a list needs, because the complete orders of some years are
 * many megabytes. With an `id` only that order is read, which is short and needs no reading thread.
 */
purchaseOrders.get('/', longReadUnless(isOne), async (req, res) => {
  const scope = await requestedBranchScope(req);
  if (scope.mode === 'deny') refuse(403, BRANCH_DENIED);
  const id = queryNumber(req, 'id');
  // `and` skips undefined conditions, so without an `id` just the branch limits the list. An `id`
  // never widens it: an order of another branch gives an empty list.
  const wanted = and(branchPredicate(scope, t.branchId), id === undefined ? undefined : eq(t.id, id));
  const orders = await listOrders(req, wanted, req.query.brief === 'true');
  res.json<PurchaseOrder[] | ListedOrder[]>(orders);
});

/**
 * A function declaration, because the route above calls `longReadUnless(isOne)` while the module
 * loads. A `const` in this place would not be initialized yet.
 */
function isOne(req: RouteRequest): boolean {
  return queryNumber(req, 'id') !== undefined;
}

purchaseOrders.post('/', requireRight('manageBuying'), async (req, res) => {
  const { body } = req;
  // A retry is answered before its form is read, with 201 like the first request, so the sender
  // can't tell the two apart.
  const sent = await findBySyncId(req, t, body.syncId);
  if (sent) return res.status(201).json<PurchaseOrder>(await purchaseOrderRecord(req, sent.id));
  // Comes before the insert for two reasons: a refused line leaves nothing stored, and the payment
  // labels need the total to tell "paid" from "partial".
  const goods = readGoods(body);
  const order = await insertOrder(req, {
    syncId: optionalText(body.syncId) ?? undefined,
    supplier: requiredSupplier(body.supplier),
    branchId: readBranchId(body.branchId),
    notes: optionalText(body.notes),
    ...goods,
    ...readPaymentLabels(body, goods.totalCost, UNPAID),
  } satisfies Record<keyof PurchaseOrderForm, unknown>);
  res.status(201).json<PurchaseOrder>(await purchaseOrderRecord(req, order.id));
});

purchaseOrders.put('/:id', requireAuthenticated(), async (req, res) => {
  const { body } = req;
  const order = await readOrder(req);
  // Bills share the table with orders but have no lines. Reading one as an order form would
  // replace its amount with the total of its goods.
  if (order.expenseCategory) {
    refuse(409, 'This is a payable expense — edit it via its own Edit (not the PO editor).');
  }
  // Once payments are recorded, only people who may run the store can still edit the order.
  const isOverride = isPaidOrder(order) && may(req.session.userRole, 'runTheStore');
  if (isPaidOrder(order) && !isOverride) {
    refuse(
      409,
      'Cannot edit a PO with recorded payments. Void all payments first, then edit (admins can edit directly).',
    );
  }
  const goods = readGoods(body);
  const { totals, receivedItems } = applyOrderEdit(
    withParsedDiscount(order),
    withParsedDiscount({ ...order, ...goods }),
  );
  // Replaces the total of the plain form with the one that takes received goods into account. It
  // must happen before the update, which stores `goods` and derives the payment labels from this
  // total.
  goods.totalCost = String(totals.total);
  // Supplier and branch stay if the form leaves them out, but a blank supplier is refused and an
  // unreadable branch becomes null. Notes are always overwritten. The spreads at the end win over
  // the keys above them, so their order matters.
  await updateRow(req, t, order.id, {
    supplier: body.supplier === undefined ? order.supplier : requiredSupplier(body.supplier),
    branchId: body.branchId === undefined ? order.branchId : readBranchId(body.branchId),
    notes: optionalText(body.notes),
    status: order.status === 'draft' && goods.items.length > 0 ? 'pending' : order.status,
    ...goods,
    receivedItems,
    ...receivedIfComplete(req, order, { ...goods, receivedItems }),
    ...editedPaymentLabels(req, order, goods.totalCost),
  });
  res.json<PurchaseOrder>(await purchaseOrderRecord(req, order.id));
});

/**
 * Whether an order has recorded payments. Drafts are left out: they are paid from the start, and still have to be
 * completed.
 */
const isPaidOrder = ({ status, amountPaid }: StoredPurchaseOrder) => status !== 'draft' && Number(amountPaid) > 0;

/**
 * Gives the payment fields to update, by three cases. With recorded payments the status follows
 * from the amounts: 500 paid of 1000 is "partial", whatever the form says. A draft takes the
 * form's labels and falls back on its own. Otherwise the form decides, within the person's rights.
 */
function editedPaymentLabels({ body, session }: RouteRequest, order: StoredPurchaseOrder, totalCost: string) {
  const statusNow = isCovered(Number(totalCost), Number(order.amountPaid)) ? 'paid' : 'partial';
  if (isPaidOrder(order)) {
    // How the rest will be paid matters only while there is a rest. The status from the form is
    // overwritten in the next line either way.
    const isNoted = statusNow === 'partial' && saysHowPaid(body);
    return { ...(isNoted && readPaymentLabels(body, totalCost, UNPAID)), paymentStatus: statusNow };
  }
  if (order.status === 'draft') {
    const { paymentType, paymentReference } = order;
    const labels = readPaymentLabels(body, totalCost, {
      paymentStatus: statusNow,
      paymentType: paymentType ?? 'cash',
      paymentReference,
    });
    // The form sends the "Paid" of the draft, even if the goods cost more than the register paid.
    return labels.paymentStatus === 'paid' ? { ...labels, paymentStatus: statusNow } : labels;
  }
  const maySettle = may(session.userRole, 'manageBuying');
  // An empty object leaves the stored labels as they are. Without this, a form that is silent
  // about payment would reset them to unpaid.
  if (paymentNoteObstacle(order, maySettle) && !(maySettle && saysHowPaid(body))) return {};
  const labels = readPaymentLabels(body, totalCost, UNPAID);
  if (!mayChooseStatus(labels.paymentStatus, maySettle)) {
    refuse(403, "Only an admin or manager can mark an order as Paid. Record the payment with 'Pay'.");
  }
  return labels;
}

purchaseOrders.patch('/:id/status', requireAuthenticated(), async (req, res) => {
  // The other statuses, such as "draft" and "received", can't be set through this route.
  const status =
    knownChoice(['pending', 'ordered', 'partially_received', 'cancelled'])(req.body.status) ??
    refuse(400, 'Invalid status');
  const order = await readOrder(req);
  refuseChanged(order, req.body);
  // The obstacle is looked up just for a cancellation by someone who may not run the store. In
  // other cases this is false and nothing is refused.
  const obstacle =
    status === 'cancelled' && !may(req.session.userRole, 'runTheStore') && cancelObstacle(withParsedDiscount(order));
  if (obstacle) refuse(409, obstacle);
  // Reopened means that a received order goes back to an open status. Cancelling it doesn't count.
  const isReopened = order.status === 'received' && status !== 'cancelled';
  // The total is worked out with the new status, not the stored one. An order that isn't reopened
  // and has no received items keeps its total, since spreading null adds nothing.
  await updateRow(req, t, order.id, {
    status,
    ...((isReopened || order.receivedItems) && totalAfterReceipt({ ...order, status })),
    ...(isReopened && isReceivedByMistake(order) && NOT_RECEIVED),
  });
  res.json<PurchaseOrder>(await purchaseOrderRecord(req, order.id));
});

purchaseOrders.delete('/:id', requireRight('runTheStore'), async (req, res) => {
  const order = await findRow(req, t, req.params.id);
  // A missing order also gives 204, so deleting twice is no error. The check for changes comes
  // first, because a refusal must leave the expense tied to its order.
  if (order) {
    refuseChanged(order, req.body);
    await releaseExpense(req, order);
    await deleteRow(req, t, order.id);
  }
  res.status(204).end();
});

// These routers share the prefix of this one, with paths such as `/draft` and `/:id/payments`.
// They are mounted after `ofOwnBranches`, so the branch limit comes before them as well.
purchaseOrders.use(purchaseDrafts);
purchaseOrders.use(payableExpenses);
purchaseOrders.use(convertedExpenses);
purchaseOrders.use(receiving);
purchaseOrders.use(purchasePayments);
