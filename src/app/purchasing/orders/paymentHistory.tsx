/*
 * Lists the payments of one order and lets those who manage buying approve, reject or void them.
 * `PoPaymentHistory` loads the list, `Payment` draws a row, and `PaymentActions` adds the buttons
 * that fit the status. All three decisions run through `decide`, which sends the request first and
 * then refreshes the shared queries, so the rows change through the reloaded data and not through
 * local state.
 */
import { formatDateTime } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { isFromClosedDrawer, type ListedPayment } from '../../../domain/purchasing/payments.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, ConfirmDialog, cx, EmojiText, ErrorLine, look, NotLoaded, useAct } from '../../ui/index.ts';
import { decidePurchaseOrderPayment, deletePurchaseOrderPayment, usePurchaseOrderPayments } from '../api.ts';
import { useOpenDialog } from '../dialogs.ts';

/**
 * The labels by payment method. A row whose method has no entry here gets the e-wallet label.
 */
const sources = { cash: '💵 Cash', ewallet: '📱 E-Wallet', fund: '🏦 Store Fund' };

/** Runs a decision about a payment, then refreshes orders, payments, registers and the store fund. */
async function decide(decision: () => Promise<unknown>) {
  // The order matters: a refresh before the answer could load the old state. If the decision
  // fails, the refresh is skipped and the error goes on to the button or dialog that called.
  await decision();
  await refresh('purchaseOrders', 'poPayments', 'cashFund', 'fund');
}

/** The payments for an order, the newest first. */
export function PoPaymentHistory({ poId }: { poId: number }) {
  const { data: payments, error, refetch } = usePurchaseOrderPayments(poId);
  // Data is checked before the error, so payments that are already loaded stay visible if a later
  // reload fails. The loading text needs both to be missing.
  return (
    <div className="min-w-0 flex-1 text-sm">
      {payments ? (
        payments.length === 0 ? (
          <p className="text-ink-3">No payments yet.</p>
        ) : (
          <>
            <h4 className="mb-1 font-semibold">Payment History — {countOf(payments.length, 'payment')}</h4>
            <ul>
              {payments.map((payment) => (
                <Payment key={payment.id} payment={payment} />
              ))}
            </ul>
          </>
        )
      ) : error ? (
        <NotLoaded line title="Couldn't load the payments." error={error} again={refetch} />
      ) : (
        <p className="late text-ink-3">Loading payment history…</p>
      )}
    </div>
  );
}

function Payment({ payment }: { payment: ListedPayment }) {
  const { may } = useAuth();
  const { paidAt, paidByName, status, approvedByName, approvedAt, method, amount, note } = payment;
  // A pending payment shows the amber badge instead of an approver. One that is not pending names
  // its approver if there is one, and otherwise shows neither.
  const isPending = status === 'pending';
  // The actions have the status as key, so they are mounted anew when a payment is approved. An
  // error from an earlier attempt does not stay beside the new "Void" button.
  return (
    <li className="flex flex-wrap items-center gap-x-4 border-b border-line py-1 last:border-0">
      <span className="money w-44 text-ink-2 phone:w-auto phone:text-xs">{formatDateTime(paidAt)}</span>
      <span className="phone:order-1 phone:w-full">
        {paidByName ?? '—'}{' '}
        {isPending ? (
          <span className={cx(look.badge, look.toneAmber, 'ml-1')}>
            <EmojiText>⏳ Pending approval</EmojiText>
          </span>
        ) : (
          approvedByName && (
            <span
              className="ml-1 text-xs text-good"
              title={approvedAt ? `Approved ${formatDateTime(approvedAt)}` : undefined}
            >
              ✓ by {approvedByName}
            </span>
          )
        )}
      </span>
      <span className="ml-auto text-ink-2 phone:text-xs">
        <EmojiText>{sources[method] ?? sources.ewallet}</EmojiText>
      </span>
      <span className={cx('money min-w-20 text-right font-medium', isPending ? 'text-amber' : 'text-good')}>
        {formatMoney(amount)}
      </span>
      <span
        className="w-28 truncate text-ink-2 phone:order-1 phone:flex-1 phone:whitespace-normal"
        title={note ?? undefined}
      >
        {note}
      </span>
      {may('manageBuying') && <PaymentActions key={status} payment={payment} />}
    </li>
  );
}

/**
 * A pending payment can be approved or rejected, any other can be voided. Approving runs at once,
 * with its progress and error in the row. Rejecting and voiding ask first in a dialog.
 */
function PaymentActions({ payment }: { payment: ListedPayment }) {
  const { id, poId, status, method, amount, isFromOpenRegister } = payment;
  const open = useOpenDialog();
  const { isBusy, error, act } = useAct();
  const isPending = status === 'pending';

  // A function of `close`, not an element: `open` gets it when the button is pressed and supplies
  // the way to close the dialog. The text says where the returned money belongs. If the register
  // that paid is still open, that is its drawer for cash, or else the e-wallet account; if it is
  // closed, the money goes to the owner.
  const reject = (close: () => void) => (
    <ConfirmDialog
      title="Reject this payment proposal?"
      act="Reject"
      onConfirm={() => decide(() => decidePurchaseOrderPayment(poId, id, 'reject'))}
      onClose={close}
    >
      {`The cashier must get ${formatMoney(amount)} back from the supplier. `}
      {isFromOpenRegister
        ? `It must go back into the ${method === 'cash' ? 'drawer' : 'e-wallet account'}.`
        : "The cashier's register is closed, so the money goes to the owner, not into a drawer."}
    </ConfirmDialog>
  );
  // Both texts lead to the same request. Just the explanation depends on whether the drawer that
  // paid is closed, since then no open drawer gets the amount back.
  const voidPayment = (close: () => void) => (
    <ConfirmDialog
      title={`Void this payment of ${formatMoney(amount)}?`}
      act="Void Payment"
      cancel="Keep It"
      onConfirm={() => decide(() => deletePurchaseOrderPayment(poId, id))}
      onClose={close}
    >
      {isFromClosedDrawer(payment)
        ? 'The register that paid is closed, so no open drawer changes. If the supplier did receive part of the money, press Pay and record that part from the Store Fund.'
        : 'The cash adjustment will be reversed.'}
    </ConfirmDialog>
  );
  return (
    <>
      <span className="flex justify-end gap-1 wide:min-w-38 phone:order-1">
        {isPending && (
          <Button
            kind="soft"
            size="row"
            busy={isBusy && 'Approving…'}
            onClick={() => act(() => decide(() => decidePurchaseOrderPayment(poId, id, 'approve')))}
          >
            Approve
          </Button>
        )}
        <Button kind="dangerQuiet" size="row" onClick={() => open(isPending ? reject : voidPayment)}>
          {isPending ? 'Reject' : 'Void'}
        </Button>
      </span>
      {error && <ErrorLine className="order-last w-full">{error}</ErrorLine>}
    </>
  );
}
