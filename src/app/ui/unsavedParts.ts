import { createContext, useContext, useId, useLayoutEffect, useState } from 'react';

const Report = createContext<(key: string, reason: string | undefined) => void>(() => {});
export const UnsavedPartsProvider = Report.Provider;

/**
 * Collects the unsaved parts of a dialog. `unsaved` is the reason of the first one. Give `report` to
 * `UnsavedPartsProvider`.
 */
export function useUnsavedParts() {
  const [unsaved, setUnsaved] = useState<ReadonlyMap<string, string>>(new Map());
  const [report] = useState(() => (key: string, reason: string | undefined) => {
    setUnsaved((before) => {
      const after = new Map(before);
      if (reason) after.set(key, reason);
      else after.delete(key);
      return after;
    });
  });
  return { unsaved: unsaved.values().next().value, report };
}

/**
 * For a part of a `FormDialog` that has its own save button: the dialog can't be saved as long as there is a reason,
 * because it would close without what was typed here.
 *
 *     useReportUnsaved(isChanged && 'Schedule 1 is not saved yet: press Save Schedule.');
 */
export function useReportUnsaved(reason: string | false) {
  const report = useContext(Report);
  const key = useId();
  // Report at once, because the next click may already be on the button that saves the dialog.
  useLayoutEffect(() => {
    report(key, reason || undefined);
    return () => report(key, undefined);
  }, [report, key, reason]);
}
