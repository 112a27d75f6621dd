import { ChevronDown } from 'lucide-react';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { nameInitials } from '../../domain/people.ts';
import { Amount } from './amount.tsx';
import { cx, look } from './classes.ts';
import { EmojiText, Facts } from './text.tsx';

export type Tone = 'Neutral' | 'Accent' | 'Good' | 'Amber' | 'Danger' | 'Info' | 'Violet';

/** A small label with one word or number. Its colour repeats the meaning of the text. */
export function Badge({ tone = 'Neutral', className, ...rest }: ComponentProps<'span'> & { tone?: Tone }) {
  return <span className={cx(look.badge, look[`tone${tone}`], className)} {...rest} />;
}

export function Avatar({ name, tone = 'Neutral', className }: { name: string; tone?: Tone; className?: string }) {
  return (
    <span aria-hidden="true" className={cx(look.avatar, look[`tone${tone}`], className)}>
      {/* There is only room for three. */}
      {[...nameInitials(name)].slice(0, 3)}
    </span>
  );
}

/** A bar for a share from 0 to 1. Write the figure beside it. */
export function Bar({
  share,
  tone = 'bg-accent-strong',
  className,
}: {
  share: number;
  tone?: string;
  className?: string;
}) {
  const width = share > 0 ? `${Math.max(2, Math.min(100, share * 100))}%` : 0;
  return (
    <span aria-hidden="true" className={cx(look.bar, className)}>
      <span className={cx('block h-full rounded-full', tone)} style={{ width }} />
    </span>
  );
}

export type Figure = [label: string, amount: string, note?: string, tone?: string];

/**
 * Figures side by side in one frame. With `result` the last one stands out. Use `page` outside of cards and dialogs.
 * Write "—" for a figure that could not be loaded.
 *
 *     <Figures page loading={!sales} figures={[['Total Sales', formatMoney(total), '132 orders']]} />
 */
export function Figures({
  figures,
  result,
  page,
  loading,
  scrolls,
  className,
}: {
  figures: Figure[];
  result?: boolean;
  page?: boolean;
  /** Shows placeholders of the same size. */
  loading?: boolean;
  /**
   * For a row that may be too wide: its name for screen readers. The row can then have the focus, and the arrow keys
   * scroll it.
   */
  scrolls?: string | false;
  className?: string;
}) {
  const scrolling = scrolls && { role: 'group', 'aria-label': scrolls, tabIndex: 0 };
  const shape = loading && cx(look.skeleton, 'w-fit text-transparent! select-none');
  return (
    <div aria-busy={loading} {...scrolling} className={cx(look.figures, page && look.figuresPage, className)}>
      {figures.map(([label, amount, note, tone], at) => (
        <div key={label} className={cx(look.figure, result && at === figures.length - 1 && 'bg-surface-2!')}>
          <div className={look.figureLabel}>
            <EmojiText>{label}</EmojiText>
          </div>
          <div aria-hidden={loading} className={cx(look.figureAmount, page && 'text-lg!', tone, shape)}>
            {loading ? amount : <Amount className="text-left!">{amount}</Amount>}
          </div>
          {note && (
            <div aria-hidden={loading} className={cx(look.figureNote, shape)}>
              <Facts>{note}</Facts>
            </div>
          )}
        </div>
      ))}
    </div>
  );
}

/** A card with a title, a short note beside it, and controls at the right. */
export function Card({
  title,
  note,
  beside,
  children,
  className,
  ...rest
}: Omit<ComponentProps<'section'>, 'title'> & { title: string; note?: ReactNode; beside?: ReactNode }) {
  return (
    <section data-card className={cx(look.card, 'min-w-0 overflow-clip', className)} {...rest}>
      <div className={look.cardHead}>
        <div className="mr-auto min-w-0 wide:flex wide:items-baseline wide:gap-3">
          <h2 className={look.cardTitle}>
            <EmojiText>{title}</EmojiText>
          </h2>
          {note && <span className={look.cardNote}>{note}</span>}
        </div>
        {beside && <div className={look.cardBeside}>{beside}</div>}
      </div>
      {children}
    </section>
  );
}

/**
 * A card that can be folded to its title line. Its `filters` stand beside the title, on the phone below it. With
 * `onToggle` the page controls which card is open.
 *
 *     <Fold title="Cash Shortages" note="2 outstanding" filters={<SearchField … />}>…</Fold>
 */
export function Fold({
  title,
  note,
  filters,
  open,
  onToggle,
  className,
  children,
  ...rest
}: Omit<ComponentProps<'section'>, 'title' | 'onToggle'> & {
  title: string;
  note?: ReactNode;
  filters?: ReactNode;
  open?: boolean;
  onToggle?: () => void;
}) {
  const [own, setOwn] = useState(false);
  const [filtersWanted, setFiltersWanted] = useState(false);
  const isOpen = open ?? own;
  return (
    <section data-card className={cx(look.card, 'min-w-0 scroll-mt-3 overflow-clip', className)} {...rest}>
      <div className={cx(look.cardHead, 'relative', !!filters && 'wide:pr-12')}>
        <h2 className="peer contents">
          <button
            type="button"
            aria-expanded={isOpen}
            className={look.foldTitle}
            onClick={({ currentTarget }) => {
              if (!onToggle) return setOwn(!own);
              // Another card above may close and move this one out of view.
              flushSync(onToggle);
              currentTarget.scrollIntoView({ block: 'nearest' });
            }}
          >
            <span className={look.cardTitle}>
              <EmojiText>{title}</EmojiText>
            </span>
            {note && <span className={look.cardNote}>{note}</span>}
          </button>
        </h2>
        {filters && isOpen && (
          <button
            type="button"
            aria-pressed={filtersWanted}
            className={cx(look.chip, 'relative wide:hidden')}
            onClick={() => setFiltersWanted(!filtersWanted)}
          >
            <EmojiText>⚙ Filters</EmojiText>
          </button>
        )}
        {filters && (
          <div
            className={cx(
              look.cardBeside,
              'relative phone:order-1 phone:w-full',
              !(isOpen && filtersWanted) && 'phone:hidden',
            )}
          >
            {filters}
          </div>
        )}
        <ChevronDown
          aria-hidden="true"
          className={cx(
            look.opensArrow,
            isOpen && 'rotate-180',
            // Keep the arrow beside the title, even if the filters wrap to further lines.
            !!filters && 'pointer-events-none wide:absolute wide:top-4 wide:right-4',
          )}
        />
      </div>
      {isOpen && children}
    </section>
  );
}

/**
 * The head of a page: its title, a line below it, and its actions.
 *
 *     <PageHead title="Admin Dashboard" note="All branches · Today"><Button>🖨 Print Report</Button></PageHead>
 */
export function PageHead({
  title,
  mark,
  note,
  children,
  className,
}: {
  title: string;
  /** A `Badge` or a count beside the title. */
  mark?: ReactNode;
  note?: ReactNode;
  children?: ReactNode;
  className?: string;
}) {
  return (
    <header className={cx(look.pageHead, 'wide:justify-end', className)}>
      <div className="mr-auto min-w-0">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          <h1 className={look.pageTitle}>
            <EmojiText>{title}</EmojiText>
          </h1>
          {mark}
        </div>
        {note && <p className="text-sm text-ink-2">{note}</p>}
      </div>
      {children}
    </header>
  );
}
