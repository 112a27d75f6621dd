import { useEffect, useRef, useState } from 'react';
import { useCategories } from '../../catalog/api.ts';
import { Chip, cx } from '../../ui/index.ts';

/**
 * The categories in one row, which the mouse wheel scrolls, too. An edge of the row fades if it hides more categories.
 */
export function CategoryChips({ chosen, onChange }: { chosen?: number; onChange: (categoryId?: number) => void }) {
  const { data: categories = [] } = useCategories();
  const row = useRef<HTMLDivElement>(null);
  const more = useMoreBeside(row, categories.length);
  if (categories.length === 0) return null;
  return (
    <div
      ref={row}
      className={cx(
        'scroll-quiet flex shrink-0 gap-1.5 border-b border-line bg-surface px-3 pb-3',
        more.left && 'mask-l-from-[calc(100%-3rem)]',
        more.right && 'mask-r-from-[calc(100%-3rem)]',
      )}
    >
      <Chip pressed={chosen === undefined} onClick={() => onChange()}>
        All
      </Chip>
      {categories.map(({ id, name }) => (
        <Chip key={id} pressed={id === chosen} onClick={() => onChange(id)}>
          {name}
        </Chip>
      ))}
    </div>
  );
}

/** Lets the mouse wheel scroll the row sideways, and returns on which sides the row has hidden chips. */
function useMoreBeside(row: { current: HTMLElement | null }, count: number) {
  const [more, setMore] = useState({ left: false, right: false });
  // biome-ignore lint/correctness/useExhaustiveDependencies: without chips there is no row
  useEffect(() => {
    const element = row.current;
    if (!element) return;
    const look = () => {
      const { scrollLeft, scrollWidth, clientWidth } = element;
      const left = scrollLeft > 1;
      const right = scrollLeft + clientWidth < scrollWidth - 1;
      setMore((before) => (before.left === left && before.right === right ? before : { left, right }));
    };
    const turn = (event: WheelEvent) => {
      if (event.deltaX || event.ctrlKey || element.scrollWidth <= element.clientWidth) return;
      event.preventDefault();
      element.scrollLeft += event.deltaY;
    };
    const size = new ResizeObserver(look);
    size.observe(element);
    element.addEventListener('scroll', look);
    // React's own wheel listener is passive, so it can't keep the page from scrolling.
    element.addEventListener('wheel', turn, { passive: false });
    return () => {
      size.disconnect();
      element.removeEventListener('scroll', look);
      element.removeEventListener('wheel', turn);
    };
  }, [row, count]);
  return more;
}
