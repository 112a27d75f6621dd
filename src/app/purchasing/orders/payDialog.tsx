/*
 * Takes a payment for a purchase order or expense and sends it to the server. The dialog derives
 * the remaining amount, the usual source of money and the obstacles from the order, the register
 * gate and the rights of the user. `pay` then records the payment, refreshes what depends on it
 * and says if it waits for approval. The small parts below explain a bill that is too high, an
 * overdrawn register and the balance of the fund; none of them blocks the payment.
 */
import { useMemo, useState } from 'react';
import { formatMoney, formatSignedMoney, pesos, toCentavos } from '../../../domain/money.ts';
import { readNumber } from '../../../domain/numbers.ts';
import type { Right } from '../../../domain/people.ts';
import { splitText } from '../../../domain/purchasing/labels.ts';
import { isMarkedPaid, overpaymentObstacle, payableOf, payObstacle } from '../../../domain/purchasing/orderState.ts';
import type { PaymentSource } from '../../../domain/purchasing/payments.ts';
import { isAnyReceived, type ListedOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import type { DrawerSide } from '../../../domain/register/drawer.ts';
import type { CashFund } from '../../../domain/register/register.ts';
import { tallyRegister } from '../../../domain/register/tally.ts';
import { AccountField } from '../../register/accountField.tsx';
import { useFundBalance } from '../../register/api.ts';
import { chosenAccount, shiftEwallet } from '../../register/ewalletAccounts.ts';
import { registerObstacle, useRegisterGate } from '../../register/gate.ts';
import { OverdrawWarning } from '../../register/paidFrom.tsx';
import { useShift } from '../../register/shift.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { useRecording } from '../../shell/recording.ts';
import { useSettings } from '../../store/api.ts';
import {
  Button,
  Field,
  Figures,
  FormDialog,
  Input,
  latestOf,
  look,
  MoneyField,
  Notice,
  toast,
} from '../../ui/index.ts';
import { addPurchaseOrderPayment, usePurchaseOrders } from '../api.ts';

const SOURCES: Record<PaymentSource, string> = {
  cash: '💵 Cash Drawer',
  ewallet: '📱 E-Wallet',
  fund: '🏦 Store Fund',
};

/** Records a payment to a supplier. Several payments can settle an order, even from different registers. */
export function PayDialog({ order: opened, onClose }: { order: ListedOrder; onClose: () => void }) {
  const { may } = useAuth();
  const { data: orders } = usePurchaseOrders();
  // `opened` is the order as it was when the dialog opened. Passing it with the loaded list lets
  // the figures and obstacles below follow a payment that is recorded meanwhile.
  const order = latestOf(opened, orders);
  const remaining = payableOf(order);
  const waiting = order.amountToApprove;
  const isMarked = isMarkedPaid(order);
  const noted = order.paymentSplits ?? [];
  // Noted means that the order is marked as paid or lists payment splits, although money may still
  // be payable here. The notice, the hint and the suggested amount depend on it.
  const isNoted = isMarked || noted.length > 0;
  // Suggests the full remaining amount, so 1250.5 appears as "1250.50". For a noted order the
  // field starts empty, because the supplier may already have that money. This is just the first
  // value: a later change of `remaining` does not overwrite what was typed.
  const [typed, setTyped] = useState(remaining > 0 && !isNoted ? remaining.toFixed(2) : '');
  const gate = useRegisterGate();
  const { ownFund } = gate;
  const noRegister = registerObstacle(gate);
  const [chosen, setChosen] = useState<PaymentSource>();
  // Until somebody chooses a source, it follows the gate: without a usable register it is the fund
  // for those with `manageBuying`, otherwise cash. Someone without that right stays on cash and
  // sees the register obstacle, as the fund is not offered to them.
  const method = chosen ?? (noRegister && may('manageBuying') ? 'fund' : 'cash');
  const { data: settings } = useSettings();
  const { accounts } = shiftEwallet(ownFund, settings);
  const [accountId, setAccountId] = useState('');
  const [note, setNote] = useState('');
  const { record, mayBeStored } = useRecording('purchaseOrders');
  // An empty or unreadable amount counts as 0, which the obstacle below refuses.
  const amount = readNumber(typed) ?? 0;
  const tooMuch = overpaymentObstacle(order, amount);

  async function pay() {
    // An account may still be chosen from before a switch to cash or fund. It is sent for an
    // e-wallet payment alone.
    const ewalletAccountSyncId = method === 'ewallet' ? chosenAccount(accounts, accountId)?.id : undefined;
    // Set inside the recorded call and read after it. If recording fails, `pay` ends there,
    // without refresh or toast.
    let needsApproval = false;
    await record(async (syncId) => {
      const form = { syncId, amount, method, ewalletAccountSyncId, note: note.trim() || undefined };
      const { payment } = await addPurchaseOrderPayment(order.id, form);
      needsApproval = payment.status === 'pending';
    });
    // Not awaited, so the dialog need not wait until balances and payments are loaded again.
    void refresh('poPayments', 'cashFund', 'fund');
    if (needsApproval) {
      toast(
        'Payment recorded and sent for approval. The cash has left your register; the purchase will show it as paid once an admin or manager approves it.',
      );
    }
  }

  // The first obstacle that applies is shown: the state of the order, then the register, which the
  // fund does not need, then the amount. While the payment may already be stored, the fieldset is
  // locked, so that a retry sends the same values.
  return (
    <FormDialog
      title={`💵 Pay ${order.expenseCategory ? 'Expense' : 'Purchase Order'}`}
      note={`${order.expenseCategory ?? order.poNumber} · ${order.supplier}`}
      act={`Pay ${pesos(amount)}`}
      doing="Paying…"
      size="large"
      obstacle={
        // After a lost answer, this payment may be the one that has settled the order. It must be possible to retry it.
        !mayBeStored &&
        (payObstacle(order) ||
          (method !== 'fund' && noRegister) ||
          (!(amount > 0) && 'Enter a valid amount greater than 0.') ||
          tooMuch)
      }
      byEnter
      save={pay}
      onClose={onClose}
    >
      <fieldset disabled={mayBeStored} className="space-y-4">
        <Figures
          result
          figures={[
            ['Total Cost', formatMoney(order.totalCost)],
            ['Already Paid', formatMoney(order.amountPaid), waiting ? `${pesos(waiting)} for approval` : ''],
            ['Remaining', formatMoney(remaining)],
          ]}
        />
        {isNoted && (
          <Notice>
            {noted.length > 0
              ? `Noted on this order: ${noted.map(splitText).join(', ')}. Pay here only what the supplier has not received yet.`
              : 'Already marked as paid, for example by cheque. Pay here only if the supplier has not received the money.'}
          </Notice>
        )}
        <Field
          label="Pay Amount"
          hint={
            tooMuch && !waiting && isAnyReceived(order.status)
              ? `If the bill shows this amount, ${wayToCorrect(order, amount, may)}`
              : !isNoted &&
                'Tip: leave at full remaining balance for a final payment, or change the amount for a partial.'
          }
        >
          <MoneyField large autoFocus value={typed} onChange={setTyped} />
        </Field>
        <div>
          <span className={look.label}>Pay from</span>
          <div className="flex flex-wrap gap-2">
            {(['cash', 'ewallet', 'fund'] as const)
              .filter((source) => source !== 'fund' || may('manageBuying'))
              .map((source) => (
                <Button
                  key={source}
                  kind="choice"
                  aria-pressed={source === method}
                  className="flex-1 px-2!"
                  obstacle={source !== 'fund' && noRegister}
                  onClick={() => setChosen(source)}
                >
                  {SOURCES[source]}
                </Button>
              ))}
          </div>
          {method === 'fund' && <FundNote />}
          {method !== 'fund' && !mayBeStored && <DrawerNote register={ownFund} side={method} amount={amount} />}
        </div>
        {method === 'ewallet' && <AccountField accounts={accounts} chosen={accountId} onChange={setAccountId} />}
        <Field label="Note (optional)">
          <Input
            maxLength={120}
            placeholder="e.g. Delivered by Mang Nestor, 1st of 2 payments"
            value={note}
            onChange={setNote}
          />
        </Field>
      </fieldset>
    </FormDialog>
  );
}

/**
 * Says what to do if the bill is higher than the cost that was entered when the goods were received. Less than a peso is
 * usually from rounding, which no unit cost can correct.
 */
function wayToCorrect(order: ListedOrder, amount: number, may: (right: Right) => boolean): string {
  // Compares whole centavos, because differences of decimal pesos are inexact. With 500.00
  // payable, a bill of 500.75 is 75 centavos over and counts as rounding; one of 501.00 is 100
  // over and does not.
  const isRounding = toCentavos(amount) - toCentavos(payableOf(order)) < 100;
  // Only admins can edit an order that has payments.
  if (isRounding && order.amountPaid > 0 && !may('runTheStore')) {
    return 'ask an admin to add the difference as a charge.';
  }
  // These texts finish the sentence "If the bill shows this amount, …" in the hint, so they start
  // in lower case and end with a full stop.
  const way = isRounding ? 'add the difference as a charge with Edit.' : 'correct the received goods with Receive.';
  // A fully received order has to be reopened before either correction. Who lacks `manageBuying`
  // is sent to a manager instead.
  if (order.status !== 'received') return way;
  return may('manageBuying') ? `reopen the order, then ${way}` : 'ask a manager to reopen the order.';
}

/**
 * Warns if the payment is more than the money expected in the register. The payment is possible anyway, because the
 * cashier has the money in hand.
 */
function DrawerNote({ register, side, amount }: { register: CashFund | null; side: DrawerSide; amount: number }) {
  const { shift, isFresh } = useShift(register);
  // Without a fresh shift there is no tally, and the expected amount stays undefined rather than
  // coming from old figures. The memo spares a new tally on each typed digit.
  const tally = useMemo(() => (shift && isFresh ? tallyRegister(shift) : undefined), [shift, isFresh]);
  const { place, expected } = {
    cash: { place: 'the drawer', expected: tally?.expectedCash },
    ewallet: { place: 'the e-wallet', expected: tally?.expectedEwallet },
  }[side];
  // `empty:hidden` removes the paragraph with its margin when the warning draws nothing.
  return (
    <p className="mt-2 text-sm empty:hidden">
      <OverdrawWarning place={place} expected={expected} taken={amount} />
    </p>
  );
}

/** Shows the balance of the store fund, but only to admins. */
function FundNote() {
  // Without a balance, whether it is loading or was not given, just the sentence about the
  // register remains.
  const { data } = useFundBalance();
  return (
    <p className={`${look.hint} mt-2`}>
      {data && `Store Fund balance: ${formatSignedMoney(data.balance)}. `}No register session needed for this method.
    </p>
  );
}
