/*
 * Pays suppliers from a register or the store fund, and lists, approves, rejects and voids such
 * payments. A payment can touch four places: its own row, the paid amount of the order, an entry
 * in the payer's register and a posting in the store fund. If the payer may not manage buying, the
 * money leaves the register at once, but counts for the order only after approval. The link id
 * ties the row to its register entry, and references made from the sync id tie it to the fund, so
 * that voiding can undo both.
 */
import { and, desc, eq, isNull } from 'drizzle-orm';
import { cashFundsTable, purchaseOrderPaymentsTable as p } from '../../database/schema/index.ts';
import { pesos } from '../../domain/money.ts';
import { may } from '../../domain/people.ts';
import { overpaymentObstacle } from '../../domain/purchasing/orderState.ts';
import {
  type ListedPayment,
  type PaymentResult,
  type PaymentSource,
  type RejectedPayment,
  TOLERANCE,
  type VoidedPayment,
} from '../../domain/purchasing/payments.ts';
import type { PurchaseOrder } from '../../domain/purchasing/purchaseOrders.ts';
import { currentOpenings } from '../../domain/register/register.ts';
import {
  belongsToAccount,
  findBySyncId,
  findRow,
  insertRow,
  isAccountRow,
  newSyncId,
  publishChange,
  updateRow,
} from '../frame/changes.ts';
import { isNumeric, knownChoice, optionalText } from '../frame/fields.ts';
import { requireOwnFundUnlessStoreFund, requireRight } from '../frame/guards.ts';
import type { Body, RouteRequest } from '../frame/request.ts';
import { refuse } from '../frame/response.ts';
import { Router } from '../frame/router.ts';
import type { Work } from '../frame/work.ts';
import { addEntry, entriesOf, newEntry, removeEntry } from '../register/entryChanges.ts';
import { isOpenRegister, registerRecord, type StoredRegister } from '../register/registerRecords.ts';
import { autoPostFund, postFund, storeFundBalance, unpostFund } from '../register/storeFund.ts';
import { addToPaid, approvedAmount, type StoredPayment } from './paidAmount.ts';
import {
  purchaseOrderRecord,
  readCostAndPayments,
  readOrder,
  type StoredPurchaseOrder,
} from './purchaseOrderRecords.ts';

/** Routes for payments to suppliers, from a register or the store fund. */
export const purchasePayments = Router();

purchasePayments.get('/:id/payments', async (req, res) => {
  const payments = await req.db
    .select()
    .from(p)
    .where(and(belongsToAccount(req, p), eq(p.poId, Number.parseInt(req.params.id!, 10)), isNull(p.deletedAt)))
    .orderBy(desc(p.paidAt), desc(p.id));
  const open = await req.db.select().from(cashFundsTable).where(isOpenRegister(req));
  // The set may hold null or undefined from entries without an id, so payments without a link are
  // ruled out separately below.
  const ids = new Set<string | null | undefined>(open.flatMap(entriesOf).map(({ id }) => id));
  res.json<ListedPayment[]>(
    payments.map((payment) => ({
      ...paymentRecord(payment),
      isFromOpenRegister: payment.adjustmentLinkId !== null && ids.has(payment.adjustmentLinkId),
    })),
  );
});

function paymentRecord(payment: StoredPayment) {
  // The columns named here are picked out so that they stay out of the answer. The amount is
  // stored as text and leaves as a number.
  const { syncId, orvekAccountId, poSyncId, paidByUserSyncId, approvedByUserId, deletedAt, updatedAt, ...shown } =
    payment;
  return { ...shown, amount: Number(payment.amount) };
}

purchasePayments.post('/:id/payments', requireOwnFundUnlessStoreFund(), async (req, res) => {
  // A retry ends here, before the checks and bookings. Further down it would be booked twice, or
  // refused because the first attempt has used up the remaining balance.
  const sent = await findBySyncId(req, p, req.body.syncId);
  if (sent) return res.status(201).json<PaymentResult>(await paymentResult(req, sent));
  const { amount, method } = await readPayment(req);
  const order = await readOrder(req, ORDER_NOT_FOUND);
  if (order.status === 'cancelled') refuse(409, ORDER_CANCELLED);
  const obstacle = overpaymentObstacle(await readCostAndPayments(req, order), amount);
  if (obstacle) refuse(400, obstacle);

  // The link id is chosen before the register entry exists and becomes the id of that entry, so
  // that it can be found again when the payment is rejected or voided. A payment from the store
  // fund has no entry and keeps null.
  const payment = await insertRow(req, p, {
    syncId: optionalText(req.body.syncId) ?? undefined,
    poId: order.id,
    poSyncId: order.syncId,
    amount: String(amount),
    method,
    reference: optionalText(req.body.reference),
    note: optionalText(req.body.note),
    paidByUserId: req.session.userId,
    paidByName: req.session.userName,
    paidAt: new Date(),
    adjustmentLinkId: method === 'fund' ? null : newSyncId(),
    status: may(req.session.userRole, 'manageBuying') ? 'approved' : 'pending',
  });
  // The amount is 0 for a pending payment, and `addToPaid` then leaves the order as it is.
  await addToPaid(req, order, approvedAmount(payment), method);
  if (method !== 'fund') await takeFromRegister(req, order, payment);
  // Fund payments are posted right away, and so is cash that needs no approval. Pending cash is
  // posted when it is approved, under another reference.
  const posting = { ...PO_PAYMENT, amount, description: reasonOf(order), sourceRef: payment.syncId };
  if (method === 'fund') await postFund(req, posting);
  if (method === 'cash' && payment.status === 'approved') await autoPostFund(req, posting);
  res.status(201).json<PaymentResult>(await paymentResult(req, payment));
});

const ORDER_CANCELLED = 'Order is cancelled';
const ORDER_NOT_FOUND = 'Purchase order not found.';

const PO_PAYMENT = { type: 'out', category: 'po_payment', sourceType: 'po_payment' } as const;

async function paymentResult(work: Work, payment: StoredPayment) {
  const order = await purchaseOrderRecord(work, payment.poId);
  return { payment: paymentRecord(payment), purchaseOrder: order.toJSON() as PurchaseOrder };
}

async function readPayment(req: RouteRequest): Promise<{ amount: number; method: PaymentSource }> {
  const { body } = req;
  const amount =
    isNumeric(body.amount) && Number(body.amount) > 0
      ? Number(body.amount)
      : refuse(400, 'Amount must be a positive number.');
  const method =
    knownChoice(['cash', 'ewallet', 'fund'])(body.method) ??
    refuse(400, "Method must be 'cash', 'ewallet', or 'fund'.");
  if (method === 'fund') {
    if (!may(req.session.userRole, 'manageBuying'))
      refuse(403, 'Only an admin or manager can pay from the Store Fund.');
    const balance = await storeFundBalance(req);
    // With a balance of 400, a payment of 401 is refused, while an excess within the tolerance
    // still passes.
    if (amount > balance + TOLERANCE) {
      refuse(400, `Amount ${pesos(amount)} exceeds the Store Fund balance ${pesos(balance)}.`);
    }
  }
  return { amount, method };
}

/** What a payment was for, as the entry in the register or the store fund says it. */
function reasonOf({ expenseCategory, supplier, poNumber }: StoredPurchaseOrder): string {
  return expenseCategory ? `Expense · ${expenseCategory} · ${supplier}` : `PO #${poNumber} · ${supplier}`;
}

/**
 * Books the payment as a negative expense in the open register, even while it awaits approval,
 * because the money has already left. Cash and e-wallet payments go to different lists.
 */
async function takeFromRegister(req: RouteRequest, order: StoredPurchaseOrder, payment: StoredPayment) {
  const register = (await findRow(req, cashFundsTable, req.openFund?.id)) ?? refuse(404, 'Active cash fund not found.');
  const isCash = payment.method === 'cash';
  const entry = newEntry(register, {
    id: payment.adjustmentLinkId!,
    type: 'expense',
    amount: -Number(payment.amount),
    category: order.expenseCategory ?? 'Inventory',
    reason: reasonOf(order),
    salesInvoiceNumber: order.poNumber,
    recipient: order.supplier,
    note: payment.note ?? undefined,
    poPaymentLink: true,
    ...(!isCash && { ewalletAccountSyncId: accountOfPayment(register, req.body) }),
  });
  await addEntry(req, register, isCash ? 'adjustments' : 'ewalletAdjustments', entry);
}

/**
 * An account that is asked for must be held by the register. If none is named, a single held
 * account is used. With two, such as `gcash` and `maya`, the result is undefined, since nothing
 * tells which one paid.
 */
function accountOfPayment(register: StoredRegister, { ewalletAccountSyncId }: Body): string | undefined {
  const held = currentOpenings(registerRecord(register)).map(({ accountId }) => accountId);
  const asked = optionalText(ewalletAccountSyncId);
  if (asked && !held.includes(asked)) refuse(400, 'Account is not held by this shift');
  return asked ?? (held.length === 1 ? held[0] : undefined);
}

purchasePayments.post('/:id/payments/:paymentId/approve', requireRight('manageBuying'), async (req, res) => {
  const waiting = await findWaiting(req);
  const order = await readOrder(req, ORDER_NOT_FOUND);
  // The steps below need the updated row: the one in `waiting` still says pending and would count
  // as 0.
  const payment = (await updateRow(req, p, waiting.id, {
    status: 'approved',
    approvedByUserId: req.session.userId,
    approvedByName: req.session.userName,
    approvedAt: new Date(),
  }))!;
  const amount = approvedAmount(payment);
  await addToPaid(req, order, amount, payment.method);
  // The register entry dates from when the payment was made, so approval adds no second one. For
  // cash, what remains is the posting in the store fund.
  if (payment.method === 'cash') {
    const description = `PO #${order.poNumber} · ${order.supplier} (approved)`;
    await autoPostFund(req, { ...PO_PAYMENT, amount, description, sourceRef: approvalOf(payment) });
  }
  res.json<PaymentResult>(await paymentResult(req, payment));
});

/**
 * Reference of a posting made on approval. One made together with the payment uses the bare sync
 * id, so voiding hands both to `unpostFund`.
 */
const approvalOf = ({ syncId }: StoredPayment) => `po_approve:${syncId}`;

/**
 * Finds a payment within the order named in the path. Rejected and voided payments have
 * `deletedAt` set, so a second attempt to void one ends with 404.
 */
async function findPayment(req: RouteRequest): Promise<StoredPayment> {
  const payment = await req.db
    .select()
    .from(p)
    .where(
      and(
        isAccountRow(req, p, req.params.paymentId),
        eq(p.poId, Number.parseInt(req.params.id!, 10)),
        isNull(p.deletedAt),
      ),
    )
    .get();
  return payment ?? refuse(404, 'Payment not found.');
}

async function findWaiting(req: RouteRequest): Promise<StoredPayment> {
  const payment = await findPayment(req);
  return payment.status === 'pending' ? payment : refuse(409, 'This payment is not awaiting approval.');
}

purchasePayments.post('/:id/payments/:paymentId/reject', requireRight('manageBuying'), async (req, res) => {
  const waiting = await findWaiting(req);
  // A pending payment was not added to the order, so rejecting it changes nothing there. Only the
  // register has to get its money back.
  const payment = (await updateRow(req, p, waiting.id, { status: 'rejected', deletedAt: new Date() }))!;
  const reversedCashAdjustment = await returnToRegister(req, payment);
  res.json<RejectedPayment>({ payment: paymentRecord(payment), reversedCashAdjustment });
});

const returnToRegister = async (work: Work, { adjustmentLinkId }: StoredPayment): Promise<boolean> =>
  adjustmentLinkId !== null && removeEntry(work, adjustmentLinkId);

purchasePayments.delete('/:id/payments/:paymentId', requireRight('manageBuying'), async (req, res) => {
  const payment = await findPayment(req);
  const order = await readOrder(req, ORDER_NOT_FOUND);
  await voidPayment(req, payment);
  // `payment` was read before it was voided, so its `deletedAt` is still null and an approved
  // amount is taken off in full. Read again at this point, it would count as 0 and the order would
  // keep the amount as paid. A pending payment takes off nothing.
  await addToPaid(req, order, -approvedAmount(payment));
  const reversedCashAdjustment = await returnToRegister(req, payment);
  await unpostFund(req, payment.syncId, approvalOf(payment));
  const purchaseOrder = (await purchaseOrderRecord(req, order.id)).toJSON() as PurchaseOrder;
  res.json<VoidedPayment>({ purchaseOrder, reversedCashAdjustment });
});

/** Voids a payment. Its row stays, with the time in `deletedAt`, and is sent to other devices as a deletion. */
async function voidPayment(work: Work, payment: StoredPayment): Promise<void> {
  const deletedAt = new Date();
  // The row and the published deletion carry the same time, so this device and the others agree on
  // when the payment was voided.
  await work.silent.update(p).set({ deletedAt, updatedAt: deletedAt }).where(eq(p.id, payment.id));
  await publishChange(work, p, 'delete', payment, { payload: () => ({ deletedAt }) });
}
