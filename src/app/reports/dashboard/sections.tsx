import { useState } from 'react';
import { flushSync } from 'react-dom';
import { countOf } from '../../../domain/numbers.ts';
import { cx, look, scrollBehavior, useIsMobileApp } from '../../ui/index.ts';
import type { SectionState } from '../listSection.tsx';

type SectionName = 'transactions' | 'expenses' | 'payInOut' | 'remittances' | 'loads' | 'shortages' | 'reports';

/** Keeps which lists of the dashboard are open. On the phone, opening one closes the others. */
export function useSections() {
  const isPhone = useIsMobileApp();
  const [open, setOpen] = useState<readonly SectionName[]>([]);
  return {
    of: (name: SectionName): SectionState => ({
      open: open.includes(name),
      onToggle: () =>
        setOpen(open.includes(name) ? open.filter((each) => each !== name) : [...(isPhone ? [] : open), name]),
    }),
    show: (name: SectionName) => setOpen([name]),
  };
}

/** On the phone, a button at the top that scrolls to the cash shortages, because they are far down the page. */
export function ShortageBanner({ count, onReview }: { count: number; onReview: () => void }) {
  const isPhone = useIsMobileApp();
  if (!isPhone || count === 0) return null;
  return (
    <button
      type="button"
      className={cx(look.notice, 'min-h-12 w-full items-center! bg-danger-soft text-left font-medium text-danger')}
      onClick={() => {
        // Open the section first, because that moves the place to scroll to.
        flushSync(onReview);
        document.querySelector('.dash-cash-shortages')?.scrollIntoView({ behavior: scrollBehavior() });
      }}
    >
      <span className="flex-1">⚠ {countOf(count, 'cash shortage')} outstanding</span>
      Review ›
    </button>
  );
}
