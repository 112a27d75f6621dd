import type { CashFund } from '../../../domain/register/register.ts';

/**
 * Remembers a choice in a dialog, but only for the same register. With the choice of a colleague, money could be booked
 * in the wrong place.
 *
 *     const last = lastChoice({ accountId: '' });
 *     last.of(register).accountId; last.keep(register, { accountId });
 */
export function lastChoice<Choice extends object>(first: Choice) {
  let kept: { registerId?: number; choice: Choice } = { choice: first };
  const of = ({ id }: Pick<CashFund, 'id'>): Choice => (kept.registerId === id ? kept.choice : first);
  return {
    of,
    keep(register: Pick<CashFund, 'id'>, choice: Partial<Choice>) {
      kept = { registerId: register.id, choice: { ...of(register), ...choice } };
    },
  };
}
