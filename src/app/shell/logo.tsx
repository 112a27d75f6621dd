import { cx } from '../ui/index.ts';

/** The logo in the colours of the theme. If you need a picture, use /orvek-logo.png. */
export function Logo({ large }: { large?: boolean }) {
  return (
    <span
      role="img"
      aria-label="Orvek POS"
      className={cx('inline-flex items-center gap-2 font-semibold tracking-tight', large ? 'text-2xl' : 'text-lg')}
    >
      <svg viewBox="0 0 32 32" className={cx('shrink-0', large ? 'size-9' : 'size-7')} aria-hidden="true">
        <rect width="32" height="32" rx="8" className="fill-accent" />
        <path
          d="M16 8.5a7.5 7.5 0 1 0 7.5 7.5"
          className="stroke-on-accent"
          fill="none"
          strokeWidth="3.5"
          strokeLinecap="round"
        />
        <circle cx="21.5" cy="10.5" r="2.25" className="fill-on-accent" />
      </svg>
      <span className={cx(!large && 'phone:hidden')}>Orvek</span>
    </span>
  );
}
