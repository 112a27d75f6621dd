import type { ReactNode } from 'react';
import { cx, look, Text } from '../ui/index.ts';

/** In place of a list: its sign, what is missing, and what to do about it. */
export function Nothing({ sign, title, children }: { sign: string; title: string; children?: ReactNode }) {
  return (
    <div className={cx(look.card, look.empty, 'py-16!')}>
      <span className="mb-2 text-2xl">
        <Text>{sign}</Text>
      </span>
      <div className={look.emptyTitle}>{title}</div>
      {children && <p className={look.hint}>{children}</p>}
    </div>
  );
}
