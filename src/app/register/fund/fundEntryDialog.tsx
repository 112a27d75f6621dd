import { useState } from 'react';
import { todayLocalDate } from '../../../domain/dates.ts';
import { currencySymbol } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import { FUND_CATEGORIES, type FundEntry, MANUAL_CATEGORIES } from '../../../domain/register/storeFund.ts';
import { useRecording } from '../../shell/recording.ts';
import { Field, FormDialog, Input, look, MobileDatePicker, MoneyField, Segments, Select } from '../../ui/index.ts';
import { createFundEntry } from '../api.ts';

/** Hints on how the books treat an entry of this category. */
const hints: Partial<Record<FundEntry['category'], string>> = {
  replenishment: 'If the money comes from a drawer, first record a Pay Out there, or the Books count it twice.',
  expense: "The Books don't count this. For a bill, use Purchases → + Payable Expense, and pay it from the Store Fund.",
};

/** The dialog for money that the owner puts into the store fund or takes out of it. */
export function FundEntryModal({ onClose }: { onClose: () => void }) {
  const [date, setDate] = useState(todayLocalDate);
  const [type, setType] = useState<FundEntry['type']>('in');
  const [category, setCategory] = useState<FundEntry['category']>('replenishment');
  const [description, setDescription] = useState('');
  const [typed, setTyped] = useState('');
  const { record, mayBeStored } = useRecording('fund');
  const amount = readNumber(typed) ?? 0;

  function chooseType(next: FundEntry['type']) {
    setType(next);
    setCategory(next === 'in' ? 'replenishment' : 'expense');
  }

  return (
    <FormDialog
      title="Add Fund Entry"
      act="Save Entry"
      size="large"
      obstacle={(!date && 'Choose the date.') || (!(amount > 0) && 'Enter the amount.')}
      byEnter
      save={() =>
        record((syncId) =>
          createFundEntry({ syncId, date, type, category, description: description.trim() || undefined, amount }),
        )
      }
      onClose={onClose}
    >
      <fieldset disabled={mayBeStored} className="space-y-4">
        <div className="grid grid-cols-[10.5rem_1fr] gap-4 phone:grid-cols-1">
          <Field required label="Date">
            <MobileDatePicker value={date} onChange={setDate} />
          </Field>
          <div>
            <span className={look.label}>Type</span>
            <Segments
              label="Type"
              options={[
                { value: 'in', label: 'Cash IN +' },
                { value: 'out', label: 'Cash OUT −' },
              ]}
              chosen={type}
              onChange={chooseType}
            />
          </div>
        </div>
        <Field label="Category" hint={hints[category]}>
          <Select
            options={MANUAL_CATEGORIES[type].map((value) => ({ value, label: FUND_CATEGORIES[value] }))}
            value={category}
            onChange={setCategory}
          />
        </Field>
        <Field label="Description (optional)">
          <Input
            maxLength={200}
            placeholder="e.g. Owner top-up, Electricity bill"
            value={description}
            onChange={setDescription}
          />
        </Field>
        <Field required label={`Amount (${currencySymbol()})`}>
          <MoneyField large autoFocus value={typed} onChange={setTyped} />
        </Field>
      </fieldset>
    </FormDialog>
  );
}
