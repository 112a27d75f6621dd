import { Dialog as Radix } from 'radix-ui';
import { type ReactNode, useRef, useState } from 'react';
import { cx, look } from './classes.ts';
import { holdFocus } from './focus.ts';
import { useSecondClickOverlooked } from './secondClick.ts';

/**
 * A choice from the bottom of the phone that closes with a tap beside it. Mounted only while it is wanted:
 * `{open && <Sheet label="Platform" onClose={close}>…</Sheet>}`. Questions and forms are a `Dialog`.
 */
export function Sheet({
  label,
  onClose,
  className,
  children,
}: {
  /** What is chosen here, for those who don't see it. */
  label: string;
  onClose: () => void;
  className?: string;
  children: ReactNode;
}) {
  const box = useRef<HTMLDivElement>(null);
  const [giveFocusBack] = useState(() => holdFocus(document.querySelector<HTMLElement>(':focus')));
  useSecondClickOverlooked();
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
