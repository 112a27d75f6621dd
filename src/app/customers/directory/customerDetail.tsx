/*
 * Shows one customer with balance and credit history, and offers to record a payment, edit or
 * delete. CustomerDetail keeps which dialog is open and the payment recorded last; the customer
 * itself comes from the parent. What is offered depends on the balance, the user's permission and
 * the state of the register. After a payment, the question about the receipt follows once the
 * payment dialog has closed.
 */
import { useState } from 'react';
import { balanceText, type Customer, type CustomerStatementEntry } from '../../../domain/customers/customers.ts';
import { calendarAt } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { LEDGERS_PENDING, useLedgersPending } from '../../register/firstSync.ts';
import { useRegisterGate } from '../../register/gate.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, ConfirmDialog, CopyButton, cx, look } from '../../ui/index.ts';
import { deleteCustomer } from '../api.ts';
import { TierBadge } from '../tierBadge.tsx';
import { CreditHistory } from './creditHistory.tsx';
import { CustomerFormDialog } from './customerFormDialog.tsx';
import { PaymentDialog, ReceiptQuestion } from './paymentDialog.tsx';

/** The details of a customer: contact, balance and credit history. */
export function CustomerDetail({ customer, onDeleted }: { customer: Customer; onDeleted: () => void }) {
  // A positive balance is a debt, shown large and red and with the payment button. A negative one
  // is credit in the customer's favour and brings the hint on how it is used up. Zero is the one
  // balance at which Delete is offered.
  const { id, name, balance, creditLimit, notes } = customer;
  // Edit and Delete need this permission; recording a payment is not tied to it here, but to the
  // register.
  const { may } = useAuth();
  // blockReason is used without a final full stop, which the button adds. It holds back payments
  // but not editing or deleting.
  const { canTransact, blockReason } = useRegisterGate();
  // One state for the three dialogs, so that two of them cannot be open at once.
  const [dialog, setDialog] = useState<'payment' | 'edit' | 'delete'>();
  // Kept apart from `dialog` because it must outlast the payment dialog. PaymentDialog sets it
  // through onRecorded, and ReceiptQuestion waits until `dialog` is empty, so the two do not
  // overlap. Closing the question clears it.
  const [payment, setPayment] = useState<CustomerStatementEntry>();
  // Until the ledgers are loaded, a customer with debts may seem to owe nothing.
  const isPending = useLedgersPending();
  // Leaves `payment` alone; clearing it here would suppress the question about the receipt.
  const close = () => setDialog(undefined);
  return (
    <>
      <div className="@container p-4 phone:p-3">
        <div className="flex gap-6 @max-md:flex-col @max-md:gap-3">
          <Person {...customer} />
          <div className="shrink-0 text-right @max-md:flex @max-md:flex-wrap @max-md:items-baseline @max-md:justify-between @max-md:border-t @max-md:border-line @max-md:pt-3">
            <div className="font-medium text-ink-2">Outstanding</div>
            <div
              className={cx('money font-semibold', balance < 0 ? 'text-lg' : 'text-3xl', balance > 0 && 'text-danger')}
            >
              {balanceText(balance)}
            </div>
            {balance < 0 && (
              <p className={cx(look.hint, 'max-w-72 @max-md:max-w-none @max-md:text-left')}>
                It is deducted from the next purchase on credit. To pay it back now, sell items worth at least this
                amount on credit, then refund that sale.
              </p>
            )}
            {creditLimit !== null && (
              <div className="money text-ink-2 @max-md:w-full">Limit: {formatMoney(creditLimit)}</div>
            )}
          </div>
        </div>
      </div>
      {notes && (
        <p className={cx(look.notice, 'mx-4 mb-4 bg-surface-2 whitespace-pre-line text-ink-2 phone:mx-3 phone:mb-3')}>
          {notes}
        </p>
      )}
      <div className="flex gap-2 px-4 pb-4 phone:px-3 phone:pb-3">
        {balance > 0 && (
          <Button
            kind="main"
            className="phone:flex-1"
            obstacle={!canTransact && `${blockReason}.`}
            onClick={() => setDialog('payment')}
          >
            Record Payment
          </Button>
        )}
        {may('supervise') && <Button onClick={() => setDialog('edit')}>Edit</Button>}
        {may('supervise') && balance === 0 && (
          <Button kind="dangerQuiet" obstacle={isPending && LEDGERS_PENDING} onClick={() => setDialog('delete')}>
            Delete
          </Button>
        )}
      </div>
      <CreditHistory customer={customer} />
      {dialog === 'payment' && <PaymentDialog customer={customer} onRecorded={setPayment} onClose={close} />}
      {payment && !dialog && (
        <ReceiptQuestion customer={customer} payment={payment} onClose={() => setPayment(undefined)} />
      )}
      {dialog === 'edit' && <CustomerFormDialog customer={customer} onClose={close} />}
      {dialog === 'delete' && (
        <ConfirmDialog
          title={`Delete customer "${name}"?`}
          act="Delete"
          doing="Deleting…"
          onConfirm={async () => {
            // If this fails, the two steps below do not run, and the customer stays on the screen.
            await deleteCustomer(id);
            // Tells the parent before the list is read again, so that it can let go of this
            // customer before the new list arrives without them.
            onDeleted();
            await refresh('customers');
          }}
          onClose={close}
        >
          This cannot be undone.
        </ConfirmDialog>
      )}
    </>
  );
}

/**
 * Optional facts are left out instead of shown blank, and the 'bronze' tier gets no badge. The
 * lifetime points appear if they exceed the current ones: 120 of 300 shows both numbers, 120 of
 * 120 shows one. With no current points, the whole line is missing.
 */
function Person({
  name,
  phone,
  email,
  address,
  birthday,
  referralCode,
  loyaltyTier,
  loyaltyPointsBalance: points,
  loyaltyLifetimePoints: lifetime,
}: Customer) {
  // The birthday is text in the form MM-DD, and the calendar counts months from 0. In September,
  // "09-15" gives 9, which equals 8 + 1. Without a birthday, Number(undefined) is NaN, which
  // equals nothing, so no case for it is needed.
  const isBirthMonth = Number(birthday?.slice(0, 2)) === calendarAt().month + 1;
  return (
    <div className="min-w-0 flex-1 space-y-1">
      <h2 className="text-lg font-semibold wrap-anywhere">
        {name} {loyaltyTier !== 'bronze' && <TierBadge tier={loyaltyTier} className="align-middle" />}
      </h2>
      <div className="money flex flex-wrap gap-x-4 text-ink-2">
        <span>{phone}</span>
        {email && <span>{email}</span>}
      </div>
      {points > 0 && (
        <div className="text-ink-2">
          <b className="money font-semibold text-ink">{points.toLocaleString('en-PH')}</b> loyalty points
          {lifetime > points && ` · ${lifetime.toLocaleString('en-PH')} lifetime`}
        </div>
      )}
      <div className="flex flex-wrap items-center gap-x-4 text-ink-2">
        {referralCode && (
          <span className="flex items-center gap-1.5">
            Referral code: <b className="font-mono text-sm font-medium text-ink">{referralCode}</b>
            <CopyButton text={referralCode} what="referral code" />
          </span>
        )}
        {birthday && (
          <span className={cx('money', isBirthMonth && 'rounded-sm bg-amber-soft px-1.5 font-medium text-amber')}>
            Birthday: {birthday}
            {isBirthMonth && ' · this month!'}
          </span>
        )}
      </div>
      {address && (
        <div className="text-ink-2">
          Address: <span className="text-ink">{address}</span>
        </div>
      )}
    </div>
  );
}
