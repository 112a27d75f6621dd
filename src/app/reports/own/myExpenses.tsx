/*
 * Splits the expenses into running costs and goods bought, and shows each group as a card with
 * category bars and a table. `MyExpenses` deals with the query and the split, and `Spent` draws
 * either group, so the two cards stay alike.
 */
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { keyOfEntry, type RegisterExpenseRow } from '../../../domain/register/register.ts';
import { type Spending, STOCK_BOUGHT, splitExpenses } from '../../../domain/reports/profit.ts';
import { Card, NotLoaded, Table } from '../../ui/index.ts';
import type { useExpenses } from '../api.ts';
import { ExpenseCategoryBars, expenseColumns } from '../expenseParts.tsx';

/** The expenses of the user's registers. Goods are listed separately, because buying them doesn't lower the profit. */
export function MyExpenses({ query: { data, error, refetch } }: { query: ReturnType<typeof useExpenses> }) {
  // Data is tested before the error, so rows that are already there stay visible if a later load
  // fails. While the first load runs, nothing is shown.
  if (!data) return error && <NotLoaded line title="Couldn't load your expenses." error={error} again={refetch} />;
  const { running, stock } = splitExpenses(data);
  return (
    <>
      <Spent title="➖ My Expenses" {...running} />
      <Spent title={`📦 ${STOCK_BOUGHT}`} {...stock} />
    </>
  );
}

/**
 * A group without entries gets no card. The total comes from the split along with the entries and
 * is not added up again here.
 */
function Spent({ title, entries, total }: { title: string } & Spending<RegisterExpenseRow>) {
  if (entries.length === 0) return null;
  return (
    <Card
      title={title}
      note={
        <>
          {countOf(entries.length, 'entry', 'entries')} ·{' '}
          <span className="font-medium text-danger">−{formatMoney(total)}</span>
        </>
      }
    >
      <ExpenseCategoryBars expenses={entries} />
      <Table
        label={title}
        rows={entries}
        rowKey={keyOfEntry}
        columns={Object.values(expenseColumns)}
        className="wide:max-h-96"
        empty={null}
      />
    </Card>
  );
}
