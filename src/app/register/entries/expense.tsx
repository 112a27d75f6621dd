/*
 * Records money that leaves the cashier's own register, through a button that opens a dialog. The
 * dialog keeps all its input in one state object and derives from it whether the entry is a
 * purchase and whether it is paid by e-wallet. On saving, a purchase becomes a paid draft order
 * and returns early; anything else is stored as an expense of the register. Both ways first check
 * for an overdraw and go through the same `record`.
 */
import { useState } from 'react';
import { currencySymbol, formatMoney } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import type { DraftPaymentType } from '../../../domain/purchasing/purchaseOrders.ts';
import type { CashFund } from '../../../domain/register/register.ts';
import { useSuppliers } from '../../catalog/api.ts';
import { createPaidDraft } from '../../purchasing/api.ts';
import { refreshEverything } from '../../shell/queries.ts';
import { useRecording } from '../../shell/recording.ts';
import { useSettings } from '../../store/api.ts';
import { Button, cx, EmojiText, Field, FormDialog, Input, look, MoneyField, Select, toast } from '../../ui/index.ts';
import { AccountField } from '../accountField.tsx';
import { addCashFundExpense } from '../api.ts';
import { CashOrEwallet } from '../cashOrEwallet.tsx';
import { chosenAccount, shiftEwallet } from '../ewalletAccounts.ts';
import { useRegisterGate } from '../gate.ts';
import { refuseOverdraw } from '../shift.ts';
import { withAdvanceHint } from './advanceHint.ts';

/** The button that records an expense, and its dialog. */
export function AddExpenseForm() {
  const { ownFund, canTransact, blockReason } = useRegisterGate();
  // The dialog is mounted only while it is open, so each opening starts again from the blank
  // values in `nothing`.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Button obstacle={!canTransact && `${blockReason}.`} onClick={() => setIsOpen(true)}>
        ➕ Add Expense
      </Button>
      {isOpen && ownFund && <ExpenseDialog register={ownFund} onClose={() => setIsOpen(false)} />}
    </>
  );
}

/**
 * Shares the category field with the categories from the settings, so it has to differ from each
 * of them. Picking it switches the form and the saving to the purchase path.
 */
const PURCHASE = '__PO__';

const paymentTypes: { value: DraftPaymentType; label: string }[] = [
  { value: 'cash', label: 'Cash' },
  { value: 'cheque', label: 'Cheque' },
  { value: 'online_transfer', label: 'Online Transfer' },
];

/** Records money that leaves the register: an expense, or a payment for delivered goods. */
function ExpenseDialog({ register, onClose }: { register: CashFund; onClose: () => void }) {
  const { data: settings } = useSettings();
  // Suppliers are picked and sent by company name, not by id. Until the list arrives there is only
  // the placeholder to choose, and the obstacle below holds a purchase back.
  const { data: suppliers = [] } = useSuppliers();
  const { accounts } = shiftEwallet(register, settings);
  const [typed, setTyped] = useState(nothing);
  const { record, mayBeStored } = useRecording('cashFund');
  const { category, supplier, paymentType, side } = typed;
  // Text that cannot be read as a number counts as 0, which the obstacle below rejects.
  const amount = readNumber(typed.amount) ?? 0;
  const note = typed.note.trim() || undefined;
  const isPurchase = category === PURCHASE;
  // Each path has its own field for this, and the other one is ignored. If "ewallet" was picked
  // first and the category then changed to a purchase paid by cheque, the result is false, and the
  // amount is checked against the cash.
  const isEwallet = isPurchase ? paymentType === 'online_transfer' : side === 'ewallet';
  const accountId = chosenAccount(accounts, typed.accountId)?.id;
  // Either false or the two e-wallet fields. Spreading false adds nothing, so a cash entry carries
  // no reference number, even if one was typed before the switch to cash.
  const byEwallet = isEwallet && {
    referenceNumber: typed.referenceNumber.trim(),
    ewalletAccountSyncId: accountId,
  };
  // The first unmet condition wins, so one message shows at a time. Writing !(amount > 0) rejects
  // zero and negative amounts alike.
  const obstacle =
    (!(amount > 0) && 'Enter the amount.') ||
    (!category && 'Pick a category') ||
    (isPurchase && !supplier && 'Pick a supplier for the Purchase Order') ||
    (byEwallet && !byEwallet.referenceNumber && 'Enter the reference number');

  // Merges into the values of the current render. Two calls within one event would both start from
  // the same `typed`, and the second would undo the first.
  const change = (changes: Partial<typeof nothing>) => setTyped({ ...typed, ...changes });

  async function add() {
    // Skipped when an earlier attempt may have been stored: its amount may already be off the
    // balance, and the check could then refuse the repeat. If the check throws, nothing is
    // recorded.
    if (!mayBeStored) await refuseOverdraw({ amount, side: isEwallet ? 'ewallet' : 'cash' });
    if (isPurchase) {
      await record((syncId) => createPaidDraft({ syncId, amount, supplier, note, paymentType, ...byEwallet }));
      // Not awaited, so the message does not wait for the queries to load again.
      void refreshEverything();
      toast(`−${formatMoney(amount)} draft PO recorded (${supplier})${isEwallet ? ' (online transfer)' : ''}`);
      return;
    }
    // Here `side` goes along as the payment method, while a purchase sends `paymentType` instead.
    // The e-wallet fields are spread in last and are absent for cash.
    await record((id) =>
      addCashFundExpense(register.id, {
        id,
        amount,
        category,
        note,
        salesInvoiceNumber: '0',
        unconfirmed: false,
        paymentMethod: side,
        ...byEwallet,
      }),
    );
    const done = `−${formatMoney(amount)} ${category} expense recorded${isEwallet ? ' (e-wallet)' : ''}`;
    // Checks the category and the note together, so either of them can bring up the hint. It takes
    // `typed.note` because `note` is undefined when blank and would put the word "undefined" into
    // the text.
    toast(withAdvanceHint(done, `${category} ${typed.note}`));
  }

  return (
    <FormDialog
      over
      title="➕ Add Expense"
      note={
        <>
          Recorded against this register's cash or e-wallet. Pick{' '}
          <b className="font-semibold text-ink">
            <EmojiText>📦 Purchase Order</EmojiText>
          </b>{' '}
          to log inventory from a supplier — it creates a draft PO (an admin/manager itemizes it later).
        </>
      }
      act="Add"
      size="large"
      obstacle={obstacle}
      byEnter
      save={add}
      onClose={onClose}
    >
      <fieldset disabled={mayBeStored} className="space-y-3.5">
        <Field required label={`Amount (${currencySymbol()})`}>
          <MoneyField large autoFocus value={typed.amount} onChange={(amount) => change({ amount })} />
        </Field>
        <Field required label="Category">
          <Select
            options={[
              { value: '', label: 'Category *…' },
              { value: PURCHASE, label: '📦 Purchase Order → Inventory' },
              ...(settings?.expenseCategories ?? []),
            ]}
            value={category}
            onChange={(category) => change({ category })}
          />
        </Field>
        {isPurchase ? (
          <div className="grid grid-cols-2 gap-3 phone:grid-cols-1">
            <Field required label="Supplier">
              <Select
                options={[{ value: '', label: 'Supplier *…' }, ...suppliers.map(({ companyName }) => companyName)]}
                value={supplier}
                onChange={(supplier) => change({ supplier })}
              />
            </Field>
            <Field label="Payment">
              <Select options={paymentTypes} value={paymentType} onChange={(paymentType) => change({ paymentType })} />
            </Field>
            <p className={cx(look.hint, 'col-span-full')}>
              {paymentType === 'cheque'
                ? 'Even a cheque lowers the cash expected in the drawer. If there is already an order, note the cheque there instead: Purchases → Edit.'
                : 'If there is already an order, press Pay on it under Purchases instead.'}
            </p>
          </div>
        ) : (
          <CashOrEwallet label="Paid from" chosen={side} onChange={(side) => change({ side })} />
        )}
        {byEwallet && (
          <>
            <AccountField
              accounts={accounts}
              chosen={typed.accountId}
              onChange={(accountId) => change({ accountId })}
            />
            <Field required label="Reference #">
              <Input
                className="money"
                maxLength={60}
                autoComplete="off"
                value={typed.referenceNumber}
                onChange={(referenceNumber) => change({ referenceNumber })}
              />
            </Field>
          </>
        )}
        <Field label="Note (optional)">
          <Input value={typed.note} onChange={(note) => change({ note })} />
        </Field>
      </fieldset>
    </FormDialog>
  );
}

/**
 * The blank form, and also the type of what `change` accepts. The casts widen the two literals;
 * without them "cash" would be inferred as a plain string and would not fit the selects. It may
 * stand below the components because they read it only when they render.
 */
const nothing = {
  amount: '',
  category: '',
  supplier: '',
  paymentType: 'cash' as DraftPaymentType,
  side: 'cash' as 'cash' | 'ewallet',
  accountId: '',
  referenceNumber: '',
  note: '',
};
