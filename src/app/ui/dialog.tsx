import { Dialog as Radix } from 'radix-ui';
import { type ComponentProps, type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { cx, look } from './classes.ts';
import { rememberFocus } from './focus.ts';
import { isConfirming } from './keys.ts';
import { type Obstacle, ReasonLineContext, useObstacle, useReasonLine } from './obstacle.ts';
import { isPhoneLayout } from './phone.ts';
import { DOUBLE_CLICK_MS, useIgnoreSecondClick } from './secondClick.ts';
import { EmojiText, ErrorLine } from './text.tsx';

export interface DialogProps {
  title: ReactNode;
  /** The text under the title, with what people need to know before they decide. */
  note?: ReactNode;
  /** An icon before the title, and controls after it. */
  before?: ReactNode;
  beside?: ReactNode;
  children?: ReactNode;
  /** The result, such as the change or the new balance. It stands above the actions and never scrolls away. */
  result?: ReactNode;
  /** The error, above the actions. */
  error?: ReactNode;
  /** The actions, the main one last. They never scroll away. */
  foot?: ReactNode;
  /** Called for Escape and a click beside the dialog. Without it, neither closes the dialog. */
  onClose?: () => void;
  /** Called for Enter, unless the focus is on a button or in a text area. */
  onEnter?: () => void;
  /**
   * The reason why `onEnter` can't be called now. Enter then shows this reason. Pass the same `obstacle` to the main
   * button.
   */
  obstacle?: Obstacle;
  /** Escape does not close the dialog. */
  noEscape?: boolean;
  /** A click beside the dialog does not close it. For forms that take a while to fill in. */
  stays?: boolean;
  /** Set this if the dialog opens over another one. */
  over?: boolean;
  /** For the width: `max-w-4xl!` for counting and long forms, `max-w-6xl!` for receiving. */
  className?: string;
}

/** A modal dialog; on the phone a sheet from the bottom. Render it only while it is open. */
export function Dialog({
  title,
  note,
  before,
  beside,
  children,
  result,
  error,
  foot,
  onClose,
  onEnter,
  obstacle,
  noEscape,
  stays,
  over,
  className,
}: DialogProps) {
  const [giveFocusBack] = useState(() => rememberFocus(focused()));
  const [openedAt] = useState(() => performance.now());
  const content = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const [{ reason, times }, reasonLine] = useReasonLine();
  const tellObstacle = useObstacle(obstacle, reasonLine);
  useIgnoreSecondClick();

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    // Ignore keys pressed in a dialog that was opened from this one, because React passes them on to both.
    if (event.defaultPrevented || !(event.target instanceof Element && event.currentTarget.contains(event.target))) {
      return;
    }
    scrollFromButton(event.target, event.key, body.current);
    if (!onEnter || !isConfirming(event.nativeEvent)) return;
    event.preventDefault();
    (tellObstacle ?? onEnter)();
  }

  return (
    <Radix.Root open onOpenChange={(open) => !open && onClose?.()}>
      <Radix.Portal>
        <Radix.Overlay
          className={cx(look.dialogBack, over && 'z-60!')}
          // Keep the focus in the field when somebody presses beside the dialog.
          onMouseDown={(event) => event.target === event.currentTarget && event.preventDefault()}
        >
          <Radix.Content
            ref={content}
            className={cx(look.dialog, className)}
            onKeyDown={onKeyDown}
            onPointerDownOutside={(event) => {
              // Ignore the second press of a double click on the button that opened the dialog.
              if (stays || performance.now() - openedAt < DOUBLE_CLICK_MS) event.preventDefault();
            }}
            onEscapeKeyDown={(event) => (noEscape || takesEscape(event.target)) && event.preventDefault()}
            onOpenAutoFocus={(event) => {
              // A button's own `autoFocus` doesn't work over another dialog, because the dialog below takes the focus
              // back.
              const button = body.current?.parentElement?.querySelector<HTMLElement>('[data-first]');
              const isRead = isPhoneLayout() && body.current?.querySelector('[data-waits]');
              const first = isRead ? content.current : (body.current?.querySelector<HTMLElement>(fields) ?? button);
              if (!first) return;
              event.preventDefault();
              first.focus();
            }}
            onCloseAutoFocus={(event) => {
              event.preventDefault();
              giveFocusBack();
            }}
          >
            <ReasonLineContext value={reasonLine}>
              <div className={look.dialogHead}>
                {before}
                <div className="min-w-0">
                  <Radix.Title className={look.dialogTitle}>
                    {typeof title === 'string' ? <EmojiText>{title}</EmojiText> : title}
                  </Radix.Title>
                  {note && <Radix.Description className="text-sm text-ink-2">{note}</Radix.Description>}
                </div>
                {beside && <div className="-mr-2 ml-auto flex items-center gap-2">{beside}</div>}
              </div>
              <div ref={body} className={look.dialogBody}>
                {children}
              </div>
              {result && <Result className={look.dialogResult}>{result}</Result>}
              {(reason || error) && (
                <div className={look.dialogError}>
                  <ErrorLine key={times}>{reason || error}</ErrorLine>
                </div>
              )}
              {foot && <div className={look.dialogFoot}>{foot}</div>}
            </ReasonLineContext>
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}

/** The main message of a dialog. Screen readers read it with the title when the dialog opens. */
export function DialogMessage(props: ComponentProps<'div'>) {
  return (
    <Radix.Description asChild>
      <div {...props} />
    </Radix.Description>
  );
}

const SPOKEN_AFTER_MS = 500;

/** A result that may change while somebody types. Screen readers read it after a pause. */
export function Result({ className, children }: { className?: string; children: ReactNode }) {
  const shown = useRef<HTMLDivElement>(null);
  const [spoken, setSpoken] = useState('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: the effect reads the rendered children
  useEffect(() => {
    const speaking = setTimeout(() => shown.current && setSpoken(textIn(shown.current)), SPOKEN_AFTER_MS);
    return () => clearTimeout(speaking);
  }, [children]);
  return (
    <>
      <div ref={shown} className={className}>
        {children}
      </div>
      <div role="status" className="sr-only">
        {spoken}
      </div>
    </>
  );
}

/** The visible text of a box, without its buttons. */
function textIn(box: HTMLElement): string {
  const texts = document.createTreeWalker(box, NodeFilter.SHOW_TEXT);
  let spoken = '';
  while (texts.nextNode()) {
    const { parentElement: parent, previousSibling, textContent } = texts.currentNode;
    if (!parent?.getClientRects().length || parent.closest('button, legend')) continue;
    spoken += previousSibling ? textContent : ` ${textContent}`;
  }
  return spoken.trim();
}

/** Scrolls the text of a dialog by keyboard while the focus is on a button below it. */
function scrollFromButton(button: Element, key: string, body: HTMLElement | null) {
  const pages = scrollKeys[key];
  if (!pages || !body || !button.matches('button') || body.contains(button)) return;
  body.scrollBy({ top: pages * body.clientHeight });
}

const scrollKeys: Record<string, number | undefined> = { ArrowDown: 0.1, ArrowUp: -0.1, PageDown: 0.9, PageUp: -0.9 };

/** Whether a field handles Escape itself, so that its dialog stays open. */
function takesEscape(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('[data-takes-escape]') !== null;
}

/**
 * The fields of a dialog. The first one gets the focus when the dialog opens. On a phone a field marked `data-waits`
 * prevents that, because the keyboard would hide the text that people should read first.
 */
const fields = 'input:not(:disabled, [hidden]), select:not(:disabled), textarea:not(:disabled)';

/**
 * The element that had the focus before the dialog opened. If an item of a menu opened the dialog, it is the button of
 * the menu, because the menu has closed.
 */
function focused(): HTMLElement | null {
  const element = document.activeElement;
  const menuButton = element?.closest('[role="menu"]')?.getAttribute('aria-labelledby');
  if (menuButton) return document.getElementById(menuButton);
  return element instanceof HTMLElement ? element : null;
}
