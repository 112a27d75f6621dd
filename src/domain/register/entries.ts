import { readNumber } from '../numbers.ts';
import type { PosSettings } from '../store/settings.ts';
import type { CashFundAdjustment } from './register.ts';

/**
 * Whether a purchase payment created this expense. Such an expense can't be changed on its own, because the purchase
 * would keep the old payment. An expense that was turned into a purchase order has no payment, and can be changed.
 */
export const isPurchasePayment = ({
  poPaymentLink,
  convertedToPoId,
}: Pick<CashFundAdjustment, 'poPaymentLink' | 'convertedToPoId'>): boolean => !!poPaymentLink && !convertedToPoId;

/** Whether the reason of a cash entry suggests that it belongs to an e-wallet. */
export const soundsLikeEwallet = (reason: string): boolean =>
  /g-?cash|e-?wallet|maya|padala|remit|\bload\b/i.test(reason);

/** Whether the reason of a pay-out suggests an advance on pay. "Valencia" and "balance" do not match. */
export const soundsLikeAdvance = (reason: string): boolean => /(^|[^\p{L}])(advance|vale|bale)(?!\p{L})/iu.test(reason);

type LoadFees = Pick<PosSettings, 'prepaidLoadFeeLow' | 'prepaidLoadFeeHigh' | 'prepaidLoadBreakpoint'>;

/** The fee that the customer pays for a prepaid load. */
export function prepaidLoadFee(amount: number, fees: LoadFees): number {
  if (!(amount > 0)) return 0;
  const [low, high, breakpoint] = [fees.prepaidLoadFeeLow, fees.prepaidLoadFeeHigh, fees.prepaidLoadBreakpoint].map(
    (fee) => readNumber(String(fee)) ?? 0,
  );
  return amount <= breakpoint! ? low! : high!;
}
