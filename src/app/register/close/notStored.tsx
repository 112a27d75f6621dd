import { FormDialog, refusalMessage } from '../../ui/index.ts';

/** Shows that a document could not be stored, with a button to retry. */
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
    <FormDialog over title={title} note={note} act="Retry" doing="Saving…" autoFocus save={store} onClose={onClose}>
      <p className="text-sm text-danger">{refusalMessage(error)}</p>
    </FormDialog>
  );
}
