import { useCallback, useRef, useState } from 'react';
import { randomId } from '../../domain/randomId.ts';
import { refusalMessage } from './errors.ts';
import { announce, toastCount } from './toast.tsx';

/**
 * Runs the action of a control, one at a time, and keeps the reason of a refusal. Screen readers announce when the
 * action is done.
 *
 *     const { isBusy, error, act } = useAct();
 *     <Button busy={isBusy && 'Approving…'} onClick={() => act(() => approve(id))}>Approve</Button>
 *
 * The task gets an id that stays the same until it succeeds. Send it with a new record, so that a retry after a lost
 * answer does not create a second one: `act((syncId) => createSupplier({ syncId, … }))`.
 */
export function useAct(
  /** The name of the action for the announcement. By default it is the text of the focused button. */
  name?: string,
) {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const syncId = useRef('');

  /**
   * Runs the task and returns its result, or undefined if it was not done. `otherwise` is the message for an error
   * without one. A task that only opens a dialog returns `false`, so that nothing is announced as done.
   */
  async function act<T>(task: (syncId: string) => Promise<T>, otherwise?: string): Promise<T | undefined> {
    if (isBusy) return undefined;
    const outcome = outcomeOf(name ?? nameOfPressed());
    const [said, refused] = [toastCount(), refusals];
    setBusy(true);
    setError('');
    try {
      syncId.current ||= randomId();
      const answer = await task(syncId.current);
      syncId.current = '';
      if (answer !== false && said === toastCount() && refused === refusals) announce(outcome);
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

/**
 * Counts refusals. An action may run within another one, and the outer one must not announce success if the inner one
 * failed.
 */
let refusals = 0;

const outcomeOf = (name: string) => (name ? `Done: ${name}` : 'Done');

/** The text of the focused button. Empty for fields and checkboxes, whose new value is announced anyway. */
function nameOfPressed(): string {
  const pressed = document.activeElement?.closest('button');
  return pressed?.getAttribute('aria-label') ?? pressed?.textContent ?? '';
}
