import type { LucideIcon } from 'lucide-react';
import { cx, look, type Tone } from '../ui/index.ts';

/** A status in the top bar, such as the connection or the sync. `onClick` opens the details. */
export function StatusPill({
  label,
  figure,
  title,
  tone,
  icon: Icon,
  turning,
  iconOnPhone = true,
  onClick,
}: {
  label: string;
  /** A number that stays visible if there is no room for the label. */
  figure?: string;
  title: string;
  tone: Tone;
  icon: LucideIcon;
  turning?: boolean;
  /** Shows the icon on the phone. `only` hides the label there. */
  iconOnPhone?: boolean | 'only';
  onClick?: () => void;
}) {
  const className = cx(
    'inline-flex h-6 min-w-0 items-center gap-1.5 rounded-full px-2 text-xs font-semibold',
    look[`tone${tone}`],
  );
  const content = (
    <>
      <Icon
        className={cx('size-3.5 shrink-0', turning && 'animate-spin', !iconOnPhone && 'phone:hidden')}
        aria-hidden="true"
      />
      <span className={cx('truncate', iconOnPhone === 'only' && 'phone:sr-only')}>{label}</span>
      {figure && <span className="money">{figure}</span>}
    </>
  );
  if (!onClick) {
    return (
      <span role="status" title={title} className={className}>
        {content}
      </span>
    );
  }
  return (
    <button
      type="button"
      title={title}
      className={cx(
        className,
        'phone:h-10',
        iconOnPhone === 'only' && 'phone:w-10 phone:shrink-0 phone:justify-center',
      )}
      onClick={onClick}
    >
      {content}
    </button>
  );
}
