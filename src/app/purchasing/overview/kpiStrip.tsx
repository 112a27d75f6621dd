/*
 * Turns the purchase orders and register expenses into a strip of figures. It holds no state: the
 * parent supplies the lists and the approval toggle, and the counts are worked out anew on each
 * render. The two order figures are shown to everyone, the two expense figures only to people with
 * 'manageBuying'. Lists that are still loading show a dash, so that a zero means a real zero.
 */
import type { ReactNode } from 'react';
import { formatMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { needsApproval } from '../../../domain/purchasing/orderState.ts';
import { expenseFigures, isUnpaid } from '../../../domain/purchasing/overview.ts';
import type { ListedOrder } from '../../../domain/purchasing/purchaseOrders.ts';
import type { RegisterExpenseRow } from '../../../domain/register/register.ts';
import { useAuth } from '../../shell/auth.ts';
import { cx, look } from '../../ui/index.ts';

/** The key figures of purchasing, above all tabs. "Awaiting Approval" toggles its queue. */
export function KpiStrip({
  orders,
  expenses,
  listed,
  periodLabel,
  isOnApproval,
  onApproval,
}: {
  /** Undefined while loading, like `expenses` and `listed`. */
  orders: readonly ListedOrder[] | undefined;
  /**
   * Only its length is used, for the number of entries in the note. The money comes from `listed`,
   * so the two can cover different rows.
   */
  expenses: readonly RegisterExpenseRow[] | undefined;
  /**
   * The rows that the total and the unconfirmed count are worked out from.
   */
  listed: readonly RegisterExpenseRow[] | undefined;
  periodLabel: string;
  isOnApproval: boolean;
  /**
   * Called on a click even when nothing is waiting. At zero only the cursor changes, and the
   * button isn't disabled.
   */
  onApproval: () => void;
}) {
  const { may } = useAuth();
  // Lets the counts below run while the orders load. Their zeros don't reach the screen, because
  // `count` and the note check `orders` itself.
  const known = orders ?? [];
  const waiting = known.filter(needsApproval).length;
  // Orders that cost nothing are left out: an unpaid order with a total of 0 doesn't count as a
  // pending payment.
  const unpaid = known.filter((order) => isUnpaid(order) && order.totalCost > 0).length;
  const spent = expenseFigures(listed ?? []);
  // Tests the list and not the value: an empty list gives "0", a list that hasn't arrived gives
  // "—".
  const count = (value: number) => (orders ? String(value) : '—');
  return (
    <div className={cx(look.figures, look.figuresPage, 'pur-kpi-strip')}>
      <div className={look.figure}>
        <Figure
          label="Purchase Orders"
          amount={count(known.filter(({ status }) => status !== 'cancelled').length)}
          note={orders ? `${unpaid} pending payment` : 'pending payment'}
        />
      </div>
      <button
        type="button"
        aria-pressed={isOnApproval}
        className={cx(look.figure, 'text-left aria-pressed:bg-amber-soft', waiting === 0 && 'cursor-default')}
        onClick={onApproval}
      >
        <Figure
          label="Awaiting Approval"
          amount={count(waiting)}
          note={isOnApproval ? '← click to clear' : 'deliveries and payments'}
          tone={waiting > 0 && 'text-amber'}
        />
      </button>
      {may('manageBuying') && (
        <>
          <div className={look.figure}>
            <Figure
              label={`Expenses (${periodLabel})`}
              amount={listed ? formatMoney(spent.total) : '—'}
              note={expenses ? countOf(expenses.length, 'entry', 'entries') : 'entries'}
              tone={spent.total > 0 && 'text-danger'}
            />
          </div>
          <div className={look.figure}>
            <Figure
              label="Unconfirmed"
              amount={listed ? String(spent.unconfirmed) : '—'}
              note="expenses need review"
              tone={spent.unconfirmed > 0 && 'text-amber'}
            />
          </div>
        </>
      )}
    </div>
  );
}

/**
 * Renders spans without a wrapper, because one caller is a button and the others are divs, and
 * each brings its own box.
 */
function Figure({
  label,
  amount,
  note,
  tone,
}: {
  label: string;
  amount: ReactNode;
  note: string;
  /**
   * May be false so that callers can write `waiting > 0 && 'text-amber'`; cx then gets no class to
   * add.
   */
  tone?: string | false;
}) {
  return (
    <>
      <span className={cx('block', look.figureLabel)}>{label}</span>
      <span className={cx('block text-lg!', look.figureAmount, tone)}>{amount}</span>
      <span className={cx('block', look.figureNote)}>{note}</span>
    </>
  );
}
