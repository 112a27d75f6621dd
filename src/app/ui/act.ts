import { useState } from 'react';
import { refusalMessage } from './errors.ts';

/**
 * For a control that does something at once: one thing at a time, and why the last one was refused.
 *
 *     const { isBusy, error, act } = useAct();
 *     <Button busy={isBusy && 'Approving…'} onClick={() => act(() => approve(id))}>Approve</Button>
 */
export function useAct() {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');

  /** Gives nothing when it was refused; `otherwise` is said when nobody gives a reason. */
  async function act<T>(task: () => Promise<T>, otherwise?: string): Promise<T | undefined> {
    if (isBusy) return undefined;
    setBusy(true);
    setError('');
    try {
      return await task();
    } catch (reason) {
      setError(refusalMessage(reason, otherwise));
      return undefined;
    } finally {
      setBusy(false);
    }
  }
  return { isBusy, error, act, forgetError: () => setError('') };
}
