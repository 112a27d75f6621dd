/*
 * Lists the expenses of the registers, filters them in the browser and opens dialogs to edit or
 * delete one. The parent owns the query and the period; the search, the category and the row being
 * edited or deleted are state here. The filtered rows feed the table, the count, the total and the
 * category bars, so these agree with each other. Each row's last column offers editing or, for an
 * expense that belongs to a purchase, a blocked button that says where to manage it. Both dialogs
 * refresh the `cashFund` data after saving.
 */
import { useState } from 'react';
import { distinctTexts, matchesSearch } from '../../../domain/choices.ts';
import { currencySymbol, formatMoney } from '../../../domain/money.ts';
import { countOf, readNumber, sum } from '../../../domain/numbers.ts';
import { nameInitials } from '../../../domain/people.ts';
import { isPurchasePayment } from '../../../domain/register/entries.ts';
import { keyOfEntry, type RegisterExpenseRow } from '../../../domain/register/register.ts';
import { updateCashFundAdjustment } from '../../register/api.ts';
import { refresh } from '../../shell/queries.ts';
import {
  actionsColumn,
  Badge,
  Button,
  type Column,
  EmojiText,
  Field,
  FormDialog,
  Input,
  latestOf,
  MoneyField,
  useDraft,
} from '../../ui/index.ts';
import type { DashboardFilter, useExpenses } from '../api.ts';
import { ExpenseCategoryBars, expenseColumns } from '../expenseParts.tsx';
import { EditAndDelete, ListSection, SectionFilter, SectionSearch, type SectionState } from '../listSection.tsx';
import { DeleteEntry } from './deleteEntry.tsx';

/** The expenses of the registers in the period. */
export function Expenses({
  section,
  query,
  period,
}: {
  section: SectionState;
  query: ReturnType<typeof useExpenses>;
  period: DashboardFilter;
}) {
  const [search, setSearch] = useState('');
  const [category, setCategory] = useState('');
  // Holds the clicked row, and its presence is what opens the dialog. The edit dialog gets it
  // through `latestOf` with the current query data, so the row is matched by its entry key and not
  // by its position.
  const [edited, setEdited] = useState<RegisterExpenseRow>();
  const [deleted, setDeleted] = useState<RegisterExpenseRow>();
  // Empty while loading. The category options come from this unfiltered list, so picking one
  // category doesn't remove the others from the choice.
  const all = query.data ?? [];
  // Both conditions must hold, and a blank category lets every row through. With "Fuel" chosen and
  // "ana" typed, a Fuel row stays if its category, note or cashier matches "ana".
  const expenses = all.filter(
    (expense) =>
      (!category || expense.category === category) &&
      matchesSearch(search, expense.category, expense.note, expense.cashierName),
  );
  // Sums the filtered rows, so the total in the heading changes with the search. The minus sign is
  // added where it is shown.
  const total = formatMoney(sum(expenses, ({ amount }) => amount));
  return (
    <>
      <ListSection
        section={section}
        title="➖ Expenses"
        note={
          <>
            {countOf(expenses.length, 'entry', 'entries')} · <span className="font-medium text-danger">−{total}</span>
          </>
        }
        filters={
          <>
            <SectionSearch label="Search note, cashier…" value={search} onChange={setSearch} />
            <SectionFilter
              label="Category"
              all="All categories"
              options={distinctTexts(all.map(({ category }) => category))}
              value={category}
              onChange={setCategory}
            />
          </>
        }
        query={query}
        rows={expenses}
        resetKey={[period, search, category]}
        above={<ExpenseCategoryBars expenses={expenses} />}
        empty={search || category ? 'No expenses match your filter' : 'No expenses recorded in this period'}
        rowKey={keyOfEntry}
        columns={columns(setEdited, setDeleted)}
        phoneHeight={86}
      />
      {edited && (
        <EditExpense expense={latestOf(edited, query.data, keyOfEntry)} onClose={() => setEdited(undefined)} />
      )}
      {deleted && (
        <DeleteEntry
          entry={deleted}
          title={`Delete this ${formatMoney(deleted.amount)} ${deleted.category} expense?`}
          onClose={() => setDeleted(undefined)}
        />
      )}
    </>
  );
}

const isByEwallet = ({ paymentSource }: RegisterExpenseRow) => paymentSource === 'ewallet';

/**
 * Whether an expense can't be changed here, because it belongs to a purchase: as its payment, or as an e-wallet expense
 * that has become a purchase order.
 */
const isChangedInPurchase = (expense: RegisterExpenseRow) =>
  isPurchasePayment(expense) || (isByEwallet(expense) && !!expense.convertedToPoId);

/**
 * Builds on the column definitions shared through `expenseColumns` and adds what this page needs:
 * the e-wallet badge, the cashier and the actions.
 */
function columns(
  onEdit: (expense: RegisterExpenseRow) => void,
  onDelete: (expense: RegisterExpenseRow) => void,
): Column<RegisterExpenseRow>[] {
  return [
    expenseColumns.time,
    expenseColumns.category,
    expenseColumns.invoice,
    {
      ...expenseColumns.note,
      // The badge marks e-wallet expenses that can still be edited here. The others already show
      // e-wallet on their button in the last column, so a badge would say it twice.
      cell: (expense) => (
        <>
          {isByEwallet(expense) && !isChangedInPurchase(expense) && (
            <Badge tone="Info">
              <EmojiText>📱 E-Wallet</EmojiText>
            </Badge>
          )}{' '}
          {expenseColumns.note.cell(expense)}
        </>
      ),
    },
    {
      name: 'Cashier',
      width: '4.5rem',
      phone: 'below',
      // The column is narrow, so it shows initials with the full name as a tooltip. A null name
      // becomes undefined, which leaves the `title` attribute out.
      cell: ({ cashierName }) => <span title={cashierName ?? undefined}>{nameInitials(cashierName)}</span>,
    },
    expenseColumns.amount,
    actionsColumn({
      width: '8.5rem',
      cell: (expense) => {
        // Expenses tied to a purchase get no edit or delete, because a change here would bypass
        // the purchase that they belong to.
        if (!isChangedInPurchase(expense)) {
          return <EditAndDelete onEdit={() => onEdit(expense)} onDelete={() => onDelete(expense)} />;
        }
        const isEwallet = isByEwallet(expense);
        // The payment source decides the wording, not the link to the purchase: a purchase payment
        // made by e-wallet also reads "Paid via E-Wallet", and one from another source reads "Paid
        // for a purchase".
        const paid = isEwallet ? 'Paid via E-Wallet' : 'Paid for a purchase';
        // It has no `onClick`; the button is there to carry the explanation in `obstacle`.
        return (
          <Button
            kind="quiet"
            size="small"
            className="px-2! font-normal!"
            obstacle={`${paid} — manage from the purchase's payment history`}
          >
            {isEwallet ? '📱 E-Wallet' : '📦 Purchase'}
          </Button>
        );
      },
    }),
  ];
}

function EditExpense({ expense, onClose }: { expense: RegisterExpenseRow; onClose: () => void }) {
  // The draft keeps everything as text, the amount included, so half-typed numbers survive. A
  // missing invoice number starts as '0', because a blank one blocks saving and would otherwise
  // force the user to fill in a field they never touched.
  const {
    values: typed,
    set,
    changesOf,
  } = useDraft({
    category: expense.category,
    salesInvoiceNumber: expense.salesInvoiceNumber ?? '0',
    note: expense.note ?? '',
    amount: String(expense.amount),
  });
  // Turns the typed text into the values to save: " Fuel " becomes "Fuel" and "150" becomes 150.
  // The checks below and `changesOf` both use it, so what is checked is also what is sent. An
  // amount that can't be read becomes 0, which the "greater than 0" check refuses.
  const formOf = ({ amount, category, salesInvoiceNumber, note }: typeof typed) => ({
    amount: readNumber(amount) ?? 0,
    category: category.trim(),
    salesInvoiceNumber: salesInvoiceNumber.trim(),
    note: note.trim(),
  });
  const { amount, category, salesInvoiceNumber } = formOf(typed);
  // Ties an input to one key of the draft; `keyof` makes a misspelled name a type error.
  const field = (name: keyof typeof typed) => ({
    value: typed[name],
    onChange: (text: string) => set({ [name]: text }),
  });
  return (
    <FormDialog
      title="Edit Expense"
      note="This affects the closing-report math for the fund it was recorded against."
      act="Save"
      obstacle={
        (!(amount > 0) && 'Amount must be greater than 0.') ||
        (!category && 'Category cannot be empty.') ||
        (!salesInvoiceNumber && 'Sales Invoice # cannot be empty. Enter 0 if there is no invoice.')
      }
      byEnter
      save={async () => {
        // The fund and the time identify the entry, and both come from the record, not from the
        // draft. If this rejects, the refresh below is skipped.
        await updateCashFundAdjustment(expense.fundId, expense.time, changesOf(formOf));
        await refresh('cashFund');
      }}
      onClose={onClose}
    >
      <div className="space-y-3.5">
        <Field label="Category">
          <Input {...field('category')} />
        </Field>
        <Field label="SI #">
          <Input placeholder="SI# or 0" className="money" {...field('salesInvoiceNumber')} />
        </Field>
        <Field label="Note">
          <Input placeholder="(optional)" {...field('note')} />
        </Field>
        <Field label={`Amount (${currencySymbol()})`}>
          <MoneyField {...field('amount')} />
        </Field>
      </div>
    </FormDialog>
  );
}
