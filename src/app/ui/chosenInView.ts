import { useLayoutEffect, useRef } from 'react';

/** How much of the neighbours of the chosen part stays visible. */
const BESIDE_PX = 72;

/** Scrolls a row that may be too wide, so that its `chosen` part is in view. Returns the ref for the row. */
export function useChosenInView(chosen: string) {
  const row = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it has to scroll again when another part is chosen or its text changes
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
