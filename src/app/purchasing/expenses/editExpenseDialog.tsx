/*
 * Shows the form that corrects the amount, category, invoice number, recipient and note of an
 * expense from a register. `fieldsOf` fills the draft with strings, and `formOf` trims and
 * converts them for both the checks and the request. Saving sends the draft's changes for the
 * expense found by its fund and time, then refreshes the expenses.
 */
import { formatDateTime } from '../../../domain/dates.ts';
import { currencySymbol } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import type { RegisterExpenseRow } from '../../../domain/register/register.ts';
import { updateCashFundAdjustment } from '../../register/api.ts';
import { refresh } from '../../shell/queries.ts';
import { useSettings } from '../../store/api.ts';
import { Field, FormDialog, Input, MoneyField, useDraft } from '../../ui/index.ts';
import { ExpenseCategorySelect } from './payableExpenseDialog.tsx';

/** Corrects an expense that a cashier has recorded. */
export function EditExpenseDialog({ expense, onClose }: { expense: RegisterExpenseRow; onClose: () => void }) {
  // Until the settings have loaded, the category select falls back to its default list. It adds
  // the current category to that list, so the value stays visible.
  const { data: settings } = useSettings();
  const draft = useDraft(fieldsOf(expense));
  const { amount, category, salesInvoiceNumber, recipient, note } = draft.values;
  const form = formOf(draft.values);
  return (
    <FormDialog
      title="Edit Expense"
      note={[
        'Correct the details of this recorded expense.',
        expense.cashierName && `by ${expense.cashierName}`,
        formatDateTime(expense.time),
      ]
        .filter(Boolean)
        .join(' · ')}
      act="Save"
      obstacle={
        (!form.category && 'Category cannot be empty.') ||
        (!(form.amount > 0) && 'Enter the amount.') ||
        (!form.salesInvoiceNumber && 'Sales Invoice Number cannot be empty. Use 0 for non-invoiced goods.')
      }
      byEnter
      save={async () => {
        // The fund id and the time together say which expense is meant, which is why the time is
        // shown in the note but can't be edited. If this call throws, the refresh below is
        // skipped.
        await updateCashFundAdjustment(expense.fundId, expense.time, draft.changesOf(formOf));
        await refresh('expenses');
      }}
      onClose={onClose}
    >
      <div className="space-y-4">
        <Field required label="Category">
          <ExpenseCategorySelect
            categories={settings?.expenseCategories}
            value={category}
            onChange={(category) => draft.set({ category })}
          />
        </Field>
        <Field required label={`Amount (${currencySymbol()})`}>
          <MoneyField value={amount} onChange={(amount) => draft.set({ amount })} />
        </Field>
        <Field required label="Sales Invoice #" hint="Enter 0 if the supplier did not issue one.">
          <Input
            maxLength={50}
            placeholder="e.g. SI-12345 — or 0 if none"
            value={salesInvoiceNumber}
            onChange={(salesInvoiceNumber) => draft.set({ salesInvoiceNumber })}
          />
        </Field>
        <Field label="Paid To (optional)">
          <Input
            maxLength={80}
            placeholder="e.g. Meralco, palengke vendor…"
            value={recipient}
            onChange={(recipient) => draft.set({ recipient })}
          />
        </Field>
        <Field label="Note (optional)">
          <Input placeholder="e.g. 1 sack rice" value={note} onChange={(note) => draft.set({ note })} />
        </Field>
      </div>
    </FormDialog>
  );
}

/**
 * An amount of 0 becomes an empty field, because `||` replaces it where `??` would not.
 * "Uncategorised" also becomes empty, so the user has to pick a real category before even a small
 * correction can be saved. The same goes for a missing invoice number, which has to be filled in,
 * if only with 0.
 */
const fieldsOf = ({ amount, category, salesInvoiceNumber, recipient, note }: RegisterExpenseRow) => ({
  amount: String(amount || ''),
  category: category === 'Uncategorised' ? '' : category,
  salesInvoiceNumber: salesInvoiceNumber ?? '',
  recipient: recipient ?? '',
  note: note ?? '',
});

/**
 * The invoice number stays text. This lets "0" pass the required check, since a non-empty string
 * is truthy, while a blank one is refused. A cleared recipient or note is an empty string here,
 * not `null`.
 */
const formOf = ({ amount, category, salesInvoiceNumber, recipient, note }: ReturnType<typeof fieldsOf>) => ({
  amount: readNumber(amount) ?? 0,
  category: category.trim(),
  salesInvoiceNumber: salesInvoiceNumber.trim(),
  recipient: recipient.trim(),
  note: note.trim(),
});
