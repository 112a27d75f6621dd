import { toCentavos } from '../money.ts';
import { sum } from '../numbers.ts';
import { type ClosingReport, cashVariance, ewalletVariance, toOwnCloseFields } from './closingReport.ts';
import type { CashFund } from './register.ts';

/**
 * The variance of a closed register, recomputed with the entries of its shift as they are now. A negative amount was
 * missing. Entries added after the close, such as refunds at another register, are ignored, because the money was
 * counted before.
 */
export function correctedVariance(
  { snapshot }: Pick<ClosingReport, 'snapshot'>,
  { adjustments, ewalletAdjustments }: Pick<CashFund, 'adjustments' | 'ewalletAdjustments'>,
): { cash: number; ewallet: number } {
  const close = toOwnCloseFields(snapshot);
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
 * The amount of a refund or void after the close, if it is half to twice the missing amount. Its cash sale may have
 * been entered twice: then the register expected money that it never got.
 */
export function possibleDoubleSale(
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
