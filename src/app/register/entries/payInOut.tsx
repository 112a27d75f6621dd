/*
 * Books money into or out of the open register, either in the cash drawer or in an e-wallet
 * account. Both exported dialogs wrap the same form in OwnRegister and differ in the side they
 * start on and in a prefilled reason. Submitting runs an extra question first if a cash entry
 * reads like an e-wallet one; then the entry is recorded, the fields are emptied and the form is
 * ready for the next entry. The chosen side and account are remembered outside the components, for
 * the same register only.
 */
import { useRef, useState } from 'react';
import { currencySymbol, formatMoney } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import { soundsLikeEwallet } from '../../../domain/register/entries.ts';
import type { CashFund } from '../../../domain/register/register.ts';
import { type EwalletAccount, ewalletAccountLabel } from '../../../domain/store/settings.ts';
import { useRecording } from '../../shell/recording.ts';
import { useSettings } from '../../store/api.ts';
import {
  ConfirmDialog,
  cx,
  EmojiText,
  Field,
  FormDialog,
  Input,
  MoneyField,
  Segments,
  Select,
  toast,
} from '../../ui/index.ts';
import { adjustCashFund, adjustCashFundEwallet, useAccountsHeldElsewhere } from '../api.ts';
import { CashOrEwallet, type Side } from '../cashOrEwallet.tsx';
import { activeEwalletAccounts, shiftEwallet } from '../ewalletAccounts.ts';
import { LastBalance } from '../open/openingAccounts.tsx';
import { OwnRegister } from '../ownRegister.tsx';
import { QuickAmounts } from '../quickAmounts.tsx';
import { refuseOverdraw } from '../shift.ts';
import { withAdvanceHint } from './advanceHint.ts';
import { lastChoice } from './lastChoice.ts';
import { SessionEntries } from './sessionEntries.tsx';

type Direction = 'add' | 'remove';

/**
 * Lives at module level, so it outlasts the dialog but not a reload of the page. `keep` merges, so
 * storing a side leaves the remembered account alone, and the other way round.
 */
const last = lastChoice<{ side: Side; accountId: string }>({ side: 'cash', accountId: '' });

/** Records money that goes into or out of the register without a sale. */
export default function PayInOutModal({ onClose }: { onClose: () => void }) {
  return (
    <OwnRegister onClose={onClose}>
      {(register) => <PayInOut {...{ register, onClose }} side={last.of(register).side} />}
    </OwnRegister>
  );
}

/** Opens an e-wallet account by a pay-in, for a shift that was opened without one. */
export function OpenEwalletAccount({ onClose }: { onClose: () => void }) {
  // Only fills the field in advance: the user can edit it, and switching the side clears it. The
  // side is fixed to e-wallet here, whatever was remembered.
  const reason = 'Opening e-wallet account for this shift';
  return (
    <OwnRegister onClose={onClose}>
      {(register) => <PayInOut {...{ register, reason, onClose }} side="ewallet" />}
    </OwnRegister>
  );
}

/**
 * The wording for each side. Cash and e-wallet use the same form, so a text that depends on the
 * side belongs here and not in the markup.
 */
const texts = {
  cash: {
    title: '💵 Pay In / Out',
    note: 'Record cash added to or removed from the register drawer.',
    directions: { add: '+ Pay In', remove: '− Pay Out' },
    acts: { add: 'Pay In', remove: 'Pay Out' },
    example: 'e.g. Petty cash, change fund top-up, withdrawal…',
  },
  ewallet: {
    title: '📱 E-Wallet In / Out',
    note: 'Record funds loaded into or cashed out from the e-wallet balance.',
    directions: { add: '+ Load In', remove: '− Cash Out' },
    acts: { add: 'Load E-Wallet', remove: 'Cash Out E-Wallet' },
    example: 'e.g. GCash load, cash-out, transfer…',
  },
};

function PayInOut({
  register,
  side: firstSide,
  reason: firstReason = '',
  onClose,
}: {
  register: CashFund;
  /**
   * The starting value only. The state takes over after the first render, so a later change of
   * this prop would have no effect.
   */
  side: Side;
  reason?: string;
  onClose: () => void;
}) {
  const [side, setSide] = useState(firstSide);
  const [direction, setDirection] = useState<Direction>('add');
  const [amount, setAmount] = useState('');
  const [reason, setReason] = useState(firstReason);
  const [asking, setAsking] = useState(false);
  const amountField = useRef<HTMLInputElement>(null);
  const account = useAccountChoice(register);
  const { record, mayBeStored } = useRecording('cashFund');
  const { title, note, directions, acts, example } = texts[side];
  // Expected to be positive in both directions. The sign is added from `direction` when the entry
  // is saved, and the obstacle stops zero, negative and unreadable amounts.
  const value = readNumber(amount) ?? 0;
  const obstacle =
    (!(value > 0) && 'Enter the amount.') ||
    (!reason.trim() && 'Enter a reason.') ||
    (side === 'ewallet' && account.isMissing && 'Choose the account.') ||
    undefined;

  // Starts over on the new side, so that an amount, a reason or a pay-out meant for the drawer is
  // not booked to the e-wallet by mistake.
  function choose(next: Side) {
    last.keep(register, { side: next });
    setSide(next);
    setDirection('add');
    clear();
  }

  function clear() {
    setAmount('');
    setReason('');
  }

  async function save() {
    // The sign carries the direction: 200 with "remove" is sent as -200, with "add" as 200.
    const entry = { amount: direction === 'add' ? value : -value, reason: reason.trim() };
    // Gets the unsigned value, unlike the entry itself. Pay-ins need no check, and a repeat skips
    // it because the first attempt may already have lowered the balance.
    if (direction === 'remove' && !mayBeStored) await refuseOverdraw({ amount: value, side });
    // The account goes along for the e-wallet side only, so one chosen before a switch to cash is
    // not sent.
    await record((id) =>
      side === 'cash'
        ? adjustCashFund(register.id, { id, ...entry })
        : adjustCashFundEwallet(register.id, { id, ...entry, ewalletAccountSyncId: account.id }),
    );
    const done = recorded[side][direction](formatMoney(value));
    toast(direction === 'remove' ? withAdvanceHint(done, reason) : done);
    // The dialog stays open for further entries, so the old values must go, or another Enter could
    // book them again.
    clear();
    amountField.current?.focus();
  }

  // Gives false whether it saves or asks, so the dialog is not closed. A failed save still
  // rejects, because the promise is returned.
  function submit() {
    // Only the cash side is checked. Nothing is saved at this point: the question calls `save`
    // itself once the user confirms.
    if (side === 'cash' && soundsLikeEwallet(reason)) setAsking(true);
    else return save().then(() => false);
    return false;
  }

  return (
    <FormDialog
      title={title}
      note={note}
      act={acts[direction]}
      size="large"
      obstacle={obstacle}
      byEnter
      save={submit}
      onClose={onClose}
    >
      <div className="space-y-3.5">
        <fieldset disabled={mayBeStored} className="space-y-3.5">
          <CashOrEwallet chosen={side} onChange={choose} />
          <Segments
            label="Direction"
            options={(['add', 'remove'] as const).map((value) => ({ value, label: directions[value] }))}
            chosen={direction}
            onChange={setDirection}
          />
          {side === 'ewallet' && <AccountField account={account} direction={direction} />}
          <div>
            <Field
              label={`Amount (${currencySymbol()})`}
              beside={side === 'cash' && direction === 'add' && 'This comes out of the Store Fund.'}
            >
              <MoneyField ref={amountField} large autoFocus value={amount} onChange={setAmount} />
            </Field>
            <QuickAmounts
              className="text-xs!"
              amounts={[20, 50, 100, 500, 1000]}
              onChoose={(amount) => setAmount(String(amount))}
            />
          </div>
          <Field required label="Reason">
            <Input placeholder={example} value={reason} onChange={setReason} />
          </Field>
        </fieldset>
        <SessionEntries register={register} />
      </div>
      {asking && (
        <CashAnyway reason={reason.trim()} direction={direction} onConfirm={save} onClose={() => setAsking(false)} />
      )}
    </FormDialog>
  );
}

/**
 * The messages after saving, by side and direction. They take the unsigned amount as formatted
 * text and add their own plus sign for money coming in.
 */
const recorded: Record<Side, Record<Direction, (amount: string) => string>> = {
  cash: {
    add: (amount) => `+${amount} added to drawer`,
    remove: (amount) => `${amount} removed from drawer`,
  },
  ewallet: {
    add: (amount) => `+${amount} loaded to e-wallet`,
    remove: (amount) => `${amount} cashed out from e-wallet`,
  },
};

/**
 * Asks before a cash entry is stored whose reason mentions an e-wallet. Confirming runs `save`
 * directly and not `submit`, or the same question would come up again. Cancelling leaves the typed
 * values in place, so the user can correct them.
 */
function CashAnyway({
  reason,
  direction,
  onConfirm,
  onClose,
}: {
  reason: string;
  direction: Direction;
  onConfirm: () => Promise<void>;
  onClose: () => void;
}) {
  const [act, aim] = direction === 'add' ? ['Pay In', 'top up'] : ['Pay Out', 'draw down'];
  return (
    <ConfirmDialog
      over
      harmless
      title="Record as CASH anyway?"
      act={`Record ${act}`}
      doing="Saving…"
      onConfirm={onConfirm}
      onClose={onClose}
    >
      <p>{`This is a CASH ${act}, but the reason mentions e-wallet ("${reason}").`}</p>
      <p className="mt-3">
        <EmojiText>{`If you meant to ${aim} your GCash / e-wallet float, click Cancel and switch to the 📱 E-Wallet tab.`}</EmojiText>
      </p>
    </ConfirmDialog>
  );
}

/**
 * The choice of the e-wallet account. An account that the shift does not have yet can be chosen, too: the pay-in opens
 * it.
 */
function useAccountChoice(register: CashFund) {
  const { data: settings } = useSettings();
  const [chosen, setChosen] = useState(last.of(register).accountId);
  const { accounts: held } = shiftEwallet(register, settings);
  const active = activeEwalletAccounts(settings);
  // Active accounts come first, then those that the shift still holds although they are no longer
  // active. With A and B active and B and C held, the list is A, B, C. The comparison is by object
  // identity, so both lists must contain the same account objects; copies would show up twice.
  const offered = [...active, ...held.filter((account) => !active.includes(account))];
  // Falls back in steps: the chosen account, then the first one the shift holds, then the single
  // active one. With two active accounts and none held, it stays undefined and the user has to
  // choose. Picking the blank option matches no account, so it leads to the same fallbacks.
  const account = offered.find(({ id }) => id === chosen) ?? held[0] ?? (active.length === 1 ? active[0] : undefined);
  // The account counts as missing only if there is something to choose from. With no accounts on
  // offer, the entry can be saved without an account id.
  return {
    id: account?.id,
    offered,
    isHeld: (account: EwalletAccount) => held.includes(account),
    isMissing: offered.length > 0 && !account,
    // Remembers the account for the next opening and also sets the state, because `keep` alone
    // would not render the form again.
    choose(accountId: string) {
      last.keep(register, { accountId });
      setChosen(accountId);
    },
  };
}

/**
 * Shows the choice of account and tells what the entry will do to it: use one that the shift
 * holds, open a new one, or nothing while a colleague holds it.
 */
function AccountField({
  account: { id, offered, isHeld, choose },
  direction,
}: {
  account: ReturnType<typeof useAccountChoice>;
  direction: Direction;
}) {
  const { data: others = [] } = useAccountsHeldElsewhere();
  if (offered.length === 0) return null;
  // Gives the name of the colleague whose register has the account, or undefined if none is
  // listed.
  const holderOf = (accountId: string) => others.find((other) => other.accountId === accountId)?.userName;
  const chosen = offered.find((account) => account.id === id);
  // Found without regard to whether this shift holds the account, so the markup below checks
  // isHeld before it uses the name.
  const holder = chosen && holderOf(chosen.id);
  return (
    <div>
      <Field label="📱 Account">
        <Select
          options={[
            ...(offered.length === 1 ? [] : [{ value: '', label: 'Select account…' }]),
            ...offered.map((account) => {
              // Being held by this shift takes precedence, and such an account gets no suffix.
              // Otherwise a holder's name disables the option, and an account without a holder is
              // offered as "open new".
              const holder = isHeld(account) ? undefined : holderOf(account.id);
              const state = isHeld(account) ? '' : holder ? ` — held by ${holder}` : ' — open new';
              return { value: account.id, label: ewalletAccountLabel(account) + state, disabled: !!holder };
            }),
          ]}
          value={id ?? ''}
          onChange={choose}
        />
      </Field>
      {chosen && !isHeld(chosen) && (
        <p className={cx('mt-1.5 text-sm', holder ? 'text-danger' : 'text-info')}>
          <EmojiText>
            {holder
              ? `⚠️ This account is held by ${holder}. It must be closed on their register first.`
              : direction === 'add'
                ? '🆕 New account for this shift — this Pay In opens & funds it.'
                : '🆕 New account for this shift — this Pay Out opens it.'}
          </EmojiText>
        </p>
      )}
      {chosen && !isHeld(chosen) && !holder && <LastBalance accountId={chosen.id} />}
    </div>
  );
}
