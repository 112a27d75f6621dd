import { useState } from 'react';
import { currencySymbol, formatEffect, formatMoney } from '../../../domain/money.ts';
import { type CashFund, currentOpenings } from '../../../domain/register/register.ts';
import { accountKey, type CountedAccount, countedAccounts } from '../../../domain/register/tally.ts';
import { Button, cx, Field, NumberField } from '../../ui/index.ts';
import HandOffEwalletModal from '../entries/handOff.tsx';
import { AccountMoves, Section, varianceTone, varianceWords } from './sections.tsx';

/** What each account should hold, and the place to write what it holds. */
export function EwalletConfirmation({
  register,
  accounts,
  expectedTotal,
  typed,
  onType,
}: {
  register: CashFund;
  accounts: readonly CountedAccount[];
  expectedTotal: number;
  typed: Readonly<Record<string, string>>;
  onType: (typed: Readonly<Record<string, string>>) => void;
}) {
  const [handingOff, setHandingOff] = useState<string>();
  const shown = countedAccounts(accounts);
  const held = currentOpenings(register).map(({ accountId }) => accountId);
  const isSeveral = shown.length > 1;
  return (
    <Section title={`📱 E-Wallet Confirmation${shown.length === 1 ? ` — ${shown[0]!.label}` : ''}`}>
      <div className={cx('grid gap-3 phone:grid-cols-1', isSeveral && 'grid-cols-2')}>
        {shown.map((account) => {
          const { accountId, label, parts, expected, variance } = account;
          const key = accountKey(accountId);
          return (
            <div key={key} className="flex flex-col rounded-md border border-line p-3">
              <div className="mb-1 flex items-center justify-between gap-2">
                <span className="min-w-0 truncate font-semibold" title={label}>
                  {isSeveral && label}
                </span>
                {accountId !== null && held.includes(accountId) && (
                  <Button size="small" onClick={() => setHandingOff(accountId)}>
                    📤 Hand Off
                  </Button>
                )}
              </div>
              <AccountMoves parts={parts} />
              <div className="mt-1 flex justify-between border-t border-line pt-1 text-sm font-semibold">
                <span>Expected</span>
                <span className="money">{formatMoney(expected)}</span>
              </div>
              <Field label={`Actual (${currencySymbol()})`} className="mt-auto pt-3">
                <NumberField
                  className="text-right font-semibold"
                  placeholder={formatMoney(expected)}
                  value={typed[key] ?? ''}
                  onChange={(text) => onType({ ...typed, [key]: text })}
                />
              </Field>
              <div className={cx('money mt-1.5 h-5 text-right text-sm font-medium', varianceTone(variance ?? 0))}>
                {variance !== null && `${varianceWords(variance)} ${formatEffect(variance)}`}
              </div>
            </div>
          );
        })}
      </div>
      {isSeveral && (
        <div className="mt-3 flex justify-between px-3 font-semibold">
          <span>Total Expected E-Wallet</span>
          <span className="money">{formatMoney(expectedTotal)}</span>
        </div>
      )}
      {handingOff !== undefined && (
        <HandOffEwalletModal over accountId={handingOff} onClose={() => setHandingOff(undefined)} />
      )}
    </Section>
  );
}
