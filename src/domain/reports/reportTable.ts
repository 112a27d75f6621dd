import { csvCell } from '../csv.ts';
import { shopFormat } from '../dates.ts';
import { groupedBy } from '../groups.ts';
import { formatSignedMoney, toCentavos } from '../money.ts';
import { roundToHundredths, sum, withoutRoundingNoise } from '../numbers.ts';
import type { RegisterExpenseRow } from '../register/register.ts';
import { hasMoved, type RemittanceTransaction } from '../register/remittance.ts';
import type { Order } from '../sales/orders.ts';
import { type PaidOrder, paymentMethodLabel } from '../sales/payments.ts';
import type { ProductSalesRow } from './productSales.ts';
import { BEFORE_REFUNDS } from './profit.ts';

/** A sale in a report. It may also be a group of similar sales; `orders` is their number. */
export type ReportSale = PaidOrder &
  Pick<Order, 'refNumber' | 'createdAt' | 'cashierName' | 'customerName' | 'priceMode' | 'note'> &
  ReportSums;

/** The sums of a group of sales. */
export type ReportSums = Pick<Order, 'subtotal' | 'discountTotal' | 'total' | 'refundedTotal'> & { orders: number };

/** The datasets of custom reports, with the type of their rows. */
export interface ReportRows {
  products: ProductSalesRow;
  sales: ReportSale;
  expenses: RegisterExpenseRow;
  remittances: RemittanceTransaction;
}
export type ReportDataset = keyof ReportRows;

type Cell = string | number;
interface Heading {
  /** Identifies the column, so that people can choose it. The columns of a grouped report have no key. */
  key?: string;
  label: string;
  /** Whether the column has numbers, which are summed and right-aligned. */
  num?: boolean;
  money?: boolean;
}

/** A column of a report with one line for each row. `total` computes its footer if that is not the sum of the cells. */
export interface ReportColumn<Row> extends Heading {
  key: string;
  isChosen: boolean;
  cell: (row: Row) => Cell;
  total?: (rows: readonly Row[]) => number;
}

/** A column of a grouped report. `of` computes the figure of a group. */
interface GroupFigure<Row> extends Heading {
  of: (rows: readonly Row[]) => number;
}

interface Grouping<Row> {
  value: string;
  label: string;
  of: (row: Row) => string;
}

interface Dataset<Row> {
  label: string;
  columns: readonly ReportColumn<Row>[];
  /** A note about what the figures leave out. */
  note?: string;
  /** The word for one row, for the footer. */
  row: string;
  /** The label of the choice without grouping. */
  none: string;
  groups: readonly Grouping<Row>[];
  /** The heading of the column with the group names. */
  grouped: string;
  /** The columns of a grouped report. The first is the number of rows. */
  figures: readonly [GroupFigure<Row>, ...GroupFigure<Row>[]];
  /** The label of the figure by which groups are sorted, the largest first. If absent, they are sorted by name. */
  largest?: string;
}

export interface ReportTable {
  header: Heading[];
  rows: Cell[][];
  footer?: Cell[];
  /** The number of all rows, even if `rows` has only the first ones. */
  count: number;
}

const text = <Row>(key: string, label: string, cell: (row: Row) => Cell, isChosen = true): ReportColumn<Row> => ({
  key,
  label,
  cell,
  isChosen,
});
const count = <Row>(key: string, label: string, cell: (row: Row) => number, isChosen = true): ReportColumn<Row> => ({
  ...text(key, label, cell, isChosen),
  num: true,
});
const money = <Row>(key: string, label: string, cell: (row: Row) => number, isChosen = true): ReportColumn<Row> => ({
  ...count(key, label, (row) => withoutRoundingNoise(cell(row)), isChosen),
  money: true,
});

const numericDate = shopFormat('en-PH');
const clockTime = shopFormat('en-PH', { hour: '2-digit', minute: '2-digit' });
/** "2026-12-23 14:47": the Swedish format can be sorted as text. */
const sortable = shopFormat('sv-SE', { dateStyle: 'short', timeStyle: 'short' });
const dateOf = (time: string) => numericDate.format(new Date(time));
const timeOf = (time: string) => clockTime.format(new Date(time));
const dayOf = (time: string) => sortable.format(new Date(time)).slice(0, 10);
const hourOf = (time: string) => `${sortable.format(new Date(time)).slice(11, 13)}:00`;
const weekdays = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'];
function weekdayOf(time: string): string {
  const day = (new Date(dayOf(time)).getUTCDay() + 6) % 7;
  return `${day + 1} ${weekdays[day]}`;
}
const tenths = (value: number) => Math.round(value * 10) / 10;

const sales = {
  revenue: (rows: readonly ProductSalesRow[]) => sum(rows, ({ revenue }) => revenue),
  cost: (rows: readonly ProductSalesRow[]) => sum(rows, ({ cost }) => cost),
  margin(rows: readonly ProductSalesRow[]) {
    const revenue = sales.revenue(rows);
    return revenue > 0 ? tenths(((revenue - sales.cost(rows)) / revenue) * 100) : 0;
  },
  orders: (rows: readonly ReportSale[]) => sum(rows, ({ orders }) => orders),
  gross: (rows: readonly ReportSale[]) => sum(rows, ({ total }) => total),
  refunds: (rows: readonly ReportSale[]) => sum(rows, ({ refundedTotal }) => refundedTotal),
};

/** The sums of remittances. Failed and cancelled ones are listed, but not added. */
const remitted = {
  principal: (rows: readonly RemittanceTransaction[]) => sum(rows.filter(hasMoved), ({ amount }) => amount),
  fees: (rows: readonly RemittanceTransaction[]) => sum(rows.filter(hasMoved), ({ serviceFee }) => serviceFee),
};

const PRODUCT_SALES_COLUMNS: readonly ReportColumn<ProductSalesRow>[] = [
  text('product', 'Product', ({ productName }) => productName),
  text('category', 'Category', ({ category }) => category),
  count('qty', 'Qty Sold', ({ qtySold }) => qtySold),
  count('refundedQty', 'Refunded Qty', ({ refundedQty }) => refundedQty, false),
  money('revenue', 'Revenue', ({ revenue }) => revenue),
  money('cost', 'Cost', ({ cost }) => cost),
  money('profit', 'Profit', ({ profit }) => profit),
  { ...count('margin', 'Margin %', ({ marginPct }) => tenths(marginPct)), total: sales.margin },
];

const ORDER_COLUMNS: readonly ReportColumn<ReportSale>[] = [
  text('ref', 'Ref #', ({ refNumber }) => refNumber),
  text('date', 'Date', ({ createdAt }) => dateOf(createdAt)),
  text('time', 'Time', ({ createdAt }) => timeOf(createdAt)),
  text('cashier', 'Cashier', ({ cashierName }) => cashierName ?? '—'),
  text('method', 'Method', paymentMethodLabel),
  text('customer', 'Customer', ({ customerName }) => customerName ?? '', false),
  text('priceMode', 'Price Mode', ({ priceMode }) => priceMode, false),
  money('subtotal', 'Subtotal', ({ subtotal }) => subtotal, false),
  money('discount', 'Discount', ({ discountTotal }) => discountTotal, false),
  money('total', 'Total', ({ total }) => total),
  money('refunded', 'Refunded', ({ refundedTotal }) => refundedTotal),
  money('net', 'Net', ({ total, refundedTotal }) => total - refundedTotal),
  text('note', 'Note', ({ note }) => note ?? '', false),
];

export const ORDER_GROUPS = [
  { value: 'day', label: 'Day', of: ({ createdAt }) => dayOf(createdAt) },
  { value: 'hour', label: 'Hour of Day', of: ({ createdAt }) => hourOf(createdAt) },
  { value: 'weekday', label: 'Day of Week', of: ({ createdAt }) => weekdayOf(createdAt) },
  { value: 'cashier', label: 'Cashier', of: ({ cashierName }) => cashierName ?? '—' },
  { value: 'method', label: 'Payment Method', of: paymentMethodLabel },
] as const satisfies Grouping<ReportSale>[];

const EXPENSE_COLUMNS: readonly ReportColumn<RegisterExpenseRow>[] = [
  text('date', 'Date', ({ time }) => dateOf(time)),
  text('time', 'Time', ({ time }) => timeOf(time)),
  text('category', 'Category', ({ category }) => category),
  text('cashier', 'Cashier', ({ cashierName }) => cashierName ?? '—'),
  text('recipient', 'Paid To', ({ recipient }) => recipient ?? '', false),
  text('si', 'SI #', ({ salesInvoiceNumber }) => salesInvoiceNumber ?? '', false),
  text('note', 'Note', ({ note }) => note ?? ''),
  money('amount', 'Amount', ({ amount }) => amount),
];

const REMITTANCE_COLUMNS: readonly ReportColumn<RemittanceTransaction>[] = [
  text('txn', 'Txn #', ({ txnNumber }) => txnNumber),
  text('date', 'Date', ({ createdAt }) => dateOf(createdAt)),
  text('time', 'Time', ({ createdAt }) => timeOf(createdAt)),
  text('direction', 'Direction', ({ direction }) => direction),
  text('platform', 'Platform', ({ platform }) => platform),
  text('payMethod', 'Paid Via', ({ customerPaymentMethod }) => customerPaymentMethod, false),
  text('cashier', 'Cashier', ({ cashierName }) => cashierName ?? '—'),
  { ...money('amount', 'Principal', ({ amount }) => amount), total: remitted.principal },
  { ...money('fee', 'Fee', ({ serviceFee }) => serviceFee), total: remitted.fees },
  text('status', 'Status', ({ status }) => status, false),
];

const rowCount = { num: true, of: (rows: readonly unknown[]) => rows.length };

/** The datasets in the order of the menu. */
export const REPORT_DATASETS: { [Name in ReportDataset]: Dataset<ReportRows[Name]> } = {
  products: {
    label: 'Product Sales',
    columns: PRODUCT_SALES_COLUMNS,
    note: BEFORE_REFUNDS,
    row: 'product',
    none: 'None (per product)',
    groups: [{ value: 'category', label: 'Category', of: ({ category }) => category }],
    grouped: 'Category',
    figures: [
      { label: 'Products', ...rowCount },
      { label: 'Qty Sold', num: true, of: (rows) => sum(rows, ({ qtySold }) => qtySold) },
      { label: 'Revenue', money: true, of: sales.revenue },
      { label: 'Cost', money: true, of: sales.cost },
      { label: 'Profit', money: true, of: (rows) => sales.revenue(rows) - sales.cost(rows) },
      { label: 'Margin %', num: true, of: sales.margin },
    ],
    largest: 'Revenue',
  },
  sales: {
    label: 'Sales (Orders)',
    columns: ORDER_COLUMNS,
    row: 'row',
    none: 'None (raw rows)',
    groups: ORDER_GROUPS,
    grouped: 'Group',
    figures: [
      { label: 'Orders', num: true, of: sales.orders },
      { label: 'Gross', money: true, of: sales.gross },
      { label: 'Refunds', money: true, of: sales.refunds },
      { label: 'Net', money: true, of: (rows) => sales.gross(rows) - sales.refunds(rows) },
    ],
  },
  expenses: {
    label: 'Expenses',
    columns: EXPENSE_COLUMNS,
    row: 'row',
    none: 'None (raw rows)',
    groups: [
      { value: 'day', label: 'Day', of: ({ time }) => dayOf(time) },
      { value: 'category', label: 'Category', of: ({ category }) => category },
      { value: 'cashier', label: 'Cashier', of: ({ cashierName }) => cashierName ?? '—' },
    ],
    grouped: 'Group',
    figures: [
      { label: 'Entries', ...rowCount },
      { label: 'Total', money: true, of: (rows) => sum(rows, ({ amount }) => amount) },
    ],
    largest: 'Total',
  },
  remittances: {
    label: 'Remittances',
    columns: REMITTANCE_COLUMNS,
    row: 'row',
    none: 'None (raw rows)',
    groups: [
      { value: 'day', label: 'Day', of: ({ createdAt }) => dayOf(createdAt) },
      { value: 'direction', label: 'Direction', of: ({ direction }) => direction },
      { value: 'platform', label: 'Platform', of: ({ platform }) => platform || '—' },
      { value: 'cashier', label: 'Cashier', of: ({ cashierName }) => cashierName ?? '—' },
    ],
    grouped: 'Group',
    figures: [
      { label: 'Txns', ...rowCount },
      { label: 'Principal', money: true, of: remitted.principal },
      { label: 'Fees', money: true, of: remitted.fees },
    ],
  },
};

/**
 * Builds the table of a report with all columns, or with one line for each group if `group` names a grouping. The sums
 * are computed from `all`, because `rows` may have only the first rows of the report.
 */
export function buildReportTable<Name extends ReportDataset>(
  name: Name,
  group: string,
  rows: readonly ReportRows[Name][],
  all = rows,
): ReportTable {
  const dataset: Dataset<ReportRows[Name]> = REPORT_DATASETS[name];
  const grouping = dataset.groups.find(({ value }) => value === group);
  if (grouping) return groupedTable(dataset, grouping.of, all);
  const { columns } = dataset;
  return {
    header: columns.map(({ key, label, num, money }) => ({ key, label, num, money })),
    rows: rows.map((row) => columns.map(({ cell }) => cell(row))),
    footer: columns.map(({ num, cell, total }) =>
      num ? roundToHundredths(total ? total(all) : sum(all, (row) => Number(cell(row)) || 0)) : '',
    ),
    count: dataset.figures[0].of(all),
  };
}

function groupedTable<Row>(dataset: Dataset<Row>, groupOf: (row: Row) => string, rows: readonly Row[]): ReportTable {
  const figures = (of: readonly Row[]) => dataset.figures.map((figure) => roundToHundredths(figure.of(of)));
  const groups = [...groupedBy(rows, groupOf)].map(([group, of]): Cell[] => [group, ...figures(of)]);
  const largest = 1 + dataset.figures.findIndex(({ label }) => label === dataset.largest);
  groups.sort((one, other) => (largest ? Number(other[largest]) - Number(one[largest]) : one[0]! < other[0]! ? -1 : 1));
  return {
    header: [{ label: dataset.grouped }, ...dataset.figures.map(({ label, money }) => ({ label, money, num: true }))],
    rows: groups,
    footer: ['TOTAL', ...figures(rows)],
    count: groups.length,
  };
}

/** Reduces a table to the chosen columns, in the order of the table. */
export function chooseColumns(name: ReportDataset, table: ReportTable, chosen: readonly string[]): ReportTable {
  const places = table.header.flatMap(({ key }, at) => (key && chosen.includes(key) ? [at] : []));
  const ofChosen = <T>(cells: readonly T[]) => places.map((at) => cells[at]!);
  const header = ofChosen(table.header);
  const footer = ofChosen(table.footer ?? []);
  if (header[0] && !header[0].num) footer[0] = `${table.count} ${REPORT_DATASETS[name].row}s`;
  return {
    header,
    rows: table.rows.map(ofChosen),
    footer: header.some(({ num }) => num) ? footer : undefined,
    count: table.count,
  };
}

/** "Sales (Orders) by Hour of Day" */
export function reportTitle(name: ReportDataset, group: string): string {
  const { label, groups } = REPORT_DATASETS[name];
  const by = groups.find(({ value }) => value === group);
  return by ? `${label} by ${by.label}` : label;
}

/** "orvek-sales-by-day-20261201_20261220.csv" */
export function reportFileName(name: ReportDataset, group: string, { from, to }: { from: string; to: string }): string {
  const by = group === 'none' ? '' : `-by-${group}`;
  return `orvek-${name}${by}-${`${from}_${to}`.replaceAll('-', '')}.csv`;
}

/**
 * Writes a table as CSV, each cell in quotes. Amounts are in whole centavos, as on the screen. So the rows may add up
 * to a few centavos more or less than the total.
 */
export function reportCsv({ header, rows, footer }: ReportTable): string {
  const written = (cell: Cell, at: number) =>
    csvCell(header[at]?.money && typeof cell === 'number' ? toCentavos(cell) / 100 : cell, 'always');
  return [header.map(({ label }) => label), ...rows, ...(footer ? [footer] : [])]
    .map((cells) => cells.map(written).join(','))
    .join('\r\n');
}

/** The text of a cell on the screen: amounts as money, other numbers with commas. */
export function reportCellText(cell: Cell, { money }: Heading): string {
  if (typeof cell === 'string') return cell;
  return money ? formatSignedMoney(cell) : cell.toLocaleString('en-PH');
}
