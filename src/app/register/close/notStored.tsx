import { FormDialog, refusalMessage } from '../../ui/index.ts';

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
