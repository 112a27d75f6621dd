/*
 * Shows each person's leave balance in a table, and lets users who run payroll adjust a balance or
 * change how leave accrues. `BalancesCard` holds the state that opens the two forms: a flag for
 * the accrual rules and the chosen row for the adjustment. Each form saves through the API and
 * then refreshes the balances, because both kinds of change alter what the table shows. Fields
 * hold text while somebody types, and `readNumber` turns it into numbers for saving.
 */
import { Settings } from 'lucide-react';
import { useState } from 'react';
import { type LeaveBalance, MAX_LEAVE_NOTE } from '../../../domain/attendance/leave.ts';
import { countOf, readNumber } from '../../../domain/numbers.ts';
import type { PosSettings } from '../../../domain/store/settings.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { saveSettings, useSettings } from '../../store/api.ts';
import {
  actionsColumn,
  Button,
  Card,
  type Column,
  Empty,
  Field,
  FormDialog,
  InlineForm,
  Input,
  Loaded,
  NumberField,
  Table,
  useDraft,
} from '../../ui/index.ts';
import { adjustLeaveBalance, useAllLeaveBalances } from '../api.ts';

/** The remaining paid leave of active staff, in days. */
export function LeaveBalancesPanel() {
  const { may } = useAuth();
  // The card is a component of its own, so that the balances are requested only for users who may
  // see pay.
  return may('seePay') && <BalancesCard />;
}

const COLUMNS: readonly Column<LeaveBalance>[] = [
  { name: 'Staff', width: 'minmax(10rem, 2fr)', names: true, cell: nameOf },
  { name: 'Accrued', width: '6rem', number: true, phone: 'named', cell: ({ autoAccrued }) => autoAccrued },
  {
    name: 'Adj./Usage',
    width: '7rem',
    number: true,
    phone: 'named',
    // Only a positive total needs a sign added, because a negative one brings its own: 2 shows as
    // "+2", -1.5 as "-1.5" and 0 as "0".
    cell: ({ ledgerTotal }) => `${ledgerTotal > 0 ? '+' : ''}${ledgerTotal}`,
  },
  {
    name: 'Balance',
    width: '6rem',
    number: true,
    phone: 'amount',
    className: 'font-semibold',
    cell: ({ balance }) => balance,
  },
];

function nameOf({ userName, userId }: LeaveBalance): string {
  // An empty name falls back to the number as well, so the row and the label of its button always
  // have some text.
  return userName || `#${userId}`;
}

function BalancesCard() {
  const { may } = useAuth();
  const balances = useAllLeaveBalances();
  // Undefined until loaded. The form for the rules waits for it, because its draft starts from
  // these values.
  const { data: settings } = useSettings();
  const [showsRules, setShowsRules] = useState(false);
  // The row as it was when "Adjust" was pressed. The balance in the dialog doesn't follow later
  // refreshes of the table.
  const [adjusting, setAdjusting] = useState<LeaveBalance>();
  // Built here and not in `COLUMNS`, because its button needs `setAdjusting`. The table gets it
  // only for users who run payroll.
  const action = actionsColumn<LeaveBalance>({
    width: '7rem',
    phone: 'amount',
    cell: (balance) => (
      <Button kind="quiet" size="small" aria-label={`Adjust ${nameOf(balance)}`} onClick={() => setAdjusting(balance)}>
        Adjust
      </Button>
    ),
  });
  return (
    <Card
      title="Leave Balances"
      beside={
        may('runPayroll') && (
          <Button
            kind="quiet"
            size="icon"
            title="Accrual settings"
            aria-label="Accrual settings"
            aria-expanded={showsRules}
            onClick={() => setShowsRules(!showsRules)}
          >
            <Settings className="size-5" aria-hidden="true" />
          </Button>
        )
      }
    >
      {showsRules && settings && <AccrualRules settings={settings} onSaved={() => setShowsRules(false)} />}
      <Loaded query={balances} failed="Couldn't load the leave balances">
        {(balances) => (
          <Table
            label="Leave Balances"
            rows={balances}
            rowKey={({ userId }) => userId}
            columns={may('runPayroll') ? [...COLUMNS, action] : COLUMNS}
            empty={<Empty title="No staff balances to show." />}
          />
        )}
      </Loaded>
      {adjusting && <AdjustDialog balance={adjusting} onClose={() => setAdjusting(undefined)} />}
    </Card>
  );
}

/** How paid leave is earned. */
function AccrualRules({ settings, onSaved }: { settings: PosSettings; onSaved: () => void }) {
  // The numbers become text here, so that a field can be empty or half typed before it is saved.
  const draft = useDraft({
    days: String(settings.leaveAccrualDaysPerYear),
    months: String(settings.leaveAccrualMinServiceMonths),
  });
  async function save() {
    // Both settings are saved as whole numbers: 7.9 becomes 7. A field without a readable number
    // is saved as 0.
    const changes = draft.changesOf(({ days, months }) => ({
      leaveAccrualDaysPerYear: Math.floor(readNumber(days) ?? 0),
      leaveAccrualMinServiceMonths: Math.floor(readNumber(months) ?? 0),
    }));
    await saveSettings(changes);
    // The balances depend on the accrual rules, so the ones already loaded are out of date after
    // the save.
    await refresh('leave-balance');
    // Closes the form last. If saving or refreshing fails, this isn't reached and the form stays
    // open with what was typed.
    onSaved();
  }
  return (
    <InlineForm
      act="Save"
      save={save}
      className="flex-wrap items-start gap-x-4 gap-y-3 border-t border-line px-4 py-4 wide:*:last:mt-6.5 phone:px-3"
    >
      <Field
        label="Accrual (days / year)"
        hint="Whole days credited per full year of service."
        className="w-64 phone:w-full"
      >
        <NumberField value={draft.values.days} onChange={(days) => draft.set({ days })} />
      </Field>
      <Field
        label="Min. service (months)"
        hint="Staff must be employed this long before leave starts accruing."
        className="w-64 phone:w-full"
      >
        <NumberField value={draft.values.months} onChange={(months) => draft.set({ months })} />
      </Field>
    </InlineForm>
  );
}

/**
 * Adds a signed change to the balance and doesn't replace it: with a balance of 5, entering -1.5
 * asks for a deduction of 1.5 days.
 */
function AdjustDialog({ balance, onClose }: { balance: LeaveBalance; onClose: () => void }) {
  const [days, setDays] = useState('');
  const [note, setNote] = useState('');
  // Text that isn't a number and a plain 0 both count as an obstacle below, because neither would
  // change the balance.
  const change = readNumber(days);

  async function save(syncId: string) {
    const { userId } = balance;
    // The `!` relies on that obstacle, which stands whenever `change` is missing. A note of
    // nothing but spaces is left out.
    await adjustLeaveBalance({ syncId, userId, days: change!, type: 'adjustment', note: note.trim() || undefined });
    await refresh('leave-balance');
  }

  return (
    <FormDialog
      title="Adjust Leave Balance"
      note={`${nameOf(balance)} — current balance ${countOf(balance.balance, 'day')}`}
      act="Save"
      obstacle={!change && 'Enter the days to add, or a negative number to deduct'}
      byEnter
      save={save}
      onClose={onClose}
    >
      <div className="space-y-4">
        <Field label="Days (negative to deduct)">
          <NumberField allowNegative placeholder="e.g. 2 or -1.5" value={days} onChange={setDays} />
        </Field>
        <Field label="Note (optional)">
          <Input maxLength={MAX_LEAVE_NOTE} placeholder="Reason for this adjustment" value={note} onChange={setNote} />
        </Field>
      </div>
    </FormDialog>
  );
}
