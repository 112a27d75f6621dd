import { type ReactNode, useState } from 'react';
import { refresh } from '../../shell/queries.ts';
import type { Resource } from '../../shell/resources.ts';
import {
  actionsColumn,
  Badge,
  Button,
  Card,
  type Column,
  ConfirmDialog,
  cx,
  Empty,
  Loaded,
  look,
  Table,
  useIsMobileApp,
} from '../../ui/index.ts';

/** A card for a list that admins maintain: its entries, and dialogs to add, change and delete them. */
export function EditableList<Entry extends { id: number; name: string }>({
  title,
  explanation,
  act,
  query,
  resource,
  columns,
  empty,
  tall,
  canDelete = () => true,
  deletion,
  onDelete,
  children,
}: {
  title: string;
  explanation: string;
  /** The text of the button that adds an entry: "+ Add Holiday". */
  act: string;
  query: { data: Entry[] | undefined; error: unknown; refetch: () => unknown };
  resource: Resource;
  columns: readonly Column<Entry>[];
  empty: string;
  tall?: boolean;
  canDelete?: (entry: Entry) => boolean;
  /** The question before an entry is deleted, and what deleting it does. */
  deletion: (entry: Entry) => [question: string, consequence?: string];
  onDelete: (id: number) => unknown;
  /** The dialog that changes an entry, or adds one if `entry` is undefined. */
  children: (entry: Entry | undefined, close: () => void) => ReactNode;
}) {
  const [editor, setEditor] = useState<{ entry?: Entry }>();
  const [deleting, setDeleting] = useState<Entry>();
  const [question = '', consequence] = deleting ? deletion(deleting) : [];
  const anchor = title.toLowerCase();
  const actions = actionsColumn<Entry>({
    width: '7rem',
    phone: 'amount',
    cell: (entry) => (
      <>
        <Button kind="quiet" size="small" aria-label={`Edit ${entry.name}`} onClick={() => setEditor({ entry })}>
          Edit
        </Button>
        <Button
          kind="quiet"
          size="small"
          // Except on phones, an invisible button keeps its place, so that the buttons of all rows are aligned.
          className={cx(look.rowDelete, !canDelete(entry) && 'invisible phone:hidden')}
          aria-label={`Delete ${entry.name}`}
          onClick={() => setDeleting(entry)}
        >
          Del
        </Button>
      </>
    ),
  });
  return (
    <Card id={anchor} title={title} beside={<Button onClick={() => setEditor({})}>{act}</Button>}>
      <p className="px-4 pb-3 text-sm text-ink-2 phone:px-3">{explanation}</p>
      <Loaded query={query} failed={`Couldn't load the ${anchor}`}>
        {(entries) => (
          <Table
            label={title}
            rows={entries}
            rowKey={({ id }) => id}
            columns={[...columns, actions]}
            tall={tall}
            empty={<Empty title={empty} />}
          />
        )}
      </Loaded>
      {editor && children(editor.entry, () => setEditor(undefined))}
      {deleting && (
        <ConfirmDialog
          title={question}
          act="Delete"
          doing="Deleting…"
          onConfirm={async () => {
            await onDelete(deleting.id);
            await refresh(resource);
          }}
          onClose={() => setDeleting(undefined)}
        >
          {consequence}
        </ConfirmDialog>
      )}
    </Card>
  );
}

/** The column that shows whether an entry is active. It is the last one before the actions. */
export const statusColumn: Column<{ isActive: boolean }> = {
  name: 'Status',
  width: '6rem',
  phone: 'amount',
  cell: ({ isActive }) => <Status isActive={isActive} />,
};

function Status({ isActive }: { isActive: boolean }) {
  const label = isActive ? 'Active' : 'Disabled';
  if (!useIsMobileApp()) return <Badge tone={isActive ? 'Good' : 'Neutral'}>{label}</Badge>;
  return (
    <span role="img" aria-label={label} title={label} className={isActive ? 'text-good' : 'text-danger'}>
      ●
    </span>
  );
}
