import { type ReactNode, useMemo, useState } from 'react';
import { useLocation } from 'wouter';
import { groupDuplicateProducts } from '../../../domain/catalog/duplicates.ts';
import type { ProductRecord } from '../../../domain/catalog/products.ts';
import { LOSS_REASONS_TEXT } from '../../../domain/catalog/stockAdjustments.ts';
import { expiringInStock, type StockSummaryCounts } from '../../../domain/catalog/stockSummary.ts';
import { formatMoney } from '../../../domain/money.ts';
import { useAuth } from '../../shell/auth.ts';
import { Chip, cx } from '../../ui/index.ts';
import {
  useCategories,
  useEmptiesOnHand,
  useExpiringSoon,
  useSupplierReturns,
  useSuppliers,
  useTopLosses,
} from '../api.ts';
import { CategoriesDialog } from './categoriesDialog.tsx';
import { ReportMissedLossDialog } from './claims/reportMissedLossDialog.tsx';
import { DuplicateProductsDialog } from './duplicatesDialog.tsx';
import { ImportProductsDialog } from './importProductsDialog.tsx';
import { depositTotal } from './panels/emptiesOnHand.tsx';
import type { PanelName } from './panels/panels.tsx';
import { pendingClaims } from './panels/supplierReturns.tsx';
import { SuppliersDialog } from './suppliersDialog.tsx';

interface InventoryActionsProps {
  products: readonly ProductRecord[];
  stockOf: (product: ProductRecord) => number;
  /** The branch whose stock the list shows. Undefined for all branches together. */
  branchId: number | undefined;
  counts: StockSummaryCounts;
  openPanels: ReadonlySet<PanelName>;
  onToggle: (panel: PanelName) => void;
  onExport: () => void;
}

/** The row of buttons above the products. Cashiers have only "Report Loss". */
export function InventoryActions(props: InventoryActionsProps) {
  const { may } = useAuth();
  const [dialog, setDialog] = useState<'categories' | 'suppliers' | 'loss' | 'import' | 'duplicates'>();
  const { products, stockOf, branchId } = props;
  const close = () => setDialog(undefined);
  const reportLoss = (
    <Chip
      className="border-danger/50! text-danger!"
      title="Report an expired / damaged / spoiled item missed at delivery — decide BO claim vs write-off"
      onClick={() => setDialog('loss')}
    >
      Report Loss
    </Chip>
  );
  return (
    <>
      {may('manageCatalog') ? <ManagerActions {...props} onOpen={setDialog} reportLoss={reportLoss} /> : reportLoss}
      {dialog === 'categories' && <CategoriesDialog onClose={close} />}
      {dialog === 'suppliers' && <SuppliersDialog onClose={close} />}
      {dialog === 'loss' && <ReportMissedLossDialog {...{ products, stockOf, branchId }} onClose={close} />}
      {dialog === 'import' && <ImportProductsDialog products={products} onClose={close} />}
      {dialog === 'duplicates' && <DuplicateProductsDialog products={products} onClose={close} />}
    </>
  );
}

function ManagerActions({
  products,
  stockOf,
  counts,
  openPanels,
  onToggle,
  onExport,
  onOpen,
  reportLoss,
}: InventoryActionsProps & {
  onOpen: (dialog: 'categories' | 'suppliers' | 'import' | 'duplicates') => void;
  reportLoss: ReactNode;
}) {
  const [, goTo] = useLocation();
  const { data: categories = [] } = useCategories();
  const { data: suppliers = [] } = useSuppliers();
  const { data: listedExpiring } = useExpiringSoon();
  const { data: empties } = useEmptiesOnHand();
  const { data: losses } = useTopLosses();
  const { data: claims } = useSupplierReturns();
  const expiring = useMemo(
    () => expiringInStock(listedExpiring ?? [], products, stockOf),
    [listedExpiring, products, stockOf],
  );
  const duplicates = useMemo(() => groupDuplicateProducts(products).length, [products]);
  const deposits = depositTotal(empties);

  const panelChip = (panel: PanelName, label: string, title: string, count: ReactNode) => (
    <Chip title={title} pressed={openPanels.has(panel)} onClick={() => onToggle(panel)}>
      {label} {count}
    </Chip>
  );
  return (
    <>
      <Chip onClick={() => onOpen('categories')}>
        Categories <Count of={categories.length} />
      </Chip>
      <Chip onClick={() => onOpen('suppliers')}>
        Suppliers <Count of={suppliers.length} />
      </Chip>
      <Chip
        className="relative ml-2.5 before:absolute before:-left-2 before:h-5 before:w-px before:bg-line-strong"
        title="Run a formal physical-count audit session"
        onClick={() => goTo('/stock-take')}
      >
        Inventory Count
      </Chip>
      {panelChip(
        'summary',
        'Stock Summary',
        'Stock levels at a glance: low/out-of-stock/oversold counts, by category, and (for multi-branch) by branch',
        <Count of={counts.lowStockCount + counts.outOfStockCount + counts.oversoldCount} tone="text-amber" />,
      )}
      {panelChip(
        'expiring',
        'Expiring Soon',
        'Products approaching or past expiry based on last receive date + shelf life',
        <Count of={expiring.length} tone="text-amber" />,
      )}
      {panelChip(
        'empties',
        'Empties',
        'Refundable container deposits (empty cases / bottles) currently held — money owed back by suppliers',
        <Count of={deposits} tone="text-good" written={formatMoney(deposits)} />,
      )}
      {reportLoss}
      {panelChip(
        'losses',
        'Top Losses',
        `Biggest stock losses (${LOSS_REASONS_TEXT}) over the past 30 days`,
        <Count of={losses?.total.products ?? 0} tone="text-danger" />,
      )}
      {panelChip(
        'returns',
        'Supplier Returns',
        'Supplier returns and Bad Order claims (awaiting replacement, refund, or write-off)',
        <Count of={pendingClaims(claims).length} tone="text-amber" />,
      )}
      <Chip onClick={onExport}>Export CSV</Chip>
      <Chip onClick={() => onOpen('import')}>Import CSV</Chip>
      <Chip title="Find products with the same name and clean them up" onClick={() => onOpen('duplicates')}>
        Check Duplicates <Count of={duplicates} tone="text-amber" />
      </Chip>
    </>
  );
}

/** The number on a button. Hidden if it is 0. */
function Count({ of: count, tone, written = String(count) }: { of: number; tone?: string; written?: string }) {
  return count > 0 && <span className={cx('money font-semibold', tone)}>{written}</span>;
}
