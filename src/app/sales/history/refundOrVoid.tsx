import { useState } from 'react';
import { formatMoney, toCentavos } from '../../../domain/money.ts';
import type { Order } from '../../../domain/sales/orders.ts';
import { amountPaidBy } from '../../../domain/sales/refunds.ts';
import type { Branch } from '../../../domain/store/branches.ts';
import { useCustomers } from '../../customers/api.ts';
import { LEDGERS_PENDING, useLedgersPending } from '../../register/firstSync.ts';
import { useRecording } from '../../shell/recording.ts';
import { useSettings } from '../../store/api.ts';
import { look } from '../../ui/index.ts';

export interface RefundOrVoidProps {
  order: Order;
  /**
   * The branch that sold the goods, if it is another one. It must be known before the dialog opens, because the note
   * about the branch would move the buttons if it appeared later.
   */
  otherBranch: Branch | undefined;
  onClose: () => void;
}

/**
 * The sale to refund or void, and what its buyer owes now. Once the request is sent, both stay on the screen unchanged
 * until it is known whether it was applied.
 */
export function useRefundOrVoid(latest: Order) {
  const { record, mayBeStored } = useRecording('orders');
  const [isSending, setIsSending] = useState(false);
  const debt = useDebt(latest);
  const [shown, setShown] = useState({ order: latest, owed: debt.owed });
  const isOld = shown.order !== latest || shown.owed !== debt.owed;
  if (isOld && !isSending && !mayBeStored) setShown({ order: latest, owed: debt.owed });

  async function send(task: (requestId: string) => Promise<unknown>) {
    setIsSending(true);
    try {
      await record(task);
    } catch (error) {
      setIsSending(false);
      throw error;
    }
  }
  return { ...shown, mayBeStored, send, obstacle: !isSending && !mayBeStored && debt.obstacle };
}

/** Loads what the customer owes now. A sale without credit doesn't need that, because its refund changes no debt. */
function useDebt(order: Order) {
  const isOnCredit = amountPaidBy(order, 'credit') > 0;
  const { data: customers, isFetchedAfterMount, isError } = useCustomers(isOnCredit ? 'always' : 'never');
  const isPending = useLedgersPending();
  if (!isOnCredit) return { owed: 0 };
  const owed = customers?.find(({ id }) => id === order.customerId)?.balance ?? 0;
  if (isPending) return { owed, obstacle: LEDGERS_PENDING };
  if (isError) return { owed, obstacle: "Couldn't load the customer's balance. Close this and try again." };
  return { owed, obstacle: !isFetchedAfterMount && "The customer's balance is still loading." };
}

/** Where the money of a refund or void goes: it first lowers the customer's debt, and the customer gets the rest. */
export function MoneyBackRows({
  order: { customerName },
  offDebt,
  cash,
  ewallet,
}: {
  order: Order;
  offDebt: number;
  /** The money to hand out in cash and by e-wallet. An undefined amount has no row. */
  cash?: number;
  ewallet?: number;
}) {
  return (
    <>
      {toCentavos(offDebt) > 0 && (
        <div className={SUM_ROW}>
          Deducted from the debt{customerName && ` of ${customerName}`}
          <span className="money">{formatMoney(offDebt)}</span>
        </div>
      )}
      {cash !== undefined && (
        <div className={SUM_ROW}>
          Cash to give back
          <span className="money font-semibold text-ink">{formatMoney(cash)}</span>
        </div>
      )}
      {ewallet !== undefined && (
        <div className={SUM_ROW}>
          To send by e-wallet
          <span className="money font-semibold text-ink">{formatMoney(ewallet)}</span>
        </div>
      )}
    </>
  );
}

/**
 * Whether the customer who bought on credit was deleted. They may not have paid, because deleting all customers also
 * deletes those with a debt.
 */
export const isBuyerDeleted = (order: Order): boolean => order.customerId === null && amountPaidBy(order, 'credit') > 0;

export function DeletedBuyerNote({ order }: { order: Order }) {
  if (!isBuyerDeleted(order)) return null;
  return (
    <p className="text-sm font-medium text-amber">
      {order.customerName ?? 'The customer'} was deleted. If the customer never paid for this, use Refund with "No cash
      out".
    </p>
  );
}

export const SUM_ROW = 'flex items-baseline justify-between gap-4';

/** Says what happens to loyalty points, because customers who return goods ask about them. */
export function PointsNote() {
  const { data: settings } = useSettings();
  if (settings?.loyaltyEnabled !== 'true') return null;
  return <p className={look.hint}>Points used for these goods go back to the customer. Earned points stay.</p>;
}
