import type { ReactNode } from 'react';
import type { ProductRecord } from '../../../domain/catalog/products.ts';
import { type Promotion, singleRulePrice } from '../../../domain/catalog/promotions.ts';
import { formatMoney } from '../../../domain/money.ts';
import { refresh } from '../../shell/queries.ts';
import { Badge, cx, ErrorLine, latestOf, look, type Tone, useAct, useIsMobileApp } from '../../ui/index.ts';
import { listPromotions, updatePromotion } from '../api.ts';
import { normalPrice, promotionToPayload } from './promotionForm.ts';

const kinds: Record<Promotion['kind'], [string, Tone]> = {
  single: ['Single', 'Neutral'],
  bundle: ['Bundle', 'Info'],
  multiplier: ['Multiplier', 'Violet'],
};
const tiers = { member: 'Members only', silver: 'Silver+', gold: 'Gold only' };

/** The card of a promotion, which describes it as a cashier would tell a customer. */
export function PromotionCard({
  promotion,
  product,
  onEdit,
  onDelete,
}: {
  promotion: Promotion;
  product: ProductRecord | undefined;
  onEdit: () => void;
  onDelete: () => void;
}) {
  const { id, kind, active, loyaltyTierRequirement: tier, bundleProducts } = promotion;
  const isPhone = useIsMobileApp();
  const { isBusy, error, act } = useAct();
  const toggle = () =>
    act(async () => {
      // Send the whole promotion, because a missing `kind` would turn a bundle into a rule for a single product.
      const latest = latestOf(promotion, await listPromotions());
      await updatePromotion(id, { ...promotionToPayload(latest), active: !active });
      await refresh('promotions');
    });

  const [label, tone] = kinds[kind];
  const { title, fact } = titleOf(promotion);
  const text = active ? 'text-ink-2' : 'text-ink-3';
  const saving = kind === 'single' ? savingOf(promotion, product) : 0;
  const commands: [long: string, short: string, act: () => void, className?: string][] = [
    ['Edit', '✏', onEdit],
    [active ? 'Disable' : 'Enable', active ? '⊘' : '✓', toggle],
    [isPhone ? 'Delete' : 'Del', '×', onDelete, cx(look.rowDelete, 'wide:ml-auto')],
  ];
  const buttons = commands.map(([long, short, act, className]) => (
    <button
      key={act === toggle ? 'toggle' : short}
      type="button"
      title={isPhone ? long : undefined}
      aria-label={`${long === 'Del' ? 'Delete' : long} ${title}`}
      disabled={isBusy && act === toggle}
      className={cx(look.button, look.quiet, isPhone ? 'size-11 text-lg' : 'h-8 px-2.5 text-sm', className)}
      onClick={act}
    >
      {isPhone ? short : long}
    </button>
  ));

  return (
    <article className={cx(look.card, 'flex flex-col', !active && 'bg-transparent!')}>
      <div className="flex items-center gap-1.5 px-4 pt-3 phone:border-b phone:border-line phone:py-1 phone:pr-1 phone:pl-3">
        <Badge tone={tone}>{label}</Badge>
        {tier && <Badge tone="Amber">{tiers[tier]}</Badge>}
        {!active && <Badge>Disabled</Badge>}
        {isPhone && <span className="ml-auto flex">{buttons}</span>}
      </div>
      <div className="flex-1 px-4 pt-2 pb-1 phone:px-3 phone:pb-3">
        <h2 className={cx('text-base font-semibold', !active && 'text-ink-2')}>
          {title} {fact && <span className={cx('text-sm font-normal', text)}>{fact}</span>}
        </h2>
        <p className={cx('mt-1 tabular-nums', text)}>{detailOf(promotion, product)}</p>
        {saving > 0 && (
          <p className={cx('money font-medium', active ? 'text-good' : 'text-ink-3')}>
            Save {formatMoney(saving)} each
          </p>
        )}
        {kind !== 'single' && (
          <p className="mt-1.5 text-xs text-ink-3">
            Includes: {bundleProducts?.map(({ name }) => name).join(' · ') || '—'}
          </p>
        )}
        {error && <ErrorLine>{error}</ErrorLine>}
      </div>
      {!isPhone && <div className="flex gap-1 px-1.5 pb-1.5">{buttons}</div>}
    </article>
  );
}

function titleOf(promotion: Promotion): { title: string; fact?: string } {
  const { kind, productName, priceType, bundleName, minQty } = promotion;
  const count = promotion.bundleProducts?.length ?? 0;
  const times = `${promotion.pointsMultiplier ?? 2}×`;
  if (kind === 'single') return { title: productName ?? 'Unknown Product', fact: `(${priceType})` };
  if (kind === 'multiplier') {
    return bundleName
      ? { title: bundleName, fact: `${times} on ${count} products` }
      : { title: times, fact: `points on ${count} products` };
  }
  return bundleName
    ? { title: bundleName, fact: `Any ${minQty} from ${count}` }
    : { title: `Any ${minQty} from ${count} products` };
}

function savingOf({ priceType, discountType, discountValue }: Promotion, product: ProductRecord | undefined): number {
  const normal = normalPrice(product, priceType);
  return normal - singleRulePrice(normal, { discountType, discountValue: discountValue ?? 0 });
}

function detailOf(promotion: Promotion, product: ProductRecord | undefined): ReactNode {
  const { kind, priceType, minQty, discountType, pointsMultiplier } = promotion;
  const discountValue = promotion.discountValue ?? 0;
  const unit = priceType === 'wholesale' ? 'unit' : 'piece';
  if (kind === 'multiplier') {
    return (
      <>
        Loyalty customers earn <Deal>{pointsMultiplier ?? 2}× points</Deal> on each qualifying item's subtotal.
      </>
    );
  }
  if (kind === 'single') {
    const price = singleRulePrice(normalPrice(product, priceType), { discountType, discountValue });
    return (
      <>
        Buy {minQty}+ →{' '}
        {discountType === 'percent' && (
          <>
            <Deal>{discountValue}% off</Deal> →{' '}
          </>
        )}
        <Deal>{formatMoney(price)}</Deal> per {unit}
      </>
    );
  }
  if (discountType === 'total') {
    return (
      <>
        Any {minQty} for <Deal>{formatMoney(discountValue)}</Deal> total — discount distributed proportionally across
        the matching lines at checkout.
      </>
    );
  }
  return (
    <>
      Mix-and-match → each qualifying item gets{' '}
      <Deal>{discountType === 'percent' ? `${discountValue}%` : formatMoney(discountValue)} off</Deal> its {unit} price.
    </>
  );
}

const Deal = ({ children }: { children: ReactNode }) => <b className="money font-semibold text-ink">{children}</b>;
