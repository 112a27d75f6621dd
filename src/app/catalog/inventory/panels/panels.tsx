import { type ComponentProps, memo } from 'react';
import { EmptiesOnHandPanel } from './emptiesOnHand.tsx';
import { ExpiringSoonPanel } from './expiringSoon.tsx';
import { StockSummaryPanel } from './stockSummary.tsx';
import { SupplierReturnsPanel } from './supplierReturns.tsx';
import { TopLossesPanel } from './topLosses.tsx';

export type PanelName = 'summary' | 'expiring' | 'empties' | 'losses' | 'returns';

/** The open panels, always in the same order. Memoized, so that a search in the list below doesn't redraw them. */
export const Panels = memo(function Panels({
  open,
  onToggle,
  onAdjust,
  ...summary
}: Omit<ComponentProps<typeof StockSummaryPanel>, 'onHide'> & {
  open: ReadonlySet<PanelName>;
  onToggle: (panel: PanelName) => void;
  onAdjust: ComponentProps<typeof ExpiringSoonPanel>['onAdjust'];
}) {
  return (
    <>
      {open.has('summary') && <StockSummaryPanel {...summary} onHide={() => onToggle('summary')} />}
      {open.has('expiring') && (
        <ExpiringSoonPanel
          products={summary.products}
          stockOf={summary.stockOf}
          branchId={summary.branchId}
          onAdjust={onAdjust}
          onHide={() => onToggle('expiring')}
        />
      )}
      {open.has('empties') && <EmptiesOnHandPanel onHide={() => onToggle('empties')} />}
      {open.has('losses') && <TopLossesPanel onHide={() => onToggle('losses')} />}
      {open.has('returns') && <SupplierReturnsPanel onHide={() => onToggle('returns')} />}
    </>
  );
});
