/*
 * Sells phone load out of an e-wallet account of the shift, while the customer pays the load plus
 * a fee in cash or by e-wallet. The typed amount determines the fee and the total on each render,
 * and the same figures go to the summary, the record, the message and the customer display. The
 * message and the display follow only after the sale has been recorded.
 */
import { useState } from 'react';
import { currencySymbol, formatMoney } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import { prepaidLoadFee } from '../../../domain/register/entries.ts';
import type { CashFund } from '../../../domain/register/register.ts';
import { ewalletAccountLabel, type PosSettings } from '../../../domain/store/settings.ts';
import { useRecording } from '../../shell/recording.ts';
import { useSettings } from '../../store/api.ts';
import { Field, FormDialog, Input, MoneyField, Select, toast } from '../../ui/index.ts';
import { recordPrepaidLoad } from '../api.ts';
import { CashOrEwallet } from '../cashOrEwallet.tsx';
import { tellCustomerDisplay } from '../customerDisplay.ts';
import { chosenAccount, shiftEwallet } from '../ewalletAccounts.ts';
import { OwnRegister } from '../ownRegister.tsx';
import { QuickAmounts } from '../quickAmounts.tsx';
import { lastChoice } from './lastChoice.ts';
import { SessionEntries } from './sessionEntries.tsx';

/**
 * Separate from the memory of the pay-in dialog, so choosing an account there does not change the
 * one used for load. It holds for the same register only.
 */
const last = lastChoice({ accountId: '' });

/** Sells prepaid load for a customer's phone, from an e-wallet account of the shift. */
export default function PrepaidLoadModal({ onClose }: { onClose: () => void }) {
  // The form waits for the settings, because the fee and the breakpoint are taken from them.
  const { data: settings } = useSettings();
  return (
    <OwnRegister onClose={onClose}>
      {(register) => settings && <PrepaidLoad {...{ register, settings, onClose }} />}
    </OwnRegister>
  );
}

function PrepaidLoad({
  register,
  settings,
  onClose,
}: {
  register: CashFund;
  settings: PosSettings;
  onClose: () => void;
}) {
  const [phone, setPhone] = useState('');
  const [typed, setTyped] = useState('');
  // How the customer pays, which is independent of the account that the load is sent from. It is
  // not remembered, so each opening starts with cash.
  const [paidWith, setPaidWith] = useState<'cash' | 'ewallet'>('cash');
  const [accountId, setAccountId] = useState(last.of(register).accountId);
  const { record, mayBeStored } = useRecording('cashFund');
  const { accounts } = shiftEwallet(register, settings);
  // Resolves the remembered id against the accounts that the shift has now. The select and the
  // record both use this result and not the raw state, so what is shown is also what is sent.
  const ewalletAccountSyncId = chosenAccount(accounts, accountId)?.id;
  // Unreadable text counts as 0, which hides the summary and blocks sending.
  const amount = readNumber(typed) ?? 0;
  const fee = prepaidLoadFee(amount, settings);
  // What the customer hands over. A load of 100 with a fee of 5 makes 105, but only the 100 is
  // sent to the phone.
  const total = amount + fee;
  // The phone number only has to be non-blank; its format is not checked here. The number is asked
  // for before the amount.
  const obstacle =
    (!phone.trim() && 'Enter the phone number.') || (!(amount > 0) && 'Enter the load amount.') || undefined;

  async function send() {
    // The load and the fee are sent as separate figures. The total is not part of the record and
    // goes only to the customer display.
    const load = { phone: phone.trim(), amount, fee, paymentMethod: paidWith, ewalletAccountSyncId };
    // If this fails, the rest does not run, so neither the cashier nor the customer is told of a
    // sale that was not confirmed.
    await record((id) => recordPrepaidLoad(register.id, { id, ...load }));
    toast(`📱 Sent ${formatMoney(amount)} load to ${load.phone} (+${formatMoney(fee)} fee)`);
    tellCustomerDisplay({ type: 'load-txn', amount, fee, total, payMethod: paidWith });
  }

  return (
    <FormDialog
      title="📱 Prepaid Load"
      note="Sent from your e-wallet to the customer's phone. Customer pays load + service fee in cash or e-wallet."
      act="Send Load"
      size="large"
      obstacle={obstacle}
      byEnter
      result={amount > 0 && <LoadSums {...{ amount, fee, total }} breakpoint={settings.prepaidLoadBreakpoint} />}
      save={send}
      onClose={onClose}
    >
      <div className="space-y-3.5">
        <fieldset disabled={mayBeStored} className="space-y-3.5">
          <Field required label="Phone Number">
            <Input
              autoFocus
              type="tel"
              inputMode="numeric"
              autoComplete="off"
              className="money"
              placeholder="09xx xxx xxxx"
              value={phone}
              onChange={setPhone}
            />
          </Field>
          <div>
            <Field required label={`Load Amount (${currencySymbol()})`}>
              <MoneyField large value={typed} onChange={setTyped} />
            </Field>
            <QuickAmounts
              className="text-xs!"
              amounts={[10, 20, 50, 100, 300, 500]}
              onChoose={(amount) => setTyped(String(amount))}
            />
          </div>
          {accounts.length > 0 && (
            <Field label="📱 Send load from account">
              <Select
                options={accounts.map((account) => ({ value: account.id, label: ewalletAccountLabel(account) }))}
                value={ewalletAccountSyncId ?? ''}
                onChange={(id) => {
                  // The first call remembers the account for the next opening, the second one
                  // updates this dialog. Neither does the work of the other.
                  last.keep(register, { accountId: id });
                  setAccountId(id);
                }}
              />
            </Field>
          )}
          <CashOrEwallet label="Customer Paid With" chosen={paidWith} onChange={setPaidWith} />
        </fieldset>
        <SessionEntries loads register={register} />
      </div>
    </FormDialog>
  );
}

/**
 * The sums under the form: which fee step applies, the fee, and what the customer pays. It is
 * shown only for an amount above 0.
 */
function LoadSums({
  fee,
  total,
  amount,
  breakpoint,
}: {
  fee: number;
  total: number;
  amount: number;
  /**
   * Used only for the label, since the fee arrives already calculated. With a breakpoint of 100, a
   * load of 100 shows "≤" and 101 shows "≥" without the equal part, that is ">". This comparison
   * has to agree with the one in prepaidLoadFee, or the label would contradict the fee.
   */
  breakpoint: number;
}) {
  return (
    <dl>
      <div className="flex justify-between gap-4 text-sm text-ink-2">
        <dt>{`Service fee (${amount > breakpoint ? '>' : '≤'} ${formatMoney(breakpoint)})`}</dt>
        <dd className="money">+{formatMoney(fee)}</dd>
      </div>
      <div className="flex items-baseline justify-between gap-4">
        <dt className="font-medium">Customer pays</dt>
        <dd className="money text-2xl font-semibold">{formatMoney(total)}</dd>
      </div>
    </dl>
  );
}
