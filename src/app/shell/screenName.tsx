import { useEffect } from 'react';
import { focusOn, screenHeading } from '../ui/index.ts';

/**
 * Sets the title of the window, and a hidden heading for screen readers, which go on reading there after a choice in
 * the menu. Only screens without a visible heading need the hidden one.
 */
export function ScreenName({ label }: { label?: string }) {
  useEffect(() => {
    const heading = screenHeading();
    const name = label ?? heading?.textContent;
    if (name) document.title = `${name} – Orvek POS`;
    if (heading && document.activeElement?.closest('header')) focusOn(heading);
    return () => {
      document.title = 'Orvek POS';
    };
  }, [label]);
  return label && <h1 className="sr-only not-focus:in-[main:has(>div_h1)]:hidden">{label}</h1>;
}
