import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { cx, look } from './classes.ts';
import { Text } from './text.tsx';

/** What is missing, then (as children) what to do about it. */
export function Empty({
  icon: Icon,
  title,
  className,
  children,
}: {
  icon?: LucideIcon;
  title: string;
  className?: string;
  children?: ReactNode;
}) {
  return (
    <div className={cx(look.empty, className)}>
      {Icon && <Icon className={look.emptyIcon} strokeWidth={1.5} aria-hidden="true" />}
      <div className={look.emptyTitle}>
        <Text>{title}</Text>
      </div>
      {children && <div className={look.hint}>{children}</div>}
    </div>
  );
}

/** Nothing for 300 ms, then the shape of the list that comes. */
export function Loading({ rows = 6, className }: { rows?: number; className?: string }) {
  return (
    <div role="status" className={cx('late space-y-3 p-4', className)}>
      <span className="sr-only">Loading…</span>
      {Array.from({ length: rows }, (_, row) => widths[row % widths.length]).map((width, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows have nothing else to tell them apart
        <div key={row} className="flex items-center justify-between gap-6">
          <div className={cx(look.skeleton, 'h-4', width)} />
          <div className={cx(look.skeleton, 'h-4 w-16')} />
        </div>
      ))}
    </div>
  );
}

const widths = ['w-3/5', 'w-4/5', 'w-2/5', 'w-3/4'];
