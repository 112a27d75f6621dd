/*
 * Shows the register expenses of a period with a search, two filters, summary figures and a table.
 * The caller owns the filter: each change goes out through `onFilter` and comes back as a prop,
 * from which the list and the figures are worked out again on render. In the table, `About`
 * describes an expense and `Actions` offers what the user may do with it. Those actions open
 * dialogs through `useOpenDialog`, and the edits and deletions made there refresh the queries.
 */
import { formatDateTime } from '../../../domain/dates.ts';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { ALL_EXPENSES, type ExpenseFilter, isFiltered, listedExpenses } from '../../../domain/purchasing/expenses.ts';
import { expenseFigures } from '../../../domain/purchasing/overview.ts';
import type { RegisterExpenseRow } from '../../../domain/register/register.ts';
import { deleteCashFundAdjustment } from '../../register/api.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import {
  actionsColumn,
  Badge,
  Button,
  type Column,
  ConfirmDialog,
  cx,
  EmojiText,
  Empty,
  Facts,
  Figures,
  look,
  SearchField,
  Select,
  Table,
} from '../../ui/index.ts';
import { useOpenDialog } from '../dialogs.ts';
import { OrderDialog } from '../orders/orderDialog.tsx';
import { EditExpenseDialog } from './editExpenseDialog.tsx';

/** The expenses that cashiers paid from their registers, to check and correct. */
export function ExpensesTab({
  expenses,
  filter,
  onFilter,
}: {
  /** The expenses of the period, whatever the filter is. */
  expenses: readonly RegisterExpenseRow[];
  filter: ExpenseFilter;
  onFilter: (filter: ExpenseFilter) => void;
}) {
  const { search, category, status } = filter;
  // Merges one change into the current filter, so `change({ status: 'confirmed' })` keeps the
  // search text and the category.
  const change = (changes: Partial<ExpenseFilter>) => onFilter({ ...filter, ...changes });
  const clear = () => onFilter(ALL_EXPENSES);
  const listed = listedExpenses(expenses, filter);
  // Computed from the filtered list, so the figures follow the filter. With 3 of 10 expenses
  // listed, the total covers those 3 and the count ends in "of 10".
  const figures = expenseFigures(listed);
  // The chosen category stays in the list even if this period has no such expense, because it still filters.
  const categories = [...new Set([...expenses.map((expense) => expense.category), category])].filter(Boolean).sort();
  return (
    <div className="space-y-3">
      <div className="exp-search-row flex flex-wrap items-center gap-2">
        <SearchField
          aria-label="Search expenses"
          placeholder="Search category, paid-to, note, SI#, cashier…"
          className="min-w-72 flex-1 phone:w-full phone:flex-none"
          value={search}
          onChange={(search) => change({ search })}
        />
        <Select
          aria-label="Category"
          className="w-44 phone:flex-1"
          options={[{ value: '', label: 'All categories' }, ...categories]}
          value={category}
          onChange={(category) => change({ category })}
        />
        <Select
          aria-label="Status"
          className="w-40 phone:flex-1"
          options={[
            { value: 'all', label: 'All status' },
            { value: 'confirmed', label: 'Confirmed' },
            { value: 'unconfirmed', label: 'Unconfirmed' },
          ]}
          value={status}
          onChange={(status) => change({ status })}
        />
        {isFiltered(filter) && (
          <Button kind="quiet" size="small" title="Clear search + filters" onClick={clear}>
            Clear
          </Button>
        )}
      </div>
      <Figures
        page
        className="exp-mini-stats"
        figures={[
          [
            'Total expenses',
            `${figures.total > 0 ? '−' : ''}${formatMoney(figures.total)}`,
            countOf(listed.length, 'entry', 'entries') + (isFiltered(filter) ? ` of ${expenses.length}` : ''),
          ],
          ['Unconfirmed', String(figures.unconfirmed), 'need review', figures.unconfirmed > 0 ? 'text-amber' : ''],
          ['Confirmed', String(figures.confirmed), 'verified'],
        ]}
      />
      {listed.length > 0 ? (
        <ExpenseList expenses={listed} />
      ) : expenses.length > 0 ? (
        <Empty icon="🔍" title="No expenses match your search or filters">
          Try a different keyword, category, or status — or{' '}
          <Button kind="link" onClick={clear}>
            clear them
          </Button>
          .
        </Empty>
      ) : (
        <Empty icon="💸" title="No expenses in this period">
          Cashiers record drawer expenses (rice, ice, supplies…) from the Sell page during their shift.
        </Empty>
      )}
    </div>
  );
}

/**
 * Defined once outside the components, so the table gets the same array on each render. The cells
 * render `About` and `Actions` as components instead of calling them as functions, because
 * `Actions` uses hooks.
 */
const columns: Column<RegisterExpenseRow>[] = [
  { name: 'Expense', width: '1fr', names: true, cell: (expense) => <About expense={expense} /> },
  {
    name: 'Amount',
    width: '9rem',
    number: true,
    phone: 'amount',
    // The minus sign is only added for display; the amount itself is positive. Cash gets no badge,
    // as only e-wallet payments are marked.
    cell: ({ amount, paymentSource }) => (
      <>
        <span className="block font-semibold">−{formatMoney(amount)}</span>
        {paymentSource === 'ewallet' && (
          <Badge tone="Info" title="Paid via E-Wallet — an admin can correct it on the Dashboard, under Expenses">
            <EmojiText>📱 E-Wallet</EmojiText>
          </Badge>
        )}
      </>
    ),
  },
  actionsColumn({ width: '19rem', phone: 'line', cell: (expense) => <Actions expense={expense} /> }),
];

/**
 * A row is identified by its fund and time, the same pair that editing and deleting send, so two
 * expenses of one fund must differ in time. `empty` is `null` because the tab shows its own
 * messages and renders this list only when it has rows.
 */
function ExpenseList({ expenses }: { expenses: readonly RegisterExpenseRow[] }) {
  return (
    <Table
      wraps
      label="Expenses"
      rows={expenses}
      rowKey={({ fundId, time }) => `${fundId} ${time}`}
      columns={columns}
      className="wide:max-h-[calc(100dvh-12rem)]!"
      empty={null}
    />
  );
}

/**
 * The dot is red for a confirmed expense and amber for an unconfirmed one. Screen readers skip it
 * and get the "Unconfirmed" badge instead. An invoice number of "0" means that the supplier issued
 * none, so it gets no badge.
 */
function About({ expense }: { expense: RegisterExpenseRow }) {
  const { category, confirmed, salesInvoiceNumber, recipient, time, cashierName, note } = expense;
  return (
    <span className="flex min-w-0 items-baseline gap-2.5 text-left">
      <span
        aria-hidden="true"
        className={cx('size-2 shrink-0 -translate-y-px rounded-full', confirmed ? 'bg-danger' : 'bg-amber')}
      />
      <span className="min-w-0">
        <span className="flex flex-wrap items-center gap-x-2 font-medium">
          {category}
          {!confirmed && <Badge tone="Amber">Unconfirmed</Badge>}
          {salesInvoiceNumber && salesInvoiceNumber !== '0' && <Badge>SI# {salesInvoiceNumber}</Badge>}
          {recipient && <span className="font-normal text-ink-2">{recipient}</span>}
        </span>
        <span className="block text-xs font-normal text-ink-2 tabular-nums">
          <Facts>{[formatDateTime(time), cashierName && `by ${cashierName}`].filter(Boolean).join(' · ')}</Facts>
          {note && <span className="text-ink-3">"{note}"</span>}
        </span>
      </span>
    </span>
  );
}

/** The buttons of a cash expense. E-wallet expenses have none: an admin corrects them on the Dashboard. */
function Actions({ expense }: { expense: RegisterExpenseRow }) {
  const { may } = useAuth();
  const open = useOpenDialog();
  const { fundId, time, amount, category, confirmed, recipient, note } = expense;
  // Has to stay below the hooks, since React needs them to run in the same order on each render.
  // Users without `manageBuying` get no buttons at all, so the delete button further down needs
  // both permissions.
  if (!may('manageBuying') || expense.paymentSource !== 'cash') return null;

  // Serves both "→ PO" and "Review & confirm". It changes nothing by itself: it opens the order
  // dialog with the fund, time and amount of this expense, so that the order can be tied to it,
  // and with some fields filled in. The payment status starts as paid because the money has
  // already left the register.
  const convert = () => {
    // Keeps only the parts that say something. Category "Ice" with the note "2 bags" gives
    // "Converted from cash expense · Ice · 2 bags", while an uncategorised expense without a note
    // gives just the first part.
    const about = [category !== 'Uncategorised' && category, note].filter(Boolean);
    const prefilled = {
      supplier: recipient ?? '',
      paymentStatus: 'paid' as const,
      notes: ['Converted from cash expense', ...about].join(' · '),
    };
    open((close) => (
      <OrderDialog expense={{ fundId, expenseTime: time, amount }} prefilled={prefilled} onClose={close} />
    ));
  };
  // The title names the amount and category, so the user can tell which row is meant. An empty
  // category is shown as "Uncategorised".
  const askToDelete = (close: () => void) => (
    <ConfirmDialog
      title={`Delete this ${formatMoney(amount)} expense (${category || 'Uncategorised'})?`}
      act="Delete"
      doing="Deleting…"
      onConfirm={async () => {
        await deleteCashFundAdjustment(fundId, time);
        // Refreshes the orders as well as the expenses, unlike an edit, which refreshes only the
        // expenses.
        await refresh('expenses', 'purchaseOrders');
      }}
      onClose={close}
    >
      This removes it from the register's cash record and can't be undone.
    </ConfirmDialog>
  );
  // An unconfirmed expense has no Edit button: it can only be reviewed as an order or, with
  // `runTheStore`, deleted. Once confirmed, it can be edited or still be turned into an order.
  return (
    <span className="flex justify-end gap-1">
      {confirmed ? (
        <>
          <Button size="small" onClick={() => open((close) => <EditExpenseDialog expense={expense} onClose={close} />)}>
            Edit
          </Button>
          <Button
            size="small"
            title="This was an inventory purchase — turn it into a Purchase Order that updates stock"
            onClick={convert}
          >
            → PO
          </Button>
        </>
      ) : (
        <Button
          kind="soft"
          size="small"
          title="Open the full Purchase Order editor to confirm this inventory purchase"
          onClick={convert}
        >
          Review & confirm
        </Button>
      )}
      {may('runTheStore') && (
        <Button
          kind="quiet"
          size="small"
          title="Delete this expense (admin only) — removes it from the register's cash record"
          className={look.rowDelete}
          onClick={() => open(askToDelete)}
        >
          Del
        </Button>
      )}
    </span>
  );
}
