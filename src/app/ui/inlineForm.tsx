import { type FormEvent, type ReactNode, useState } from 'react';
import { useAct } from './act.ts';
import { Button, type ButtonProps } from './button.tsx';
import { cx } from './classes.ts';
import { ErrorLine, Notice } from './text.tsx';

/**
 * Fields on a page with the button that saves them. The browser first checks the `required` ones. If `save` throws, the
 * error is shown and the typed values stay. If not, `done` is shown: `<InlineForm act="Update Email" done="Email
 * updated." save={…}>`
 */
export function InlineForm({
  act,
  doing = 'Saving…',
  kind = 'main',
  obstacle,
  done,
  save,
  onCancel,
  cancel = 'Cancel',
  className = 'flex-col gap-4',
  children,
}: {
  act: string;
  doing?: string;
  kind?: ButtonProps['kind'];
  /** The reason why the form can't be saved yet. */
  obstacle?: ButtonProps['obstacle'];
  done?: string;
  /** Saves the form. `syncId` identifies a new record (see `useAct`). */
  save: (syncId: string) => Promise<unknown>;
  onCancel?: () => void;
  /** The text of the Cancel button. */
  cancel?: string;
  /** The layout. By default the buttons stand below the fields. */
  className?: string;
  children: ReactNode;
}) {
  const { isBusy, error, act: send } = useAct(act);
  const [isDone, setDone] = useState(false);

  function submit(event: FormEvent) {
    event.preventDefault();
    if (obstacle) return;
    void send(async (syncId) => {
      setDone(false);
      await save(syncId);
      setDone(true);
    });
  }

  return (
    <form
      className={cx('flex', className)}
      onSubmit={submit}
      onKeyDown={(event) => event.key === 'Escape' && !isBusy && onCancel?.()}
    >
      <fieldset disabled={isBusy} className="contents">
        {children}
      </fieldset>
      <div className="flex gap-2">
        <Button type="submit" kind={kind} obstacle={obstacle} busy={isBusy && doing}>
          {act}
        </Button>
        {onCancel && (
          <Button kind="quiet" disabled={isBusy} onClick={onCancel}>
            {cancel}
          </Button>
        )}
      </div>
      {error && <ErrorLine className="col-span-full basis-full">{error}</ErrorLine>}
      {isDone && done && (
        <Notice role="status" tone="Good" className="col-span-full">
          {done}
        </Notice>
      )}
    </form>
  );
}
