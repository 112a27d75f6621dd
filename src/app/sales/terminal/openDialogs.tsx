import { useEffect, useState } from 'react';
import type { CartTotals } from '../../../domain/sales/pricing.ts';
import { fetchUntilThere } from '../../shell/missedScripts.ts';
import { NotThereYet } from '../../shell/notThereYet.tsx';
import { changeTerminal, closeDialog, useTerminal } from './terminal.ts';

/** What lies over the terminal. Its script is fetched once the till `isReady`, or when somebody opens something. */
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

/** Not `lazy`: it shows a part only some time after it is there, and amounts are typed right after F10. */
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
