/*
 * Shows the form that adds a monthly bill or edits an existing one. `fieldsOf` turns the bill into
 * strings for the inputs, `useDraft` holds them while the user types, and `formOf` turns them back
 * into the values that are checked and sent. The checks look at the converted values, so a name of
 * only spaces counts as missing. A new bill is sent whole with a `syncId`, an edited one as the
 * changes that the draft reports.
 */
import { readNumber } from '../../../domain/numbers.ts';
import type { RecurringBill } from '../../../domain/purchasing/recurringBills.ts';
import { useRecording } from '../../shell/recording.ts';
import { useBranches } from '../../store/api.ts';
import { Field, FormDialog, Input, latestOf, MoneyField, NumberField, Select, useDraft } from '../../ui/index.ts';
import { createRecurringBill, updateRecurringBill, useRecurringBills } from '../api.ts';

/** Adds a monthly bill, or changes the given one. */
export function RecurringBillDialog({ bill, onClose }: { bill?: RecurringBill; onClose: () => void }) {
  // The branch field appears only with more than one branch. Without it, the draft keeps the
  // branch it started with, which for a new bill is all branches.
  const { data: branches = [] } = useBranches();
  const { data: bills } = useRecurringBills();
  // The `bill` prop is fixed when the dialog is opened, so the list from the query is what can
  // bring newer values of the same bill.
  const draft = useDraft(fieldsOf(latestOf(bill, bills)));
  const { name, category, amount, dayOfMonth, branchId, notes } = draft.values;
  // While `mayBeStored` is true the whole fieldset is disabled, so the values can't drift away
  // from what was already sent.
  const { record, mayBeStored } = useRecording('recurringBills');
  const form = formOf(draft.values);
  // An empty day is read as 0, so it fails here just as 32 does.
  const isDay = form.dayOfMonth >= 1 && form.dayOfMonth <= 31;
  return (
    <FormDialog
      title={bill ? 'Edit Recurring Bill' : 'Add Recurring Bill'}
      act={bill ? 'Save Changes' : 'Add Bill'}
      obstacle={
        (!form.name && 'A name is required.') ||
        (!form.category && 'A category is required.') ||
        (!(form.amount > 0) && 'A positive amount is required.') ||
        (!isDay && 'Day of month must be between 1 and 31.')
      }
      byEnter
      save={() =>
        record((syncId) =>
          bill ? updateRecurringBill(bill.id, draft.changesOf(formOf)) : createRecurringBill({ ...form, syncId }),
        )
      }
      onClose={onClose}
    >
      <fieldset disabled={mayBeStored} className="space-y-4">
        <Field required label="Name">
          <Input autoFocus placeholder="e.g. Store Rent" value={name} onChange={(name) => draft.set({ name })} />
        </Field>
        <Field required label="Category">
          <Input placeholder="e.g. Rent, Utilities" value={category} onChange={(category) => draft.set({ category })} />
        </Field>
        <div className="grid grid-cols-2 gap-3">
          <Field required label="Amount">
            <MoneyField value={amount} onChange={(amount) => draft.set({ amount })} />
          </Field>
          <Field required label="Day of month">
            <NumberField allowDecimal={false} value={dayOfMonth} onChange={(dayOfMonth) => draft.set({ dayOfMonth })} />
          </Field>
        </div>
        {branches.length > 1 && (
          <Field label="Branch">
            <Select
              options={[
                { value: '', label: 'All branches' },
                ...branches.map((branch) => ({ value: String(branch.id), label: branch.name })),
              ]}
              value={branchId}
              onChange={(branchId) => draft.set({ branchId })}
            />
          </Field>
        )}
        <Field label="Notes (optional)">
          <Input
            placeholder="Any context for whoever pays this"
            value={notes}
            onChange={(notes) => draft.set({ notes })}
          />
        </Field>
      </fieldset>
    </FormDialog>
  );
}

/**
 * A new bill starts on day 1 with an empty amount. A `null` branch becomes '', which is the value
 * of the "All branches" option.
 */
const fieldsOf = (bill?: RecurringBill) => ({
  name: bill?.name ?? '',
  category: bill?.category ?? '',
  amount: String(bill?.amount ?? ''),
  dayOfMonth: String(bill?.dayOfMonth ?? 1),
  branchId: String(bill?.branchId ?? ''),
  notes: bill?.notes ?? '',
});

/**
 * Reverses `fieldsOf`: branch '' becomes `null` and "3" becomes 3, and blank notes become `null`.
 * An amount that can't be read becomes 0, which the dialog then rejects as not positive.
 */
const formOf = ({ name, category, amount, dayOfMonth, branchId, notes }: ReturnType<typeof fieldsOf>) => ({
  name: name.trim(),
  category: category.trim(),
  amount: readNumber(amount) ?? 0,
  dayOfMonth: readNumber(dayOfMonth) ?? 0,
  branchId: branchId ? Number(branchId) : null,
  notes: notes.trim() || null,
});
