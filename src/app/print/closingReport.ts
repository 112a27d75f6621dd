/*
 * Turns the snapshot of a closed register into an HTML document for the receipt roll.
 * closingReport hands the same RegisterClose to a function for each group of rows and joins the
 * results in a single table. Totals and variances come ready from the tally and the count; what is
 * added up here is mainly cash expenses, e-wallet entries and counted money. A group with nothing
 * to show returns false, and the code relies on the html tag printing nothing for it.
 */
import { formatPrintedDateTime, formatTime } from '../../domain/dates.ts';
import { html, type Markup } from '../../domain/html.ts';
import { formatMoney, toCentavos } from '../../domain/money.ts';
import { countOf, sum } from '../../domain/numbers.ts';
import { nameInitials } from '../../domain/people.ts';
import { findEwalletAccount, type RegisterClose } from '../../domain/register/closingSnapshot.ts';
import { billsAndCoins, countedPieces, denominationLabel } from '../../domain/register/denominations.ts';
import { type CashFundAdjustment, isPrepaidLoad } from '../../domain/register/register.ts';
import { accountsToCount, expensesByCategory, varianceLabel } from '../../domain/register/tally.ts';
import type { PaymentPart } from '../../domain/sales/orders.ts';
import { ewalletAccountLabel } from '../../domain/store/settings.ts';
import {
  receiptDividerRowHtml,
  receiptHeadingRowHtml,
  receiptLineHtml,
  rollDocument,
  receiptRowHtml as row,
} from './paper.ts';

/** The closing report of a register for receipt paper: how the expected money came about, and what was counted. */
export function closingReport(close: RegisterClose): string {
  // The count and the tally are read inside the row functions, so a value that is missing from the
  // snapshot can't be made up for here.
  const { register, cashierName, settings, supervisor } = close;
  const body = html`
<h1>${settings?.storeName ?? 'Orvek POS'}</h1>
${settings?.storeTin && html`<p>${settings.storeTin}</p>`}
<p class="title">CLOSING REPORT</p>
<p>${formatPrintedDateTime(Date.now())}</p>
<table>
${receiptDividerRowHtml()}
${row('Session opened:', register.openTime ? formatPrintedDateTime(register.openTime) : '—')}
${cashierName.trim() && row('Cashier:', nameInitials(cashierName))}
${salesRows(close)}
${creditRows(close)}
${remittanceRows(close)}
${prepaidLoadRows(close)}
${cashDrawerRows(close)}
${ewalletRows(close)}
${entryRows(close)}
${cashCountRows(close)}
${outcomeRows(close)}
${
  supervisor &&
  section(
    'Authorization',
    row('Authorized by', html`${supervisor.fullName || supervisor.username} (${supervisor.role})`, 'strong'),
  )
}
${receiptDividerRowHtml()}
</table>
<p>Register Closed</p>`;
  return rollDocument('Closing Report', body);
}

/**
 * False stands for a row that is left out, and nested arrays let a condition cover several rows at
 * once, so the sections can state their conditions inline.
 */
type Rows = Markup | false | Rows[];

/**
 * Starts with its own divider, so callers add dividers only between parts of a section.
 */
function section(title: string, ...rows: Rows[]): Markup {
  return html`${receiptDividerRowHtml()}${receiptHeadingRowHtml(title)}${rows}`;
}

/** A row that is left out if the amount is 0. */
const rowOf = (label: string, amount: number, written = formatMoney(amount)) => amount > 0 && row(label, written);

function salesRows({ tally }: RegisterClose): Markup {
  const { cashSales, ewalletSales, creditSales, totalSales } = tally;
  // The Record type makes the compiler demand an entry for each PaymentPart, so a new way to pay
  // can't be forgotten here. The rows print in the order of these keys. Cash and e-wallet are
  // shown even at 0, credit only if there was some.
  const paid: Record<PaymentPart, Markup[] | false> = {
    cash: [row('Cash Sales', formatMoney(cashSales)), receiptLineHtml(`(${countOf(tally.cashOrderCount, 'order')})`)],
    ewallet: [
      row('E-Wallet Sales', formatMoney(ewalletSales)),
      receiptLineHtml(`(${countOf(tally.ewalletOrderCount, 'order')})`),
    ],
    credit: creditSales > 0 && [
      row('Credit Sales', formatMoney(creditSales)),
      receiptLineHtml(`(${countOf(tally.creditOrderCount, 'order')} on credit — not paid)`),
    ],
  };
  return section(
    'Session Sales',
    ...Object.values(paid),
    row('TOTAL SALES', formatMoney(totalSales), 'strong'),
    receiptLineHtml(`(${countOf(tally.totalOrderCount, 'order')} total)`),
  );
}

function creditRows({ tally }: RegisterClose): Markup | false {
  const { creditSales, creditOrderCount, utangTotal, utangCash, utangEwallet, utangPaymentCount } = tally;
  // Either side is enough: a session without credit sales still gets this section if old debts
  // were paid, and then shows just the payment rows.
  if (!(utangTotal > 0 || creditSales > 0)) return false;
  return section(
    'Customer Credit',
    creditSales > 0 && [
      row('Credit Issued (Sales on Credit)', formatMoney(creditSales)),
      receiptLineHtml(`(${countOf(creditOrderCount, 'order')})`),
    ],
    utangTotal > 0 && row('Credit Payments Received', formatMoney(utangTotal), 'strong'),
    rowOf('via Cash', utangCash),
    rowOf('via E-Wallet', utangEwallet),
    utangPaymentCount > 0 && receiptLineHtml(`(${countOf(utangPaymentCount, 'payment')})`),
  );
}

function remittanceRows({ tally: { remittance } }: RegisterClose): Markup | false {
  const { count, cashIn, cashOut, fees, feesCash, feesEwallet } = remittance;
  // Decided by the number of transactions and not by amounts, so a session with remittances prints
  // Cash In, Cash Out and Service Fee even where one of them is 0.
  if (count === 0) return false;
  return section(
    `Remittance (${countOf(count, 'txn')})`,
    row('Cash In', formatMoney(cashIn)),
    row('Cash Out', formatMoney(cashOut)),
    row('Service Fee', formatMoney(fees)),
    rowOf('via Cash', feesCash),
    rowOf('via E-Wallet', feesEwallet),
  );
}

function prepaidLoadRows({ tally: { prepaidLoad } }: RegisterClose): Markup | false {
  // Both effects are signed: money that left the drawer or the e-wallet prints as negative, and 0
  // prints with a plus.
  const { count, fees, cash, ewallet } = prepaidLoad;
  if (count === 0) return false;
  return section(
    `Prepaid Load (${countOf(count, 'sale')})`,
    row('Fees Earned', formatMoney(fees)),
    row('Cash Effect', printedEffect(cash)),
    row('E-Wallet Effect', printedEffect(ewallet)),
  );
}

function cashDrawerRows({ tally }: RegisterClose): Markup {
  // The rows explain expectedCash but are not added up here, because the tally supplies it. If the
  // tally starts to count something new, add a row for it, or the printed lines no longer lead to
  // the total.
  const { cashSales, remittance, nonExpenseAdjustmentTotal: payInOut, expectedCash } = tally;
  return section(
    'Cash Drawer',
    row('Opening Cash', formatMoney(tally.openAmount)),
    salesWithFees('+ Cash Sales', cashSales, remittance.feesCash),
    rowOf('+ Credit Cash Payments', tally.utangCash),
    rowOf('+ Cash In (remittance)', remittance.cashIn),
    rowOf('− Cash Out (remittance)', remittance.cashOut, `-${formatMoney(remittance.cashOut)}`),
    movedRow('Pay In/Out', payInOut),
    rowOf('− Expenses', cashExpenseTotal(tally), formatMoney(-cashExpenseTotal(tally))),
    rowOf('− Cash Refunds', tally.cashRefunds, `-${formatMoney(tally.cashRefunds)}`),
    row('= Expected Cash', formatMoney(expectedCash), 'strong'),
  );
}

/**
 * Expenses paid from another source don't touch the drawer. This filter keeps them out of the
 * drawer rows and out of the expense section alike.
 */
const cashExpenses = ({ expenseEntries }: RegisterClose['tally']) =>
  expenseEntries.filter(({ paymentSource }) => paymentSource === 'cash');
/**
 * Adds absolute amounts, so the sign in which an expense is stored doesn't matter: -150 and -50
 * give 200. The drawer row and "Total Expenses" both use this sum and therefore agree.
 */
const cashExpenseTotal = (tally: RegisterClose['tally']) => sum(cashExpenses(tally), ({ amount }) => Math.abs(amount));

/**
 * Shows sales and service fees as one sum and then splits it in a second row. Sales of 300 with
 * fees of 20 print ₱320.00, followed by "₱300.00 + ₱20.00". Without fees the second row is left
 * out.
 */
function salesWithFees(label: string, sales: number, fees: number): Rows {
  return [
    row(label, formatMoney(sales + fees)),
    fees > 0 && row('↳ POS sales + service fees', `${formatMoney(sales)} + ${formatMoney(fees)}`, 'long'),
  ];
}

/**
 * Unlike rowOf, this also prints negative amounts. Zero is judged in centavos, and the plus goes
 * before the label only if the amount isn't negative.
 */
const movedRow = (label: string, amount: number) =>
  toCentavos(amount) !== 0 && row(`${amount >= 0 ? '+' : ''}${label}`, formatMoney(amount));

/**
 * Mirrors the cash drawer section for the e-wallet. Remittances count the other way round here: a
 * Cash Out fills the e-wallet while it empties the drawer, and a Cash In does the opposite. As
 * with cash, the expected balance comes from the tally. If the e-wallet was not counted
 * (actualEwallet is null), the report ends this section without actual balance and variance.
 */
function ewalletRows(close: RegisterClose): Markup {
  const { register, settings, tally, count } = close;
  const { remittance, expectedEwallet } = tally;
  // May find no account, in which case the heading goes without an account name.
  const primary = findEwalletAccount(register.ewalletAccountSyncId, settings);
  // Printed one by one only if there are at least two, since a single account would repeat the
  // totals of the section.
  const shown = accountsToCount(count.accounts);
  return section(
    primary ? `E-Wallet Balance — ${ewalletAccountLabel(primary)}` : 'E-Wallet Balance',
    row('Opening E-Wallet', formatMoney(tally.openEwalletAmount)),
    salesWithFees('+ E-Wallet Sales', tally.ewalletSales, remittance.feesEwallet),
    rowOf('+ Credit E-Wallet Payments', tally.utangEwallet),
    rowOf('+ Cash Out (remittance e-wallet in)', remittance.cashOut),
    rowOf('− Cash In (remittance e-wallet out)', remittance.cashIn, `-${formatMoney(remittance.cashIn)}`),
    movedRow(
      'E-Wallet Pay In/Out',
      sum(ewalletEntries(close), ({ amount }) => amount),
    ),
    movedRow('Prepaid Load (E-Wallet)', tally.netPrepaidLoadEwallet),
    rowOf('− E-Wallet Refunds', tally.ewalletRefunds, `-${formatMoney(tally.ewalletRefunds)}`),
    row('= Expected E-Wallet', formatMoney(expectedEwallet), 'strong'),
    shown.length > 1 && shown.map(accountRows),
    count.actualEwallet !== null && [
      row(
        count.accounts.length > 1 ? 'Actual E-Wallet (total)' : 'Actual E-Wallet',
        formatMoney(count.actualEwallet),
        'strong',
      ),
      row(ewalletVarianceLabel(count.ewalletVariance ?? 0), printedEffect(count.ewalletVariance ?? 0), 'strong'),
    ],
  );
}

/** All e-wallet entries but prepaid loads, which have a section of their own. */
const ewalletEntries = ({ register }: RegisterClose) =>
  register.ewalletAdjustments.filter((entry) => !isPrepaidLoad(entry));

/**
 * Zero is settled here, so varianceLabel is asked only about a real difference, and its answer
 * gets the prefix that tells it from the cash variance.
 */
const ewalletVarianceLabel = (variance: number) =>
  variance === 0 ? 'No E-Wallet Variance' : `E-Wallet ${varianceLabel(variance)}`;

/**
 * An account that was not counted has null as its actual amount and shows just what was expected.
 * That differs from a counted 0, which prints with its variance.
 */
function accountRows({ label, expected, actual, variance }: RegisterClose['count']['accounts'][number]): Rows {
  return [
    row(`${label} — Expected`, formatMoney(expected)),
    actual !== null &&
      variance !== null && [
        row(`${label} — Actual`, formatMoney(actual)),
        row(`${label} — ${varianceLabel(variance)}`, printedEffect(variance)),
      ],
  ];
}

/**
 * Lists the single entries behind the sums of the sections above. Cash expenses appear twice,
 * first added up by category and then one by one, with the total in between. Groups without
 * entries vanish together with their headings.
 */
function entryRows(close: RegisterClose): Rows {
  const { tally } = close;
  const expenses = cashExpenses(tally);
  return [
    listOf('Pay In/Out Entries', tally.payInOutEntries),
    listOf('📱 Prepaid Load Entries', tally.prepaidLoadEntries),
    expenses.length > 0 &&
      section(
        'Expenses by Category',
        expensesByCategory(expenses).map(({ category, amount }) => row(category, spent(amount))),
        receiptDividerRowHtml(),
        row('Total Expenses', `−${formatMoney(cashExpenseTotal(tally))}`, 'strong'),
        receiptLineHtml(html`<b>Expense Entries</b>`),
        expenses.map((entry) => row(expenseText(entry), spent(entry.amount))),
      ),
    listOf('E-Wallet Pay In/Out Entries', ewalletEntries(close)),
    listOf('📱 Prepaid Load Entries (E-Wallet side)', tally.prepaidLoadEwalletEntries),
  ];
}

/**
 * Drops the stored sign and writes its own minus, so 150 and -150 both print as −₱150.00.
 */
const spent = (amount: number) => html`<b>−${formatMoney(Math.abs(amount))}</b>`;

/**
 * Keeps the sign of each entry, unlike the expense rows, because these lists mix money that came
 * in with money that went out. An entry without a reason prints just its time and amount.
 */
function listOf(title: string, entries: readonly CashFundAdjustment[]): Markup | false {
  if (entries.length === 0) return false;
  return section(
    title,
    entries.map(({ time, reason, amount }) =>
      row(`${formatTime(time)} ${reason ?? ''}`, html`<b>${printedEffect(amount)}</b>`),
    ),
  );
}

/**
 * Joins the parts that exist: category "Supplies", invoice 881 and note "bags" give the time and
 * then "Supplies SI#881 · bags". A missing or empty category becomes a dash.
 */
function expenseText({ time, category, salesInvoiceNumber, note }: CashFundAdjustment): string {
  const invoice = salesInvoiceNumber ? ` SI#${salesInvoiceNumber}` : '';
  return `${formatTime(time)} ${category || '—'}${invoice}${note ? ` · ${note}` : ''}`;
}

/**
 * Prints a block for each group that billsAndCoins returns, with a heading, a row for each
 * denomination and a subtotal. Three pieces of 100 and two of 50 in a group give "5 pcs" in the
 * heading and ₱400.00 as subtotal.
 */
function cashCountRows({ denomCounts }: RegisterClose): Markup | false {
  const kinds = billsAndCoins(countedPieces(denomCounts));
  if (kinds.length === 0) return false;
  // The section already opens with a divider, so only the groups after the first add one.
  return section(
    'Cash Count',
    ...kinds.flatMap(([title, denominations], at) => [
      at > 0 && receiptDividerRowHtml(),
      receiptLineHtml(html`<b>${title} (${sum(denominations, ({ pieces }) => pieces)} pcs)</b>`),
      ...denominations.map((denomination) => {
        const { pieces, value } = denomination;
        return row(`${denominationLabel(denomination)} × ${pieces} pcs`, formatMoney(value * pieces));
      }),
      row(`${title} Subtotal`, html`<b>${formatMoney(sum(denominations, ({ value, pieces }) => value * pieces))}</b>`),
    ]),
  );
}

/**
 * The variance is printed as the count holds it and is not worked out again from the two amounts
 * above it. These rows have no heading, just a divider, so they stand out as the result of the
 * report.
 */
function outcomeRows({ tally: { expectedCash }, count: { actualCash, variance } }: RegisterClose): Rows {
  return [
    receiptDividerRowHtml(),
    row('Expected Cash', formatMoney(expectedCash)),
    row('Actual Cash', formatMoney(actualCash), 'strong'),
    row(varianceLabel(variance), printedEffect(variance), 'total'),
  ];
}

/** "+₱20.00", "₱-20.00" */
const printedEffect = (amount: number): string =>
  toCentavos(amount) >= 0 ? `+${formatMoney(Math.abs(amount))}` : formatMoney(amount);
