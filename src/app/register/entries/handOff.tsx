/*
 * Releases one e-wallet account from a shift that stays open, together with the balance that the
 * next cashier should start with. The balance comes from a tally of the shift and is shown before
 * the hand-off. On saving, the shift is read again, and the hand-off goes ahead only if the
 * balance is still the one on screen. After an attempt with an unknown outcome, the dialog keeps
 * to the account and balance that were sent instead of the live ones.
 */
import { useState } from 'react';
import { formatSignedMoney, toCentavos } from '../../../domain/money.ts';
import type { CashFund } from '../../../domain/register/register.ts';
import { tallyRegister } from '../../../domain/register/tally.ts';
import { ewalletAccountLabel } from '../../../domain/store/settings.ts';
import { useAuth } from '../../shell/auth.ts';
import { useRecording } from '../../shell/recording.ts';
import { SupervisorBox, useSupervisorApproval } from '../../shell/supervisorApproval.tsx';
import { useSettings } from '../../store/api.ts';
import { Field, FormDialog, NotLoaded, Select, toast } from '../../ui/index.ts';
import { handOffEwalletAccount } from '../api.ts';
import { chosenAccount, shiftEwallet } from '../ewalletAccounts.ts';
import { OwnRegister } from '../ownRegister.tsx';
import { readShift, useShift } from '../shift.ts';

interface HandOffProps {
  /** The account to choose at first. By default the first of the shift. */
  accountId?: string;
  /** Set this if it opens over the dialog that closes the register. */
  over?: boolean;
  onClose: () => void;
}

/** Lets another cashier take over an e-wallet account while this register stays open. */
export default function HandOffEwalletModal(props: HandOffProps) {
  return <OwnRegister onClose={props.onClose}>{(register) => <HandOff register={register} {...props} />}</OwnRegister>;
}

function HandOff({ register, accountId, over, onClose }: HandOffProps & { register: CashFund }) {
  const { user, may } = useAuth();
  const { data: settings } = useSettings();
  const { accounts } = shiftEwallet(register, settings);
  const [chosen, setChosen] = useState(accountId);
  const { shift, isFresh, error, readAgain } = useShift(register);
  const { record, mayBeStored } = useRecording('cashFund');
  const held = chosenAccount(accounts, chosen);
  // The balance stays undefined until there is an account and a fresh shift, and the obstacle
  // blocks the button for that long. Undefined is not the same as 0, which is a balance that can
  // be handed off.
  const atHand = { account: held, expected: held && shift && isFresh ? expectedIn(held.id, shift) : undefined };
  // Keep what was sent, because after a lost answer the account may have left the shift already.
  const [sent, setSent] = useState(atHand);
  // Everything below uses this pair, so the screen, the button and a repeated request agree on the
  // same account and amount.
  const { account, expected } = mayBeStored ? sent : atHand;
  const approval = useSupervisorApproval(user?.role, user?.username);
  // Users without "signAlone" see the supervisor box, and the button stays blocked until a
  // supervisor is set. The approval hook runs for everyone, because React hooks must not be called
  // conditionally.
  const needsApproval = !may('signAlone');

  async function handOff() {
    if (!account || expected === undefined) return;
    // A repeat skips this check. If the first attempt did go through, the account may have no row
    // in the tally any more: expectedIn would then give 0, and 0 against the 1,500 sent would
    // block the repeat.
    if (!mayBeStored && shift) {
      // The newly read data overrides the shift on screen. If the cashier saw 1,500 and a further
      // 200 came in meanwhile, this gives 1,700 and the error stops the hand-off before anything
      // is sent.
      const now = expectedIn(account.id, { ...shift, ...(await readShift(register.id)) });
      if (now !== expected) {
        throw new Error(`The account now has ${formatSignedMoney(now)}. Tell the next cashier, then hand it off.`);
      }
    }
    // Must come before the request, because the render after a lost answer already reads `sent`.
    setSent({ account, expected });
    // Sends the balance that was on screen, the same one that the cashier is asked to pass on.
    await record((id) => handOffEwalletAccount(register.id, { id, accountId: account.id, handoffBalance: expected }));
    toast(`📤 ${account.label} handed off — next cashier opens with ${formatSignedMoney(expected)}`);
  }

  return (
    <FormDialog
      over={over}
      title="📤 Hand Off E-Wallet"
      note="Release this e-wallet account from your shift so another staff member can take it over. Your register stays open; only the e-wallet balance is transferred."
      act={expected === undefined ? 'Hand Off' : `Hand Off ${formatSignedMoney(expected)}`}
      size="large"
      obstacle={
        (!account && 'This shift has no e-wallet account.') ||
        (expected === undefined && 'The balance is still loading.') ||
        (needsApproval && !approval.supervisor && 'A supervisor has to approve it first.')
      }
      save={handOff}
      onClose={onClose}
    >
      <div className="space-y-4">
        {accounts.length > 1 && (
          <Field label="Account to hand off">
            <Select
              disabled={mayBeStored}
              options={accounts.map((each) => ({ value: each.id, label: ewalletAccountLabel(each) }))}
              value={account?.id ?? ''}
              onChange={setChosen}
            />
          </Field>
        )}
        {account && (
          <div className="rounded-md bg-surface-2 px-4 py-3">
            <div className="text-sm font-medium text-ink-2">{ewalletAccountLabel(account)}</div>
            <div className="money text-3xl font-semibold">
              {expected === undefined ? '—' : formatSignedMoney(expected)}
            </div>
            <p className="text-xs text-ink-2">Expected balance — tell the next cashier to open with this amount</p>
          </div>
        )}
        {!!error && <NotLoaded line title="Couldn't load the balance." error={error} again={readAgain} />}
        {needsApproval && (
          <SupervisorBox
            title={approval.supervisor ? '🔐 Supervisor Approval ✓ Confirmed' : '🔐 Supervisor Approval Required'}
            approval={approval}
          />
        )}
      </div>
    </FormDialog>
  );
}

/**
 * Tallies the whole shift and picks the row of one account. An account without a row counts as 0.
 */
function expectedIn(accountId: string, shift: Parameters<typeof tallyRegister>[0]): number {
  const row = tallyRegister(shift).ewalletAccounts.find((account) => account.accountId === accountId);
  // Goes through centavos because the hand-off compares two results with !==. In floating point
  // 0.1 + 0.2 is 0.30000000000000004, but 30 centavos / 100 is 0.3 each time.
  return toCentavos(row?.expected ?? 0) / 100;
}
