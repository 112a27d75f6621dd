import { refresh } from '../../shell/queries.ts';
import type { Resource } from '../../shell/resources.ts';
import { useAct } from '../../ui/index.ts';

// Schedules and pay adjustments are part of the staff editor, but have their own Save buttons.

/** Runs the actions of a list in the staff editor, and refreshes the list even after a refusal. */
export function useListActions(resource: Resource) {
  const { isBusy, error, act } = useAct();
  return {
    // Don't use `disabled`, because keyboard users would lose their place.
    waiting: { 'aria-disabled': isBusy || undefined },
    error,
    act: <T>(task: (syncId: string) => Promise<T>, otherwise: string) =>
      act((syncId) => task(syncId).finally(() => refresh(resource)), otherwise),
  };
}

export type Waiting = ReturnType<typeof useListActions>['waiting'];
