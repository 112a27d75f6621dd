import { Dialog as Radix } from 'radix-ui';
import {
  type ComponentProps,
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react';
import { cx, look } from './classes.ts';
import { holdFocus } from './focus.ts';
import { isConfirming } from './keys.ts';
import { type Obstacle, Reasons, useObstacle, useReasonLine } from './obstacle.ts';
import { isPhoneLayout } from './phone.ts';
import { DOUBLE_CLICK_MS, useSecondClickOverlooked } from './secondClick.ts';
import { ErrorLine, Text } from './text.tsx';

export interface DialogProps {
  title: ReactNode;
  /** What there is to know before deciding, under the title. */
  note?: ReactNode;
  /** Beside the title: an icon before it, controls after it. */
  before?: ReactNode;
  beside?: ReactNode;
  children?: ReactNode;
  /** What comes out of what is typed: the change, the new balance. Above the actions; it never scrolls away. */
  result?: ReactNode;
  /** What went wrong, above the actions. */
  error?: ReactNode;
  /** The actions, the main one last. They never scroll away. */
  foot?: ReactNode;
  /** Escape and a click beside the dialog. Without it the dialog stays until one of its buttons ends it. */
  onClose?: () => void;
  /** Enter, unless it belongs to the focused button or text area. */
  onEnter?: () => void;
  /** Why Enter can't do it now. The main button has the same `obstacle`. */
  obstacle?: Obstacle;
  /** Escape doesn't close it. */
  noEscape?: boolean;
  /** A click beside it doesn't close it: for forms that take a while to fill in. */
  stays?: boolean;
  /** Lies over another dialog. */
  over?: boolean;
  /** Widths: `max-w-4xl!` for counting and long forms, `max-w-6xl!` for receiving. */
  className?: string;
}

/** A question or a form over the page; on the phone a sheet from the bottom. Mounted only while it is wanted. */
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
  const [giveFocusBack] = useState(() => holdFocus(focused()));
  const [openedAt] = useState(() => performance.now());
  const content = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const [{ reason, times }, reasonLine] = useReasonLine();
  const tellObstacle = useObstacle(obstacle, reasonLine);
  useSecondClickOverlooked();

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    // Keys of a dialog opened from this one arrive here too: React sends them through both.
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
          // A press beside the dialog would take the focus from its fields.
          onMouseDown={(event) => event.target === event.currentTarget && event.preventDefault()}
        >
          <Radix.Content
            ref={content}
            className={cx(look.dialog, className)}
            onKeyDown={onKeyDown}
            onFocus={bringIntoSight}
            onPointerDownOutside={(event) => {
              // The second press of a double click on what opened it is not meant for it.
              if (stays || performance.now() - openedAt < DOUBLE_CLICK_MS) event.preventDefault();
            }}
            onEscapeKeyDown={(event) => (noEscape || takesEscape(event.target)) && event.preventDefault()}
            onOpenAutoFocus={(event) => {
              // Over another dialog a button's own `autoFocus` comes too early: that one takes the focus back.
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
            <Reasons value={reasonLine}>
              <div className={look.dialogHead}>
                {before}
                <div className="min-w-0">
                  <Radix.Title className={look.dialogTitle}>
                    {typeof title === 'string' ? <Text>{title}</Text> : title}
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
            </Reasons>
          </Radix.Content>
        </Radix.Overlay>
      </Radix.Portal>
    </Radix.Root>
  );
}

/** The part of a dialog's body that says what it is about: read out with the title, when it opens. */
export function DialogMessage(props: ComponentProps<'div'>) {
  return (
    <Radix.Description asChild>
      <div {...props} />
    </Radix.Description>
  );
}

const SPOKEN_AFTER_MS = 500;

/** Figures that follow what is typed: shown at once, and spoken when nobody types any more. */
export function Result({ className, children }: { className?: string; children: ReactNode }) {
  const shown = useRef<HTMLDivElement>(null);
  const [spoken, setSpoken] = useState('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are what it reads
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

/** What is in sight, without the controls that stand beside it. */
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

/** From the last button the way leads back to the first field, which may have been scrolled out of sight. */
function bringIntoSight({ target }: FocusEvent) {
  if (target.matches(':focus-visible')) target.scrollIntoView({ block: 'nearest' });
}

/** A long text without a field of its own is read from the buttons below it. */
function scrollFromButton(button: Element, key: string, body: HTMLElement | null) {
  const pages = scrollKeys[key];
  if (!pages || !body || !button.matches('button') || body.contains(button)) return;
  body.scrollBy({ top: pages * body.clientHeight });
}

const scrollKeys: Record<string, number | undefined> = { ArrowDown: 0.1, ArrowUp: -0.1, PageDown: 0.9, PageUp: -0.9 };

/** A field that Escape closes is marked so, and its dialog stays. */
function takesEscape(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('[data-takes-escape]') !== null;
}

/**
 * The first one takes the cursor when the dialog opens. Not on a phone, whose keyboard would hide what is to be read, where
 * one of them is marked `data-waits`.
 */
const fields = 'input:not(:disabled, [hidden]), select:not(:disabled), textarea:not(:disabled)';

/** What had the focus; for a command of a menu, which is gone by then, the button of that menu. */
function focused(): HTMLElement | null {
  const element = document.activeElement;
  const menuButton = element?.closest('[role="menu"]')?.getAttribute('aria-labelledby');
  if (menuButton) return document.getElementById(menuButton);
  return element instanceof HTMLElement ? element : null;
}
