/*
 * Lists the pay-ins and pay-outs of a period, with a search, totals and dialogs to correct or
 * delete an entry. One signed amount carries the direction: below 0 the money went out. The
 * entries are fetched here, filtered by the search, and then feed both the totals and the table. A
 * row's buttons put that row into state, which opens the matching dialog; closing the dialog
 * clears it. After an edit the cash fund queries are refreshed.
 */
import { useState } from 'react';
import { matchesSearch } from '../../../domain/choices.ts';
import { formatShortDateTime } from '../../../domain/dates.ts';
import { currencySymbol, formatMoney } from '../../../domain/money.ts';
import { countOf, readNumber, sum } from '../../../domain/numbers.ts';
import { nameInitials } from '../../../domain/people.ts';
import { keyOfEntry, type PayInOutRow } from '../../../domain/register/register.ts';
import { updateCashFundAdjustment } from '../../register/api.ts';
import { refresh } from '../../shell/queries.ts';
import {
  actionsColumn,
  Button,
  type Column,
  cx,
  EmojiText,
  Field,
  FormDialog,
  Input,
  latestOf,
  MoneyField,
  useDraft,
} from '../../ui/index.ts';
import { type DashboardFilter, usePayInOut } from '../api.ts';
import { EditAndDelete, ListSection, SectionSearch, type SectionState } from '../listSection.tsx';
import { DeleteEntry } from './deleteEntry.tsx';

/** Money that was put into the registers or taken out, apart from sales and expenses. */
export function PayInOut({ section, period }: { section: SectionState; period: DashboardFilter }) {
  const query = usePayInOut(period);
  const [search, setSearch] = useState('');
  // Holds the row as it was when its button was pressed. The edit dialog gets it through
  // `latestOf` with the current query data, while the delete dialog works with the row as stored.
  const [edited, setEdited] = useState<PayInOutRow>();
  const [deleted, setDeleted] = useState<PayInOutRow>();
  // Searches the text from `reasonOf` rather than the raw reason, so typing "handoff" finds
  // entries that merely display that word.
  const entries = (query.data ?? []).filter((entry) => matchesSearch(search, reasonOf(entry), entry.cashierName));
  // Both totals are positive and cover only the entries that match the search. Amounts of 500,
  // -200 and 50 give 550 in and 200 out: `Math.max` turns each amount of the other direction into
  // 0. A total of 0 is left out of the note.
  const paidIn = sum(entries, ({ amount }) => Math.max(0, amount));
  const paidOut = sum(entries, ({ amount }) => Math.max(0, -amount));
  return (
    <>
      <ListSection
        section={section}
        title="↕ Pay In / Out"
        note={
          <>
            {countOf(entries.length, 'entry', 'entries')}
            {paidIn > 0 && (
              <>
                {' · '}
                <span className="font-medium text-good">+{formatMoney(paidIn)} in</span>
              </>
            )}
            {paidOut > 0 && (
              <>
                {' · '}
                <span className="font-medium text-danger">−{formatMoney(paidOut)} out</span>
              </>
            )}
          </>
        }
        filters={<SectionSearch label="Search reason, cashier…" value={search} onChange={setSearch} />}
        query={query}
        rows={entries}
        resetKey={[period, search]}
        empty={search ? 'No entries match your filter' : 'No Pay In / Out entries in this period'}
        rowKey={keyOfEntry}
        columns={columns(setEdited, setDeleted)}
        phoneHeight={72}
      />
      {edited && <EditPayInOut entry={latestOf(edited, query.data, keyOfEntry)} onClose={() => setEdited(undefined)} />}
      {deleted && (
        <DeleteEntry
          entry={deleted}
          title={`Delete this Pay ${deleted.amount < 0 ? 'Out' : 'In'} of ${formatMoney(Math.abs(deleted.amount))}?`}
          onClose={() => setDeleted(undefined)}
        />
      )}
    </>
  );
}

/** Nobody types a reason when a shift hands off an e-wallet account. */
const reasonOf = ({ reason, isHandoff }: PayInOutRow): string => reason || (isHandoff ? 'Handoff' : '');

/**
 * Built with the two callbacks because the last column needs them. They only store the row; the
 * dialogs do the work.
 */
function columns(onEdit: (entry: PayInOutRow) => void, onDelete: (entry: PayInOutRow) => void): Column<PayInOutRow>[] {
  return [
    {
      name: 'Date & Time',
      width: '10rem',
      phone: 'below',
      cell: ({ time }) => <span className="money text-ink-2">{formatShortDateTime(time)}</span>,
    },
    {
      name: 'Cashier',
      width: '4.5rem',
      phone: 'below',
      cell: ({ cashierName }) => <span title={cashierName ?? undefined}>{nameInitials(cashierName)}</span>,
    },
    {
      name: 'Medium',
      width: '7rem',
      phone: 'below',
      cell: ({ medium }) => <EmojiText>{medium === 'ewallet' ? '💳 E-Wallet' : '💵 Cash'}</EmojiText>,
    },
    { name: 'Reason', width: 'minmax(10rem, 1fr)', names: true, cell: (entry) => reasonOf(entry) || '—' },
    {
      name: 'Amount',
      width: '8rem',
      number: true,
      phone: 'amount',
      // The sign is written by hand and the amount formatted without one, so that pay-ins get a
      // visible plus. An amount of 0 would show as a green plus.
      cell: ({ amount }) => (
        <span className={cx('font-medium', amount < 0 ? 'text-danger' : 'text-good')}>
          {amount < 0 ? '−' : '+'}
          {formatMoney(Math.abs(amount))}
        </span>
      ),
    },
    actionsColumn({
      width: '8.5rem',
      // Automatic entries get a button with an obstacle instead of the edit and delete buttons, so
      // neither dialog can be opened for them from this table.
      cell: (entry) =>
        entry.isAutomatic ? (
          <Button
            kind="quiet"
            size="small"
            className="px-2! font-normal!"
            obstacle="This automatic entry keeps the register's totals correct. It can't be changed or deleted."
          >
            Automatic
          </Button>
        ) : (
          <EditAndDelete onEdit={() => onEdit(entry)} onDelete={() => onDelete(entry)} />
        ),
    }),
  ];
}

/** Corrects the reason and the amount. The amount is typed without a sign, because a pay-out stays a pay-out. */
function EditPayInOut({ entry, onClose }: { entry: PayInOutRow; onClose: () => void }) {
  // The draft holds texts, as the inputs need them. A pay-out of -200 starts as "200"; the title
  // is the only place in the form that shows the direction.
  const { values, set, changesOf } = useDraft({ reason: entry.reason, amount: String(Math.abs(entry.amount)) });
  // Turns the typed texts into the values to save. An amount that can't be read becomes 0, which
  // the check for more than 0 then blocks, so a cleared field can't be saved as a zero entry.
  const formOf = ({ reason, amount }: typeof values) => ({ reason: reason.trim(), amount: readNumber(amount) ?? 0 });
  return (
    <FormDialog
      title={`Edit Pay ${entry.amount < 0 ? 'Out' : 'In'}`}
      note="This affects the closing-report math for the fund it was recorded against."
      act="Save"
      obstacle={!(formOf(values).amount > 0) && 'Amount must be greater than 0.'}
      byEnter
      save={async () => {
        // An entry has no id of its own here: the fund and the time together point to it. The
        // amount goes out without its sign, so the receiving side has to keep the direction.
        await updateCashFundAdjustment(entry.fundId, entry.time, changesOf(formOf));
        // Runs only once the update has succeeded. Without it the list and its totals would go on
        // showing the old amount.
        await refresh('cashFund');
      }}
      onClose={onClose}
    >
      <div className="space-y-3.5">
        <Field label="Reason">
          <Input placeholder="Reason" value={values.reason} onChange={(reason) => set({ reason })} />
        </Field>
        <Field label={`Amount (${currencySymbol()})`}>
          <MoneyField value={values.amount} onChange={(amount) => set({ amount })} />
        </Field>
      </div>
    </FormDialog>
  );
}
