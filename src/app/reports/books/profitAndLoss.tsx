/*
 * Shows a month's income statement, financial position, expense mix and net income trend on one
 * page, and offers the same report as a PDF. `ProfitAndLoss` loads the report through
 * `useBooksReport`, tells its parent where the data came from, and hands parts of the report to
 * the cards. `Statement` and `Position` lay out amounts that arrive already computed, using
 * `Entry` for their lines. The small formatters in the middle decide how minus signs, unknown
 * margins and colours look, so the figures at the top and the cards below agree.
 */
import { type ReactNode, useEffect } from 'react';
import { instantOn, shopFormat } from '../../../domain/dates.ts';
import { formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import {
  type FinancialPosition,
  type IncomeStatement,
  positionDay,
  REFUND_MONTH_NOTE,
  runningPayrollText,
} from '../../../domain/reports/books.ts';
import { STOCK_BOUGHT } from '../../../domain/reports/profit.ts';
import { booksReport } from '../../print/booksReport.ts';
import { useSettings } from '../../store/api.ts';
import { Badge, Button, Card, cx, Empty, Figures, Loaded, look, SharesBar, TrendChart } from '../../ui/index.ts';
import { printReport } from '../printReport.ts';
import { type BookProps, type BooksPeriod, useBooksReport } from './api.ts';

/** What the month earned, and what the business has and owes. */
export function ProfitAndLoss({ period, onSource }: BookProps) {
  const report = useBooksReport(period);
  // Undefined until the report has loaded, so the parent first hears undefined and then the real
  // source.
  const source = report.data?.dataSource;
  // Runs after the render, because a parent that keeps the source in its state must not be updated
  // while this component renders. `onSource` should keep its identity between renders, or the
  // effect runs again each time it changes.
  useEffect(() => onSource(source), [onSource, source]);
  return (
    <Loaded query={report} failed="Couldn't load the Profit & Loss report.">
      {({ incomeStatement, financialPosition, expenseMix, trend }) => (
        <div className="space-y-3">
          <Figures page figures={figures(incomeStatement)} />
          <div className="grid grid-cols-2 items-start gap-3 max-two:grid-cols-1">
            <Statement of={incomeStatement} period={period} />
            <div className="min-w-0 space-y-3">
              <Position of={financialPosition} />
              <Card title="Expense Mix">
                {expenseMix.length ? (
                  <div className="px-4 pb-4 phone:px-3">
                    <SharesBar shares={expenseMix.map(({ category, amount }) => [category, amount])} />
                  </div>
                ) : (
                  <Empty title={noExpenses} />
                )}
              </Card>
              <Card title="Net Income Trend" note={`last ${trend.length} months`}>
                <div className="px-4 pt-1 pb-3 phone:px-3">
                  <TrendChart months={trend.map(({ month, netIncome }) => [shortMonth(month), netIncome])} />
                </div>
              </Card>
            </div>
          </div>
        </div>
      )}
    </Loaded>
  );
}

/**
 * Asks for the report through the same hook as the tab, so both must get the same `period` for
 * paper and screen to match. The button waits for the report but not for the settings: until those
 * load, `storeName` is passed on as undefined. The check of `report` in the click handler also
 * narrows its type for `booksReport`.
 */
export function ExportPdf({ period, label, branchName }: { period: BooksPeriod; label: string; branchName: string }) {
  const { data: report } = useBooksReport(period);
  const { data: settings } = useSettings();
  return (
    <Button
      className="px-3!"
      obstacle={!report && 'The report has not loaded yet'}
      onClick={() =>
        report && printReport(booksReport(report, { periodLabel: label, branchName, storeName: settings?.storeName }))
      }
    >
      Export PDF
    </Button>
  );
}

/**
 * Shared by the Expense Mix card and the Operating Expenses group, so an empty month reads the
 * same in both.
 */
const noExpenses = 'No expenses recorded this period.';
const monthName = shopFormat('en-US', { month: 'short' });
/**
 * The trend names a month without a day, so the first day is added to make a full date: `2025-03`
 * becomes `2025-03-01` and is shown as "Mar".
 */
const shortMonth = (month: string) => monthName.format(instantOn(`${month}-01`));
/**
 * Takes a number that is already in percent, not a fraction: 25 gives "25.0%". `toFixed` writes a
 * hyphen for negatives, which is replaced by a true minus sign, so -12.34 gives "−12.3%". A tiny
 * loss such as -0.04 still keeps its sign, as "−0.0%".
 */
const percent = (share: number) => `${share.toFixed(1)}%`.replace('-', '−');
/**
 * Null means that there is no margin to show and gives a dash. A margin of 0 is a real value and
 * gives "0.0%" with its name.
 */
const margin = (share: number | null, of: string) => (share === null ? '—' : `${percent(share)} ${of}`);
/**
 * Zero counts as good; only an amount below zero is red.
 */
const toneOf = (amount: number) => (amount < 0 ? 'text-danger' : 'text-good');
/** A deduction, with a dash before it and not a minus sign. */
const deductionText = (amount: number) => `–${formatMoney(amount)}`;

/**
 * Each entry is a label, a value, and optionally a note and a colour class, in that order.
 * `satisfies` checks the list against the prop of `Figures` itself, so a change to that component
 * shows up here as a type error.
 */
const figures = (of: IncomeStatement) =>
  [
    ['Net Sales', formatSignedMoney(of.netSales)],
    ['Gross Profit', formatSignedMoney(of.grossProfit), margin(of.grossMarginPct, 'gross margin')],
    ['Operating Expenses', formatMoney(of.totalOperatingExpenses)],
    ['Net Income', formatSignedMoney(of.netIncome), margin(of.netMarginPct, 'net margin'), toneOf(of.netIncome)],
  ] satisfies Parameters<typeof Figures>[0]['figures'];

/**
 * Nothing is added up here: subtotals come from `of` just like the single lines, so a new line
 * doesn't change the total under it. Stock bought stands below Total Operating Expenses, so that
 * it doesn't read as one of the entries totalled there.
 */
function Statement({ of, period }: { of: IncomeStatement; period: BooksPeriod }) {
  // The optional amounts are tested with `!!` because React prints a bare 0: `0 && <Entry>` would
  // leave a stray "0" in the list, while `false` leaves nothing.
  return (
    <Card title="Income Statement" note={`${period.from} to ${period.to} · cash basis`}>
      <Group title="Revenue">
        <Entry label="Gross sales">{formatMoney(of.grossSales)}</Entry>
        <Entry inner label="Discounts">
          {deductionText(of.discounts)}
        </Entry>
        <Entry inner label="Refunds">
          {deductionText(of.refunds)}
        </Entry>
        {!!of.emptiesReturned && (
          <Entry inner label="Empties returned">
            {deductionText(of.emptiesReturned)}
          </Entry>
        )}
        <Entry sum label="Net Sales">
          {formatSignedMoney(of.netSales)}
        </Entry>
      </Group>
      <Group title="Cost of Goods Sold">
        <Entry label="Cost of items sold">{deductionText(of.cogs)}</Entry>
        <Entry sum label="Gross Profit" note={<Margin of={of.grossMarginPct} />}>
          {formatSignedMoney(of.grossProfit)}
        </Entry>
      </Group>
      <Group
        title="Operating Expenses"
        before={of.expenseCategories.length === 0 && <p className="py-1 pl-4 text-ink-3">{noExpenses}</p>}
        after={of.payrollRunsUntil && <p className={look.hint}>{runningPayrollText(of)}</p>}
      >
        {of.expenseCategories.map(({ category, amount }) => (
          <Entry key={category} inner label={category}>
            {formatMoney(amount)}
          </Entry>
        ))}
        <Entry sum label="Total Operating Expenses">
          {formatMoney(of.totalOperatingExpenses)}
        </Entry>
        {!!of.stockBought && (
          <Entry inner label={STOCK_BOUGHT}>
            {formatMoney(of.stockBought)}
          </Entry>
        )}
      </Group>
      <div className="flex items-center justify-between gap-4 border-t border-line bg-surface-2 px-4 py-3 phone:px-3">
        <span className="text-base font-semibold">
          Net Income <Margin of={of.netMarginPct} />
        </span>
        <span className={cx('money text-xl font-semibold', toneOf(of.netIncome))}>
          {formatSignedMoney(of.netIncome)}
        </span>
      </div>
      <p className={cx(look.hint, 'border-t border-line px-4 py-2.5 phone:px-3')}>{REFUND_MONTH_NOTE}</p>
    </Card>
  );
}

/**
 * Cash and e-wallet money are the one sum made here: 1500 and 250 show as 1750. The net position
 * is shown as received, not recomputed from the lines above it. What the business owes gets a dash
 * from `deductionText` and turns red as soon as it is above zero, while the revolving fund turns
 * red below zero.
 */
function Position({ of }: { of: FinancialPosition }) {
  // Marks the figures that cover the whole tenant. Lines without it make no such claim, so add it
  // to a new line only if its amount has that scope.
  const wholeShop = <span className="text-xs text-ink-3">(tenant-wide)</span>;
  return (
    <Card title="Financial Position" note={positionDay(of)}>
      <dl className="border-t border-line px-4 py-2 phone:px-3">
        <Entry label="Cash & e-wallet on hand">{formatSignedMoney(of.cashOnHand + of.ewalletOnHand)}</Entry>
        <Entry label="Revolving fund" note={wholeShop} tone={cx(of.revolvingFundBalance < 0 && 'text-danger')}>
          {formatSignedMoney(of.revolvingFundBalance)}
        </Entry>
        <Entry label="Inventory value" note={wholeShop}>
          {formatSignedMoney(of.inventoryValue)}
        </Entry>
        <Entry label="Customer credit (A/R)" note={wholeShop}>
          {formatSignedMoney(of.accountsReceivable)}
        </Entry>
        <Entry label="Owed to suppliers (A/P)" tone={cx(of.accountsPayable > 0 && 'text-danger')}>
          {deductionText(of.accountsPayable)}
        </Entry>
        <Entry label="Container deposits held" tone={cx(of.depositLiability > 0 && 'text-danger')}>
          {deductionText(of.depositLiability)}
        </Entry>
        <Entry sum label="Net Position" note={wholeShop} tone={cx('text-base', toneOf(of.netPosition))}>
          {formatSignedMoney(of.netPosition)}
        </Entry>
      </dl>
    </Card>
  );
}

/** Entries under a title. A sentence goes `before` or `after` the entries, because a `<dl>` can't contain one. */
const Group = ({
  title,
  before,
  after,
  children,
}: {
  title: string;
  /**
   * May be the result of a condition, as in `Statement`: React renders nothing for `false`.
   */
  before?: ReactNode;
  after?: ReactNode;
  children: ReactNode;
}) => (
  <section className="border-t border-line px-4 py-2 phone:px-3">
    <h3 className="py-0.5 text-xs font-semibold text-ink-3">{title}</h3>
    {before}
    <dl>{children}</dl>
    {after}
  </section>
);

/**
 * Shows no badge for null, where `margin` writes a dash, because here the badge only accompanies a
 * label. A margin of 0 still gets its badge.
 */
const Margin = ({ of }: { of: number | null }) =>
  of !== null && <Badge className="ml-1 align-middle">{percent(of)}</Badge>;

/** A line of a statement. `inner` lines are indented, `sum` lines total the ones above. */
function Entry({
  label,
  note,
  inner,
  sum,
  tone,
  children,
}: {
  label: string;
  /**
   * Stands right after the label, inside the same `<dt>`.
   */
  note?: ReactNode;
  inner?: boolean;
  sum?: boolean;
  /**
   * Classes for the amount alone; the label keeps its colour.
   */
  tone?: string;
  /**
   * A plain string, so callers format the amount first and a raw number is a type error.
   */
  children: string;
}) {
  // A `<div>` around a `<dt>` and `<dd>` pair is valid only inside a `<dl>`, so an entry must
  // stand in a `Group` or in a list of its own, as in `Position`.
  return (
    <div
      className={cx(
        'flex items-baseline justify-between gap-4 py-1',
        inner && 'pl-4 text-ink-2',
        sum && 'mt-1 border-t border-line pt-1.5 font-semibold',
      )}
    >
      <dt className="min-w-0">
        {label} {note}
      </dt>
      <dd className={cx('money', tone)}>{children}</dd>
    </div>
  );
}
