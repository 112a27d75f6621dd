/*
 * Shows the e-wallet accounts that need counting at a close and passes the typed counts straight
 * to and from the parent. The only state of its own is which account is being handed off, which
 * opens a dialog over the close.
 */
import { useState } from 'react';
import { type CashFund, currentOpenings } from '../../../domain/register/register.ts';
import { accountsToCount, type CountedAccount } from '../../../domain/register/tally.ts';
import { Button } from '../../ui/index.ts';
import HandOffEwalletModal from '../entries/handOff.tsx';
import { AccountCounts } from './accountCounts.tsx';
import { AccountMoves, Section } from './sections.tsx';

/** The e-wallet accounts at a close, to count them or to hand them off to another shift. */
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
  // The account whose hand-off dialog is open, or `undefined` while none is.
  const [handingOff, setHandingOff] = useState<string>();
  const shown = accountsToCount(accounts);
  // Only accounts among the register's current openings get a Hand Off button; others can be
  // counted here but not handed off.
  const held = currentOpenings(register).map(({ accountId }) => accountId);
  // This return has to stay below `useState`, because React needs the same hooks on each render.
  if (shown.length === 0) return null;
  return (
    <Section title={`📱 E-Wallet Confirmation${shown.length === 1 ? ` — ${shown[0]!.label}` : ''}`}>
      <AccountCounts
        accounts={shown}
        expectedTotal={expectedTotal}
        typed={typed}
        onType={onType}
        moves={({ parts }) => <AccountMoves parts={parts} />}
        action={({ accountId }) =>
          accountId !== null &&
          held.includes(accountId) && (
            <Button size="small" onClick={() => setHandingOff(accountId)}>
              📤 Hand Off
            </Button>
          )
        }
      />
      {handingOff !== undefined && (
        <HandOffEwalletModal over accountId={handingOff} onClose={() => setHandingOff(undefined)} />
      )}
    </Section>
  );
}
