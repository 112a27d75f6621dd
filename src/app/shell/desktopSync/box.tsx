/*
 * Draws a card with a title row above its content; `beside` can put something, such as a button,
 * at the far end of that row.
 */
import type { ReactNode } from 'react';
import { cx, look } from '../../ui/index.ts';

/** A part of the sync panel with a title. */
export function Box({ title, beside, children }: { title: string; beside?: ReactNode; children: ReactNode }) {
  return (
    <section className={cx(look.card, 'p-3')}>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h3 className="text-sm font-semibold">{title}</h3>
        {beside}
      </div>
      <div className="mt-1 space-y-2 text-sm text-ink-2">{children}</div>
    </section>
  );
}
