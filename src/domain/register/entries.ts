import { readNumber } from '../numbers.ts';
import type { PosSettings } from '../store/settings.ts';
import type { CashFundAdjustment } from './register.ts';

/**
 * Whether the payment of a purchase made this expense. The two go together: changed here alone, the purchase would stay
 * paid as before. What a cashier drafted at the register has no payment beside it.
 */
export const isPurchasePayment = ({
  poPaymentLink,
  convertedToPoId,
}: Pick<CashFundAdjustment, 'poPaymentLink' | 'convertedToPoId'>): boolean => !!poPaymentLink && !convertedToPoId;

/** Whether the reason of a cash entry sounds as if it was meant for the e-wallet. */
export const soundsLikeEwallet = (reason: string): boolean =>
  /g-?cash|e-?wallet|maya|padala|remit|\bload\b/i.test(reason);

/** Whether money that goes out sounds like an advance on somebody's pay, and not like Valencia or a balance. */
export const soundsLikeAdvance = (reason: string): boolean => /(^|[^\p{L}])(advance|vale|bale)(?!\p{L})/iu.test(reason);

type LoadFees = Pick<PosSettings, 'prepaidLoadFeeLow' | 'prepaidLoadFeeHigh' | 'prepaidLoadBreakpoint'>;

/** What the customer pays on top of a prepaid load. */
export function prepaidLoadFee(amount: number, fees: LoadFees): number {
  if (!(amount > 0)) return 0;
  const [low, high, breakpoint] = [fees.prepaidLoadFeeLow, fees.prepaidLoadFeeHigh, fees.prepaidLoadBreakpoint].map(
    (fee) => readNumber(String(fee)) ?? 0,
  );
  return amount <= breakpoint! ? low! : high!;
}
