import { type ReactNode, useMemo } from 'react';
import type { ProductRecord } from '../../../../domain/catalog/products.ts';
import {
  type AttentionItem,
  branchStockCounts,
  productsNeedingAttention,
  type StockSummaryCounts,
  stockByCategory,
  stockText,
} from '../../../../domain/catalog/stockSummary.ts';
import type { Branch } from '../../../../domain/store/branches.ts';
import { useBranches } from '../../../store/api.ts';
import { Badge, Bar, cx, EmojiText, type Figure, Figures, look, PlainTable, Td, Th } from '../../../ui/index.ts';
import { useBranchStock } from '../../api.ts';
import { Panel } from './panel.tsx';

/** The stock by category and by branch, and the products that need attention most. */
export function StockSummaryPanel({
  products,
  stockOf,
  counts,
  branchId,
  onCategory,
  onEdit,
  onHide,
}: {
  products: readonly ProductRecord[];
  stockOf: (product: ProductRecord) => number;
  counts: StockSummaryCounts;
  /** The branch whose stock is shown. Undefined for all branches together. */
  branchId: number | undefined;
  onCategory: (id: number) => void;
  onEdit: (product: ProductRecord) => void;
  onHide: () => void;
}) {
  const { data: branches = [] } = useBranches();
  const branch = branches.find(({ id }) => id === branchId);
  const place = branchId === undefined ? 'Across all branches' : `For ${branch?.name ?? 'selected branch'}`;
  return (
    <Panel title="📊 Stock Summary" note={`${place} · same thresholds as the stock filter below`} onHide={onHide}>
      <Figures className="rounded-none! border-x-0! phone:grid-cols-3!" figures={figuresOf(counts)} />
      <div className="grid grid-cols-2 gap-x-6 gap-y-4 p-4 phone:grid-cols-1 phone:p-3">
        <StockHealth {...counts} />
        <Categories products={products} stockOf={stockOf} onCategory={onCategory} />
        <Attention products={products} stockOf={stockOf} onEdit={onEdit} />
        {branches.length > 1 && <Branches branches={branches} />}
      </div>
    </Panel>
  );
}

function figuresOf(counts: StockSummaryCounts): Figure[] {
  const warning = (count: number, tone: string) => (count > 0 ? tone : undefined);
  const figure = (label: string, count: number, tone?: string): Figure => [
    label,
    count.toLocaleString(),
    undefined,
    tone,
  ];
  const { lowStockCount, outOfStockCount, oversoldCount, needsReorderCount } = counts;
  return [
    figure('Total SKUs', counts.totalSkus),
    figure('Units on Hand', counts.unitsOnHand),
    figure('Low Stock', lowStockCount, warning(lowStockCount, 'text-amber')),
    figure('Out of Stock', outOfStockCount, warning(outOfStockCount, 'text-danger')),
    figure('Oversold', oversoldCount, warning(oversoldCount, 'text-danger')),
    figure('Needs Reorder', needsReorderCount, warning(needsReorderCount, 'text-amber')),
  ];
}

function Section({
  title,
  note,
  className,
  children,
}: {
  title: string;
  note?: string;
  className?: string;
  children: ReactNode;
}) {
  return (
    <section className={cx('min-w-0', className)}>
      <div className="mb-1 flex items-baseline gap-2">
        <h3 className="text-sm font-semibold">{title}</h3>
        {note && <span className="money text-xs text-ink-3">{note}</span>}
      </div>
      {children}
    </section>
  );
}

const Nothing = ({ children }: { children: string }) => <p className="py-2 text-sm text-ink-2">{children}</p>;

function StockHealth({ totalSkus, healthyCount, lowStockCount, outOfStockCount, oversoldCount }: StockSummaryCounts) {
  const parts = [
    ['Healthy', 'Healthy', healthyCount, 'bg-good'],
    ['Low', 'Low stock', lowStockCount, 'bg-amber'],
    ['Out of stock', 'Out of stock', outOfStockCount, 'bg-danger'],
    ['Oversold', 'Oversold', oversoldCount, 'bg-violet'],
  ] as const;
  return (
    <Section title="Stock Health" note={`${totalSkus.toLocaleString()} SKUs`} className="col-span-full">
      {totalSkus === 0 ? (
        <Nothing>No products yet.</Nothing>
      ) : (
        <>
          <div className="flex h-3 gap-px overflow-hidden rounded-full">
            {parts.map(
              ([name, , count, tone]) =>
                count > 0 && (
                  <span
                    key={name}
                    title={`${name}: ${count}`}
                    className={tone}
                    style={{ width: `${(count / totalSkus) * 100}%` }}
                  />
                ),
            )}
          </div>
          <div className="mt-1.5 flex flex-wrap gap-x-4">
            {parts.map(([name, legend, count, tone]) => (
              <span key={name} className={look.legend}>
                <span className={cx('size-3 rounded-sm', tone)} /> {legend} — {count}
              </span>
            ))}
          </div>
        </>
      )}
    </Section>
  );
}

interface Stock {
  products: readonly ProductRecord[];
  stockOf: (product: ProductRecord) => number;
}

const line = 'flex min-h-8 w-full items-center gap-3 border-b border-line text-left text-sm phone:min-h-10';

function Categories({ products, stockOf, onCategory }: Stock & { onCategory: (id: number) => void }) {
  const { top, remaining } = useMemo(() => stockByCategory(products, stockOf), [products, stockOf]);
  const most = top[0]?.skuCount ?? 1;
  return (
    <Section title="By Category">
      {top.length === 0 && <Nothing>No products yet.</Nothing>}
      {top.map(({ id, name, skuCount, attentionCount }) => {
        const cells = (
          <>
            <span className="w-2/5 truncate" title={id === null ? name : undefined}>
              {name}
            </span>
            <Bar share={skuCount / most} className="min-w-0 flex-1" />
            <span className="money w-12 text-right font-medium">{skuCount}</span>
            <span
              className={cx(
                'money w-16 text-right text-xs',
                attentionCount > 0 ? 'font-semibold text-danger' : 'text-ink-3',
              )}
            >
              {attentionCount} low
            </span>
          </>
        );
        return id === null ? (
          <div key="none" className={line}>
            {cells}
          </div>
        ) : (
          <button
            key={id}
            type="button"
            title={`Filter the table to ${name}`}
            className={cx(line, 'hover:bg-surface-2')}
            onClick={() => onCategory(id)}
          >
            {cells}
          </button>
        );
      })}
      {remaining > 0 && <p className="money pt-1.5 text-xs text-ink-2">+{remaining} more categories</p>}
    </Section>
  );
}

const states: Record<AttentionItem['status'], [label: string, tone: 'Danger' | 'Amber']> = {
  oversold: ['Oversold', 'Danger'],
  out: ['Out of stock', 'Danger'],
  low: ['Low', 'Amber'],
};

function Attention({ products, stockOf, onEdit }: Stock & { onEdit: (product: ProductRecord) => void }) {
  const { top, total } = useMemo(() => productsNeedingAttention(products, stockOf), [products, stockOf]);
  return (
    <Section title="Needs Attention" note={total > top.length ? `showing worst ${top.length} of ${total}` : undefined}>
      {total === 0 && <Nothing>Nothing needs attention right now.</Nothing>}
      {top.map(({ product, stock, status }) => {
        const [label, tone] = states[status];
        return (
          <button
            key={product.id}
            type="button"
            title="Open this product to edit"
            className={cx(line, 'hover:bg-surface-2')}
            onClick={() => onEdit(product)}
          >
            <span className="min-w-0 flex-1 phone:py-1 wide:truncate">
              {product.name} <span className="text-xs text-ink-3 phone:block">{product.categoryName ?? '—'}</span>
            </span>
            <span className="money font-medium">{stockText(stock)}</span>
            <span className="w-22 text-right">
              <Badge tone={tone}>{label}</Badge>
            </span>
          </button>
        );
      })}
    </Section>
  );
}

type ListedBranch = Pick<Branch, 'id' | 'name' | 'isWarehouse'>;

function Branches({ branches }: { branches: readonly ListedBranch[] }) {
  return (
    <Section title="By Branch" className="col-span-full">
      <PlainTable>
        <thead>
          <tr>
            {['Branch', 'SKUs Tracked', 'Units on Hand', 'Low Stock', 'Out of Stock'].map((name, at) => (
              <Th key={name} number={at > 0} className="static! phone:px-1.5! phone:whitespace-normal!">
                {name}
              </Th>
            ))}
          </tr>
        </thead>
        <tbody>
          {branches.map((branch) => (
            <BranchRow key={branch.id} {...branch} />
          ))}
        </tbody>
      </PlainTable>
    </Section>
  );
}

function BranchRow({ id, name, isWarehouse }: ListedBranch) {
  const { data, isPending } = useBranchStock(id);
  const counts = data && branchStockCounts(data.values());
  const written = (count: number | undefined) => count?.toLocaleString() ?? (isPending ? '…' : '—');
  return (
    <tr>
      <Td className="w-full max-w-0 phone:px-1.5!" title={name}>
        <EmojiText>{`${isWarehouse ? '📦' : '🏪'} ${name}`}</EmojiText>
      </Td>
      <Td number>{written(counts?.skusTracked)}</Td>
      <Td number>{written(counts?.unitsOnHand)}</Td>
      <Td number className={cx(!!counts?.low && 'font-semibold text-amber')}>
        {written(counts?.low)}
      </Td>
      <Td number className={cx(!!counts?.out && 'font-semibold text-danger')}>
        {written(counts?.out)}
      </Td>
    </tr>
  );
}
