import { formatMoney } from '../../../domain/money.ts';
import { countOf, sum } from '../../../domain/numbers.ts';
import type { RegisterExpenseRow } from '../../../domain/register/register.ts';
import type { RemittanceSummary } from '../../../domain/register/remittance.ts';
import type { DashboardMetrics } from '../../../domain/reports/dashboard.ts';
import type { PosSettings } from '../../../domain/store/settings.ts';
import { type Figure, Figures } from '../../ui/index.ts';

interface Period {
  metrics: DashboardMetrics;
  /** Undefined until they have loaded, as the remittances below. */
  expenses: readonly RegisterExpenseRow[] | undefined;
  remittances: RemittanceSummary | undefined;
  settings: PosSettings | undefined;
}

/** What the period brought, in sixteen figures. Expenses and remittances are those of all branches. */
export function HeadlineTiles(period: Period) {
  return (
    <Figures
      page
      figures={[...salesFigures(period), ...moneyFigures(period)]}
      className="dash-kpi-strip wide:grid! wide:grid-cols-8 wide:max-[75rem]:grid-cols-4 *:first:shadow-[inset_0_3px_var(--accent)] *:px-3! *:tracking-tight"
    />
  );
}

const accent = 'text-accent-strong';
const amber = 'text-amber';
const danger = 'text-danger';

function salesFigures({ metrics, settings }: Period): Figure[] {
  const { grossSales, netSales, totalDiscounts, totalRefunds, totalTax, grossProfit, totalLaborCost } = metrics;
  return [
    ['Total Gross Sales', formatMoney(grossSales), 'before discounts & refunds', accent],
    ['Net Sales', formatMoney(netSales), 'gross − discounts − refunds', accent],
    takenOff('Discounts & Promos', totalDiscounts, 'promo + item + order-level', amber),
    takenOff('Refunds', totalRefunds, 'refunded to customers', danger),
    ['Tax (VAT)', formatMoney(totalTax), vatNote(settings), totalTax > 0 ? amber : 'text-ink-3'],
    outcome('Gross Profit', grossProfit, shareOf(grossProfit, grossSales, 'gross sales')),
    takenOff('Labor Cost (est.)', totalLaborCost, 'daily rates + hourly staff hours, this period', danger),
    outcome('Net Margin (est.)', metrics.netMargin, 'gross profit − labor cost'),
  ];
}

function moneyFigures({ metrics, expenses, remittances }: Period): Figure[] {
  const { grossProfit, expectedCash, expectedEwallet, cashRevenue, ewalletRevenue, totalRevenue } = metrics;
  return [
    ...expenseFigures(grossProfit, expenses),
    ['Expected Cash', formatMoney(expectedCash), 'all registers, this period', accent],
    ['Expected E-Wallet', formatMoney(expectedEwallet), 'all e-wallet floats', amber],
    remittances
      ? ['Remittance Fees', formatMoney(remittances.fees), remittanceNote(remittances), amber]
      : unknown('Remittance Fees'),
    ['Cash Payments', formatMoney(cashRevenue), shareOf(cashRevenue, totalRevenue, 'sales'), accent],
    ['E-Wallet Payments', formatMoney(ewalletRevenue), shareOf(ewalletRevenue, totalRevenue, 'sales'), amber],
  ];
}

/** Goods that a register has paid for are stock, and reach the profit once they are sold. */
function expenseFigures(grossProfit: number, expenses: Period['expenses']): Figure[] {
  if (!expenses) return ['Inventory Expenses', 'Other Expenses', 'Net Profit'].map(unknown);
  const stock = expenses.filter(({ category, convertedToPoId }) => category === 'Inventory' || convertedToPoId);
  const [spent, onStock] = [expenses, stock].map((entries) => sum(entries, ({ amount }) => amount)) as [number, number];
  const entries = (count: number) => countOf(count, 'entry', 'entries');
  return [
    takenOff('Inventory Expenses', onStock, `${entries(stock.length)} · stock (counts in COGS)`, amber),
    takenOff('Other Expenses', spent - onStock, `${entries(expenses.length - stock.length)} · operating`, danger),
    outcome('Net Profit', grossProfit - (spent - onStock), 'gross profit − other expenses'),
  ];
}

const takenOff = (label: string, amount: number, note: string, tone: string): Figure => [
  label,
  `−${formatMoney(amount)}`,
  note,
  amount > 0 ? tone : 'text-ink-3',
];

const outcome = (label: string, amount: number, note: string): Figure => [
  label,
  formatMoney(amount),
  note,
  amount >= 0 ? accent : danger,
];

const unknown = (label: string): Figure => [label, '—', undefined, 'text-ink-3'];

const shareOf = (part: number, whole: number, name: string): string =>
  whole > 0 ? `${((part / whole) * 100).toFixed(1)}% of ${name}` : '—';

const remittanceNote = ({ count, sent, received }: RemittanceSummary): string =>
  `${countOf(count, 'txn')} · ${sent} sent / ${received} rcv`;

function vatNote(settings?: PosSettings): string {
  const rate = Number(settings?.vatRate) || 0;
  return rate > 0 ? `${rate}% ${settings?.vatType ?? 'inclusive'}` : 'non-VAT';
}
