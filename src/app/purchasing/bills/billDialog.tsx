import { useState } from 'react';
import { readNumber } from '../../../domain/numbers.ts';
import type { RecurringBill } from '../../../domain/purchasing/recurringBills.ts';
import { useRecording } from '../../shell/recording.ts';
import { useBranches } from '../../store/api.ts';
import { Field, FormDialog, Input, MoneyField, NumberField, Select } from '../../ui/index.ts';
import { createRecurringBill, updateRecurringBill } from '../api.ts';

/** Adds a bill of every month, or changes the one that is given. */
export function BillDialog({ bill, onClose }: { bill?: RecurringBill; onClose: () => void }) {
  const { data: branches = [] } = useBranches();
  const [name, setName] = useState(bill?.name ?? '');
  const [category, setCategory] = useState(bill?.category ?? '');
  const [amountText, setAmountText] = useState(bill ? String(bill.amount) : '');
  const [day, setDay] = useState(String(bill?.dayOfMonth ?? 1));
  const [branchId, setBranchId] = useState(String(bill?.branchId ?? ''));
  const [notes, setNotes] = useState(bill?.notes ?? '');
  const { record, isOpen } = useRecording('recurringBills');
  const form = {
    name: name.trim(),
    category: category.trim(),
    amount: readNumber(amountText) ?? 0,
    dayOfMonth: readNumber(day) ?? 0,
    branchId: branchId ? Number(branchId) : null,
    notes: notes.trim() || null,
  };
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
        record((syncId) => (bill ? updateRecurringBill(bill.id, form) : createRecurringBill({ ...form, syncId })))
      }
      onClose={onClose}
    >
      <fieldset disabled={isOpen} className="space-y-4">
        <Field required label="Name">
          <Input autoFocus placeholder="e.g. Store Rent" value={name} onChange={setName} />
        </Field>
        <Field required label="Category">
          <Input placeholder="e.g. Rent, Utilities" value={category} onChange={setCategory} />
        </Field>
        <div className="grid grid-cols-2 gap-3">
          <Field required label="Amount">
            <MoneyField value={amountText} onChange={setAmountText} />
          </Field>
          <Field required label="Day of month">
            <NumberField allowDecimal={false} value={day} onChange={setDay} />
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
              onChange={setBranchId}
            />
          </Field>
        )}
        <Field label="Notes (optional)">
          <Input placeholder="Any context for whoever pays this" value={notes} onChange={setNotes} />
        </Field>
      </fieldset>
    </FormDialog>
  );
}
