import { useState } from 'react';
import { refresh } from '../../shell/queries.ts';
import type { Resource } from '../../shell/resources.ts';
import { Checkbox, ErrorLine, refusalMessage } from '../../ui/index.ts';

/** Switches an entry on or off at once, whether or not its dialog is saved afterwards. */
export function ActiveNow({
  isActive,
  resource,
  onChange,
}: {
  isActive: boolean;
  resource: Resource;
  onChange: (isActive: boolean) => Promise<unknown>;
}) {
  const [shown, setShown] = useState(isActive);
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');

  async function change(next: boolean) {
    setBusy(true);
    setError('');
    setShown(next);
    try {
      await onChange(next);
      await refresh(resource);
    } catch (reason) {
      setShown(!next);
      setError(refusalMessage(reason, 'Failed to update'));
    }
    setBusy(false);
  }

  return (
    <div>
      <Checkbox checked={shown} disabled={isBusy} onChange={change}>
        Active
      </Checkbox>
      {error && <ErrorLine>{error}</ErrorLine>}
    </div>
  );
}
