/*
 * Draws the customer's side of the second screen from the state that the till's messages build up
 * and from the shop's own settings. One of three views fills the middle: a finished transaction
 * comes first, then the waiting text for an empty cart, then the live cart. The live cart and the
 * finished views both end in `Sum`, which gets amounts that are already formatted. Nothing here
 * changes the till's state; the only effect scrolls the list of items.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import { shopFormat } from '../../../domain/dates.ts';
import { countOf } from '../../../domain/numbers.ts';
import type { CustomerDisplayState } from '../../../domain/sales/customerDisplay.ts';
import {
  allSavings,
  type CustomerDisplayCart,
  type CustomerDisplayLoyalty,
  type DisplayCompletion,
  formatDisplayMoney,
} from '../../../domain/sales/displayMessages.ts';
import { TierBadge } from '../../customers/tierBadge.tsx';
import { cx, look, useNow } from '../../ui/index.ts';

/** What the till sends to the customer display. */
export interface TillState {
  cart: CustomerDisplayCart;
  /**
   * While this is set, it is shown instead of the cart. `afterMessage` clears it when a cart with
   * items arrives, so an empty cart leaves the thanks on the screen.
   */
  completion?: DisplayCompletion;
  /**
   * Covers the cart without clearing it, so cancelling the closing brings the same view back.
   */
  isClosed: boolean;
}

/**
 * Formats an amount with the shop's currency symbol. `CartSide` makes this function once per
 * render and hands it down, so the views below don't need the shop's settings.
 */
type Money = (amount: number) => string;

/** The part of the customer display with the shop's name and the cart, or a finished sale, load or remittance. */
export function CartSide({ state, cart, completion, isClosed }: TillState & { state: CustomerDisplayState }) {
  const money: Money = (amount) => formatDisplayMoney(amount, state.currencySymbol);
  // A finished sale empties the cart too, so an empty cart alone doesn't mean idle. Without the
  // first check, the logo would be at its stronger opacity behind the text of the thanks.
  const isIdle = !completion && cart.items.length === 0;
  return (
    <section
      aria-label="Your purchase"
      className="relative flex w-1/4 min-w-80 flex-col border-r border-line bg-page portrait:min-h-0 portrait:w-full portrait:flex-1 portrait:border-t portrait:border-r-0"
    >
      {/* The logo is fainter when there is text on it. */}
      <img
        src={state.customLogoBase64 || '/orvek-logo.png'}
        alt=""
        className={cx(
          'pointer-events-none absolute inset-0 m-auto w-[70%] max-w-105 portrait:max-w-60',
          // Orvek's own logo is drawn for a light background, and this one is dark.
          !state.customLogoBase64 && 'grayscale invert',
          isIdle ? 'opacity-25' : 'opacity-5',
        )}
      />
      <header className="relative px-5 pt-4 pb-3 phone:pt-3">
        <Clock />
        <h1 className="mt-2 text-2xl font-semibold phone:mt-1 phone:text-xl">{state.storeName}</h1>
        <p className="text-xs font-medium text-ink-2 uppercase">{state.customerDisplayMessage}</p>
      </header>
      {cart.loyalty && <LoyaltyBanner {...cart.loyalty} />}
      {completion ? (
        <Completion completion={completion} money={money} />
      ) : isIdle ? (
        <p className="relative mt-auto px-5 pb-8 text-center text-lg text-ink-3">Waiting for items…</p>
      ) : (
        <LiveCart cart={cart} money={money} />
      )}
      {isClosed && <Closed />}
    </section>
  );
}

/**
 * The ticking time is kept in this small component, so that a new second renders only the clock
 * and not the whole cart.
 */
function Clock() {
  const now = useNow(1000);
  // Splits "3:05 PM" into "3:05" and "PM", to show the second part smaller. The pattern is `\s`
  // and not a plain space, because some browsers put a narrow no-break space there.
  const [time, half] = clock.format(now).split(/\s/);
  return (
    <div className="flex items-baseline justify-between text-ink-2">
      <span className="money text-xl font-semibold text-ink">
        {time} <small className="text-sm font-medium">{half}</small>
      </span>
      <span className="text-sm">{day.format(now)}</span>
    </div>
  );
}

/**
 * Both formats are made once here, as the clock uses them again at each tick.
 */
const clock = shopFormat('en-US', { hour: 'numeric', minute: '2-digit' });
const day = shopFormat('en-US', { weekday: 'long', month: 'long', day: 'numeric' });

/**
 * Parts that are zero become `false` and are filtered out, so no separator is left over. With 250
 * points, 5 to earn and none to redeem, the line reads "250 points · earning 5 on this sale". The
 * bronze tier gets no badge.
 */
function LoyaltyBanner({ customerName, tier, pointsBalance, earnPreview, redeemPending }: CustomerDisplayLoyalty) {
  return (
    <div className="relative mx-5 mb-3 rounded-md border border-accent-mid bg-accent-soft px-3 py-2">
      <div className="text-xs font-medium text-accent-strong">Welcome back</div>
      <div className="flex items-center gap-2 text-lg font-semibold">
        <span className="min-w-0 truncate">{customerName}</span>
        {tier !== 'bronze' && <TierBadge tier={tier} />}
      </div>
      <div className="text-sm text-ink-2 tabular-nums">
        {[
          `${pointsBalance.toLocaleString()} points`,
          earnPreview > 0 && `earning ${earnPreview} on this sale`,
          redeemPending > 0 && `redeeming ${redeemPending}`,
        ]
          .filter(Boolean)
          .join(' · ')}
      </div>
    </div>
  );
}

/**
 * Shows the items in a list that scrolls, with the sums fixed below it. A total below zero is
 * labelled as a refund and keeps its sign. The cash boxes fill only when the method is cash and
 * some has been received.
 */
function LiveCart({ cart, money }: { cart: CustomerDisplayCart; money: Money }) {
  const { items, total, tax, cashReceived = 0, changeDue = 0 } = cart;
  // Needed to scroll the list from the effect below. That effect runs for each new `items` array,
  // so a changed quantity also scrolls to the end, not just an added line.
  const list = useRef<HTMLUListElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to the newest line, which is the last one
  useEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [items]);
  const saved = allSavings(cart);
  // The subtotal appears only together with a discount, as it would otherwise explain nothing.
  // With a subtotal of 200 and savings of 20, the rows are 200 and −20. Without discount and VAT
  // there are no rows, and `Sum` then leaves out the line above the total.
  const rows: Row[] = [];
  if (saved > 0) rows.push(['Subtotal', money(cart.subtotal)], ['Total Discounts', `−${money(saved)}`]);
  if (tax > 0) rows.push([`VAT (${cart.vatRate}% ${cart.vatType})`, money(tax)]);
  return (
    <>
      <ul ref={list} className="relative min-h-0 flex-1 overflow-y-auto px-5 [scrollbar-width:none]">
        {items.map((line) => (
          <li key={line.cartKey} className="flex gap-3 border-t border-line py-2">
            <div className="min-w-0 flex-1">
              <div className="truncate text-base font-medium">{line.name}</div>
              <div className="money text-sm text-ink-2">{`${line.qty} × ${money(line.unitPrice)}`}</div>
              {line.depositQtyReturned > 0 && (
                <div className="text-sm text-good tabular-nums">
                  {[
                    `🍾 ${line.depositQtyReturned} returned`,
                    `−${money(line.depositDeduction)}`,
                    line.depositMissingPieces > 0 && `${countOf(line.depositMissingPieces, 'bottle')} short`,
                  ]
                    .filter(Boolean)
                    .join(' · ')}
                </div>
              )}
            </div>
            <span className="money text-base font-semibold">{money(line.subtotal)}</span>
          </li>
        ))}
      </ul>
      <Sum
        rows={rows}
        label={total < 0 ? 'REFUND DUE' : 'TOTAL'}
        total={money(total)}
        cash={cart.payMethod === 'cash' && cashReceived > 0 && [money(cashReceived), money(changeDue)]}
      />
    </>
  );
}

/**
 * `Sum` uses the name as the React key, so names must be unique within one list of rows.
 */
type Row = [name: string, value: string];

/** The sums at the bottom. The total stays in the same place, whatever is above or below it. */
function Sum({
  rows = [],
  label,
  total,
  cash,
  note,
}: {
  rows?: readonly Row[];
  label: string;
  /**
   * Already formatted, as are the values of the rows. `Sum` does no arithmetic.
   */
  total: string;
  /** The cash received and the change. */
  cash?: readonly [string, string] | false;
  /**
   * Takes the place of the two cash boxes, so `cash` has no effect when there is a note.
   */
  note?: string;
}) {
  // Without cash, the boxes are made invisible instead of being left out, and a dash stands in for
  // each amount, so they keep their height. The note has a fixed height for the same reason. The
  // order of the names must match that of the pair in `cash`.
  return (
    <div className="relative border-t border-line bg-surface px-5 pt-3 pb-4">
      <dl className="space-y-0.5 text-base text-ink-2">
        {rows.map(([name, value]) => (
          <div key={name} className="flex justify-between gap-3">
            <dt>{name}</dt>
            <dd className="money">{value}</dd>
          </div>
        ))}
      </dl>
      <div
        className={cx(
          'flex flex-wrap items-baseline justify-between gap-x-3',
          rows.length > 0 && 'mt-2 border-t border-line pt-2',
        )}
      >
        <span className="text-lg font-semibold">{label}</span>
        <span className="money text-3xl font-semibold text-accent-strong">{total}</span>
      </div>
      {note ? (
        <p className="mt-3 h-15 text-right text-base text-ink-2">{note}</p>
      ) : (
        <dl className={cx('mt-3 grid grid-cols-2 gap-px overflow-hidden rounded-md bg-line', !cash && 'invisible')}>
          {['Cash Received', 'Change'].map((name, at) => (
            <div key={name} className="bg-surface-2 px-3 py-2">
              <dt className="text-xs font-medium text-ink-2">{name}</dt>
              <dd className="money text-xl font-semibold">{cash ? cash[at] : '–'}</dd>
            </div>
          ))}
        </dl>
      )}
    </div>
  );
}

/**
 * Used for loads and remittances. A sale shows its cash boxes instead, or nothing below the total.
 */
const paidWith = { cash: 'Paid with Cash', ewallet: 'Paid with E-Wallet' };

/**
 * The checks of `kind` narrow the type step by step: sales and loads return early, so the code
 * after them can use the fields of a remittance.
 */
function Completion({ completion, money }: { completion: DisplayCompletion; money: Money }) {
  const total = money(completion.total);
  if (completion.kind === 'sale') {
    const { payMethod, cashReceived, changeDue } = completion;
    // Compares with null and not with zero, so exact cash still shows its boxes: 500 received for
    // a total of 500 gives a change of 0. The checks also let `money` take both values as numbers.
    const isCash = payMethod === 'cash' && cashReceived !== null && changeDue !== null;
    return (
      <>
        <Done sign="✅" title="Thank you!">
          <p className="text-lg text-ink-2">Sale complete</p>
        </Done>
        <Sum label="Total" total={total} cash={isCash && [money(cashReceived), money(changeDue)]} />
      </>
    );
  }
  const note = paidWith[completion.payMethod];
  if (completion.kind === 'load') {
    // The fee is shown with a plus to explain the total, but the total itself comes from the
    // message and isn't added up here.
    const rows: Row[] = [
      ['Load Amount', money(completion.amount)],
      ['Service Fee', `+${money(completion.fee)}`],
    ];
    return (
      <>
        <Done sign="📱" title="Prepaid Load">
          <p className="text-lg text-ink-2">Thank you!</p>
        </Done>
        <Sum rows={rows} label="Customer Pays" total={total} note={note} />
      </>
    );
  }
  const rows: Row[] = [
    ['Amount', money(completion.amount)],
    ['Service Fee', `+${money(completion.serviceFee)}`],
  ];
  // The direction is named from the customer's side of the counter: `receive` means that cash is
  // paid out, and any other value shows as cash in.
  return (
    <>
      <Done sign="🏦" title="Remittance">
        <div className="flex gap-2">
          <span className={cx(look.badge, look.toneInfo, 'h-7! px-2.5! text-sm!')}>
            {completion.direction === 'receive' ? '📥 Cash Out' : '📤 Cash In'}
          </span>
          <span className={cx(look.badge, look.toneNeutral, 'h-7! px-2.5! text-sm!')}>{completion.platform}</span>
        </div>
        <p className="mt-4 text-lg text-ink-2">Thank you!</p>
      </Done>
      <Sum rows={rows} label="Total" total={total} note={note} />
    </>
  );
}

/**
 * Takes up all the height that is left, which keeps `Sum` at the bottom of the screen, as the list
 * does in the live cart.
 */
function Done({ sign, title, children }: { sign: string; title: string; children: ReactNode }) {
  return (
    <div className="relative flex min-h-0 flex-1 flex-col items-center justify-center gap-2 px-5 text-center">
      <span className="text-[4rem] leading-none">{sign}</span>
      <div className="mt-2 text-2xl font-semibold">{title}</div>
      {children}
    </div>
  );
}

/**
 * Its opaque background hides the cart, the clock and any thanks. It must stay the last child of
 * the `relative` section, since it has no z-index and lies on top only by its order. The ads are
 * outside that section and stay visible.
 */
function Closed() {
  return (
    <div className="absolute inset-0 flex flex-col items-center justify-center gap-3 bg-page px-6 text-center">
      <span className="text-[4rem] leading-none">🛑</span>
      <div className="text-2xl font-semibold text-balance uppercase">This Terminal is Temporarily Closed</div>
      <p className="text-lg text-ink-2">
        Please proceed to the next terminal
        <br />
        Thank you.
      </p>
      <p className="text-base text-ink-2 italic">Salamat sa inyong pag-unawa</p>
    </div>
  );
}
