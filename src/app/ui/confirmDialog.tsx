import { type ReactNode, useState } from 'react';
import { Button } from './button.tsx';
import { Dialog } from './dialog.tsx';
import { refusalMessage } from './errors.ts';

/**
 * Asks before something is done: `title` names the thing (Delete "Cane Vinegar 350ml"?), `act` is the button.
 * It closes once `onConfirm` is done; when that fails it stays and says why.
 */
export function ConfirmDialog({
  title,
  act,
  doing = 'Working…',
  harmless,
  over,
  onConfirm,
  onClose,
  children,
}: {
  title: string;
  act: string;
  /** The button while the act is under way: "Deleting…". */
  doing?: string;
  /** Nothing is lost by it: the button is the main one, not a red one, and has the focus. */
  harmless?: boolean;
  over?: boolean;
  onConfirm: () => unknown;
  onClose: () => void;
  children?: ReactNode;
}) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');

  async function confirm() {
    setBusy(true);
    setError('');
    try {
      await onConfirm();
      onClose();
    } catch (reason) {
      setError(refusalMessage(reason));
      setBusy(false);
    }
  }

  return (
    <Dialog
      title={title}
      over={over}
      error={error}
      onClose={busy ? undefined : onClose}
      foot={
        <>
          <Button disabled={busy} autoFocus={!harmless} onClick={onClose}>
            Cancel
          </Button>
          <Button kind={harmless ? 'main' : 'danger'} busy={busy && doing} autoFocus={harmless} onClick={confirm}>
            {act}
          </Button>
        </>
      }
    >
      {children && <div className="text-ink-2">{children}</div>}
    </Dialog>
  );
}
