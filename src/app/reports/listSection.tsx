import type { ComponentProps, ReactNode } from 'react';
import {
  Button,
  type Column,
  cx,
  Empty,
  Fold,
  Loaded,
  look,
  type Option,
  Pager,
  SearchField,
  Select,
  Table,
  usePages,
} from '../ui/index.ts';

/** Whether a section is open. The page decides, because opening one may close the others. */
export interface SectionState {
  open: boolean;
  onToggle: () => void;
}

export const ROWS_PER_PAGE = 25;

/** A list in pages that folds up to its title. The filters are beside the title. */
export function ListSection<Row>({
  section,
  title,
  note,
  showsNoteEarly,
  filters,
  query,
  isEmpty = query.data?.length === 0,
  rows,
  resetKey,
  pages,
  pageSize = ROWS_PER_PAGE,
  above,
  empty,
  className,
  ...table
}: {
  section: SectionState;
  title: string;
  /** Short facts about the rows, shown once they have loaded. */
  note: ReactNode;
  /** Shows the note although the rows have not loaded. */
  showsNoteEarly?: boolean;
  filters: ReactNode;
  query: { data: readonly unknown[] | undefined; error: unknown; refetch: () => unknown };
  /** There are no rows, even without the filters. */
  isEmpty?: boolean;
  /** The rows that match the filters. */
  rows: readonly Row[];
  /** The filters and the period. When they change, the list returns to its first page. */
  resetKey?: unknown;
  /** Given if the server sends one page at a time. `rows` are then the rows of that page. */
  pages?: ComponentProps<typeof Pager>;
  pageSize?: number;
  /** Shown between the title and the list, unless the list is empty. */
  above?: ReactNode;
  empty: string;
  rowKey: (row: Row) => string | number;
  columns: readonly Column<Row>[];
  wraps?: boolean;
  phoneHeight?: number;
  rowClass?: (row: Row) => string | undefined;
  className?: string;
  details?: (row: Row) => ReactNode;
}) {
  const { rows: shown, ...turned } = usePages(rows, pageSize, resetKey);
  const { data, error } = query;
  // The title without its emoji.
  const name = title.replace(/^[^A-Z]+/, '');
  return (
    <Fold
      title={title}
      note={!data && error ? <span className="text-danger">not loaded</span> : (data || showsNoteEarly) && note}
      filters={filters}
      className={cx(isEmpty && !section.open && 'phone:opacity-55', className)}
      {...section}
    >
      <Loaded query={query} failed={`Couldn't load ${name}`}>
        {() => (
          <>
            {rows.length > 0 && above}
            <Table
              {...table}
              label={name}
              rows={pages ? rows : shown}
              // The page scrolls, not the list.
              className="wide:max-h-none!"
              empty={<Empty title={empty} className="border-t border-line" />}
            />
            <Pager {...(pages ?? turned)} />
          </>
        )}
      </Loaded>
    </Fold>
  );
}

/** The search field beside a section's title. */
export function SectionSearch({
  label,
  value,
  onChange,
}: {
  label: string;
  value: string;
  onChange: (text: string) => void;
}) {
  return (
    <SearchField
      aria-label={label}
      placeholder={label}
      value={value}
      onChange={onChange}
      className="w-56 wide:[&_input]:h-9!"
    />
  );
}

/** A filter beside a section's title. */
export function SectionFilter<Value extends string>({
  label,
  all,
  options,
  value,
  onChange,
}: {
  label: string;
  /** The first option, which filters nothing: "All users". */
  all: string;
  options: readonly Option<Value>[];
  value: Value | '';
  onChange: (value: Value | '') => void;
}) {
  // The chosen value still filters after the period has changed, so it stays visible even if the new options lack it.
  const isOffered = !value || options.some((option) => (typeof option === 'string' ? option : option.value) === value);
  return (
    <Select<Value | ''>
      aria-label={label}
      options={[{ value: '', label: all }, ...options, ...(isOffered ? [] : [value])]}
      value={value}
      onChange={onChange}
      className="w-40 wide:[&_select]:h-9!"
    />
  );
}

/** The buttons at the end of a row. */
export const EditAndDelete = ({
  onEdit,
  onDelete,
  deleteLabel = 'Delete',
}: {
  onEdit: () => void;
  onDelete: () => void;
  deleteLabel?: string;
}) => (
  <>
    <Button kind="quiet" size="row" onClick={onEdit}>
      Edit
    </Button>
    <Button kind="quiet" size="row" className={look.rowDelete} onClick={onDelete}>
      {deleteLabel}
    </Button>
  </>
);

/** The dash of an empty cell. The phone leaves the cell blank. */
export const EmptyCell = () => <span className="phone:hidden">—</span>;
