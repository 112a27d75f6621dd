/*
 * Renders the sections of a shift summary from the stored figures of a close, or from a live tally
 * when one is passed along. SessionSummary decides which sections appear, and a builder function
 * per section turns the same pair of close and tally into rows of label, text, note and tone. The
 * tally adds remittance fees to the sales rows and supplies extra notes. Missing fields carry
 * meaning: without total sales the close counts as uncounted, and without the split totals the
 * builders fall back to coarser rows. Nothing is fetched or changed here.
 */
import { formatMoney, formatPlusMinus, formatSignedMoney, toCentavos } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import type { ClosingReportSnapshot } from '../../../domain/register/closingReport.ts';
import type { RegisterCloseTally } from '../../../domain/register/tally.ts';
import type { PaymentPart } from '../../../domain/sales/orders.ts';
import { type Figure, Figures } from '../../ui/index.ts';
import { Section } from './sections.tsx';

interface Summed {
  /** The figures of the close. Take-over closes and older ones lack some. */
  close: Partial<ClosingReportSnapshot>;
  /** Given only before the close. Sales then include remittance fees, and other figures have more details. */
  tally?: RegisterCloseTally;
}

/** The summary of a shift: its sales, and how the expected money of drawer and e-wallet came about. */
export function SessionSummary({ loading, ...summed }: Summed & { loading?: boolean }) {
  // The loading flag is split off, so the row builders receive only the figures.
  const { close, tally } = summed;
  const { remittanceCount = 0, prepaidLoadCount = 0 } = close;
  const account = !tally && close.ewalletAccountLabel ? ` — ${close.ewalletAccountLabel}` : '';
  return (
    <>
      {close.totalSales !== undefined && (
        <Section title="Session Sales">
          <Figures result loading={loading} figures={salesFigures(summed)} />
        </Section>
      )}
      {remittanceCount > 0 && (
        <Section title={`Remittance — ${countOf(remittanceCount, 'transaction')}`}>
          <Figures figures={remittanceFigures(summed)} />
        </Section>
      )}
      {prepaidLoadCount > 0 && (
        <Section title={`Prepaid Load — ${countOf(prepaidLoadCount, 'sale')}`}>
          <Figures
            figures={[
              ['Fees Earned', formatMoney(close.prepaidLoadFees)],
              moved(summed, '💵 Cash Effect', close.prepaidLoadCash),
              moved(summed, '📱 E-Wallet Effect', close.prepaidLoadEwallet),
            ]}
          />
        </Section>
      )}
      <Section title="Cash Drawer">
        <Figures result={close.expectedCash !== undefined} loading={loading} figures={cashFigures(summed)} />
      </Section>
      {(tally ? tally.showsEwallet : hadEwallet(close)) && (
        <Section title={`📱 E-Wallet Drawer${account}`}>
          <Figures result={close.expectedEwallet !== undefined} loading={loading} figures={ewalletFigures(summed)} />
        </Section>
      )}
    </>
  );
}

/**
 * A finished close has no tally to say whether the shop uses e-wallets, so this infers it from the
 * stored amounts. One positive figure is enough, and missing ones count as zero.
 */
function hadEwallet(close: Summed['close']) {
  const { ewalletSales, remittanceCount, prepaidLoadCount, openEwalletAmount, expectedEwallet } = close;
  // An uncounted close has no sales to go by, so its expected balance counts too. The absolute
  // value makes a balance of −50 pass the positive test below as 50.
  const left = isUncounted(close) ? Math.abs(expectedEwallet ?? 0) : 0;
  return [ewalletSales, remittanceCount, prepaidLoadCount, openEwalletAmount, left].some((figure = 0) => figure > 0);
}

/** Whether this is an override close, which stores no sales. */
const isUncounted = ({ totalSales }: Summed['close']) => totalSales === undefined;

/**
 * A missing amount becomes a dash, so that an unknown expectation can't be read as a balance of
 * zero.
 */
const expected = (label: string, amount?: number): Figure =>
  amount === undefined ? [label, '—'] : figure(label, amount);

const figure = (label: string, amount?: number, note?: string): Figure => [label, formatSignedMoney(amount), note];

/**
 * Without a tally this is a plain figure, and the note is dropped. With one, the amount is written
 * as a change, and a negative one is marked in the danger colour.
 */
function moved({ tally }: Summed, label: string, amount = 0, note?: string): Figure {
  if (!tally) return figure(label, amount);
  return [label, formatPlusMinus(amount), note, amount < 0 ? 'text-danger' : undefined];
}

function salesFigures({ close, tally }: Summed): Figure[] {
  const { cashSales = 0, ewalletSales = 0, totalSales = 0 } = close;
  // Without a tally all fees are zero, so the rows show the sales just as the close holds them.
  const { fees = 0, feesCash = 0, feesEwallet = 0 } = tally?.remittance ?? {};
  // The fees parameter hides the outer total of the same name. Its default of zero matters for
  // credit sales, which pass none. For example, sales of 1000 with 30 in fees and 5 orders give
  // 1030, noted as 5 orders plus 30 fees. Without an order count there is no note at all.
  const sold = (label: string, sales: number, orders?: number, fees = 0): Figure => [
    label,
    formatMoney(sales + fees),
    orders === undefined ? undefined : countOf(orders, 'order') + (fees > 0 ? ` · +${formatMoney(fees)} fees` : ''),
  ];
  // A close holds no credit figure of its own here, so it is what remains of the total: 1000 − 600
  // cash − 300 e-wallet gives 100. The floor of zero keeps a mismatch from showing negative sales.
  const creditSales = tally?.creditSales ?? Math.max(0, totalSales - cashSales - ewalletSales);
  // The Record type makes the compiler demand a row for each payment part. The order of the keys
  // is the order on screen, because Object.values follows it.
  const paid: Record<PaymentPart, Figure> = {
    cash: sold('💵 Cash Sales', cashSales, close.cashOrderCount, feesCash),
    ewallet: sold('📱 E-Wallet Sales', ewalletSales, close.ewalletOrderCount, feesEwallet),
    credit: sold('📒 Credit Sales', creditSales, close.creditOrderCount),
  };
  return [...Object.values(paid), sold('📊 Total Sales', totalSales, close.totalOrderCount, fees)];
}

function remittanceFigures({ close, tally }: Summed): Figure[] {
  const { remittanceCashIn, remittanceCashOut } = close;
  const parts =
    tally && `💵 ${formatMoney(tally.remittance.feesCash)} · 📱 ${formatMoney(tally.remittance.feesEwallet)}`;
  const fee: Figure = ['💼 Service Fee', formatMoney(close.remittanceFees), parts];
  // Both directions are needed for the detailed rows. If either is missing, the net effects on
  // cash and e-wallet are shown instead. A stored zero is not missing and keeps the detailed rows.
  if (remittanceCashIn === undefined || remittanceCashOut === undefined) {
    return [figure('Cash Effect', close.remittanceCash), figure('E-Wallet Effect', close.remittanceEwallet), fee];
  }
  return [
    ['↑ Cash In', formatMoney(remittanceCashIn), '+cash · −e-wallet'],
    ['↓ Cash Out', formatMoney(remittanceCashOut), '−cash · +e-wallet'],
    fee,
  ];
}

/**
 * The rows run from the opening amount through the changes to the expected cash. Parts that have
 * no row of their own go into the note of the last row, and only when there is a tally.
 */
function cashFigures(summed: Summed): Figure[] {
  const { close, tally } = summed;
  const { expenseTotal, nonExpenseAdjustmentTotal, expectedCash } = close;
  const { payInOutEntries = [], prepaidLoadEntries = [], expenseEntries = [] } = close;
  const opening = figure('Opening Cash', close.openAmount);
  if (isUncounted(close)) return [opening, expected('= Expected Cash', expectedCash)];
  const entries = (count: number) => tally && countOf(count, 'entry', 'entries');
  // Splitting the adjustments needs both totals, so a close that lacks either one shows a single
  // combined row. In the split, prepaid load entries are counted together with the pay-in and
  // pay-out entries.
  const changes =
    expenseTotal === undefined || nonExpenseAdjustmentTotal === undefined
      ? [figure('± Adjustments', close.adjustmentTotal)]
      : [
          moved(
            summed,
            '± Pay In/Out',
            nonExpenseAdjustmentTotal,
            entries(payInOutEntries.length + prepaidLoadEntries.length),
          ),
          figure('− Expenses', -expenseTotal, entries(expenseEntries.length)),
        ];
  const ewallet = tally?.showsEwallet && `E-Wallet: ${formatSignedMoney(tally.expectedEwallet)}`;
  // The filter removes the e-wallet text when it is undefined or false, which would otherwise
  // leave a stray separator or word in the note.
  const notes = [...(tally ? besides(tally) : []), ewallet].filter(Boolean).join(' · ');
  return [
    opening,
    withFees('+ Cash Sales', close.cashSales, tally?.remittance.feesCash),
    ...changes,
    figure('= Expected Cash', expectedCash, notes),
  ];
}

/** The other parts of the expected cash, so that people who add up the shown figures can find the rest. */
function besides(tally: RegisterCloseTally): string[] {
  const { remittance, utangCash, adjustmentTotal, nonExpenseAdjustmentTotal } = tally;
  // This is the expected cash built from the parts the tally names. Whatever the real expected
  // cash differs by is reported as refunds below.
  const known = tally.openAmount + tally.cashSales + remittance.cash + adjustmentTotal + utangCash;
  // Together these parts equal the gap between the shown rows and the expected cash. Fees are
  // taken out of the remittances because the cash sales row already has them. The difference of
  // the two adjustment totals is the expenses paid from the drawer: with 500 in expenses, a
  // non-expense total of 200 and an adjustment total of −100, the drawer paid 300 and the e-wallet
  // 200. A change to the rows in cashFigures needs a matching change here.
  const parts: [name: string, amount: number][] = [
    ['debts paid', utangCash],
    ['remittances', remittance.cash - remittance.feesCash],
    ['expenses by e-wallet', tally.expenseTotal - (nonExpenseAdjustmentTotal - adjustmentTotal)],
    ['refunds', tally.expectedCash - known],
  ];
  // An empty array makes flatMap drop the part, so amounts of zero centavos leave no note.
  return parts.flatMap(([name, amount]) => (toCentavos(amount) === 0 ? [] : `${formatPlusMinus(amount)} ${name}`));
}

function ewalletFigures(summed: Summed): Figure[] {
  const { close, tally } = summed;
  const { pureEwalletAdjustmentTotal, remittanceFeesEwallet, prepaidLoadEwallet = 0, remittanceEwallet = 0 } = close;
  const opening = figure('Opening E-Wallet', close.openEwalletAmount);
  if (isUncounted(close)) return [opening, expected('= Expected E-Wallet', close.expectedEwallet)];
  // With a tally, the e-wallet fees are already in the sales row, so they are subtracted from the
  // load and remittance row to avoid counting them twice. Loads of −200 and remittances of 530
  // with 30 in fees give 300 here, and the 30 stays with the sales.
  const changes =
    pureEwalletAdjustmentTotal === undefined || remittanceFeesEwallet === undefined
      ? [figure('± Adjustments', close.ewalletAdjustmentTotal)]
      : [
          moved(summed, '± E-Wallet Pay In/Out', pureEwalletAdjustmentTotal),
          moved(summed, '📱 Load / Remittance', prepaidLoadEwallet + remittanceEwallet - remittanceFeesEwallet),
        ];
  return [
    opening,
    withFees('+ E-Wallet Sales', close.ewalletSales, tally?.remittance.feesEwallet),
    ...changes,
    figure('= Expected E-Wallet', close.expectedEwallet),
  ];
}

/**
 * The note splits the sum again when there are fees: sales of 1000 and fees of 20 show 1020, with
 * both numbers beside it.
 */
const withFees = (label: string, sales = 0, fees = 0): Figure =>
  figure(label, sales + fees, fees > 0 ? `POS ${formatMoney(sales)} · +${formatMoney(fees)} fees` : undefined);
