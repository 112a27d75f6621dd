import { useEffect, useRef } from 'react';

/**
 * Tells which screen has opened: by the window's title, and by a heading, from where reading goes on after a choice in
 * the menu. Only screens without a heading of their own need this one.
 */
export function ScreenName({ label }: { label?: string }) {
  const own = useRef<HTMLHeadingElement>(null);
  useEffect(() => {
    if (!label) return;
    document.title = `${label} – Orvek POS`;
    return () => {
      document.title = 'Orvek POS';
    };
  }, [label]);
  useEffect(() => {
    const headings = own.current?.closest('main')?.querySelectorAll('h1');
    const heading = headings && [...headings].at(-1);
    if (!heading || !document.activeElement?.closest('header')) return;
    heading.tabIndex = -1;
    heading.focus({ preventScroll: true });
  }, []);
  return (
    label && (
      <h1 ref={own} className="sr-only not-focus:in-[main:has(>div_h1)]:hidden">
        {label}
      </h1>
    )
  );
}
