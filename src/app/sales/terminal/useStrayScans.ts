import { flushSync } from 'react-dom';
import { formatMoney } from '../../../domain/money.ts';
import { cashBack } from '../../../domain/sales/sale.ts';
import { isUnderDialog, leaveField, refuseScan, useScans } from '../../ui/index.ts';
import type { Catalogue } from './catalogue.ts';
import { changeSearch, changeTerminal, currentTerminal } from './terminal.ts';
import type { Scan } from './useProductEntry.ts';

/** A scan while the cursor stands in a discount or quantity is meant for the cart; a dialog has to be ended first. */
export function useStrayScans(enter: (text: string, scan: Scan) => void, catalogue?: Catalogue) {
  useScans({
    wants: (code) => catalogue?.scan(code) !== undefined,
    take(code) {
      const { completed, dialog, search } = currentTerminal();
      if (completed) {
        // Its first digit could as well have been typed; the second, too, where a radio link stumbles.
        const digits = [2, 1].find((count) => search.endsWith(code.slice(0, count))) ?? 0;
        const inPlaceOf = search.slice(0, search.length - digits);
        changeSearch(inPlaceOf);
        const back = cashBack(completed);
        enter(code, { inPlaceOf, confirmation: back && `${back.label}: ${formatMoney(back.amount)}` });
        // What can't be sold leaves the last sale on the screen.
        if (currentTerminal().cart.length > 0) changeTerminal({ completed: undefined });
        return;
      }
      if (isUnderDialog()) {
        const open = dialog === 'payment' ? 'the payment' : 'this';
        return refuseScan(`Finish or cancel ${open}, then scan again`);
      }
      // A line that a typed 0 takes out is gone before its product comes back.
      flushSync(leaveField);
      enter(code, { inPlaceOf: search });
    },
  });
}
