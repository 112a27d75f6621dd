/*
 * Lists the promotions with a search field and opens the dialogs that create, edit or delete one.
 * Promotions and products come from two separate queries and are joined by product id, both for
 * the cards and for the search by barcode. The search filters the loaded list again on each
 * render. Two state values decide which dialog is open, and clearing a value closes its dialog. A
 * deletion reads the promotions again instead of removing the card by hand.
 */
import { useMemo, useRef, useState } from 'react';
import { allBarcodes, type ProductRecord } from '../../../domain/catalog/products.ts';
import type { Promotion } from '../../../domain/catalog/promotions.ts';
import { matchesSearch } from '../../../domain/choices.ts';
import { Page } from '../../shell/page.tsx';
import { refresh } from '../../shell/queries.ts';
import { SectionTour } from '../../shell/tours/sectionTour.tsx';
import type { TourStep } from '../../shell/tours/tour.tsx';
import { Button, ConfirmDialog, Empty, Loaded, SearchField, useGlobalSearch } from '../../ui/index.ts';
import { deletePromotion, useProducts, usePromotionList } from '../api.ts';
import { PromotionCard } from './promotionCard.tsx';
import { PromotionEditor } from './promotionEditor.tsx';

/**
 * Declared outside the component so that each render passes the same object to `useProducts`.
 */
const ACTIVE = { active: true };

/** The promotions, which lower prices or multiply points automatically. */
export default function PromotionsPage() {
  const promotions = usePromotionList();
  const { data: products } = useProducts(ACTIVE);
  const [text, setText] = useState('');
  // Three states in one value: undefined is closed, `{}` opens the editor for a new promotion, and
  // `{ promotion }` opens it for an existing one. An empty object is truthy, so `editor &&` below
  // still shows the dialog.
  const [editor, setEditor] = useState<{ promotion?: Promotion }>();
  const [deleting, setDeleting] = useState<Promotion>();
  const search = useRef<HTMLInputElement>(null);
  useGlobalSearch(search);
  // Empty until the products have loaded, since `new Map(undefined)` has no entries. Until then,
  // and for a product that the query doesn't return, a lookup gives undefined.
  const known = useMemo(() => new Map(products?.map((product) => [product.id, product])), [products]);

  return (
    <Page>
      <div className="flex items-center gap-3 phone:flex-col phone:items-stretch phone:gap-2">
        <Button kind="main" className="new-promotion-btn" onClick={() => setEditor({})}>
          + New Promotion
        </Button>
        <SearchField
          ref={search}
          aria-label="Search promotions"
          placeholder="Search promotions by product, bundle, or barcode…"
          value={text}
          onChange={setText}
          className="ml-auto w-108 phone:w-full"
        />
      </div>
      <Loaded query={promotions} failed="Couldn't load the promotions">
        {(rules) => {
          const shown = rules.filter((rule) => isMatch(rule, text, known));
          // Test the unfiltered list first. Without promotions `shown` is empty too, and people
          // would be told to change a search that isn't the cause.
          if (rules.length === 0) {
            return (
              <Empty icon="🎁" title="No promotions yet">
                <p>Create quantity-based discounts that apply automatically at checkout.</p>
                <Button kind="soft" className="mt-3" onClick={() => setEditor({})}>
                  Create First Promotion
                </Button>
              </Empty>
            );
          }
          if (shown.length === 0) {
            return (
              <Empty icon="🔍" title={`No promotions match "${text}"`}>
                Try a different product name or barcode.
              </Empty>
            );
          }
          return (
            <div className="promotions-grid grid grid-cols-[repeat(auto-fill,minmax(22rem,1fr))] gap-3 phone:grid-cols-1">
              {shown.map((promotion) => (
                <PromotionCard
                  key={promotion.id}
                  promotion={promotion}
                  product={known.get(promotion.productId)}
                  onEdit={() => setEditor({ promotion })}
                  onDelete={() => setDeleting(promotion)}
                />
              ))}
            </div>
          );
        }}
      </Loaded>
      <SectionTour
        sectionKey="promotions"
        title="Promotions"
        intro="Set up discounts, bundle deals, and loyalty-tier-exclusive offers — they apply automatically at checkout."
        steps={PROMOTIONS_TOUR_STEPS}
      />
      {editor && (
        <PromotionEditor promotion={editor.promotion} products={products} onClose={() => setEditor(undefined)} />
      )}
      {deleting && (
        <ConfirmDialog
          title="Delete this promotion?"
          act="Delete"
          doing="Deleting…"
          onConfirm={async () => {
            // Delete before the refresh, or the list could be read while it still has the
            // promotion. If the deletion fails, the refresh is skipped.
            await deletePromotion(deleting.id);
            await refresh('promotions');
          }}
          onClose={() => setDeleting(undefined)}
        >
          {deleting.bundleName ?? deleting.productName}
        </ConfirmDialog>
      )}
    </Page>
  );
}

/**
 * The targets are class names used in the page above, so rename them together. The grid is
 * rendered only while at least one promotion is shown.
 */
const PROMOTIONS_TOUR_STEPS: readonly TourStep[] = [
  {
    target: '.new-promotion-btn',
    title: 'Create a promotion',
    body: 'Set up a single-item discount, a bundle deal across multiple products, or a loyalty points multiplier.',
  },
  {
    target: '.promotions-grid',
    title: 'Your active promotions',
    body: "Every promotion you've created shows up here, with its discount, price, and any loyalty tier requirement. Disabled promotions are dimmed but kept for later.",
  },
];

function isMatch(rule: Promotion, text: string, products: ReadonlyMap<number, ProductRecord>): boolean {
  const inBundle =
    rule.kind === 'bundle' ? [rule.bundleName, ...(rule.bundleProducts ?? []).map(({ name }) => name)] : [];
  const product = products.get(rule.productId);
  // The line break keeps neighbouring codes apart: 123 and 456 don't become 123456, which would
  // match a search for 345.
  const barcodes = product && allBarcodes(product).join('\n');
  return matchesSearch(text, rule.productName, ...inBundle, barcodes);
}
