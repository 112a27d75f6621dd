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
  const [next, setNext] = useState<boolean>();
  const { isBusy, error, act } = useAct();

  async function change(next: boolean) {
    setNext(next);
    try {
      await onChange(next);
      await refresh(resource);
    } finally {
      setNext(undefined);
    }
  }

  return (
    <div>
      <Checkbox
        checked={next ?? isActive}
        disabled={isBusy}
        onChange={(next) => act(() => change(next), 'Failed to update')}
      >
        Active
      </Checkbox>
      {error && <ErrorLine>{error}</ErrorLine>}
    </div>
  );
}
