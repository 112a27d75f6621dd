/*
 * Turns the period's metrics, expenses and remittances into a strip of tiles, each a label, a
 * formatted amount, a note and a colour. Sales figures come first and money figures after them.
 * Two small builders keep deductions and results uniform in sign and colour. Data that is loading
 * or withheld still yields a tile through `missingFigure`, so the strip keeps its length and
 * order.
 */
import { formatMoney, formatSignedMoney, toCentavos } from '../../../domain/money.ts';
import { countOf, shareOf } from '../../../domain/numbers.ts';
import type { RegisterExpenseRow } from '../../../domain/register/register.ts';
import type { RemittanceSummary } from '../../../domain/register/remittance.ts';
import type { DashboardMetrics } from '../../../domain/reports/dashboard.ts';
import type { DataOrReason } from '../../../domain/reports/orReason.ts';
import { splitExpenses } from '../../../domain/reports/profit.ts';
import type { PosSettings } from '../../../domain/store/settings.ts';
import { type Figure, Figures } from '../../ui/index.ts';
import { missingFigure, paymentFigures } from '../figureCard.tsx';

interface HeadlineData {
  metrics: DashboardMetrics;
  /** Undefined while they load, like `remittances`. */
  expenses: DataOrReason<readonly RegisterExpenseRow[]> | undefined;
  remittances: DataOrReason<RemittanceSummary> | undefined;
  settings: PosSettings | undefined;
}

/** The sixteen figures of the period at the top of the dashboard. */
export function HeadlineTiles(data: HeadlineData) {
  return (
    <Figures
      page
      figures={[...salesFigures(data), ...moneyFigures(data)]}
      className="dash-kpi-strip wide:grid! wide:grid-cols-8 wide:max-[75rem]:grid-cols-4 *:first:shadow-[inset_0_3px_var(--accent)] *:px-3! *:tracking-tight"
    />
  );
}

const good = 'text-good';
const amber = 'text-amber';
const danger = 'text-danger';

function salesFigures({ metrics, settings }: HeadlineData): Figure[] {
  const { grossSales, netSales, totalDiscounts, totalRefunds, totalTax, grossProfit, totalLaborCost } = metrics;
  // Names empties in the note only when they lowered net sales. With gross 1,000, discounts 50 and
  // refunds 100, the rest is 850; net sales of 830 are lower, so the note gains "− empties".
  // Comparing in centavos keeps tiny rounding errors of decimal arithmetic from triggering it.
  const hasEmpties = toCentavos(grossSales - totalDiscounts - totalRefunds) > toCentavos(netSales);
  return [
    ['Total Gross Sales', formatMoney(grossSales), 'before discounts & refunds', good],
    ['Net Sales', formatSignedMoney(netSales), `gross − discounts − refunds${hasEmpties ? ' − empties' : ''}`, good],
    deductionFigure('Discounts & Promos', totalDiscounts, 'promo + item + order-level', amber),
    deductionFigure('Refunds', totalRefunds, 'for sales of this period', danger),
    ['Tax (VAT)', formatMoney(totalTax), vatNote(settings), totalTax > 0 ? amber : 'text-ink-3'],
    resultFigure('Gross Profit', grossProfit, shareOf(grossProfit, grossSales, 'gross sales')),
    deductionFigure('Labor Cost (est.)', totalLaborCost, 'daily rates + hourly staff hours, this period', danger),
    resultFigure('Net Margin (est.)', metrics.netMargin, 'gross profit − labor cost'),
  ];
}

function moneyFigures({ metrics, expenses, remittances }: HeadlineData): Figure[] {
  const { grossProfit, expectedCash, expectedEwallet } = metrics;
  return [
    ...expenseFigures(grossProfit, expenses),
    [
      'Expected Cash',
      formatSignedMoney(expectedCash),
      'all shifts added up; cash passed to the next shift is counted again',
      good,
    ],
    ['Expected E-Wallet', formatSignedMoney(expectedEwallet), 'all e-wallet floats', amber],
    typeof remittances === 'object'
      ? ['Remittance Fees', formatMoney(remittances.fees), remittanceNote(remittances), amber]
      : missingFigure('Remittance Fees', remittances),
    ...paymentFigures(metrics),
  ];
}

function expenseFigures(grossProfit: number, expenses: HeadlineData['expenses']): Figure[] {
  // Covers both a reason and undefined. The labels have to match those of the full tiles below, in
  // the same order, or the strip would change once the data arrives.
  if (typeof expenses !== 'object') {
    return ['Inventory Expenses', 'Other Expenses', 'Net Profit'].map((label) => missingFigure(label, expenses));
  }
  const { running, stock } = splitExpenses(expenses);
  const count = ({ entries }: typeof stock) => countOf(entries.length, 'entry', 'entries');
  // Net profit subtracts only the running expenses, because stock already counts in the cost of
  // goods behind gross profit and would be deducted twice. With gross profit 5,000, running 1,200
  // and stock 3,000, it is 3,800. Labor isn't taken off here either, as the note says.
  return [
    deductionFigure('Inventory Expenses', stock.total, `${count(stock)} · stock (counts in COGS)`, amber),
    deductionFigure('Other Expenses', running.total, `${count(running)} · operating`, danger),
    resultFigure('Net Profit', grossProfit - running.total, 'gross profit − other expenses, before staff pay'),
  ];
}

/**
 * The minus sign is part of the text, so `amount` is expected as a positive number. Zero gets the
 * muted colour, because nothing was deducted.
 */
const deductionFigure = (label: string, amount: number, note: string, tone: string): Figure => [
  label,
  `−${formatMoney(amount)}`,
  note,
  amount > 0 ? tone : 'text-ink-3',
];

/**
 * For amounts that can fall below zero, so the sign comes from the formatter. Zero still counts as
 * good.
 */
const resultFigure = (label: string, amount: number, note: string): Figure => [
  label,
  formatSignedMoney(amount),
  note,
  amount >= 0 ? good : danger,
];

const remittanceNote = ({ count, sent, received }: RemittanceSummary): string =>
  `${countOf(count, 'txn')} · ${sent} sent / ${received} rcv`;

function vatNote(settings?: PosSettings): string {
  // A missing, blank or unreadable rate ends up as 0, since `Number` gives NaN or 0 for it, and
  // the note then reads "non-VAT". A rate of "12" without a type gives "12% inclusive".
  const rate = Number(settings?.vatRate) || 0;
  return rate > 0 ? `${rate}% ${settings?.vatType ?? 'inclusive'}` : 'non-VAT';
}
