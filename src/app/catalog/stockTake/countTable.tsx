/*
 * Shows the products of a stock take with a field for each count, and narrows them by search,
 * filter or barcode scan. The counts live in the shared `SessionCounts` store, not in React state:
 * fields write to it, and cells subscribe to it by product id. Typing a count therefore updates
 * the cells of that product without rebuilding the list. Filters are applied once, when they are
 * chosen or the search changes, and the result is kept as a set of ids. A scan replaces the
 * search, resets the filter and then moves the cursor to the product's count.
 */
import { useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { flushSync } from 'react-dom';
import { stockText } from '../../../domain/catalog/stockSummary.ts';
import { type StockTakeProductRow, stockVariance } from '../../../domain/catalog/stockTakes.ts';
import { readNumber } from '../../../domain/numbers.ts';
import { findLoosely, plain } from '../../../domain/search.ts';
import {
  type Column,
  cx,
  Empty,
  inColumn,
  isDialogOpen,
  leaveField,
  NumberField,
  refuseScan,
  refuseStrayScan,
  refuseUnknownCode,
  SearchField,
  Select,
  Table,
  useScans,
} from '../../ui/index.ts';
import { useBarcodeIndex } from '../api.ts';
import { SaveError } from './saveError.tsx';
import type { SessionCounts } from './sessionCounts.ts';

type Shown = 'all' | 'uncounted' | 'counted' | 'variance';

export function StockTakeCountTable({
  products,
  counts,
  isOpen,
}: {
  products: StockTakeProductRow[];
  counts: SessionCounts;
  isOpen: boolean;
}) {
  const [text, setText] = useState('');
  const [shown, setShown] = useState<Shown>('all');
  // The products of the chosen filter, fixed until the next choice or search. Otherwise "Uncounted only" would remove a
  // product, and the field in use, at the first digit of its count.
  const [chosen, setChosen] = useState<ReadonlySet<number>>();
  const { data: withBarcode } = useBarcodeIndex();
  // A product is listed if its name contains the text or if the text is one of its barcodes. An
  // empty search lists everything, because each name includes ''. The loose search runs only if
  // both exact ways find nothing, so near matches don't mix with exact ones. It stays within the
  // chosen filter as well.
  const found = useMemo(() => {
    const wanted = plain(text.trim());
    const scanned = new Set(withBarcode?.(text).map(({ id }) => id));
    const listed = chosen ? products.filter(({ id }) => chosen.has(id)) : products;
    const found = listed.filter((product) => plainName(product).includes(wanted) || scanned.has(product.id));
    return found.length > 0 ? found : findLoosely(listed, wanted, plainName);
  }, [products, text, chosen, withBarcode]);
  // The columns depend on the store and on `isOpen`, not on single counts. They stay the same
  // objects while somebody types, and the cells fetch their own values.
  const columns = useMemo(() => columnsOf(counts, isOpen), [counts, isOpen]);
  const phone = useMemo(() => blockOf(counts, isOpen), [counts, isOpen]);

  function show(shown: Shown) {
    setShown(shown);
    const isShown = tests[shown];
    // Reads the counts as they are now. "All products" has no test, so `chosen` becomes undefined
    // and nothing is held back, not even products that arrive later.
    setChosen(isShown && new Set(products.filter((product) => isShown(product, counts)).map(({ id }) => id)));
  }

  /** Shows a scanned product and focuses its count. The cursor usually stands in the count of the previous product. */
  function takeScan(code: string) {
    if (isDialogOpen()) return refuseStrayScan();
    // Leave the previous field first: the next number isn't meant for it, even if no product is found.
    leaveField();
    const scanned = withBarcode?.(code) ?? [];
    // Two lists are compared here: `scanned` has the products of the shop with this code,
    // `products` those of this stock take. A product in the first but not in the second gets its
    // own message, which names it.
    const [product, ...others] = products.filter(({ id }) => scanned.some((each) => each.id === id));
    if (!product) return scanned[0] ? refuseScan(`${scanned[0].name} is not in this count.`) : refuseUnknownCode(code);
    // The field may not exist yet, because the search or the filter can hide its row. `flushSync`
    // renders the new list at once, so that the query below can find the field. With an ordinary
    // update it would still search the old rows.
    flushSync(() => {
      setText(code);
      show('all');
    });
    // If several products share the code, all of them are listed and none gets the cursor, because
    // the choice is up to the person who counts.
    if (others.length === 0) document.querySelector<HTMLElement>(`[data-count-of="${product.id}"]`)?.focus();
  }
  // False for a code without a product, and for any code until the barcode index has loaded.
  useScans({ wants: (code) => !!withBarcode?.(code).length, take: takeScan });

  return (
    <>
      <div className="space-y-2 phone:sticky phone:top-0 phone:z-20 phone:-mx-3 phone:bg-page phone:px-3 phone:py-2">
        <div className="flex items-center gap-2">
          <SearchField
            autoFocus
            aria-label="Search products"
            placeholder="Search products…"
            className="min-w-0 flex-1 phone:[&_input]:h-11!"
            value={text}
            onChange={(text) => {
              setText(text);
              show(shown);
            }}
          />
          <Select
            aria-label="Show"
            className="w-42 phone:w-36 phone:[&_select]:h-11!"
            options={[
              { value: 'all', label: 'All products' },
              { value: 'uncounted', label: 'Uncounted only' },
              { value: 'counted', label: 'Counted only' },
              { value: 'variance', label: 'Variance only' },
            ]}
            value={shown}
            onChange={show}
          />
          <span role="status" className="money text-sm text-ink-2 phone:sr-only">
            {found.length}/{products.length} shown
          </span>
        </div>
        <SaveError counts={counts} />
      </div>
      <Table
        tall
        label="Products to count"
        rows={found}
        rowKey={({ id }) => id}
        columns={columns}
        phone={phone}
        phoneHeight={65}
        searchedFor={text + shown}
        empty={<Empty title="No products match.">Adjust the search or filter above.</Empty>}
      />
    </>
  );
}

const plainName = ({ name }: StockTakeProductRow) => plain(name);

/**
 * Undefined means that there is nothing to test, which `show` turns into an unfiltered list.
 */
const tests: Record<Shown, ((product: StockTakeProductRow, counts: SessionCounts) => boolean) | undefined> = {
  all: undefined,
  // Compare with undefined, not for truthiness: 0 is a valid count and means that the shelf is
  // empty.
  uncounted: ({ id }, counts) => counts.of(id) === undefined,
  counted: ({ id }, counts) => counts.of(id) !== undefined,
  // Leaves out both uncounted products (undefined) and those that match the system stock (0).
  variance: (product, counts) => !!varianceOf(product, counts.of(product.id)),
};

/**
 * Keeps "not counted" apart from "no difference". With 0 for both, an uncounted product would look
 * like a correct one.
 */
const varianceOf = (product: StockTakeProductRow, counted: number | undefined): number | undefined =>
  counted === undefined ? undefined : stockVariance(product, counted);

const columnsOf = (counts: SessionCounts, isOpen: boolean): Column<StockTakeProductRow>[] => [
  {
    name: 'Product',
    width: 'minmax(12rem, 1fr)',
    names: true,
    className: 'font-medium',
    cell: (product) => (
      <>
        {product.name} <Corrected product={product} counts={counts} />
      </>
    ),
  },
  {
    name: 'System',
    width: '7rem',
    number: true,
    cell: ({ stock }) => <span className="text-ink-2">{stockText(Number(stock))}</span>,
  },
  {
    name: 'Actual count',
    width: '10rem',
    number: true,
    cell: (product) => <CountField product={product} counts={counts} isOpen={isOpen} />,
  },
  { name: 'Variance', width: '7rem', number: true, cell: (product) => <Variance product={product} counts={counts} /> },
];

/** A product in the list on a phone. The field for its count lies under the right thumb. */
const blockOf = (counts: SessionCounts, isOpen: boolean) => (product: StockTakeProductRow) => (
  <span className="grid grid-cols-[minmax(0,1fr)_auto_5.5rem] items-center gap-x-2">
    <span className="min-w-0">
      <span className="block font-medium wrap-anywhere">{product.name}</span>
      <span className="money text-xs text-ink-2">System {stockText(Number(product.stock))}</span>
      <Corrected product={product} counts={counts} className="block" />
    </span>
    <span className="text-base">
      <Variance product={product} counts={counts} />
    </span>
    <CountField product={product} counts={counts} isOpen={isOpen} />
  </span>
);

interface CountProps {
  product: StockTakeProductRow;
  counts: SessionCounts;
}

/**
 * Renders a cell again only if the count of its own product has changed, because React compares
 * the number from `counts.of` with the previous one. `subscribe` is handed over without its
 * object, so it must work without `this`.
 */
const useCount = ({ product, counts }: CountProps) =>
  useSyncExternalStore(counts.subscribe, () => counts.of(product.id));

/** Says why a counted product has no count any more: its stock was corrected since. */
function Corrected({ product, counts, className }: CountProps & { className?: string }) {
  const isCorrected = useSyncExternalStore(counts.subscribe, () => counts.isCorrected(product.id));
  return isCorrected && <span className={cx('text-xs font-normal text-amber', className)}>{COUNT_AGAIN}</span>;
}

export const COUNT_AGAIN = 'Stock was corrected after this count. Count again.';

/** The field for the count of a product. It accepts decimals, because some goods are sold by weight. */
function CountField({ isOpen, ...of }: CountProps & { isOpen: boolean }) {
  const { product, counts } = of;
  const counted = useCount(of);
  // The raw text while somebody types, undefined otherwise. It keeps unfinished input on screen
  // that can't be stored as a number. On blur it is dropped, and the field shows the stored count
  // again.
  const [typed, setTyped] = useState<string>();
  // Carries a fact from `onInput` to `onChange`, so `onInput` must run first for the same
  // keystroke. A ref will do, because nothing on screen depends on it.
  const isPutBack = useRef(false);
  const text = typed ?? String(counted ?? '');
  return (
    <NumberField
      allowNegative
      data-count-of={product.id}
      aria-label={`Actual count of ${product.name}`}
      placeholder="—"
      disabled={!isOpen}
      value={text}
      onInput={({ nativeEvent, currentTarget }) => {
        // Browsers mark input by a person as trusted and events dispatched by a script as
        // untrusted. The latter go to `putBack` instead of `type`.
        isPutBack.current = !nativeEvent.isTrusted;
        // A recount may find the same number. React calls `onChange` only if the text has changed.
        if (nativeEvent.isTrusted && currentTarget.value === text) counts.type(product.id, counted);
      }}
      onChange={(text) => {
        setTyped(text);
        const count = readNumber(text);
        // Empty text passes, so that clearing the field reaches the store. Other text that can't
        // be read leaves the last stored count as it was.
        if (text !== '' && count === undefined) return;
        if (isPutBack.current) counts.putBack(product.id, count);
        else counts.type(product.id, count);
      }}
      onBlur={() => setTyped(undefined)}
      {...inColumn('count')}
      className={cx(
        'h-9! w-28! text-base! font-semibold phone:h-12! phone:w-full!',
        borders[signOf(varianceOf(product, counted))],
      )}
    />
  );
}

function Variance(of: CountProps) {
  const variance = varianceOf(of.product, useCount(of));
  return <span className={cx('money font-semibold', inks[signOf(variance)])}>{formatVariance(variance)}</span>;
}

type Sign = 'none' | 'same' | 'more' | 'less';
/**
 * For example, 12 gives "more", −8 gives "less", 0 gives "same", and a missing count gives "none".
 * The results are the keys of `inks` and `borders`, so a new sign needs an entry in both.
 */
const signOf = (variance?: number): Sign =>
  variance === undefined ? 'none' : variance > 0 ? 'more' : variance < 0 ? 'less' : 'same';
const inks = { none: 'text-ink-3', same: 'text-good', more: 'text-amber', less: 'text-danger' };
const borders = { none: '', same: 'border-good!', more: 'border-amber!', less: 'border-danger!' };

/** A difference with its sign: "+12", "−8", or "—" if there is no count. */
export const formatVariance = (variance?: number): string =>
  variance === undefined ? '—' : variance > 0 ? `+${variance}` : stockText(variance);
