import { formatEffect, formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import type { RegisterCloseTally } from '../../../domain/register/tally.ts';
import type { PaymentPart } from '../../../domain/sales/orders.ts';
import { type Figure, Figures } from '../../ui/index.ts';
import { Section } from './sections.tsx';

/** What the shift did, and how the drawer and the e-wallet got to what they should hold. */
export function SessionSummary({ tally, loading }: { tally: RegisterCloseTally; loading: boolean }) {
  const { remittance, prepaidLoad, showsEwallet } = tally;
  return (
    <>
      <Section title="Session Sales">
        <Figures result loading={loading} figures={salesFigures(tally)} />
      </Section>
      {remittance.count > 0 && (
        <Section title={`Remittance — ${countOf(remittance.count, 'transaction')}`}>
          <Figures
            figures={[
              ['↑ Cash In', formatMoney(remittance.cashIn), '+cash · −e-wallet'],
              ['↓ Cash Out', formatMoney(remittance.cashOut), '−cash · +e-wallet'],
              [
                '💼 Service Fee',
                formatMoney(remittance.fees),
                `💵 ${formatMoney(remittance.feesCash)} · 📱 ${formatMoney(remittance.feesEwallet)}`,
              ],
            ]}
          />
        </Section>
      )}
      {prepaidLoad.count > 0 && (
        <Section title={`Prepaid Load — ${countOf(prepaidLoad.count, 'sale')}`}>
          <Figures
            figures={[
              ['Fees Earned', formatMoney(prepaidLoad.fees)],
              effect('💵 Cash Effect', prepaidLoad.cash),
              effect('📱 E-Wallet Effect', prepaidLoad.ewallet),
            ]}
          />
        </Section>
      )}
      <Section title="Cash Drawer">
        <Figures result loading={loading} figures={cashFigures(tally)} />
      </Section>
      {showsEwallet && (
        <Section title="📱 E-Wallet Drawer">
          <Figures result loading={loading} figures={ewalletFigures(tally)} />
        </Section>
      )}
    </>
  );
}

function effect(label: string, amount: number, note?: string): Figure {
  return [label, formatEffect(amount), note, amount < 0 ? 'text-danger' : undefined];
}

function salesFigures(tally: RegisterCloseTally): Figure[] {
  const { fees, feesCash, feesEwallet } = tally.remittance;
  const sold = (label: string, sales: number, orders: number, fees = 0): Figure => [
    label,
    formatMoney(sales + fees),
    countOf(orders, 'order') + (fees > 0 ? ` · +${formatMoney(fees)} fees` : ''),
  ];
  const paid: Record<PaymentPart, Figure> = {
    cash: sold('💵 Cash Sales', tally.cashSales, tally.cashOrderCount, feesCash),
    ewallet: sold('📱 E-Wallet Sales', tally.ewalletSales, tally.ewalletOrderCount, feesEwallet),
    credit: sold('📒 Credit Sales', tally.creditSales, tally.creditOrderCount),
  };
  return [...Object.values(paid), sold('📊 Total Sales', tally.totalSales, tally.totalOrderCount, fees)];
}

function cashFigures(tally: RegisterCloseTally): Figure[] {
  const { expenseTotal, expenseEntries, payInOutEntries, prepaidLoadEntries, showsEwallet } = tally;
  const entries = (count: number) => countOf(count, 'entry', 'entries');
  return [
    ['Opening Cash', formatMoney(tally.openAmount)],
    withFees('+ Cash Sales', tally.cashSales, tally.remittance.feesCash),
    effect(
      '± Pay In/Out',
      tally.nonExpenseAdjustmentTotal,
      entries(payInOutEntries.length + prepaidLoadEntries.length),
    ),
    ['− Expenses', (expenseTotal > 0 ? '−' : '') + formatMoney(expenseTotal), entries(expenseEntries.length)],
    [
      '= Expected Cash',
      formatSignedMoney(tally.expectedCash),
      showsEwallet ? `E-Wallet: ${formatSignedMoney(tally.expectedEwallet)}` : undefined,
    ],
  ];
}

function ewalletFigures(tally: RegisterCloseTally): Figure[] {
  const { remittance, prepaidLoad } = tally;
  return [
    ['Opening E-Wallet', formatMoney(tally.openEwalletAmount)],
    withFees('+ E-Wallet Sales', tally.ewalletSales, remittance.feesEwallet),
    effect('± E-Wallet Pay In/Out', tally.pureEwalletAdjustmentTotal),
    effect('📱 Load / Remittance', prepaidLoad.ewallet + remittance.ewallet - remittance.feesEwallet),
    ['= Expected E-Wallet', formatSignedMoney(tally.expectedEwallet)],
  ];
}

function withFees(label: string, sales: number, fees: number): Figure {
  return [
    label,
    formatMoney(sales + fees),
    fees > 0 ? `POS ${formatMoney(sales)} · +${formatMoney(fees)} fees` : undefined,
  ];
}
