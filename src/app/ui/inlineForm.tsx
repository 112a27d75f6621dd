import { type FormEvent, type ReactNode, useState } from 'react';
import { useAct } from './act.ts';
import { Button, type ButtonProps } from './button.tsx';
import { cx } from './classes.ts';
import { ErrorLine, Notice } from './text.tsx';

/**
 * Fields on a page with the button that sends them; the browser first checks what is `required`. What `save` throws is
 * shown and what was typed stays, else `done` says so: `<InlineForm act="Update Email" done="Email updated." save={…}>`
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
  /** Why there is nothing to send yet. */
  obstacle?: ButtonProps['obstacle'];
  done?: string;
  /** The id names what it makes (`useAct`). */
  save: (syncId: string) => Promise<unknown>;
  onCancel?: () => void;
  /** What stands on its button. */
  cancel?: string;
  /** How fields and buttons stand: below each other, unless told otherwise. */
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
