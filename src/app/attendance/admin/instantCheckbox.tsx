import { type ReactNode, useState } from 'react';
import { refresh } from '../../shell/queries.ts';
import type { Resource } from '../../shell/resources.ts';
import { Checkbox, ErrorLine, useAct } from '../../ui/index.ts';

/** A checkbox that saves its change at once, without a save button. */
export function InstantCheckbox({
  checked,
  title,
  resource,
  onChange,
  children,
}: {
  checked: boolean;
  title?: string;
  resource: Resource;
  onChange: (checked: boolean) => Promise<unknown>;
  /** The text beside the checkbox. */
  children: (checked: boolean) => ReactNode;
}) {
  const [next, setNext] = useState<boolean>();
  const { isBusy, error, act } = useAct();
  const shown = next ?? checked;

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
        title={title}
        checked={shown}
        disabled={isBusy}
        onChange={(next) => act(() => change(next), 'Failed to update')}
      >
        {children(shown)}
      </Checkbox>
      {error && <ErrorLine>{error}</ErrorLine>}
    </div>
  );
}
