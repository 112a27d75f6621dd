/*
 * Shows the dialog in which a new remittance is recorded or a stored one is edited. What the user
 * types is kept as one draft, and on every render formOf turns that draft into the values that are
 * displayed, checked and saved. Saving an edit just sends its changes. A new remittance first has
 * to pass the balance check and, if it is still open, the reference check; then it is stored,
 * printed and announced on the customer display. A shortage stops the first save and opens the
 * supervisor fields, and after an approval the user has to confirm again.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { currencySymbol, formatMoney } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import {
  hasMoved,
  isSameRemittance,
  REMITTANCE_PLATFORMS,
  type RemittanceForm,
  type RemittanceTransaction,
  remittanceServiceFee,
  remittanceShortage,
  remittanceTotal,
} from '../../../domain/register/remittance.ts';
import { type EwalletAccount, ewalletAccountLabel, type PosSettings } from '../../../domain/store/settings.ts';
import { printRemittanceReceipt } from '../../print/remittanceReceipt.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { SupervisorBox, useSupervisorApproval } from '../../shell/supervisorApproval.tsx';
import {
  Badge,
  Checkbox,
  cx,
  ErrorLine,
  Field,
  FormDialog,
  Input,
  look,
  MoneyField,
  Notice,
  Select,
  TextArea,
  useDraft,
} from '../../ui/index.ts';
import { checkRemittanceRef, createRemittance, updateRemittance } from '../api.ts';
import { CashOrEwallet } from '../cashOrEwallet.tsx';
import { tellCustomerDisplay } from '../customerDisplay.ts';
import { chosenAccount } from '../ewalletAccounts.ts';
import { useDrawerBalance } from '../shift.ts';
import {
  allInCash,
  DirectionChoice,
  DrawerNotice,
  People,
  platformsWith,
  RemittanceSums,
  statusOptions,
  withDirection,
} from './parts.tsx';
import { type ReferenceCheck, useRemittanceRefCheck } from './referenceCheck.ts';

/** The typed values: the stored fields, with the amount as text and without computed ones. */
type Typed = ReturnType<typeof typedOf>;

/**
 * Gives the starting values of the draft. The amount is text so that the field can be empty while
 * nothing is entered, and missing stored values become '' because the inputs need text. The way
 * back is formOf, which reads the amount as a number and turns blank contacts into null.
 */
function typedOf(edited?: RemittanceTransaction) {
  return {
    direction: edited?.direction ?? 'send',
    customerPaymentMethod: edited?.customerPaymentMethod ?? 'cash',
    feePaymentMethod: edited?.feePaymentMethod ?? 'cash',
    platform: edited?.platform ?? REMITTANCE_PLATFORMS[0],
    senderName: edited?.senderName ?? '',
    senderContact: edited?.senderContact ?? '',
    recipientName: edited?.recipientName ?? '',
    recipientContact: edited?.recipientContact ?? '',
    recipientAccount: edited?.recipientAccount ?? '',
    amount: edited ? String(edited.amount) : '',
    referenceNumber: edited?.referenceNumber ?? '',
    notes: edited?.notes ?? '',
    status: edited?.status ?? 'completed',
  };
}

/** The dialog that records or edits a cash-in or cash-out. */
export function RemittanceFormDialog({
  edited,
  settings,
  accounts,
  accountId,
  onAccount,
  obstacle: deskObstacle,
  onClose,
}: {
  /**
   * Its presence decides between an update and a new record throughout the dialog: the buttons,
   * the account field, the checks and the way save works.
   */
  edited?: RemittanceTransaction;
  settings: PosSettings;
  /** The e-wallet accounts of the shift. */
  accounts: EwalletAccount[];
  /**
   * The id of the picked account. It belongs to the parent, and chosenAccount below settles which
   * account it stands for.
   */
  accountId?: string;
  onAccount: (id: string) => void;
  /** The reason why nothing new can be recorded. */
  obstacle?: string;
  onClose: () => void;
}) {
  const { user } = useAuth();
  // Made again only when the edited remittance changes, so the draft gets the same starting object
  // on each render while the user types.
  const saved = useMemo(() => typedOf(edited), [edited]);
  const { values: typed, set, changesOf } = useDraft(saved);
  // The message of a save that was refused for lack of money. While it is set, the Override block
  // is shown.
  const [shortage, setShortage] = useState<string>();
  // The draft of the last attempt to create the remittance. Save compares it by identity, not by
  // content, so an attempt counts as a retry only while the draft is still the same object.
  const [tried, setTried] = useState<Typed>();
  const reference = useRemittanceRefCheck(typed.referenceNumber, edited?.id);
  const drawer = useDrawerBalance();
  // Everyone but a cashier acts as 'manager' here. An admin does, and so does a user whose role
  // isn't known yet.
  const actingRole = user?.role === 'cashier' ? 'cashier' : 'manager';
  const approval = useSupervisorApproval(actingRole, user?.username, {
    failed: 'Invalid username or password.',
  });
  const account = chosenAccount(accounts, accountId);
  const isCashOut = typed.direction === 'receive';
  // One conversion serves both the display and changesOf in save, so that an edit is judged by the
  // values to be stored and not by the raw text.
  const sentOf = (typed: Typed) => formOf(typed, settings, edited);
  const form = sentOf(typed);
  const { amount, serviceFee } = form;
  // Read from the form and not from the draft, because the draft can keep a choice that no longer
  // applies. If the fee is ticked into the transfer of a cash-out paid in cash and the direction
  // is then switched to 'send', the draft still says 'ewallet' but the form says 'cash'.
  const isFeeInTransfer = form.feePaymentMethod === 'ewallet';

  // Fields must be changed through here and not through set. An approval holds only for the
  // figures the supervisor saw: one given for an amount of 1000 must not cover 5000. Typing notes
  // or a reference number leaves the approval in place.
  function change(changes: Partial<Typed>) {
    set(changes);
    if (!decidesWhatIsMissing.some((field) => field in changes)) return;
    setShortage(undefined);
    approval.clear();
  }

  /**
   * Changes the direction. For a cash-out it fills in the shop's own number, because the customer sends the money
   * there.
   */
  function choose(direction: Typed['direction'], to = account) {
    // Whether the recipient field holds the number of one of the shop's accounts. Accounts without
    // a number are passed over, or an empty field would match an empty number.
    const own = accounts.some(({ phoneNumber }) => phoneNumber && phoneNumber === typed.recipientAccount);
    // A cash-out takes the number of the account, or keeps the typed text if the account has none.
    // Switching back to 'send' empties the field only if it holds one of the shop's numbers,
    // because that can't be the customer's recipient. A number typed by hand stays.
    const recipientAccount =
      direction === 'receive' ? to?.phoneNumber || typed.recipientAccount : own ? '' : typed.recipientAccount;
    // An edit takes its changes from the stored remittance through withDirection, so the number
    // worked out above is used for new ones only.
    change(edited ? withDirection(edited, direction) : { direction, recipientAccount });
  }

  // Returns false if the money is short and throws if the reference number turns out to be used.
  // The order matters: both checks come before the draft is marked as tried, and the receipt and
  // the customer display come last, when the stored remittance is known.
  async function save() {
    if (edited) {
      // An edit goes without the balance check, the receipt and the customer display.
      await updateRemittance(edited.id, changesOf(sentOf));
      return refresh('/api/remittance');
    }
    // A retry skips the checks, because the server may have stored the transaction already.
    const isRetry = tried === typed;
    // Without a loaded and open drawer there is no balance to compare with, so nothing counts as
    // missing and the save goes on. The shortage is worked out anew at each confirmation, also
    // after an approval, so it follows the current balance.
    const missing = drawer.ready && drawer.open && !isRetry ? remittanceShortage(form, drawer) : undefined;
    if (missing && !approval.supervisor) {
      // Showing the message brings up the supervisor fields. Nothing has been sent at this point.
      setShortage(missing);
      return false;
    }
    // Repeat a check that got no answer, because the server takes a used number with the same amount for a retry.
    if (reference.state === 'idle' && !isRetry) {
      // Only the 'idle' state gets here without a verdict. A number found to be a duplicate blocks
      // the button through referenceObstacle, and one found 'ok' needs no second question.
      const { exists, txnNumber } = await checkRemittanceRef(typed.referenceNumber);
      if (exists) throw new Error(`This reference number was already used in ${txnNumber}. Nothing new was saved.`);
    }
    // Set before the request, so that it also holds if the request fails, and after the checks, so
    // that a save they refused doesn't pass for a retry.
    setTried(typed);
    // If something is still missing here, a supervisor has approved it, because otherwise save
    // would have returned above. That is why the supervisor can't be undefined.
    const notes = missing ? withOverride(form, approval.supervisor!) : form.notes;
    // The list is refreshed after a failure too, because the remittance may have been stored
    // although the answer got lost.
    const stored = await createRemittance({ ...form, notes, ewalletAccountSyncId: account?.id }).finally(() =>
      refresh('/api/remittance'),
    );
    // The server can answer with a remittance that was stored earlier. If that isn't the one in
    // the form, stop here, before a receipt is printed for the wrong transaction.
    if (!isSameRemittance(stored, form)) {
      throw new Error(`Already recorded as ${stored.txnNumber}; nothing new was saved.`);
    }
    printRemittanceReceipt(stored, settings.storeName, settings.storeTin);
    // The receipt above is printed in either case, but the customer display hears only of a
    // remittance that passes hasMoved.
    if (!hasMoved(stored)) return;
    const { direction, platform, customerPaymentMethod: payMethod } = stored;
    const sums = { amount: stored.amount, serviceFee: stored.serviceFee, total: remittanceTotal(stored) };
    tellCustomerDisplay({ type: 'remittance-txn', direction, platform, ...sums, payMethod });
  }

  return (
    <FormDialog
      stays={reference.state === 'duplicate'}
      mustDecide={reference.state === 'duplicate'}
      className={cx(
        'max-w-4xl! *:first:pb-4 phone:max-w-none!',
        isCashOut ? '*:first:bg-good-soft' : '*:first:bg-info-soft',
      )}
      title={
        <span className="flex items-center gap-2">
          <span>{`${isCashOut ? '↓' : '↑'} ${edited ? 'Edit' : 'New'} Remittance`}</span>
          <Badge tone={isCashOut ? 'Good' : 'Info'}>{isCashOut ? 'Receive' : 'Send'}</Badge>
        </span>
      }
      act={edited ? 'Save Changes' : 'Confirm & Print Receipt'}
      doing={edited ? 'Saving…' : 'Processing…'}
      size="large"
      obstacle={(!edited && deskObstacle) || referenceObstacle(reference, edited) || missingIn(form)}
      check={{ isChecking: reference.state === 'checking', form: [form, account?.id] }}
      byEnter
      save={save}
      onClose={onClose}
    >
      {/* Two columns. On the phone there is one, and the total stays in view. */}
      <div className="grid grid-cols-2 items-start gap-x-8 pt-4 phone:flex phone:flex-col phone:items-stretch phone:gap-3.5">
        <div className="flex flex-col gap-3.5 phone:contents">
          <DirectionChoice chosen={typed.direction} onChange={choose} />
          {/* The account of a stored remittance can't be changed. */}
          {!edited && accounts.length > 0 && (
            <Field label="📱 E-Wallet account">
              <Select
                options={accounts.map((each) => ({ value: each.id, label: ewalletAccountLabel(each) }))}
                value={account?.id ?? ''}
                onChange={(id) => {
                  // The parent's new choice reaches this component only with the next render, so
                  // account still holds the old one here. For a cash-out the new account is
                  // therefore looked up and handed to choose directly; otherwise the old number
                  // would be filled in.
                  onAccount(id);
                  if (isCashOut)
                    choose(
                      'receive',
                      accounts.find((each) => each.id === id),
                    );
                }}
              />
            </Field>
          )}
          <CashOrEwallet
            label="Customer Pays Via"
            chosen={form.customerPaymentMethod}
            obstacle={edited || accounts.length > 0 ? undefined : 'No e-wallet account open for this shift'}
            onChange={(customerPaymentMethod) =>
              // Without an e-wallet transfer, the fee must be paid in cash, too.
              change(customerPaymentMethod === 'cash' ? allInCash : { customerPaymentMethod })
            }
          />
          <Field label="Platform">
            <Select
              options={platformsWith(typed.platform)}
              value={typed.platform}
              onChange={(platform) => change({ platform })}
            />
          </Field>
          <People typed={typed} onChange={change} />
        </div>
        <div className="flex flex-col gap-3.5 phone:contents">
          <Field required label={`Amount (${currencySymbol()})`}>
            <MoneyField large placeholder="0" value={typed.amount} onChange={(amount) => change({ amount })} />
          </Field>
          {(isCashOut || form.customerPaymentMethod === 'ewallet') && (
            <Checkbox
              className="items-start! [&>input]:mt-0.5"
              checked={isFeeInTransfer}
              onChange={(checked) => change({ feePaymentMethod: checked ? 'ewallet' : 'cash' })}
            >
              <span>
                <span className="font-medium">Fee included in e-wallet transfer</span>
                <span className="block text-xs text-ink-2">
                  {isFeeInTransfer
                    ? `Customer sends ${formatMoney(amount + serviceFee)} via e-wallet (amount + fee in one transfer). Store ${isCashOut ? `gives ${formatMoney(amount)} cash` : `forwards ${formatMoney(amount)} by e-wallet and gives no cash`}. The ${formatMoney(serviceFee)} service fee is collected in e-wallet form.`
                    : `The fee of ${formatMoney(serviceFee)} is paid in cash.`}
                </span>
              </span>
            </Checkbox>
          )}
          <RemittanceSums
            remittance={form}
            isFeeInTransfer={isFeeInTransfer}
            total={isFeeInTransfer ? 'Customer sends (e-wallet)' : isCashOut ? 'Total Collected' : 'Total to Collect'}
            give={isCashOut ? `Give customer (${isFeeInTransfer ? 'cash' : 'less the fee'})` : undefined}
            className="phone:sticky phone:-bottom-5 phone:z-10 phone:-mx-4 phone:rounded-none phone:border-y phone:border-line"
          />
          <Reference check={reference} typed={typed} onChange={change} />
          <DrawerNotice {...typed} recorded={edited} />
          <Field label="Notes (optional)">
            <TextArea
              rows={2}
              placeholder="Any additional notes"
              value={typed.notes}
              onChange={(notes) => change({ notes })}
            />
          </Field>
          {shortage && <Override shortage={shortage} approval={approval} />}
        </div>
      </div>
    </FormDialog>
  );
}

/**
 * The fields that make change drop the shortage message and the approval. If the shortage comes to
 * depend on another field, that field belongs here too, or an old approval would outlive a change
 * to it.
 */
const decidesWhatIsMissing = ['amount', 'direction', 'customerPaymentMethod', 'feePaymentMethod', 'status'] as const;

/**
 * Turns the draft into the values to be stored and settles choices that contradict each other. For
 * an edit from 500 to 600 the fee is worked out from the current settings, and going back to 500
 * brings back the stored fee. A new remittance has no earlier amount to match, so its fee comes
 * from the settings.
 */
function formOf(
  { amount: text, ...typed }: Typed,
  settings: PosSettings,
  edited: RemittanceTransaction | undefined,
): RemittanceForm {
  // Text without a readable number counts as 0, which missingIn then refuses.
  const amount = readNumber(text) ?? 0;
  // In a cash-out the customer sends e-money, even if the payment method is cash.
  const sendsEwallet = typed.direction === 'receive' || typed.customerPaymentMethod === 'ewallet';
  // The fee can travel in the transfer only if the customer makes one. For a cash-in paid in cash,
  // an 'ewallet' fee left in the draft falls back to 'cash' below.
  const isFeeInTransfer = sendsEwallet && typed.feePaymentMethod === 'ewallet';
  // A cash-out with payment 'cash' and fee 'ewallet' becomes 'ewallet' for both, while a cash-in
  // with payment 'ewallet' and fee 'cash' stays as it is. Only the contacts are trimmed; the other
  // texts are passed on as typed.
  return {
    ...typed,
    senderContact: typed.senderContact.trim() || null,
    recipientContact: typed.recipientContact.trim() || null,
    customerPaymentMethod: isFeeInTransfer ? 'ewallet' : typed.customerPaymentMethod,
    feePaymentMethod: isFeeInTransfer ? 'ewallet' : 'cash',
    amount,
    // Keep the fee that was paid, even if the fees have changed.
    serviceFee: amount === edited?.amount ? edited.serviceFee : remittanceServiceFee(amount, settings),
  };
}

/**
 * The reason why the reference number can't be saved. An edit can't be confirmed before its check is over, because
 * nothing repeats that check if it gets no answer.
 */
const referenceObstacle = ({ state }: ReferenceCheck, edited?: RemittanceTransaction) =>
  (state === 'duplicate' && 'Reference number already used') ||
  (edited !== undefined && state === 'checking' && 'Checking reference…');

/**
 * Gives the first thing that is missing, in this order, or false if the form is complete. Text
 * made only of spaces counts as missing, and the amount has to be above 0.
 */
const missingIn = ({ recipientAccount, amount, referenceNumber }: RemittanceForm) =>
  (!recipientAccount.trim() && 'Enter the recipient account or number') ||
  (!(amount > 0) && 'Enter the amount') ||
  (!referenceNumber?.trim() && 'Enter the reference number');

/**
 * Leaves a trace of the approval in the notes. The user's own notes stay, with the mark on a new
 * line below them; blank notes are replaced by the mark alone.
 */
function withOverride(
  { notes, direction }: RemittanceForm,
  supervisor: { fullName: string | null; username: string; role: string },
) {
  // In a cash-out the shop hands out cash, in a cash-in it forwards e-money, so this names the
  // balance that was too low.
  const side = direction === 'receive' ? 'cash' : 'e-wallet';
  const { fullName, username, role } = supervisor;
  const mark = `[Manager override — recorded despite insufficient ${side} balance; approved by ${fullName || username} (${role})]`;
  return notes?.trim() ? `${notes}\n${mark}` : mark;
}

/**
 * What a part of the form needs to work on the shared draft. It passes on only the fields it
 * changes, and the dialog gives it change, so the rule about approvals holds there too.
 */
interface PartProps {
  typed: Typed;
  onChange: (changes: Partial<Typed>) => void;
}

/**
 * The reference number with the result of its check, next to the status. Of the two, only a change
 * of the status withdraws an approval.
 */
function Reference({ check: { state, txnNumber }, typed, onChange }: PartProps & { check: ReferenceCheck }) {
  const isUsed = state === 'duplicate';
  return (
    <>
      {isUsed && (
        <Notice role="alert" tone="Danger">
          <span className="font-semibold">✕</span>
          <span>
            <b className="font-semibold">DUPLICATE REFERENCE — TRANSACTION BLOCKED</b>
            <span className="block">
              This reference number was already used in <span className="money">{txnNumber}</span>. This may indicate
              fraud. Please verify with the customer before proceeding.
            </span>
          </span>
        </Notice>
      )}
      <div className="grid grid-cols-[1fr_9rem] gap-3">
        <Field
          required
          label="Reference Number"
          hint={
            <span role="status" className={cx(state === 'ok' && look.confirmed)}>
              {state === 'checking' ? 'Checking…' : state === 'ok' && '✓ Reference number is valid'}
            </span>
          }
        >
          <Input
            autoComplete="off"
            placeholder="Transaction / confirmation no."
            aria-invalid={isUsed}
            className={cx('money font-semibold', state === 'ok' && 'border-good!')}
            value={typed.referenceNumber}
            onChange={(referenceNumber) => onChange({ referenceNumber })}
          />
        </Field>
        <Field label="Status">
          <Select
            options={statusOptions(typed.status, 'completed', 'pending', 'failed')}
            value={typed.status}
            onChange={(status) => onChange({ status })}
          />
        </Field>
      </div>
    </>
  );
}

/** Shows that the drawer has too little money, with the fields for a supervisor who may approve it anyway. */
function Override({ shortage, approval }: { shortage: string; approval: ReturnType<typeof useSupervisorApproval> }) {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The block can appear outside the visible part of the dialog, so it is scrolled into view
    // once, when it is mounted. 'nearest' moves no further than needed. After a change has removed
    // the block, the next shortage mounts it again and scrolls again.
    box.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  // Set once the approval is given. The notice then takes the place of the login fields, but
  // nothing is recorded until the user confirms again.
  const { supervisor } = approval;
  return (
    <div ref={box} className="scroll-my-4 space-y-3">
      <ErrorLine>{shortage}</ErrorLine>
      {supervisor ? (
        <Notice tone="Amber">
          {`🔓 Override authorized by ${supervisor.fullName || supervisor.username} (${supervisor.role}) — click Confirm again to record.`}
        </Notice>
      ) : (
        <SupervisorBox title="🔓 Manager Override" approval={approval}>
          If this transaction genuinely happened, a manager or admin can authorize recording it anyway.
        </SupervisorBox>
      )}
    </div>
  );
}
