import type { ReactNode } from 'react';
import { currencySymbol, formatPlusMinus, formatSignedMoney } from '../../../domain/money.ts';
import { accountKey, type CountedAccount } from '../../../domain/register/tally.ts';
import { cx, Field, inColumn, NumberField } from '../../ui/index.ts';
import { varianceTone, varianceWords } from './sections.tsx';

/** The e-wallet accounts of a close: the expected balance of each, and a field for the counted one. */
export function AccountCounts({
  accounts,
  expectedTotal,
  typed,
  onType,
  outcome = '',
  action,
  moves,
}: {
  accounts: readonly CountedAccount[];
  expectedTotal: number;
  /** The typed balances by `accountKey`. */
  typed: Readonly<Record<string, string>>;
  onType: (typed: Readonly<Record<string, string>>) => void;
  /** A text before "Over" or "Short". */
  outcome?: string;
  /** A control beside the name of an account. */
  action?: (account: CountedAccount) => ReactNode;
  /** The movements that explain the expected balance. */
  moves?: (account: CountedAccount) => ReactNode;
}) {
  const isSeveral = accounts.length > 1;
  return (
    <>
      <div className={cx('grid gap-3 phone:grid-cols-1', isSeveral && 'grid-cols-2')}>
        {accounts.map((account) => {
          const { accountId, label, expected, variance } = account;
          const key = accountKey(accountId);
          return (
            <div key={key} className="flex flex-col rounded-md border border-line p-3">
              {(isSeveral || action) && (
                <div className="mb-1 flex items-center justify-between gap-2">
                  <span className="min-w-0 truncate font-semibold" title={label}>
                    {isSeveral && label}
                  </span>
                  {action?.(account)}
                </div>
              )}
              {moves?.(account)}
              <div
                className={cx('flex justify-between text-sm font-semibold', moves && 'mt-1 border-t border-line pt-1')}
              >
                <span>Expected</span>
                <span className="money">{formatSignedMoney(expected)}</span>
              </div>
              <Field label={`Actual (${currencySymbol()})`} className="mt-auto pt-3">
                <NumberField
                  {...inColumn('count')}
                  className="font-semibold"
                  placeholder={formatSignedMoney(expected)}
                  value={typed[key] ?? ''}
                  onChange={(text) => onType({ ...typed, [key]: text })}
                />
              </Field>
              <div className={cx('money mt-1.5 h-5 text-right text-sm font-medium', varianceTone(variance ?? 0))}>
                {variance !== null && `${outcome} ${varianceWords(variance)} ${formatPlusMinus(variance)}`}
              </div>
            </div>
          );
        })}
      </div>
      {isSeveral && (
        <div className="mt-3 flex justify-between px-3 font-semibold">
          <span>Total Expected E-Wallet</span>
          <span className="money">{formatSignedMoney(expectedTotal)}</span>
        </div>
      )}
    </>
  );
}
