import { useEffect, useState } from 'react';
import { FormDialog, refusalMessage } from '../../ui/index.ts';
import { createClosingReport } from '../api.ts';
import type { Filing } from './closeRegister.ts';

/** The register is closed; its report still has to arrive. Nothing is shown unless it does not. */
export function FilingReport({ filing: { report, answer }, onClose }: { filing: Filing; onClose: () => void }) {
  const [error, setError] = useState<unknown>();
  useEffect(() => {
    answer.then(onClose, setError);
  }, [answer, onClose]);
  if (!error) return null;
  return (
    <NotStored
      title="The closing report was not stored"
      note="The register is closed. Without its report nobody can look up later what was counted."
      error={error}
      store={() => createClosingReport(report)}
      onClose={onClose}
    />
  );
}

/** A document that did not get into the shop's records. It is sent again only when asked for. */
export function NotStored({
  title,
  note,
  error,
  store,
  onClose,
}: {
  title: string;
  note: string;
  error: unknown;
  store: () => Promise<unknown>;
  onClose: () => void;
}) {
  return (
    <FormDialog over title={title} note={note} act="Retry" doing="Storing…" autoFocus save={store} onClose={onClose}>
      <p className="text-sm text-danger">{refusalMessage(error)}</p>
    </FormDialog>
  );
}
