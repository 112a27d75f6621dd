import { Dialog as Radix } from 'radix-ui';
import { type ReactNode, useRef, useState } from 'react';
import { cx, look } from './classes.ts';
import { rememberFocus } from './focus.ts';
import { useIgnoreSecondClick } from './secondClick.ts';

/**
 * A sheet of choices at the bottom of a phone. A tap beside it closes it. Render it only while it is open:
 * `{open && <Sheet label="Platform" onClose={close}>…</Sheet>}`. For questions and forms use `Dialog`.
 */
export function Sheet({
  label,
  onClose,
  className,
  children,
}: {
  /** The name of the choice for screen readers. */
  label: string;
  onClose: () => void;
  className?: string;
  children: ReactNode;
}) {
  const box = useRef<HTMLDivElement>(null);
  const [giveFocusBack] = useState(() => rememberFocus(document.querySelector<HTMLElement>(':focus')));
  useIgnoreSecondClick();
  return (
    <Radix.Root open onOpenChange={(open) => !open && onClose()}>
      <Radix.Portal>
        <Radix.Overlay className={cx(look.dialogBack, 'z-60!')}>
          <Radix.Content
            ref={box}
            aria-describedby={undefined}
            className={cx(look.dialog, 'keep-clear', className)}
            onOpenAutoFocus={(event) => {
              event.preventDefault();
              const chosen = box.current?.querySelector<HTMLElement>('[aria-selected="true"], [aria-pressed="true"]');
              (chosen ?? box.current)?.focus();
            }}
            onCloseAutoFocus={(event) => {
              event.preventDefault();
              giveFocusBack();
            }}
          >
            <Radix.Title className="sr-only">{label}</Radix.Title>
            <span className={look.sheetHandle} />
            {children}
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}
