import { useState } from 'react';
import { formatMoney } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import type { PurchaseOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import { useRecording } from '../../shell/recording.ts';
import { useSettings } from '../../store/api.ts';
import { DialogMessage, Field, FormDialog, Input, MoneyField, Select } from '../../ui/index.ts';
import { createPayableExpense, updatePayableExpense } from '../api.ts';

/** A bill that brings no goods: written down now, paid later and in portions. */
export function PayableExpenseDialog({ expense, onClose }: { expense?: PurchaseOrder; onClose: () => void }) {
  const { data: settings } = useSettings();
  const [amountText, setAmountText] = useState(expense ? String(expense.totalCost) : '');
  const [category, setCategory] = useState(expense?.expenseCategory ?? '');
  const [payee, setPayee] = useState(expense?.supplier ?? '');
  const [note, setNote] = useState(expense?.notes ?? '');
  const { record, isOpen } = useRecording('purchaseOrders');
  const amount = readNumber(amountText) ?? 0;
  const form = { amount, category: category.trim(), payee: payee.trim() || undefined, note: note.trim() || undefined };
  return (
    <FormDialog
      title={expense ? 'Edit Payable Expense' : 'Payable Expense'}
      act={`${expense ? 'Save Changes' : 'Create Payable Expense'} − ${formatMoney(amount)}`}
      size="large"
      obstacle={(!(amount > 0) && 'Type the amount.') || (!form.category && 'Pick a category.')}
      byEnter
      save={() =>
        record((syncId) =>
          expense ? updatePayableExpense(expense.id, form) : createPayableExpense({ ...form, syncId }),
        )
      }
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
      <fieldset disabled={isOpen} className="space-y-4">
        <Field required label="Amount">
          <MoneyField large autoFocus value={amountText} onChange={setAmountText} />
        </Field>
        <Field required label="Category">
          <ExpenseCategory categories={settings?.expenseCategories} value={category} onChange={setCategory} />
        </Field>
        <Field label="Paid to" beside="(optional)">
          <Input placeholder="e.g. Meralco, landlord, hardware store" value={payee} onChange={setPayee} />
        </Field>
        <Field label="Note" beside="(optional)">
          <Input placeholder="e.g. June electricity bill" value={note} onChange={setNote} />
        </Field>
      </fieldset>
    </FormDialog>
  );
}

/** Of the settings; what an expense has stays to choose, even if it is no longer among them. */
export function ExpenseCategory({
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
