import { CloudOff, type LucideIcon } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button } from './button.tsx';
import { cx, look } from './classes.ts';
import { apiErrorMessage } from './errors.ts';
import { EmojiText, ErrorLine, Notice } from './text.tsx';

/** The part of a `useQuery` result that is needed to show it. */
interface QueryState<Data> {
  data: Data | undefined;
  error: unknown;
  refetch: () => unknown;
  /** Whether older rows are missing, because the phone could not reach the store server. */
  isPartial?: boolean;
}

/**
 * Shows the data of a query, or that it is loading or has failed. Put filters outside, so that they always stay. After
 * a failed refresh the old data stay, too.
 *
 *     <Loaded query={orders} failed="Couldn't load the sales">{(orders) => <Table rows={orders} … />}</Loaded>
 */
export function Loaded<Data>({
  query,
  failed,
  loading = <Loading />,
  children,
}: {
  query: QueryState<Data>;
  /** The title of the failure. */
  failed: string;
  loading?: ReactNode;
  children: (data: Data) => ReactNode;
}) {
  if (query.data !== undefined) {
    return (
      <>
        {query.isPartial && (
          <Notice role="status" tone="Amber" className="in-[[role=tabpanel]]:mb-3 in-data-card:m-3">
            The server can't be reached. Older records may be missing here.
          </Notice>
        )}
        {children(query.data)}
      </>
    );
  }
  return query.error ? <NotLoaded title={failed} error={query.error} again={query.refetch} /> : loading;
}

/**
 * The message that data could not be loaded, with a button to try again. Use `line` for a small part of a page:
 * `<NotLoaded line title="Couldn't load the stock of this branch." error={error} again={refetch} />`
 */
export function NotLoaded({
  title,
  error,
  again,
  line,
  className,
}: {
  title: string;
  error: unknown;
  again: () => unknown;
  line?: boolean;
  className?: string;
}) {
  const [asking, setAsking] = useState(false);
  async function ask() {
    setAsking(true);
    await again();
    setAsking(false);
  }
  const button = (
    <Button
      kind={line ? 'link' : 'plain'}
      className={line ? undefined : 'mt-3'}
      busy={asking && 'Loading…'}
      onClick={ask}
    >
      Try Again
    </Button>
  );
  if (line) {
    return (
      <div className={cx('flex flex-wrap items-center gap-x-3', className)}>
        <ErrorLine>
          {title} {apiErrorMessage(error)}
        </ErrorLine>
        {button}
      </div>
    );
  }
  return (
    <div className={cx(look.empty, look.emptyCard, className)}>
      <CloudOff className={look.emptyIcon} strokeWidth={1.5} aria-hidden="true" />
      <div role="alert">
        <div className={look.emptyTitle}>{title}</div>
        <p className={look.hint}>{apiErrorMessage(error)}</p>
      </div>
      {button}
    </div>
  );
}

/**
 * The message for an empty list, with a hint what to do as children. For data that could not be loaded use `NotLoaded`.
 */
export function Empty({
  icon: Icon,
  title,
  className,
  children,
}: {
  /** An icon, or an emoji as text. */
  icon?: LucideIcon | string;
  title: string;
  className?: string;
  children?: ReactNode;
}) {
  return (
    <div className={cx(look.empty, look.emptyCard, className)}>
      {typeof Icon === 'string' ? (
        <span className="mb-2 text-2xl">
          <EmojiText>{Icon}</EmojiText>
        </span>
      ) : (
        Icon && <Icon className={look.emptyIcon} strokeWidth={1.5} aria-hidden="true" />
      )}
      <div className={look.emptyTitle}>
        <EmojiText>{title}</EmojiText>
      </div>
      {children && <div className={look.hint}>{children}</div>}
    </div>
  );
}

/**
 * A placeholder for a list that is loading. It appears after 300 ms. With `page` it fills the window, so that the parts
 * below do not jump.
 */
export function Loading({ rows = 6, page, className }: { rows?: number; page?: boolean; className?: string }) {
  return (
    <div role="status" className={cx('late space-y-3 p-4', page && 'min-h-dvh', className)}>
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
