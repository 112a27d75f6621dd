import type { ReactNode } from 'react';
import { Card, type Column, Empty, Table } from '../../ui/index.ts';

/** A book that is a list: it fills the window and scrolls inside its card. */
export function BookList<Row>({
  title,
  note,
  help,
  none,
  foot,
  ...table
}: {
  title: string;
  note: string;
  help?: string;
  /** Shown if the book has no entries. */
  none: string;
  /** Says which entries the book has, if that isn't obvious. */
  foot?: string;
  rows: readonly Row[];
  rowKey: (row: Row) => string | number;
  columns: readonly Column<Row>[];
  rowClass?: (row: Row) => string | undefined;
}): ReactNode {
  return (
    <Card title={title} note={note} className="wide:flex wide:max-h-full wide:flex-col">
      {help && <p className="-mt-1 px-4 pb-2.5 text-xs text-ink-3 phone:px-3">{help}</p>}
      <Table label={title} empty={<Empty title={none} />} {...table} />
      {foot && <p className="border-t border-line px-4 py-2.5 text-xs text-ink-3 phone:px-3">{foot}</p>}
    </Card>
  );
}
