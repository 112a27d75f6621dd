import { X } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { cx, look } from './classes.ts';
import { type Obstacle, useObstacle } from './obstacle.ts';
import { Text } from './text.tsx';

const sizes = {
  /** What can be done with a row, on each of them. */
  row: look.buttonRow,
  small: look.buttonSmall,
  medium: look.buttonMedium,
  large: look.buttonLarge,
  icon: look.buttonIcon,
};

export interface ButtonProps extends ComponentProps<'button'> {
  /** One `main` button a view: what the person came to do. */
  kind?: 'main' | 'plain' | 'quiet' | 'soft' | 'danger' | 'dangerQuiet' | 'choice' | 'link';
  size?: keyof typeof sizes;
  /** The key that does the same. */
  hint?: string;
  /** What it is doing right now ("Saving…"); it can't be pressed meanwhile. */
  busy?: string | false;
  /** Why it can't be pressed now. It looks disabled, and tells the reason when it is pressed. */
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
      // Not `disabled`: that would take the focus away, and nobody could go on by keyboard.
      aria-disabled={busy || obstacle || disabled ? true : undefined}
      tabIndex={disabled ? -1 : undefined}
      aria-busy={busy ? true : undefined}
      title={obstacle || title}
      className={cx(shape, disabled && 'cursor-not-allowed', className)}
      onClick={(event) => {
        if (!busy && !disabled && !tellObstacle) return onClick?.(event);
        // Nor does it send its form.
        event.preventDefault();
        if (!busy && !disabled) tellObstacle?.();
      }}
      onKeyDown={(event) => {
        // Held down, Enter presses once.
        if (event.repeat && event.key === 'Enter') event.preventDefault();
        onKeyDown?.(event);
      }}
      {...rest}
    >
      {typeof content === 'string' ? <Text>{content}</Text> : content}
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

/** A small round button: a filter that stays on (`pressed`), or a panel to open. */
export function Chip({ pressed, className, ...rest }: ComponentProps<'button'> & { pressed?: boolean }) {
  return <button type="button" aria-pressed={pressed} className={cx(look.chip, className)} {...rest} />;
}
