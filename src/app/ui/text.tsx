import { CircleAlert } from 'lucide-react';
import { type ComponentProps, createElement, type ReactNode } from 'react';
import { cx, look } from './classes.ts';

/** A text whose emoji ("🖨 Print Receipt") are drawn as outlines in the colour of the text. */
export function EmojiText({ children }: { children: string }) {
  // Keep the U+FE0F of "⚠️" outside of the span: next to its sign it asks the browser for the coloured emoji.
  const parts = children.split(/(\p{Extended_Pictographic})/u);
  const drawn = parts.map((part, at) => (at % 2 ? createElement('span', { className: 'glyph' }, part) : part));
  // React can't change or remove a bare text that the browser has translated. So the text is always in an element, and
  // that is replaced if it has more than one part.
  return createElement('span', { key: parts.length > 1 ? children : undefined }, ...drawn);
}

/** "31 orders · +₱30.00 fees": a text that breaks between its facts, not within them. */
export function Facts({ children }: { children: string }) {
  const facts = children.split(' · ');
  return facts.map((fact, at) => (
    <span key={fact}>
      <span className="inline-block">
        <EmojiText>{at < facts.length - 1 ? `${fact}\u00A0·` : fact}</EmojiText>
      </span>{' '}
    </span>
  ));
}

export function ErrorLine({ id, className, children }: { id?: string; className?: string; children: ReactNode }) {
  return (
    <p id={id} role="alert" className={cx(look.error, className)}>
      <CircleAlert className="mt-0.5 size-4 shrink-0" aria-hidden="true" />
      <span className="min-w-0 whitespace-pre-line wrap-anywhere">{children}</span>
    </p>
  );
}

const notices = {
  Neutral: 'bg-surface-2 text-ink-2',
  Amber: 'bg-amber-soft text-amber',
  Danger: 'bg-danger-soft text-danger',
  Good: 'bg-good-soft text-good',
  Info: 'bg-info-soft text-info',
};

/** A message that stays on the page as long as its reason exists. */
export function Notice({
  tone = 'Neutral',
  className,
  children,
  ...rest
}: ComponentProps<'div'> & { tone?: keyof typeof notices }) {
  return (
    <div className={cx(look.notice, notices[tone], className)} {...rest}>
      {typeof children === 'string' ? <EmojiText>{children}</EmojiText> : children}
    </div>
  );
}
