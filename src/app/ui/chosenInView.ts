import { useLayoutEffect, useRef } from 'react';

/** So much is seen of what stands beside the chosen part. */
const BESIDE_PX = 72;

/** For a row that may be wider than its place: it begins with the `chosen` part in view. */
export function useChosenInView(chosen: string) {
  const row = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another one is chosen, or reads otherwise
  useLayoutEffect(() => {
    const part = row.current?.querySelector<HTMLElement>(
      '[aria-pressed="true"], [aria-selected="true"], [aria-current="page"]',
    );
    if (!row.current || !part) return;
    const { left, right } = part.getBoundingClientRect();
    const place = row.current.getBoundingClientRect();
    const before = Math.min(0, left - BESIDE_PX - place.left);
    const after = Math.max(0, right + BESIDE_PX - place.right);
    row.current.scrollLeft += before || after;
  }, [chosen]);
  return row;
}
