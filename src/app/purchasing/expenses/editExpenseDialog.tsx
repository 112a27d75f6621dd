import { useState } from 'react';
import { formatDateTime } from '../../../domain/dates.ts';
import { currencySymbol } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import type { RegisterExpenseRow } from '../../../domain/register/register.ts';
import { updateCashFundAdjustment } from '../../register/api.ts';
import { refresh } from '../../shell/queries.ts';
import { useSettings } from '../../store/api.ts';
import { Field, FormDialog, Input, MoneyField } from '../../ui/index.ts';
import { ExpenseCategory } from './payableExpenseDialog.tsx';

/** Corrects what a cashier has written down. */
export function EditExpenseDialog({ expense, onClose }: { expense: RegisterExpenseRow; onClose: () => void }) {
  const { data: settings } = useSettings();
  const [amountText, setAmountText] = useState(String(expense.amount || ''));
  const [category, setCategory] = useState(expense.category === 'Uncategorised' ? '' : expense.category);
  const [salesInvoiceNumber, setInvoice] = useState(expense.salesInvoiceNumber ?? '');
  const [recipient, setRecipient] = useState(expense.recipient ?? '');
  const [note, setNote] = useState(expense.note ?? '');
  const amount = readNumber(amountText) ?? 0;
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
      obstacle={!(amount > 0) && 'Type the amount.'}
      byEnter
      save={async () => {
        await updateCashFundAdjustment(expense.fundId, expense.time, {
          amount,
          category: category.trim(),
          salesInvoiceNumber: salesInvoiceNumber.trim(),
          recipient: recipient.trim(),
          note: note.trim(),
        });
        await refresh('expenses');
      }}
      onClose={onClose}
    >
      <div className="space-y-4">
        <Field required label="Category">
          <ExpenseCategory categories={settings?.expenseCategories} value={category} onChange={setCategory} />
        </Field>
        <Field required label={`Amount (${currencySymbol()})`}>
          <MoneyField value={amountText} onChange={setAmountText} />
        </Field>
        <Field required label="Sales Invoice #" hint="Enter 0 if the supplier did not issue one.">
          <Input
            maxLength={50}
            placeholder="e.g. SI-12345 — or 0 if none"
            value={salesInvoiceNumber}
            onChange={setInvoice}
          />
        </Field>
        <Field label="Paid To" beside="(optional)">
          <Input
            maxLength={80}
            placeholder="e.g. Meralco, palengke vendor…"
            value={recipient}
            onChange={setRecipient}
          />
        </Field>
        <Field label="Note" beside="(optional)">
          <Input placeholder="e.g. 1 sack rice" value={note} onChange={setNote} />
        </Field>
      </div>
    </FormDialog>
  );
}
