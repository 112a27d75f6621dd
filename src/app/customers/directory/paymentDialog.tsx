/*
 * Holds the two steps of taking a payment: the form that records it and the question about a
 * receipt afterwards. The form sends the payment through record, which supplies the sync id, and
 * hands the stored entry to onRecorded. The question prints from such an entry, but takes the new
 * balance from the customer it is given. That customer must therefore already include the payment,
 * or the receipt shows the old debt.
 */
import { useState } from 'react';
import { balanceText, type Customer, type CustomerStatementEntry } from '../../../domain/customers/customers.ts';
import { formatPrintedDateTime } from '../../../domain/dates.ts';
import { formatMoney, SMALLEST_COIN, toCentavos } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import { printUtangPaymentReceipt } from '../../print/creditPaymentReceipt.ts';
import { isRefusal } from '../../shell/api.ts';
import { useRecording } from '../../shell/recording.ts';
import { useSettings, useUsers } from '../../store/api.ts';
import {
  Amount,
  ConfirmDialog,
  cx,
  Field,
  FormDialog,
  Input,
  MoneyField,
  PasswordInput,
  Select,
} from '../../ui/index.ts';
import { recordCustomerPayment } from '../api.ts';

/**
 * The first value is also the one the form starts with, so keep the two in step.
 */
const PROVIDERS = [
  { value: 'gcash', label: 'GCash' },
  { value: 'paymaya', label: 'PayMaya' },
  { value: 'grabpay', label: 'GrabPay' },
  { value: 'other', label: 'Other' },
];

/** The dialog that records a payment of a customer's debt. */
export function PaymentDialog({
  customer,
  onRecorded,
  onClose,
}: {
  customer: Customer;
  onRecorded: (payment: CustomerStatementEntry) => void;
  onClose: () => void;
}) {
  const { id, name, balance } = customer;
  // Keep the balance from before the payment, because the new one may already include it.
  const [owedBefore, setOwedBefore] = useState<number>();
  // Uses ?? so that a kept balance of 0 still counts as kept.
  const owed = owedBefore ?? balance;
  // While mayBeStored is set, all fields are disabled, so a payment that may already exist can't
  // be altered before another attempt.
  const { record, mayBeStored } = useRecording('customers');
  // Stays undefined until somebody types, so the field follows the debt: 150.5 is offered as
  // "150.50". An empty string counts as typed and doesn't bring the offer back.
  const [amount = owed.toFixed(2), setAmount] = useState<string>();
  const [method, setMethod] = useState<'cash' | 'ewallet'>('cash');
  const [provider, setProvider] = useState('gcash');
  const [reference, setReference] = useState('');
  // Kept as text, as the options of the select are. The empty value means that nobody is chosen,
  // and save converts the id to a number.
  const [cashierId, setCashierId] = useState('');
  const [password, setPassword] = useState('');
  const [note, setNote] = useState('');
  const { data: users = [] } = useUsers();
  // An amount that can't be read counts as 0, so the preview then shows the whole debt as left.
  const paid = readNumber(amount) ?? 0;
  // Subtracting in centavos avoids fractions such as 0.3 - 0.1 = 0.19999999999999998. A negative
  // result is an overpayment: 500 owed and 600 paid gives (50000 - 60000) / 100 = -100, which
  // brings up the warning.
  const left = (toCentavos(owed) - toCentavos(paid)) / 100;

  async function save() {
    // Provider and reference stay in the state after a switch back to cash, so they are dropped
    // here rather than sent with a cash payment.
    const isWallet = method === 'ewallet';
    const payment = {
      amount: paid,
      paymentMethod: method,
      ewalletProvider: isWallet ? provider : null,
      ewalletRef: isWallet ? reference.trim() || null : null,
      note: note.trim() || null,
      acceptedByCashierId: Number(cashierId),
      cashierPassword: password,
    };
    // Must happen before the request. With 500 owed and 200 paid, the customer's balance may
    // change to 300 while the dialog is still open, and the preview would then subtract the 200
    // again and show 100.
    setOwedBefore(owed);
    try {
      await record(async (syncId) => onRecorded(await recordCustomerPayment(id, { syncId, ...payment })));
    } catch (error) {
      // A refused payment wasn't stored, so the dialog follows the current balance again. After
      // other failures the payment may have been stored, so the earlier balance stays.
      if (isRefusal(error)) setOwedBefore(undefined);
      // Passed on because save would otherwise end as if the payment had been recorded.
      throw error;
    }
  }

  return (
    <FormDialog
      title="Record Payment"
      note={`From ${name} — Outstanding: ${formatMoney(owed)}`}
      act="Record Payment"
      size="large"
      obstacle={
        cashierId && password ? undefined : 'Choose the cashier who accepts the payment, and enter their password.'
      }
      byEnter
      result={
        <>
          <div className="flex items-baseline gap-3 text-ink-2">
            After this payment
            <Amount className={cx('text-lg font-semibold', left > 0 ? 'text-danger' : 'text-ink')}>
              {balanceText(left)}
            </Amount>
          </div>
          {-left >= SMALLEST_COIN && (
            <p className="text-sm font-medium text-danger">
              {[
                `${formatMoney(-left)} more than the customer owes.`,
                method === 'cash' && owed > 0 && `If you give it back as change, enter ${formatMoney(owed)}.`,
              ]
                .filter(Boolean)
                .join(' ')}
            </p>
          )}
        </>
      }
      save={save}
      onClose={onClose}
    >
      <fieldset disabled={mayBeStored} className="space-y-4">
        <Field label="Amount" required>
          <MoneyField large value={amount} onChange={setAmount} />
        </Field>
        <div className="grid grid-cols-2 gap-3">
          <Field label="Payment Method" className="col-span-full">
            <Select
              value={method}
              onChange={setMethod}
              options={[
                { value: 'cash', label: 'Cash' },
                { value: 'ewallet', label: 'E-Wallet' },
              ]}
            />
          </Field>
          {method === 'ewallet' && (
            <>
              <Field label="Provider">
                <Select value={provider} onChange={setProvider} options={PROVIDERS} />
              </Field>
              <Field label="Reference #">
                <Input placeholder="Transaction ID" className="money" value={reference} onChange={setReference} />
              </Field>
            </>
          )}
        </div>
        <div className="grid grid-cols-2 gap-3 phone:grid-cols-1">
          <Field label="Cashier Accepting" required>
            <Select
              value={cashierId}
              onChange={setCashierId}
              options={[
                { value: '', label: '— Select cashier —' },
                ...users
                  .filter(({ active }) => active)
                  .map((user) => ({
                    value: String(user.id),
                    label: `${user.fullName || user.username} (${user.role})`,
                  })),
              ]}
            />
          </Field>
          <Field label="Cashier Password" required>
            <PasswordInput hiddenFromBrowser value={password} onChange={setPassword} />
          </Field>
        </div>
        <Field label="Note (optional)">
          <Input value={note} onChange={setNote} />
        </Field>
      </fieldset>
    </FormDialog>
  );
}

/** Asks after a recorded payment whether to print a receipt. */
export function ReceiptQuestion({
  customer,
  payment: entry,
  onClose,
}: {
  customer: Customer;
  payment: CustomerStatementEntry;
  onClose: () => void;
}) {
  const { data: settings } = useSettings();
  // Works even before the settings have loaded, with a general store name and no TIN. Any payment
  // method other than 'ewallet' is printed as cash.
  function print() {
    printUtangPaymentReceipt({
      storeName: settings?.storeName ?? 'Orvek POS',
      storeTin: settings?.storeTin || undefined,
      dateStr: formatPrintedDateTime(entry.createdAt),
      customerName: customer.name,
      customerPhone: customer.phone,
      amount: entry.amount,
      paymentMethod: entry.paymentMethod === 'ewallet' ? 'ewallet' : 'cash',
      ewalletProvider: entry.ewalletProvider,
      ewalletRef: entry.ewalletRef,
      cashierName: entry.cashierName ?? '',
      note: entry.note,
      newBalance: customer.balance,
    });
  }
  return (
    <ConfirmDialog
      harmless
      title={`Payment of ${formatMoney(entry.amount)} recorded. Print receipt?`}
      act="Print Receipt"
      cancel="No Receipt"
      onConfirm={print}
      onClose={onClose}
    />
  );
}
