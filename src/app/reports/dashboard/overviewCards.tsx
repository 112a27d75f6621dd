/*
 * Draws three cards of the dashboard from figures that are already computed: e-wallet balances by
 * account, sales by cashier and the loyalty program. None of them fetches or keeps state. The
 * cashier table is driven by a list of column descriptions, which its head and its body both walk
 * through, so the two stay in step. The first two cards render nothing when they have no rows to
 * show.
 */
import { formatMoney, formatSignedMoney } from '../../../domain/money.ts';
import { countOf } from '../../../domain/numbers.ts';
import { nameInitials } from '../../../domain/people.ts';
import type { DashboardMetrics, UserSales } from '../../../domain/reports/dashboard.ts';
import type { LoyaltySummary } from '../../../domain/reports/loyaltySummary.ts';
import { BEFORE_REFUNDS } from '../../../domain/reports/profit.ts';
import type { PaymentPart } from '../../../domain/sales/orders.ts';
import type { PosSettings } from '../../../domain/store/settings.ts';
import { TierBadge } from '../../customers/tierBadge.tsx';
import { Amount, Card, cx, EmojiText, look, PlainTable, Td, Th } from '../../ui/index.ts';
import { FigureCard } from '../figureCard.tsx';

interface PartProps {
  metrics: DashboardMetrics;
}

/** What the e-wallet accounts of the period's registers should hold. */
export function EwalletAccounts({ metrics, settings }: PartProps & { settings: PosSettings | undefined }) {
  // Balances without an account don't justify the card on their own: with only those, it stays
  // hidden. Once at least one real account is there, they are shown as well, after the named ones,
  // so that no balance is dropped.
  const accounts = metrics.ewalletByAccount.filter(({ accountId }) => accountId);
  if (accounts.length === 0) return null;
  const unnamed = metrics.ewalletByAccount.filter(({ accountId }) => !accountId);
  // Falls back in steps: no id gives "No account", and an id that the settings don't know, because
  // they haven't loaded or no longer list the account, gives plain "E-Wallet".
  const nameOf = (accountId: string | null) => {
    if (!accountId) return 'No account';
    const account = settings?.ewalletAccounts.find(({ id }) => id === accountId);
    // A label "Shop" with `last4` 1234 reads "Shop ··1234". With an empty `last4` the `&&` yields
    // the empty text, and the label stands alone.
    return account ? account.label + (account.last4 && ` ··${account.last4}`) : 'E-Wallet';
  };
  return (
    <section className={cx(look.card, 'flex flex-wrap items-center gap-x-6 gap-y-1 px-4 py-2.5 text-sm')}>
      <h2 className="font-semibold phone:w-full">
        <EmojiText>📱 E-Wallet by account</EmojiText>
      </h2>
      {[...accounts, ...unnamed].map(({ accountId, balance }) => (
        <span key={accountId} className="text-ink-2 phone:flex phone:w-full phone:justify-between">
          {nameOf(accountId)}:{' '}
          <b className="money ml-1 text-base font-semibold text-amber">{formatSignedMoney(balance)}</b>
        </span>
      ))}
    </section>
  );
}

/**
 * Class names shared by the columns and the loyalty figures. They are written out in full because
 * Tailwind finds classes by scanning the source text, so names put together at run time would get
 * no styles.
 */
const good = 'text-good';
const danger = 'text-danger';

/**
 * The table shows initials to save room, and the full name is in the tooltip. The row key joins id
 * and name, so one id that occurs under two names still gives two distinct keys.
 */
export function SalesByCashier({ metrics: { userSales } }: PartProps) {
  if (userSales.length === 0) return null;
  const initials = userSales.map(({ cashierName }) => nameInitials(cashierName));
  // Initials are shared when their first and last positions differ. For JD, AB, JD the positions
  // of JD are 0 and 2, so both of those rows show the full name, and the column gets wider; AB is
  // found at 1 both times and stays short. A shared row without a name keeps its initials.
  const isShared = (letters: string) => initials.indexOf(letters) !== initials.lastIndexOf(letters);
  return (
    <Card title="Sales by Cashier" note={`${countOf(userSales.length, 'cashier')} · ${BEFORE_REFUNDS}`}>
      <div className="max-h-44 overflow-y-auto">
        <PlainTable className="table-fixed [&_td]:px-2 [&_th]:px-2">
          <thead>
            <tr>
              <Th className={initials.some(isShared) ? 'w-28' : 'w-18'}>Cashier</Th>
              {cashierColumns.map(({ name, isDesktopOnly, isCount }) => (
                <Th key={name} number className={cx(isDesktopOnly && 'phone:hidden', isCount && 'w-15')}>
                  {name}
                </Th>
              ))}
            </tr>
          </thead>
          <tbody>
            {userSales.map((sales, at) => (
              <tr key={`${sales.cashierId} ${sales.cashierName}`} className={look.tableRow}>
                <Td title={sales.cashierName ?? undefined} className="font-semibold wrap-anywhere">
                  {(isShared(initials[at]!) && sales.cashierName) || initials[at]}
                </Td>
                {cashierColumns.map(({ name, of, tone, isDesktopOnly, isCount }) => (
                  <Td key={name} number className={cx(isDesktopOnly && 'phone:hidden', tone(of(sales)))}>
                    <Amount>{isCount ? of(sales).toLocaleString('en-PH') : formatMoney(of(sales))}</Amount>
                  </Td>
                ))}
              </tr>
            ))}
          </tbody>
        </PlainTable>
      </div>
    </Card>
  );
}

interface CashierColumn {
  name: string;
  /**
   * Reads the column's number from a row. The result feeds both the text and `tone`, so colour and
   * figure can't disagree.
   */
  of: (sales: UserSales) => number;
  tone: (amount: number) => string;
  /** Whether the phone leaves out this column. */
  isDesktopOnly?: boolean;
  /**
   * Marks a plain number, which is printed without currency and in a narrower column. Without it
   * the value is formatted as money.
   */
  isCount?: boolean;
}

/**
 * Typed as a `Record` over `PaymentPart`, so a new payment part doesn't compile until it has a
 * column here. The order of the keys is the order of the columns on screen.
 */
const salesColumns: Record<PaymentPart, CashierColumn> = {
  cash: { name: 'Cash', of: ({ cashSales }) => cashSales, tone: () => good, isDesktopOnly: true },
  ewallet: { name: 'E-Wallet', of: ({ ewalletSales }) => ewalletSales, tone: () => 'text-amber', isDesktopOnly: true },
  credit: {
    name: 'Credit',
    of: ({ creditSales }) => creditSales,
    // Credit is money still owed, so it turns red as soon as there is some, and stays grey at 0.
    tone: (amount) => (amount > 0 ? danger : 'text-ink-3'),
    isDesktopOnly: true,
  },
};
/**
 * Revenue comes first, then the payment parts, then orders and profit. A profit of exactly 0
 * counts as good; only a loss is red. On the phone Cashier, Revenue, Orders and Profit remain.
 */
const cashierColumns: CashierColumn[] = [
  { name: 'Revenue', of: ({ totalRevenue }) => totalRevenue, tone: () => cx('font-semibold', good) },
  ...Object.values(salesColumns),
  { name: 'Orders', of: ({ totalOrders }) => totalOrders, tone: () => 'text-ink-3', isCount: true },
  { name: 'Profit', of: ({ totalProfit }) => totalProfit, tone: (amount) => (amount >= 0 ? good : danger) },
];

/**
 * Sets the order of the tier list and also which tiers are added up. A tier missing here would be
 * left out of both the list and the customer total.
 */
const tiers = ['gold', 'silver', 'bronze'] as const;

/**
 * The period figures and the lifetime figures stand side by side here, so each label says which it
 * is. Top earners keep the order in which they arrive, and the rank is just the position plus one,
 * so `topEarners` must come sorted. The bronze badge is left out in that list.
 */
export function LoyaltyCard({ summary }: { summary: LoyaltySummary }) {
  const { outstandingPoints, period, tierCounts, topEarners } = summary;
  // With 2 gold, 5 silver and 10 bronze customers this gives 17.
  const customers = tiers.reduce((all, tier) => all + tierCounts[tier], 0);
  // Uses the default locale of the browser, unlike the order counts above, which are fixed to
  // en-PH.
  const points = (count: number) => count.toLocaleString();
  return (
    <FigureCard
      title="Loyalty Program"
      note={`${points(outstandingPoints)} outstanding pts · ${countOf(customers, 'customer')}`}
      figures={[
        ['Earned (period)', points(period.earned), countOf(period.earnCount, 'sale'), good],
        [
          'Redeemed (period)',
          points(period.redeemed),
          countOf(period.redeemCount, 'redemption') +
            (period.returned > 0 ? ` · ${points(period.returned)} returned` : ''),
          'text-amber',
        ],
        ['Bonus (period)', points(period.bonus), 'Birthday + referral'],
        ['Outstanding (now)', points(outstandingPoints), 'All-time unredeemed', danger],
      ]}
    >
      <div className="grid grid-cols-[minmax(11.25rem,1fr)_2fr] gap-x-8 gap-y-4 border-t border-line p-4 phone:grid-cols-1 phone:p-3">
        <section>
          <h3 className="mb-1 text-sm font-semibold">Tier Distribution</h3>
          <ul>
            {tiers.map((tier) => (
              <li key={tier} className="flex h-8 items-center gap-3">
                <span className="w-16">
                  <TierBadge tier={tier} />
                </span>
                <span className="money text-ink-2">
                  <b className="font-semibold text-ink">{tierCounts[tier]}</b>{' '}
                  {tierCounts[tier] === 1 ? 'customer' : 'customers'}
                </span>
              </li>
            ))}
          </ul>
        </section>
        <section className="min-w-0">
          <h3 className="mb-1 text-sm font-semibold">Top Earners (lifetime)</h3>
          {topEarners.length === 0 && <p className="text-ink-2">No customers have earned points yet.</p>}
          <ol>
            {topEarners.map(({ id, name, tier, lifetimePoints, pointsBalance }, at) => (
              <li key={id} className="flex min-h-8 items-center gap-3">
                <span className="money w-6 text-xs text-ink-3">#{at + 1}</span>
                <span className="flex min-w-0 flex-1 items-center gap-2">
                  <span className="truncate" title={name}>
                    {name}
                  </span>
                  {tier !== 'bronze' && <TierBadge tier={tier} />}
                </span>
                <b className={cx('money font-semibold', good)}>{points(lifetimePoints)}</b>
                <span className="money w-20 text-right text-xs text-ink-3">{points(pointsBalance)} now</span>
              </li>
            ))}
          </ol>
        </section>
      </div>
    </FigureCard>
  );
}
