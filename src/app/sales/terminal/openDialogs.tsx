import { useEffect, useState } from 'react';
import type { CartTotals } from '../../../domain/sales/pricing.ts';
import { fetchUntilThere } from '../../shell/missedScripts.ts';
import { NotThereYet } from '../../shell/notThereYet.tsx';
import { changeTerminal, closeDialog, useTerminal } from './terminal.ts';

/** The open dialogs of the terminal. Their script loads once the till `isReady`, or when somebody opens a dialog. */
export function OpenDialogs({ totals, isReady }: { totals: CartTotals; isReady: boolean }) {
  const dialog = useTerminal((terminal) => terminal.dialog);
  const approving = useTerminal((terminal) => terminal.approving);
  const completed = useTerminal((terminal) => terminal.completed);
  const loaded = useLoadedDialogs(isReady || (dialog ?? approving ?? completed) !== undefined);
  const Opened = dialog && (loaded?.dialogs[dialog] ?? NotThereYet);
  const Approval = approving && (loaded?.WholesaleApproval ?? NotThereYet);
  return (
    <>
      {Opened && <Opened totals={totals} onClose={closeDialog} />}
      {Approval && <Approval onClose={() => changeTerminal({ approving: undefined, refusedApproval: undefined })} />}
      {loaded && completed && <loaded.SaleCompleteDialog sale={completed} />}
    </>
  );
}

let loadedDialogs: typeof import('./dialogs.ts') | undefined;
let loading: Promise<typeof loadedDialogs> | undefined;

/**
 * Loads the script of the dialogs. React's `lazy` would show a loaded dialog with a delay, but cashiers type the amount
 * right after F10.
 */
function useLoadedDialogs(wanted: boolean) {
  const [loaded, setLoaded] = useState(loadedDialogs);
  useEffect(() => {
    if (!wanted || loadedDialogs) return;
    loading ??= fetchUntilThere(() => import('./dialogs.ts'));
    void loading.then((dialogs) => {
      loadedDialogs = dialogs;
      setLoaded(dialogs);
    });
  }, [wanted]);
  return loaded;
}
