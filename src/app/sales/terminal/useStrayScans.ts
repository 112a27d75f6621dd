import { flushSync } from 'react-dom';
import { formatMoney } from '../../../domain/money.ts';
import { cashBack } from '../../../domain/sales/sale.ts';
import { isDialogOpen, leaveField, refuseScan, useScans } from '../../ui/index.ts';
import type { Catalogue } from './catalogue.ts';
import { changeSearch, changeTerminal, currentTerminal } from './terminal.ts';
import type { ScanContext } from './useProductEntry.ts';

/**
 * Takes the scans that were not meant for the field with the focus. A scan typed into a discount or a quantity goes to
 * the cart. Dialogs refuse scans, except "Sale Complete!".
 */
export function useStrayScans(enter: (text: string, scan: ScanContext) => void, catalogue?: Catalogue) {
  useScans({
    wants: (code) => catalogue?.scan(code) !== undefined,
    take(code) {
      const { completed, dialog, search } = currentTerminal();
      if (completed) {
        // The first digit of the scan may have been taken for a typed quantity. If the scanner has a slow radio link,
        // so may the second.
        const digits = [2, 1].find((count) => search.endsWith(code.slice(0, count))) ?? 0;
        const inPlaceOf = search.slice(0, search.length - digits);
        changeSearch(inPlaceOf);
        const back = cashBack(completed);
        enter(code, { inPlaceOf, confirmation: back && `${back.label}: ${formatMoney(back.amount)}` });
        // If the scanned product can't be sold, the last sale stays on the screen.
        if (currentTerminal().cart.length > 0) changeTerminal({ completed: undefined });
        return;
      }
      if (isDialogOpen()) {
        const open = dialog === 'payment' ? 'the payment' : 'this';
        return refuseScan(`Finish or cancel ${open}, then scan again`);
      }
      // Apply the typed quantity first: a typed 0 must remove its line before the scan adds that product again.
      flushSync(leaveField);
      enter(code, { inPlaceOf: search });
    },
  });
}
