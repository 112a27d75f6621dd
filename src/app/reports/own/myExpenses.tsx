import { formatMoney } from '../../../domain/money.ts';
import { countOf, sum } from '../../../domain/numbers.ts';
import { keyOfEntry, type RegisterExpenseRow } from '../../../domain/register/register.ts';
import { Card, Table } from '../../ui/index.ts';
import { ExpenseCategoryBars, expenseColumns } from '../expenseParts.tsx';

/** What somebody's registers have spent. */
export function MyExpenses({ expenses }: { expenses: readonly RegisterExpenseRow[] }) {
  return (
    <Card
      title="➖ My Expenses"
      note={
        <>
          {countOf(expenses.length, 'entry', 'entries')} ·{' '}
          <span className="font-medium text-danger">−{formatMoney(sum(expenses, ({ amount }) => amount))}</span>
        </>
      }
    >
      <ExpenseCategoryBars expenses={expenses} />
      <Table
        label="My Expenses"
        rows={expenses}
        rowKey={keyOfEntry}
        columns={Object.values(expenseColumns)}
        className="wide:max-h-96"
        empty={null}
      />
    </Card>
  );
}
