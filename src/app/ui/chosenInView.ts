import { useLayoutEffect, useRef } from 'react';

/** For a row that may be wider than its place: it begins with the `chosen` part in view. */
export function useChosenInView(chosen: string) {
  const row = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another one is chosen, or reads otherwise
  useLayoutEffect(() => {
    const part = row.current?.querySelector<HTMLElement>(
      '[aria-pressed="true"], [aria-selected="true"], [aria-current="page"]',
    );
    if (!row.current || !part) return;
    const beyond = part.getBoundingClientRect().right - row.current.getBoundingClientRect().right;
    if (beyond > 0) row.current.scrollLeft += beyond + 16;
  }, [chosen]);
  return row;
}
