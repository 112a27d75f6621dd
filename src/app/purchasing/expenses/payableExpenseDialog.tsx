import { isThisMonth } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import { overpaidText } from '../../../domain/purchasing/orderState.ts';
import { isFromClosedDrawer } from '../../../domain/purchasing/payments.ts';
import type { PurchaseOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { useAuth } from '../../shell/auth.ts';
import { useRecording } from '../../shell/recording.ts';
import { useSettings } from '../../store/api.ts';
import { DialogMessage, Field, FormDialog, Input, MoneyField, Select, useDraft } from '../../ui/index.ts';
import {
  createPayableExpense,
  readPurchaseOrder,
  updatePayableExpense,
  usePurchaseOrder,
  usePurchaseOrderPayments,
} from '../api.ts';

/** Adds or edits a payable expense: a bill without goods, which is recorded now and paid later, also in parts. */
export function PayableExpenseDialog({ expense, onClose }: { expense?: PurchaseOrder; onClose: () => void }) {
  const { data: settings } = useSettings();
  const { data: latest = expense } = usePurchaseOrder(expense?.id);
  const draft = useDraft(fieldsOf(latest));
  const { record, mayBeStored } = useRecording('purchaseOrders');
  const { amount, category } = formOf(draft.values);
  const excess = latest && amount > 0 && overpaidText({ ...latest, totalCost: amount });

  async function send(syncId: string) {
    if (!expense) return createPayableExpense({ ...formOf(draft.values), syncId });
    // Read the expense again, because the route needs an amount and a category even if only the note has changed.
    return updatePayableExpense(expense.id, formOf(draft.over(fieldsOf(await readPurchaseOrder(expense.id)))));
  }

  return (
    <FormDialog
      title={expense ? 'Edit Payable Expense' : 'Payable Expense'}
      act={`${expense ? 'Save Changes' : 'Create Payable Expense'} − ${formatMoney(amount)}`}
      size="large"
      obstacle={(!(amount > 0) && 'Enter the amount.') || (!category && 'Pick a category.')}
      byEnter
      save={() => record(send)}
      onClose={onClose}
    >
      <DialogMessage className="mb-4 text-sm text-ink-2">
        {expense ? (
          'Correct the details of this expense. Recorded payments are preserved — the paid/partial status re-derives from the new amount.'
        ) : (
          <>
            Record an expense to be paid <b>later</b>. No cash is taken now. Cashiers can each pay a portion from their
            own register using the <b>Pay</b> button — combine cash across registers until it's fully paid.
          </>
        )}
      </DialogMessage>
      <fieldset disabled={mayBeStored} className="space-y-4">
        <Field
          required
          label="Amount"
          hint={
            excess && (
              <>
                {excess} <WayToPayLess billId={latest.id} />
              </>
            )
          }
        >
          <MoneyField large autoFocus value={draft.values.amount} onChange={(amount) => draft.set({ amount })} />
        </Field>
        <Field required label="Category">
          <ExpenseCategorySelect
            categories={settings?.expenseCategories}
            value={draft.values.category}
            onChange={(category) => draft.set({ category })}
          />
        </Field>
        <Field label="Paid to (optional)">
          <Input
            placeholder="e.g. Meralco, landlord, hardware store"
            value={draft.values.payee}
            onChange={(payee) => draft.set({ payee })}
          />
        </Field>
        <Field label="Note (optional)">
          <Input
            placeholder="e.g. June electricity bill"
            value={draft.values.note}
            onChange={(note) => draft.set({ note })}
          />
        </Field>
      </fieldset>
    </FormDialog>
  );
}

/**
 * Says how to correct an amount that is already recorded as paid. A voided payment disappears from the month in which
 * it was made, so the text warns if that month is over.
 */
function WayToPayLess({ billId }: { billId: number }) {
  const { may } = useAuth();
  const { data: payments = [] } = usePurchaseOrderPayments(billId);
  const undo = payments.some(({ status }) => status === 'pending') ? 'reject' : 'void';
  if (!may('manageBuying')) return `If less was paid, an admin or manager can ${undo} the payment.`;
  const isOfOtherMonth = payments.some(({ status, paidAt }) => status !== 'pending' && !isThisMonth(paidAt));
  const source = payments.some(isFromClosedDrawer) ? ', from the Store Fund if the register that paid is closed' : '';
  return `If less was paid, open the bill, ${undo} the payment and pay again${source}.${isOfOtherMonth ? ' The Books will then show the payment in this month.' : ''}`;
}

const fieldsOf = (expense?: PurchaseOrder) => ({
  amount: String(expense?.totalCost ?? ''),
  category: expense?.expenseCategory ?? '',
  payee: expense?.supplier ?? '',
  note: expense?.notes ?? '',
});

const formOf = ({ amount, category, payee, note }: ReturnType<typeof fieldsOf>) => ({
  amount: readNumber(amount) ?? 0,
  category: category.trim(),
  // A bill without a payee is named after its category. For an empty name, the route would keep the old one.
  payee: payee.trim() || category.trim(),
  note: note.trim(),
});

/**
 * Chooses one of the expense categories from the settings. The expense's own category can be chosen even if it is no
 * longer among them.
 */
export function ExpenseCategorySelect({
  categories = ['Other'],
  value,
  onChange,
}: {
  categories: string[] | undefined;
  value: string;
  onChange: (category: string) => void;
}) {
  const isOther = value !== '' && !categories.includes(value);
  return (
    <Select
      options={[{ value: '', label: 'Select category…' }, ...categories, ...(isOther ? [value] : [])]}
      value={value}
      onChange={onChange}
    />
  );
}
