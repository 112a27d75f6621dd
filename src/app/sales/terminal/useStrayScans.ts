import { flushSync } from 'react-dom';
import { formatMoney } from '../../../domain/money.ts';
import { cashBack } from '../../../domain/sales/sale.ts';
import { isUnderDialog, leaveField, refuseScan, toast, useScans } from '../../ui/index.ts';
import type { Catalogue } from './catalogue.ts';
import { changeTerminal, currentTerminal } from './terminal.ts';

/** A scan while the cursor stands in a discount or quantity is meant for the cart; a dialog has to be ended first. */
export function useStrayScans(enter: (code: string, isScan: true) => void, catalogue?: Catalogue) {
  useScans({
    wants: (code) => catalogue?.scan(code) !== undefined,
    take(code) {
      const { completed, dialog } = currentTerminal();
      if (completed) {
        enter(code, true);
        // What can't be sold leaves the last sale on the screen.
        if (currentTerminal().cart.length === 0) return;
        changeTerminal({ completed: undefined });
        const back = cashBack(completed);
        return back && toast(`${back.label}: ${formatMoney(back.amount)}`);
      }
      if (isUnderDialog()) {
        const open = dialog === 'payment' ? 'the payment' : 'this';
        return refuseScan(`Finish or cancel ${open}, then scan again`);
      }
      // A line that a typed 0 takes out is gone before its product comes back.
      flushSync(leaveField);
      enter(code, true);
    },
  });
}
