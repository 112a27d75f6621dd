/*
 * Sums up a period in groups of figures: combined spend, purchase orders, operating expenses and a
 * breakdown by category. The orders arrive already limited to the period, while the expenses are
 * narrowed here by the filter. The narrowed list feeds the combined spend and the expense groups,
 * and the full list feeds the figure for expenses linked to orders. Without expenses, just the
 * caption and the order figures remain.
 */
import type { ReactNode } from 'react';
import { formatMoney } from '../../../domain/money.ts';
import { countOf, sum } from '../../../domain/numbers.ts';
import type { ChosenPeriod } from '../../../domain/period.ts';
import { type ExpenseFilter, listedExpenses } from '../../../domain/purchasing/expenses.ts';
import { expenseFigures, orderFigures, periodCaption, topCategories } from '../../../domain/purchasing/overview.ts';
import type { ListedOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import type { RegisterExpenseRow } from '../../../domain/register/register.ts';
import { Bar, Card, type Figure, Figures, look } from '../../ui/index.ts';

/** Totals of a period's orders and, for people who may see them, of its expenses. */
export function OverviewTab({
  period,
  orders,
  expenses,
  filter,
}: {
  period: ChosenPeriod;
  /** The orders of the period. */
  orders: readonly ListedOrder[];
  /**
   * Left out when there are no expenses to show. An empty list is different: it counts as present,
   * and the expense groups appear with zeros.
   */
  expenses?: readonly RegisterExpenseRow[];
  filter: ExpenseFilter;
}) {
  // One caption for the heading, the combined spend and the total of orders, so they name the
  // period in the same words.
  const caption = periodCaption(period);
  const ordered = orderFigures(orders);
  // Stays undefined when `expenses` is, and that alone decides whether the combined spend and the
  // operating expenses are rendered.
  const listed = expenses && listedExpenses(expenses, filter);
  return (
    <div className="space-y-4">
      <p className="text-sm text-ink-2">Showing data for: {caption}</p>
      {listed && <CombinedSpend caption={caption} ordered={ordered.totalValue} spent={expenseFigures(listed).total} />}
      <Group title="Purchase Orders">
        <Figures
          page
          figures={[
            ['Total POs', String(ordered.total), caption],
            ['Total Value', formatMoney(ordered.totalValue), `across ${countOf(ordered.total, 'order')}`],
            ['Paid', formatMoney(ordered.paidValue), countOf(ordered.paid, 'PO'), 'text-good'],
            [
              'Pending Payment',
              formatMoney(ordered.pendingValue),
              countOf(ordered.pending, 'PO'),
              ordered.pending > 0 ? 'text-danger' : '',
            ],
            ['Received', String(ordered.received), 'fully received', 'text-good'],
            ['Drafts', String(ordered.drafts), 'awaiting items', ordered.drafts > 0 ? 'text-amber' : ''],
            ...(expenses ? [linkedExpenses(expenses)] : []),
          ]}
        />
      </Group>
      {listed && <OperatingExpenses listed={listed} />}
    </div>
  );
}

/**
 * Gets the unfiltered expenses, so this figure doesn't change with the filter, unlike the
 * operating expenses further down.
 */
function linkedExpenses(expenses: readonly RegisterExpenseRow[]): Figure {
  // A row counts as linked when it carries the id of a purchase order; null and undefined both
  // drop out.
  const linked = expenses.filter(({ convertedToPoId }) => convertedToPoId);
  const amount = formatMoney(sum(linked, ({ amount }) => amount));
  // The order is label, amount, note, as in the other figures. The optional fourth place, a text
  // colour, is left off.
  return ['Inventory PO Expenses', amount, countOf(linked.length, 'linked expense')];
}

/**
 * Adds the value of the orders to the filtered expenses and shows both parts beneath. With orders
 * of 300 and expenses of 50, the headline is 350 with a minus sign, while the two parts appear
 * without one.
 */
function CombinedSpend({ caption, ordered, spent }: { caption: string; ordered: number; spent: number }) {
  return (
    <section className={`${look.card} px-4 py-3`}>
      <h2 className="text-sm text-ink-2">Combined Spend ({caption})</h2>
      <div className="money text-2xl font-semibold">{spending(ordered + spent)}</div>
      <p className="text-sm text-ink-2">
        Purchase Orders: {formatMoney(ordered)} · Expenses: {formatMoney(spent)}
      </p>
    </section>
  );
}

/**
 * Expects the filtered rows, and works out its total, its counts and its categories from that one
 * list so that they agree. The category card is dropped when there are no categories. A category's
 * `share` is a percentage: 45 is printed as "45%" but handed to the bar as 0.45.
 */
function OperatingExpenses({ listed }: { listed: readonly RegisterExpenseRow[] }) {
  const spent = expenseFigures(listed);
  const categories = topCategories(listed);
  return (
    <>
      <Group title="Operating Expenses">
        <Figures
          page
          figures={[
            [
              'Total',
              spending(spent.total),
              countOf(listed.length, 'entry', 'entries'),
              spent.total > 0 ? 'text-danger' : '',
            ],
            ['Unconfirmed', String(spent.unconfirmed), 'need review', spent.unconfirmed > 0 ? 'text-amber' : ''],
            ['Confirmed', String(spent.confirmed), 'verified', 'text-good'],
          ]}
        />
      </Group>
      {categories.length > 0 && (
        <Card title="Expenses by Category">
          <ul className="space-y-2 px-4 pb-4 text-sm">
            {categories.map(({ category, amount, share }) => (
              <li key={category} className="flex items-center gap-3">
                <span className="w-40 shrink-0 truncate phone:w-28" title={category}>
                  {category}
                </span>
                <Bar share={share / 100} tone="bg-danger" className="flex-1" />
                <span className="money w-28 text-right font-medium phone:w-24">{formatMoney(amount)}</span>
                <span className="money w-10 text-right text-ink-2">{share}%</span>
              </li>
            ))}
          </ul>
        </Card>
      )}
    </>
  );
}

/**
 * Marks money going out: 120 gets a minus sign in front of the formatted amount, while 0 gets
 * none. A negative amount isn't given a second sign here and is left to formatMoney.
 */
const spending = (amount: number) => `${amount > 0 ? '−' : ''}${formatMoney(amount)}`;

/**
 * A heading with its content, used for the order figures and the expense figures alike.
 */
function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2 className="mb-2 text-sm font-semibold text-ink-2">{title}</h2>
      {children}
    </section>
  );
}
