import { toCentavos } from '../money.ts';
import { sum } from '../numbers.ts';
import { asOwnClose, type ClosingReport, cashVariance, ewalletVariance } from './closingReport.ts';
import type { CashFund } from './register.ts';

/**
 * What a close was over, or short when below zero, had its entries been then what they are today. Only these are looked at:
 * what the register got since, such as money for goods that came back elsewhere, corrects nothing.
 */
export function varianceToday(
  { snapshot }: Pick<ClosingReport, 'snapshot'>,
  { adjustments, ewalletAdjustments }: Pick<CashFund, 'adjustments' | 'ewalletAdjustments'>,
): { cash: number; ewallet: number } {
  const close = asOwnClose(snapshot);
  const amounts = new Map([...adjustments, ...ewalletAdjustments].map(({ time, amount }) => [time, amount]));
  const lessCorrections = (variance: number, ...lists: ({ time: string; amount: number }[] | undefined)[]) => {
    const corrected = sum(
      lists.flatMap((entries) => entries ?? []),
      ({ time, amount }) => (amounts.get(time) ?? 0) - amount,
    );
    return toCentavos(variance - corrected) / 100;
  };
  const expensesOf = (source: 'cash' | 'ewallet') =>
    close.expenseEntries?.filter(({ paymentSource }) => paymentSource === source);
  return {
    cash: lessCorrections(
      cashVariance(snapshot) ?? 0,
      close.payInOutEntries,
      close.prepaidLoadEntries,
      expensesOf('cash'),
    ),
    ewallet:
      close.ewalletVariance == null
        ? 0
        : lessCorrections(
            ewalletVariance(snapshot),
            close.ewalletPayInOutEntries,
            close.prepaidLoadEwalletEntries,
            expensesOf('ewallet'),
          ),
  };
}

/**
 * What went back since the close for a cash sale that may have been rung twice: it is about as much as is missing. Its
 * register never had that money, and is short of it.
 */
export function perhapsRungTwice(
  missing: number,
  { closedAt }: Pick<ClosingReport, 'closedAt'>,
  { adjustments }: Pick<CashFund, 'adjustments'>,
): number | undefined {
  const [closest] = adjustments
    .flatMap(({ cashSaleBack, time }) => (cashSaleBack && time > closedAt ? cashSaleBack : []))
    .filter((amount) => amount >= missing / 2 && amount <= missing * 2)
    .sort((one, other) => Math.abs(one - missing) - Math.abs(other - missing));
  return closest;
}
