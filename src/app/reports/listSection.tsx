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

/** Whether a section is open; the page says so, for on the phone there is one at a time. */
export interface SectionState {
  open: boolean;
  onToggle: () => void;
}

export const ROWS_PER_PAGE = 25;

/** A list that closes to its title, with its filters beside that, in pages. */
export function ListSection<Row>({
  section,
  title,
  note,
  isNoted,
  filters,
  query,
  isEmpty = query.data?.length === 0,
  rows,
  listed,
  pages,
  pageSize = ROWS_PER_PAGE,
  above,
  empty,
  className,
  ...table
}: {
  section: SectionState;
  title: string;
  /** Short facts of what is listed, once it is there. */
  note: ReactNode;
  /** They are known before the list is. */
  isNoted?: boolean;
  filters: ReactNode;
  query: { data: readonly unknown[] | undefined; error: unknown; refetch: () => unknown };
  /** There is nothing at all, whatever the filters. */
  isEmpty?: boolean;
  /** Those that the filters leave. */
  rows: readonly Row[];
  /** The filters and the period: with others the list begins anew. */
  listed?: unknown;
  /** Where the server turns the pages; `rows` are then those of one. */
  pages?: ComponentProps<typeof Pager>;
  pageSize?: number;
  /** Between the title and the list, while there is any. */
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
  const { rows: shown, ...turned } = usePages(rows, pageSize, listed);
  const { data, error } = query;
  // Without its pictogram.
  const name = title.replace(/^[^A-Z]+/, '');
  return (
    <Fold
      title={title}
      note={!data && error ? <span className="text-danger">not loaded</span> : (data || isNoted) && note}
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

/** The filters of a section, in the height of its title. */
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

export function SectionChoice<Value extends string>({
  label,
  all,
  options,
  value,
  onChange,
}: {
  label: string;
  /** The first option: nothing is left out. */
  all: string;
  options: readonly Option<Value>[];
  value: Value | '';
  onChange: (value: Value | '') => void;
}) {
  // What is chosen filters also where another period doesn't offer it.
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

/** What most rows end with. */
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

/** The phone shows only what there is. */
export const NothingThere = () => <span className="phone:hidden">—</span>;
