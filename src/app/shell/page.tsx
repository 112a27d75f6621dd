import type { ReactNode } from 'react';
import { cx } from '../ui/index.ts';

/** The frame of a back-office screen. It scrolls below the top bar. */
export function Page({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <div className="relative h-full overflow-y-auto">
      <div className={cx('mx-auto max-w-[100rem] space-y-3 p-4 phone:p-3 phone:keep-clear', className)}>{children}</div>
    </div>
  );
}
