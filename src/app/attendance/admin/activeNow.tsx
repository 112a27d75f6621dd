import { useState } from 'react';
import { refresh } from '../../shell/queries.ts';
import type { Resource } from '../../shell/resources.ts';
import { Checkbox, ErrorLine, useAct } from '../../ui/index.ts';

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
  const { isBusy, error, act } = useAct();

  async function change(next: boolean) {
    setShown(next);
    await onChange(next).catch((reason) => {
      setShown(!next);
      throw reason;
    });
    await refresh(resource);
  }

  return (
    <div>
      <Checkbox checked={shown} disabled={isBusy} onChange={(next) => act(() => change(next), 'Failed to update')}>
        Active
      </Checkbox>
      {error && <ErrorLine>{error}</ErrorLine>}
    </div>
  );
}
