import type { CashFund } from '../../../domain/register/register.ts';

/**
 * What was pressed in a dialog stays from one use to the next, for one register only: a colleague's choice would book money
 * where nobody looks for it.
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
