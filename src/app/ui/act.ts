import { useCallback, useRef, useState } from 'react';
import { randomId } from '../../domain/randomId.ts';
import { refusalMessage } from './errors.ts';
import { announce, toastsSaid } from './toast.tsx';

/**
 * For a control that does something at once: one thing at a time, and why the last one was refused. Who doesn't see
 * the screen is told when it is done.
 *
 *     const { isBusy, error, act } = useAct();
 *     <Button busy={isBusy && 'Approving…'} onClick={() => act(() => approve(id))}>Approve</Button>
 *
 * A task that makes something is given its name, the same until it has succeeded. So it makes one, also when it is tried
 * again after a lost answer: `act((syncId) => createSupplier({ syncId, … }))`.
 */
export function useAct(
  /** What stands on its button. Without it that is the one that has the focus. */
  name?: string,
) {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const syncId = useRef('');

  /**
   * Gives nothing when it was refused; `otherwise` is said when nobody gives a reason. A task that only opens a dialog
   * gives `false`: nothing is done yet.
   */
  async function act<T>(task: (syncId: string) => Promise<T>, otherwise?: string): Promise<T | undefined> {
    if (isBusy) return undefined;
    const outcome = outcomeOf(name ?? nameOfPressed());
    const [said, refused] = [toastsSaid(), refusals];
    setBusy(true);
    setError('');
    try {
      syncId.current ||= randomId();
      const answer = await task(syncId.current);
      syncId.current = '';
      if (answer !== false && said === toastsSaid() && refused === refusals) announce(outcome);
      return answer;
    } catch (reason) {
      refusals++;
      setError(refusalMessage(reason, otherwise));
      return undefined;
    } finally {
      setBusy(false);
    }
  }
  const forgetError = useCallback(() => setError(''), []);
  return { isBusy, error, act, forgetError };
}

/** One act may run within another, as that of a list within its dialog: what the inner one refuses is not done. */
let refusals = 0;

const outcomeOf = (name: string) => (name ? `Done: ${name}` : 'Done');

/** A field or a tick that is changed at once tells its value by itself. */
function nameOfPressed(): string {
  const pressed = document.activeElement?.closest('button');
  return pressed?.getAttribute('aria-label') ?? pressed?.textContent ?? '';
}
