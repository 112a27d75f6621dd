import { useState } from 'react';
import { isFound, textsIn } from '../../../domain/choices.ts';
import { formatShortTime } from '../../../domain/dates.ts';
import { currencySymbol, formatMoney } from '../../../domain/money.ts';
import { countOf, readNumber, sum } from '../../../domain/numbers.ts';
import { nameInitials } from '../../../domain/people.ts';
import type { Days } from '../../../domain/period.ts';
import type { RegisterExpenseRow } from '../../../domain/register/register.ts';
import { expensesByCategory } from '../../../domain/register/tally.ts';
import { updateCashFundAdjustment } from '../../register/api.ts';
import { refresh } from '../../shell/queries.ts';
import { Bar, Button, type Column, cx, Field, FormDialog, Input, look, MoneyField, Text } from '../../ui/index.ts';
import type { useExpenses } from '../api.ts';
import { DeleteEntry } from './deleteEntry.tsx';
import {
  ListSection,
  NothingThere,
  rowAction,
  SectionChoice,
  SectionSearch,
  type SectionState,
} from './listSection.tsx';

/** What the registers have spent in the period. */
export function Expenses({
  section,
  query,
  days,
}: {
  section: SectionState;
  query: ReturnType<typeof useExpenses>;
  days: Days;
}) {
  const [search, setSearch] = useState('');
  const [category, setCategory] = useState('');
  const [edited, setEdited] = useState<RegisterExpenseRow>();
  const [deleted, setDeleted] = useState<RegisterExpenseRow>();
  const all = query.data ?? [];
  const expenses = all.filter(
    (expense) =>
      (!category || expense.category === category) &&
      isFound(search, expense.category, expense.note, expense.cashierName),
  );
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
            <SectionChoice
              label="Category"
              all="All categories"
              options={textsIn(all.map(({ category }) => category))}
              value={category}
              onChange={setCategory}
            />
          </>
        }
        query={query}
        rows={expenses}
        listed={[days, search, category]}
        above={<ByCategory expenses={expenses} />}
        empty={search || category ? 'No expenses match your filter' : 'No expenses recorded in this period'}
        rowKey={({ fundId, time }) => `${fundId} ${time}`}
        columns={columns(setEdited, setDeleted)}
        phoneHeight={86}
      />
      {edited && <EditExpense expense={edited} onClose={() => setEdited(undefined)} />}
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

function ByCategory({ expenses }: { expenses: readonly RegisterExpenseRow[] }) {
  const byCategory = expensesByCategory(expenses);
  const most = byCategory[0]?.amount || 1;
  return (
    <div className="border-t border-line px-4 py-3 text-sm phone:px-3">
      <div className="grid grid-cols-[auto_minmax(0,1fr)_auto] items-center gap-x-4 gap-y-1.5 wide:max-w-184">
        {byCategory.map(({ category, amount }) => (
          <div key={category} className="contents">
            <span className="max-w-48 truncate text-ink-2 phone:max-w-28" title={category}>
              {category}
            </span>
            <Bar share={amount / most} tone="bg-danger" />
            <span className="money text-right font-medium">−{formatMoney(amount)}</span>
          </div>
        ))}
      </div>
    </div>
  );
}

function columns(
  onEdit: (expense: RegisterExpenseRow) => void,
  onDelete: (expense: RegisterExpenseRow) => void,
): Column<RegisterExpenseRow>[] {
  return [
    {
      name: 'Date & Time',
      width: '10rem',
      phone: 'below',
      cell: ({ time }) => <span className="money text-ink-2">{formatShortTime(time)}</span>,
    },
    {
      name: 'Category',
      width: 'minmax(8rem, 0.6fr)',
      names: true,
      className: 'font-semibold',
      cell: (row) => row.category,
    },
    {
      name: 'SI #',
      width: '7rem',
      phone: 'named',
      cell: ({ salesInvoiceNumber: number }) => (
        <span className={cx('money', number === '0' && 'text-ink-3')}>{number ?? '—'}</span>
      ),
    },
    {
      name: 'Note',
      width: 'minmax(10rem, 2fr)',
      phone: 'below',
      className: 'phone:w-full',
      cell: ({ note }) => note || <NothingThere />,
    },
    {
      name: 'Cashier',
      width: '4.5rem',
      phone: 'below',
      cell: ({ cashierName }) => <span title={cashierName ?? undefined}>{nameInitials(cashierName)}</span>,
    },
    {
      name: 'Amount',
      width: '8rem',
      number: true,
      phone: 'amount',
      className: 'font-medium in-[tbody]:text-danger',
      cell: ({ amount }) => `−${formatMoney(amount)}`,
    },
    {
      name: 'Actions',
      head: <span className="sr-only">Actions</span>,
      width: '8.5rem',
      phone: 'below',
      className: 'text-right phone:ml-auto',
      cell: (expense) =>
        expense.paymentSource === 'ewallet' ? (
          <span className="px-2 text-ink-3" title="Paid via E-Wallet — manage from the purchase's payment history">
            <Text>📱 E-Wallet</Text>
          </span>
        ) : (
          <>
            <Button kind="quiet" size="small" className={rowAction} onClick={() => onEdit(expense)}>
              Edit
            </Button>
            <Button
              kind="quiet"
              size="small"
              className={cx(rowAction, look.rowDelete)}
              onClick={() => onDelete(expense)}
            >
              Delete
            </Button>
          </>
        ),
    },
  ];
}

function EditExpense({ expense, onClose }: { expense: RegisterExpenseRow; onClose: () => void }) {
  const [typed, setTyped] = useState({
    category: expense.category,
    salesInvoiceNumber: expense.salesInvoiceNumber ?? '0',
    note: expense.note ?? '',
    amount: String(expense.amount),
  });
  const amount = readNumber(typed.amount) ?? 0;
  const category = typed.category.trim();
  const salesInvoiceNumber = typed.salesInvoiceNumber.trim();
  const field = (name: keyof typeof typed) => ({
    value: typed[name],
    onChange: (text: string) => setTyped({ ...typed, [name]: text }),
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
        const note = typed.note.trim();
        await updateCashFundAdjustment(expense.fundId, expense.time, { amount, category, note, salesInvoiceNumber });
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
