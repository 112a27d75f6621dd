import type { ComponentProps } from 'react';
import { cx, look } from '../ui/index.ts';

export function TopButton({ title, className, ...rest }: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      title={title}
      aria-label={title}
      className={cx(look.button, look.quiet, 'size-9 aria-expanded:bg-surface-3 phone:size-10', className)}
      {...rest}
    />
  );
}
