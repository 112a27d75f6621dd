import type { CashFund } from '../../../domain/register/register.ts';

/**
 * Remembers a choice in a dialog until the next use, but only for the same register. With the choice of a colleague,
 * money could be booked in the wrong place.
 *
 *     const last = lastChoice({ accountId: '' });
 *     last.of(fund).accountId; last.keep(fund, { accountId });
 */
export function lastChoice<Choice extends object>(first: Choice) {
  let kept: { fundId?: number; choice: Choice } = { choice: first };
  const of = ({ id }: Pick<CashFund, 'id'>): Choice => (kept.fundId === id ? kept.choice : first);
  return {
    of,
    keep(fund: Pick<CashFund, 'id'>, choice: Partial<Choice>) {
      kept = { fundId: fund.id, choice: { ...of(fund), ...choice } };
    },
  };
}
