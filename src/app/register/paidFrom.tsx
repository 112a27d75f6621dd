import { useMemo } from 'react';
import { formatMoney, toCentavos } from '../../domain/money.ts';
import { maxInEwalletAccount } from '../../domain/register/drawer.ts';
import { refundingAccount } from '../../domain/register/moneyBack.ts';
import { tallyRegister } from '../../domain/register/tally.ts';
import type { Order } from '../../domain/sales/orders.ts';
import { ewalletAccountLabel } from '../../domain/store/settings.ts';
import { useSettings } from '../store/api.ts';
import { EmojiText } from '../ui/index.ts';
import { useAccountsHeldElsewhere } from './api.ts';
import { useRegisterGate } from './gate.ts';
import { useShift } from './shift.ts';

/** Names the drawer or e-wallet account that pays a refund, and warns if it has less money than the refund needs. */
export function PaidFrom({
  order: { ewalletAccountSyncId },
  cash,
  ewallet,
}: {
  order: Pick<Order, 'ewalletAccountSyncId'>;
  cash: number;
  ewallet: number;
}) {
  const { ownFund } = useRegisterGate();
  const { shift, isFresh } = useShift(ownFund);
  const { data: settings } = useSettings();
  const { data: others = [] } = useAccountsHeldElsewhere();
  const tally = useMemo(() => (shift && isFresh ? tallyRegister(shift) : undefined), [shift, isFresh]);
  if (!ownFund) return null;

  const { accountId, heldBy } = refundingAccount(ewalletAccountSyncId, ownFund, (id) =>
    others.some((account) => account.accountId === id),
  );
  const account = settings?.ewalletAccounts.find(({ id }) => id === accountId);
  const name = account ? ewalletAccountLabel(account) : 'the e-wallet of your register';
  const holder = others.find((other) => other.accountId === accountId)?.userName;
  const source = {
    own: `Paid from ${name}.`,
    other: `Paid from ${name}, which ${holder} has open.`,
    nobody: `Paid from ${name}, which is not open on any register. Ask who has it.`,
  }[heldBy];
  return (
    <div className="text-sm text-ink-2">
      {toCentavos(cash) > 0 && (
        <p>
          Paid from your own drawer. <OverdrawWarning place="the drawer" expected={tally?.expectedCash} taken={cash} />
        </p>
      )}
      {toCentavos(ewallet) > 0 && (
        <p>
          <EmojiText>{source}</EmojiText>{' '}
          {heldBy === 'own' && (
            <OverdrawWarning place="it" expected={tally && maxInEwalletAccount(tally, accountId)} taken={ewallet} />
          )}
        </p>
      )}
    </div>
  );
}

/** Warns if more is taken out than should be there: `<OverdrawWarning place="the drawer" expected={200} taken={500} />`. */
export function OverdrawWarning({
  place,
  expected,
  taken,
}: {
  place: string;
  expected: number | undefined;
  taken: number;
}) {
  if (expected === undefined || toCentavos(taken) <= toCentavos(expected)) return null;
  return (
    <b className="font-medium text-danger">
      Only {formatMoney(Math.max(0, expected))} should be in {place}.
    </b>
  );
}
