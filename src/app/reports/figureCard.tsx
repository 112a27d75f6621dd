import type { ReactNode } from 'react';
import { Card, type Figure, Figures } from '../ui/index.ts';

/** Four figures under a card's title, hairlines between them. */
export function FigureCard({
  title,
  note,
  figures,
  children,
}: {
  title: string;
  note: string;
  figures: Figure[];
  children?: ReactNode;
}) {
  return (
    <Card title={title} note={note}>
      <Figures figures={figures} className="rounded-none! border-x-0! border-b-0! wide:*:first:pl-4" />
      {children}
    </Card>
  );
}

/** Of what did not load or may not be seen: why stands below. */
export const untold = (label: string, reason: string | undefined): Figure => [label, '—', reason, 'text-ink-3'];
