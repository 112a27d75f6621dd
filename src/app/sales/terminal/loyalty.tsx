import { X } from 'lucide-react';
import { useId } from 'react';
import type { Customer } from '../../../domain/customers/customers.ts';
import { formatMoney } from '../../../domain/money.ts';
import type { CartTotals } from '../../../domain/sales/pricing.ts';
import { useCustomers } from '../../customers/api.ts';
import { TierBadge } from '../../customers/tierBadge.tsx';
import { LEDGERS_PENDING, useLedgersPending } from '../../register/firstSync.ts';
import { useRegisterGate } from '../../register/gate.ts';
import { useSettings } from '../../store/api.ts';
import { Button, type Choice, cx, EmojiText, Facts, look, NotLoaded, NumericInput, Picker } from '../../ui/index.ts';
import { attachCustomer, changeTerminal, useTerminal } from './terminal.ts';

/** Whether customers can collect points at this till now. */
export function useIsLoyaltyOn(): boolean {
  const { data: settings } = useSettings();
  return useRegisterGate().ownFund !== null && settings?.loyaltyEnabled === 'true';
}

/** Attaches a customer to the sale. This customer collects its points and may pay with earlier ones. */
export function LoyaltyPanel({ totals }: { totals: CartTotals }) {
  const id = useTerminal((terminal) => terminal.payment.loyaltyCustomerId);
  const isSearching = useTerminal((terminal) => terminal.attaching);
  if (isSearching) return <MemberSearch />;
  if (id !== undefined) return <Member id={id} totals={totals} />;
  return (
    <Button
      className="h-9! w-full flex-auto max-three:enlarged:w-auto"
      title="Attach a customer to this sale to earn loyalty points"
      onClick={() => changeTerminal({ attaching: true })}
    >
      Loyalty Points
    </Button>
  );
}

/** The loyalty panel of the payment dialog. */
export function PhoneLoyaltyPanel({ totals }: { totals: CartTotals }) {
  const id = useTerminal((terminal) => terminal.payment.loyaltyCustomerId);
  const isSearching = useTerminal((terminal) => terminal.attaching);
  const { data: customers } = useCustomers();
  const name = customers?.find((customer) => customer.id === id)?.name ?? 'Customer Attached';
  return (
    <div className="mb-4 space-y-2">
      <Button className="w-full" onClick={() => changeTerminal({ attaching: !isSearching })}>
        <span className="truncate">{id === undefined ? 'Loyalty Points' : name}</span>
      </Button>
      {isSearching && <MemberSearch />}
      {!isSearching && id !== undefined && <Member id={id} totals={totals} />}
    </div>
  );
}

function MemberSearch() {
  const { data: customers, error, refetch } = useCustomers();
  const close = () => changeTerminal({ attaching: false });
  return (
    <div className="flex basis-full items-start gap-1">
      {error && !customers ? (
        <NotLoaded line className="flex-1" title="Couldn't load the customers." error={error} again={refetch} />
      ) : (
        <Picker
          label="Customer who collects the points"
          placeholder="Search by name or phone…"
          none="No customers match. Add them on the Customers page first."
          className="min-w-0 flex-1"
          autoFocus
          items={customers}
          choice={member}
          chosen={undefined}
          onPick={(customer) => customer && attachCustomer(customer.id)}
          onEscape={close}
        />
      )}
      <Remove title="Cancel" onClick={close} />
    </div>
  );
}

const member = ({ id, name, phone, loyaltyPointsBalance }: Customer): Choice => ({
  key: id,
  name,
  note: phone,
  figure: `${loyaltyPointsBalance ?? 0} pts`,
});

function Member({ id, totals }: { id: number; totals: CartTotals }) {
  const { data: customers } = useCustomers();
  const isOn = useIsLoyaltyOn();
  const customer = customers?.find((each) => each.id === id);
  const { name = 'Customer Attached', loyaltyTier: tier, loyaltyPointsBalance: points = 0 } = customer ?? {};
  const facts = [
    isOn && `${points} points · earning on this sale`,
    totals.tierDiscPct > 0 && `${totals.tierDiscPct}% tier discount auto-applied`,
  ].filter(Boolean);
  return (
    <div className="basis-full rounded-md border border-line bg-surface px-3 py-2 text-sm">
      <div className="flex items-start justify-between gap-2 phone:items-center">
        <div className="min-w-0">
          <div className="flex items-center gap-2">
            {/* On a phone, the button above shows the name. */}
            <span className="truncate font-medium phone:hidden" title={name}>
              <EmojiText>{`👤 ${name}`}</EmojiText>
            </span>
            {tier && tier !== 'bronze' && <TierBadge tier={tier} />}
          </div>
          <div className="text-xs text-ink-2">
            <Facts>{facts.join(' · ')}</Facts>
          </div>
        </div>
        <Remove title="Remove customer" className="-mr-2" onClick={() => attachCustomer()} />
      </div>
      {isOn && points > 0 && <Redemption points={points} totals={totals} />}
    </div>
  );
}

/** Chooses how many points the customer pays with. The sale takes fewer if these are more than its total needs. */
function Redemption({ points, totals: { redeemPoints: taken, redemption } }: { points: number; totals: CartTotals }) {
  const redeemed = useTerminal((terminal) => terminal.redeemPoints);
  const id = useId();
  const redeem = (wanted: number) =>
    changeTerminal({ redeemPoints: Math.max(0, Math.min(points, Math.floor(wanted))) });
  if (useLedgersPending()) return <p className={cx(look.hint, 'mt-1')}>{LEDGERS_PENDING}</p>;
  return (
    <div className="mt-2 flex flex-wrap items-center gap-x-2 gap-y-1">
      <label htmlFor={id}>Redeem:</label>
      <NumericInput
        id={id}
        className="h-8! w-16! phone:h-11!"
        allowDecimal={false}
        most={points}
        value={redeemed}
        onChange={redeem}
        onKeyDown={({ key, currentTarget }) => (key === 'Enter' || key === 'Escape') && currentTarget.blur()}
      />
      <span className="money text-ink-2">/ {points}</span>
      {redeemed > 0 && <Remove title="Clear redemption" onClick={() => redeem(0)} />}
      {redeemed !== points && (
        <Button kind="link" onClick={() => redeem(points)}>
          Use all
        </Button>
      )}
      <span className={cx('money ml-auto', redeemed > 0 ? 'font-semibold text-good' : 'text-ink-3')}>
        {`${taken < redeemed ? `${taken} pts ` : ''}= ${formatMoney(redemption)} off`}
      </span>
    </div>
  );
}

function Remove({ title, className, onClick }: { title: string; className?: string; onClick: () => void }) {
  return (
    <Button
      kind="quiet"
      size="icon"
      title={title}
      aria-label={title}
      className={cx('size-8! phone:size-11!', className)}
      onClick={onClick}
    >
      <X className="size-4" aria-hidden="true" />
    </Button>
  );
}

/** Reminds the cashier to attach a customer for the points, unless a customer buys the whole sale on credit. */
export function LoyaltyTip() {
  const isOn = useIsLoyaltyOn();
  const isWanted = useTerminal(
    ({ cart, payment }) =>
      cart.length > 0 &&
      payment.loyaltyCustomerId === undefined &&
      !(payment.method === 'credit' && payment.creditCustomerId !== undefined),
  );
  if (!isOn || !isWanted) return null;
  return (
    <p className={cx(look.notice, 'mx-3 my-2 bg-surface-2 py-2! text-xs! text-ink-2')}>
      <EmojiText>💡 Attach a customer above to earn loyalty points on this sale.</EmojiText>
    </p>
  );
}
