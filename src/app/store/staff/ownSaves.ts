import { createContext, useContext, useEffect, useId, useState } from 'react';
import { refresh } from '../../shell/queries.ts';
import type { Resource } from '../../shell/resources.ts';
import { useAct } from '../../ui/index.ts';

// Schedules and pay adjustments stand in the editor of a person, but are saved by buttons of their own.

/** Their list is read again in any case. */
export function useOwnSaves(resource: Resource) {
  const { isBusy, error, act } = useAct();
  return {
    // Not `disabled`: whoever goes on by keyboard would lose their place.
    waiting: { 'aria-disabled': isBusy || undefined },
    error,
    act: <T>(task: (syncId: string) => Promise<T>, otherwise: string) =>
      act((syncId) => task(syncId).finally(() => refresh(resource)), otherwise),
  };
}

export type Waiting = ReturnType<typeof useOwnSaves>['waiting'];

type Unsaved = ReadonlyMap<string, string>;

const Report = createContext<(key: string, reason: string | undefined) => void>(() => {});
export const OwnSaves = Report.Provider;

/** For the editor: the first thing in it that was typed and not saved, in words. */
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

/** Keeps the editor from being closed as if this were saved with it. */
export function useNotSaved(reason: string | undefined) {
  const report = useContext(Report);
  const key = useId();
  useEffect(() => {
    report(key, reason);
    return () => report(key, undefined);
  }, [report, key, reason]);
}
