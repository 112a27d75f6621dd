import type { ComponentProps, ReactNode } from 'react';
import { nameInitials } from '../../domain/people.ts';
import { cx, look } from './classes.ts';
import { Facts, Text } from './text.tsx';

export type Tone = 'Neutral' | 'Accent' | 'Good' | 'Amber' | 'Danger' | 'Info' | 'Violet';

/** One word or number; the colour repeats what it says. */
export function Badge({ tone = 'Neutral', className, ...rest }: ComponentProps<'span'> & { tone?: Tone }) {
  return <span className={cx(look.badge, look[`tone${tone}`], className)} {...rest} />;
}

export function Avatar({ name, tone = 'Neutral', className }: { name: string; tone?: Tone; className?: string }) {
  return (
    <span aria-hidden="true" className={cx(look.avatar, look[`tone${tone}`], className)}>
      {nameInitials(name)}
    </span>
  );
}

/** A share drawn as a bar, 0 to 1; the figure it stands for is written beside it. */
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

/** Figures side by side; with `result` the last one, the outcome, stands out. With `page` they head a page. */
export function Figures({
  figures,
  result,
  page,
  className,
}: {
  figures: Figure[];
  result?: boolean;
  page?: boolean;
  className?: string;
}) {
  return (
    <div className={cx(look.figures, page && look.figuresPage, className)}>
      {figures.map(([label, amount, note, tone], at) => (
        <div key={label} className={cx(look.figure, result && at === figures.length - 1 && 'bg-surface-2!')}>
          <div className={look.figureLabel}>
            <Text>{label}</Text>
          </div>
          <div className={cx(look.figureAmount, page && 'text-lg!', tone)}>{amount}</div>
          {note && (
            <div className={look.figureNote}>
              <Facts>{note}</Facts>
            </div>
          )}
        </div>
      ))}
    </div>
  );
}

/** A card with its title line: what it is, a short fact beside it, its controls at the right. */
export function Card({
  title,
  note,
  beside,
  children,
  className,
  ...rest
}: Omit<ComponentProps<'section'>, 'title'> & { title: string; note?: ReactNode; beside?: ReactNode }) {
  return (
    <section className={cx(look.card, 'min-w-0 overflow-hidden', className)} {...rest}>
      <div className={look.cardHead}>
        <div className="mr-auto min-w-0 wide:flex wide:items-baseline wide:gap-3">
          <h2 className={look.cardTitle}>
            <Text>{title}</Text>
          </h2>
          {note && <span className={look.cardNote}>{note}</span>}
        </div>
        {beside && <div className={look.cardBeside}>{beside}</div>}
      </div>
      {children}
    </section>
  );
}

/** The title of a page, its actions at the right, the main one last. */
export function PageHead({ title, children, className }: { title: string; children?: ReactNode; className?: string }) {
  return (
    <header className={cx(look.pageHead, className)}>
      <h1 className={look.pageTitle}>
        <Text>{title}</Text>
      </h1>
      {children}
    </header>
  );
}
