import { X } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { cx, look } from './classes.ts';
import { type Obstacle, useObstacle } from './obstacle.ts';
import { EmojiText } from './text.tsx';

const sizes = {
  /** For the buttons in each row of a list. */
  row: look.buttonRow,
  small: look.buttonSmall,
  medium: look.buttonMedium,
  large: look.buttonLarge,
  icon: look.buttonIcon,
};

export interface ButtonProps extends ComponentProps<'button'> {
  /** Use one `main` button in a view, for what the person came to do. */
  kind?: 'main' | 'plain' | 'quiet' | 'soft' | 'danger' | 'dangerQuiet' | 'choice' | 'link';
  size?: keyof typeof sizes;
  /** The keyboard shortcut, shown on the button. */
  hint?: string;
  /** The text while the action runs ("Saving…"). The button can't be pressed during that time. */
  busy?: string | false;
  /** The reason why the button can't be used now. It looks disabled, and shows the reason when pressed. */
  obstacle?: Obstacle;
}

export function Button({
  kind = 'plain',
  size = 'medium',
  hint,
  busy,
  obstacle,
  disabled,
  title,
  className,
  children,
  onClick,
  onKeyDown,
  ...rest
}: ButtonProps) {
  const shape = kind === 'link' ? look.link : cx(look.button, sizes[size], look[kind]);
  const content = busy || children;
  const tellObstacle = useObstacle(obstacle);
  return (
    <button
      type="button"
      // Don't use `disabled`: the button would lose the focus, and keyboard users their place.
      aria-disabled={busy || obstacle || disabled ? true : undefined}
      tabIndex={disabled ? -1 : undefined}
      aria-busy={busy ? true : undefined}
      title={obstacle || title}
      className={cx(shape, disabled && 'cursor-not-allowed', className)}
      onClick={(event) => {
        if (!busy && !disabled && !tellObstacle) return onClick?.(event);
        // Keep a submit button from sending its form.
        event.preventDefault();
        if (!busy && !disabled) tellObstacle?.();
      }}
      onKeyDown={(event) => {
        // If Enter is held down, it presses only once.
        if (event.repeat && event.key === 'Enter') event.preventDefault();
        onKeyDown?.(event);
      }}
      {...rest}
    >
      {typeof content === 'string' ? <EmojiText>{content}</EmojiText> : content}
      {hint && <Key>{hint}</Key>}
    </button>
  );
}

export function Key({ children }: { children: ReactNode }) {
  return <kbd className={look.key}>{children}</kbd>;
}

export function CloseButton({ label = 'Close', ...rest }: ButtonProps & { label?: string }) {
  return (
    <Button kind="quiet" size="icon" title={label} aria-label={label} {...rest}>
      <X className="size-4.5" />
    </Button>
  );
}

/** A small round button for a filter that stays on (`pressed`), or to open a panel. */
export function Chip({ pressed, className, ...rest }: ComponentProps<'button'> & { pressed?: boolean }) {
  return <button type="button" aria-pressed={pressed} className={cx(look.chip, className)} {...rest} />;
}
