import { createContext, useContext, useEffect, useId, useState } from 'react';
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

type Unsaved = ReadonlyMap<string, string>;

const Report = createContext<(key: string, reason: string | undefined) => void>(() => {});
export const UnsavedProvider = Report.Provider;

/**
 * Returns the first unsaved change within the editor, as a text, and the function by which parts of the editor report
 * one.
 */
export function useUnsaved(): [reason: string | undefined, report: (key: string, reason: string | undefined) => void] {
  const [unsaved, setUnsaved] = useState<Unsaved>(new Map());
  const [report] = useState(() => (key: string, reason: string | undefined) => {
    setUnsaved((before) => {
      const after = new Map(before);
      if (reason) after.set(key, reason);
      else after.delete(key);
      return after;
    });
  });
  return [unsaved.values().next().value, report];
}

/** Reports an unsaved change to the editor, which then can't be closed as if it were saved. */
export function useReportUnsaved(reason: string | undefined) {
  const report = useContext(Report);
  const key = useId();
  useEffect(() => {
    report(key, reason);
    return () => report(key, undefined);
  }, [report, key, reason]);
}
