import { type ReactNode, useMemo, useState } from 'react';
import { allBarcodes, type ProductRecord } from '../../../domain/catalog/products.ts';
import { type Promotion, singleRulePrice } from '../../../domain/catalog/promotions.ts';
import { currencySymbol, formatMoney } from '../../../domain/money.ts';
import { refresh } from '../../shell/queries.ts';
import {
  type Choice,
  cx,
  Field,
  FormDialog,
  Input,
  latestOf,
  look,
  NumericInput,
  Picker,
  PickMany,
  Segments,
  Select,
  unfinishedForms,
  useFormDraft,
} from '../../ui/index.ts';
import { createPromotion, listPromotions, updatePromotion, usePromotionList } from '../api.ts';
import {
  normalPrice,
  PROMOTION_FORM_DEFAULTS,
  type PromotionDraft,
  promotionDraftOf,
  promotionFormToPayload,
  whatIsMissing,
} from './promotionForm.ts';

const KINDS = [
  { value: 'single', label: 'Single product' },
  { value: 'bundle', label: 'Bundle' },
  { value: 'multiplier', label: 'Loyalty Multiplier' },
] as const;
const WHO = [
  { value: '', label: 'Everyone' },
  { value: 'member', label: 'Any loyalty member' },
  { value: 'silver', label: 'Silver members and above' },
  { value: 'gold', label: 'Gold members only' },
] as const;

const unfinished = unfinishedForms<PromotionDraft>();

/** Adds or edits a promotion: its products on the left, its terms on the right, and below these its effect in words. */
export function PromotionEditor({
  promotion,
  products,
  onClose,
}: {
  promotion: Promotion | undefined;
  products: ProductRecord[] | undefined;
  onClose: () => void;
}) {
  const latest = latestOf(promotion, usePromotionList().data);
  const [blank] = useState({ ...PROMOTION_FORM_DEFAULTS, productId: products?.[0]?.id ?? 0 });
  const form = useFormDraft(unfinished, promotion?.id, latest ? promotionDraftOf(latest) : blank);
  const { values: draft, set: change } = form;
  const known = useMemo(() => new Map(products?.map((product) => [product.id, product])), [products]);
  const { kind } = draft;

  async function save(syncId: string) {
    if (!promotion) await createPromotion({ ...promotionFormToPayload(draft), syncId });
    else {
      // Read the promotion again, because the route clears fields that are left out.
      const latest = latestOf(promotion, await listPromotions());
      await updatePromotion(promotion.id, promotionFormToPayload(form.over(promotionDraftOf(latest))));
    }
    await refresh('promotions');
  }

  return (
    <FormDialog
      className="max-w-4xl! phone:max-w-none!"
      title={promotion ? 'Edit Promotion' : 'New Promotion'}
      act={promotion ? 'Update' : 'Create'}
      size="large"
      obstacle={whatIsMissing(draft)}
      byEnter
      draft={form}
      save={save}
      onClose={onClose}
    >
      <Segments
        label="Kind of promotion"
        options={KINDS}
        chosen={kind}
        onChange={(kind) => change({ kind })}
        partClass="phone:px-1"
        className="mb-4 wide:w-112"
      />
      <div className="grid grid-cols-2 gap-x-6 gap-y-4 phone:grid-cols-1">
        {kind === 'single' ? (
          <Field label="Product">
            <Picker
              picksOnTab
              label="Product"
              placeholder="Search product…"
              none="No products found"
              items={products}
              choice={productChoice}
              chosen={known.get(draft.productId)}
              onPick={(product) => change({ productId: product?.id ?? 0 })}
            />
          </Field>
        ) : (
          <Products draft={draft} change={change} products={products} known={known} />
        )}
        <div className="space-y-4">
          <Terms draft={draft} change={change} />
          <Field label="Who can use this promo?">
            <Select
              options={WHO}
              value={draft.loyaltyTierRequirement ?? ''}
              onChange={(tier) => change({ loyaltyTierRequirement: tier || null })}
            />
          </Field>
          <Outcome draft={draft} product={known.get(draft.productId)} />
        </div>
      </div>
    </FormDialog>
  );
}

const productChoice = ({ id, name, pricePiece, priceWholesale, ...product }: ProductRecord): Choice => ({
  key: id,
  name,
  note: `${formatMoney(pricePiece)} pc / ${formatMoney(priceWholesale)} unit`,
  codes: allBarcodes(product),
});

interface PartProps {
  draft: PromotionDraft;
  change: (changes: Partial<PromotionDraft>) => void;
}

function Products({
  draft,
  change,
  products,
  known,
}: PartProps & { products: ProductRecord[] | undefined; known: ReadonlyMap<number, ProductRecord> }) {
  const isBundle = draft.kind === 'bundle';
  const picked = draft.bundleProductIds.flatMap((id) => known.get(id) ?? []);
  const label = isBundle ? 'Bundle products (pick 2 or more)' : 'Eligible products (pick 1 or more)';
  return (
    <div className="space-y-4">
      <Field label={isBundle ? 'Bundle name (optional)' : 'Promo name (optional)'}>
        <Input
          placeholder={isBundle ? 'e.g. Soda 6-pack mix' : 'e.g. Double Points Weekend'}
          value={draft.bundleName}
          onChange={(bundleName) => change({ bundleName })}
        />
      </Field>
      <Field label={label}>
        <PickMany
          label={label}
          placeholder={
            isBundle ? 'Search products to add to bundle…' : 'Search products to add to the multiplier promo…'
          }
          none="No products match."
          mark={(_, at) => at === 0 && <span title="Anchor product (shown on receipt)">★ </span>}
          items={products}
          choice={productChoice}
          picked={picked}
          onChange={(products) => {
            const ids = products.map(({ id }) => id);
            // Inactive products aren't shown here, so nobody has removed them. They stay in the promotion.
            const kept = draft.bundleProductIds.filter((id) => !known.has(id) || ids.includes(id));
            const bundleProductIds = [...new Set([...kept, ...ids])];
            change({ bundleProductIds, productId: bundleProductIds[0] ?? draft.productId });
          }}
        />
      </Field>
    </div>
  );
}

function Terms({ draft, change }: PartProps) {
  const { kind, minQty, discountType, discountValue } = draft;
  const symbol = currencySymbol();
  const isBundle = kind === 'bundle';
  const types = [
    { value: 'percent', label: 'Percent Off (%)' },
    { value: 'fixed', label: isBundle ? `Fixed amount off each (${symbol})` : `Fixed New Price (${symbol})` },
    ...(isBundle ? [{ value: 'total', label: `Flat total for the bundle (${symbol})` } as const] : []),
  ] as const;
  const valueLabel = {
    percent: 'Percent Off (%)',
    fixed: isBundle ? `Amount Off each (${symbol})` : `New Price (${symbol})`,
    total: `Flat total for any ${minQty} items (${symbol})`,
  };
  const type = !isBundle && discountType === 'total' ? 'fixed' : discountType;
  return (
    <div className="grid grid-cols-2 gap-3">
      <Field label="Price Type" className="self-end phone:col-span-full">
        <Select
          value={draft.priceType}
          onChange={(priceType) => change({ priceType })}
          options={[
            { value: 'piece', label: 'Per Piece (Retail)' },
            { value: 'wholesale', label: 'Per Unit (Wholesale)' },
          ]}
        />
      </Field>
      {kind === 'multiplier' ? (
        <Field label="Points multiplier (× normal earn)" className="phone:col-span-full">
          <NumericInput
            className="font-semibold"
            value={draft.pointsMultiplier}
            onChange={(pointsMultiplier) => change({ pointsMultiplier })}
          />
        </Field>
      ) : (
        <>
          <Field label={isBundle ? 'Bundle size (total items)' : 'Minimum Quantity'} className="phone:order-1">
            <NumericInput
              allowDecimal={false}
              className="font-semibold"
              empty={2}
              least={1}
              value={minQty}
              onChange={(minQty) => change({ minQty })}
            />
          </Field>
          <Field label="Discount Type" className={isBundle ? 'col-span-full' : 'phone:col-span-full'}>
            <Select value={type} onChange={(discountType) => change({ discountType })} options={types} />
          </Field>
          <Field label={valueLabel[type]} className={cx('phone:order-1', isBundle && 'wide:col-span-full')}>
            <NumericInput
              money={type !== 'percent'}
              className={type === 'percent' ? 'font-semibold' : undefined}
              value={discountValue}
              onChange={(discountValue) => change({ discountValue })}
            />
          </Field>
        </>
      )}
    </div>
  );
}

/** Says what the promotion will do. */
function Outcome({ draft, product }: { draft: PromotionDraft; product: ProductRecord | undefined }) {
  const text = outcomeOf(draft, product);
  return (
    text && (
      <p className={cx(look.notice, 'block! bg-accent-soft text-accent-strong tabular-nums')} role="status">
        {text}
      </p>
    )
  );
}

function outcomeOf(draft: PromotionDraft, product: ProductRecord | undefined): ReactNode {
  const { kind, priceType, minQty, discountType, discountValue, bundleProductIds, pointsMultiplier } = draft;
  const unit = priceType === 'wholesale' ? 'unit' : 'piece';
  const count = bundleProductIds.length;
  if (kind === 'multiplier') {
    return (
      <>
        Every qualifying item earns <b>{pointsMultiplier}× points</b> instead of 1×. Applies on top of the store's base
        earn rate. {count} {count === 1 ? 'product' : 'products'} selected.
      </>
    );
  }
  if (kind === 'single') {
    const normal = normalPrice(product, priceType);
    if (normal <= 0) return null;
    const price = singleRulePrice(normal, { discountType, discountValue });
    return (
      <>
        {product?.name} normal price: {formatMoney(normal)} per {unit}
        <br />
        When buying {minQty}+: <b>{formatMoney(price)}</b> per {unit}{' '}
        {normal > price && <b>save {formatMoney(normal - price)} each</b>}
        {minQty <= 1 && product?.allowFraction && (
          <>
            <br />
            Less than 1 costs the normal price.
          </>
        )}
      </>
    );
  }
  if (discountType === 'total') {
    return (
      <>
        When the cart has any {minQty} items from the {count} selected products, the bundle is sold for a flat{' '}
        <b>{formatMoney(discountValue)}</b> total. The discount is split across the matching lines so each line's price
        reflects its share — no rounding drift on refunds. Adding more items beyond {minQty} scales linearly (
        {minQty * 2} items ≈ {formatMoney(discountValue * 2)} total). The bundle never makes the cart more expensive
        than its pre-discount price.
      </>
    );
  }
  return (
    <>
      When the cart has {minQty}+ items in total from the {count} selected products, each qualifying item gets{' '}
      <b>{discountType === 'percent' ? `${discountValue}%` : formatMoney(discountValue)} off</b> its {unit} price.
    </>
  );
}
