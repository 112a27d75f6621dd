import { useLayoutEffect, useRef } from 'react';

/** So much is seen of what follows the chosen part. */
const FOLLOWING_PX = 72;

/** For a row that may be wider than its place: it begins with the `chosen` part in view. */
export function useChosenInView(chosen: string) {
  const row = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another one is chosen, or reads otherwise
  useLayoutEffect(() => {
    const part = row.current?.querySelector<HTMLElement>(
      '[aria-pressed="true"], [aria-selected="true"], [aria-current="page"]',
    );
    if (!row.current || !part) return;
    const end = part.getBoundingClientRect().right + FOLLOWING_PX;
    row.current.scrollLeft += Math.max(0, end - row.current.getBoundingClientRect().right);
  }, [chosen]);
  return row;
}
