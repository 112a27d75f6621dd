import { useState } from 'react';
import { Button } from './button.tsx';

/** The rows of the chosen page. `resetKey` is the search or period: when it changes, the first page is shown again. */
export function usePages<Row>(rows: readonly Row[], size: number, resetKey: unknown) {
  const [chosen, onPage] = useChosenPage(resetKey);
  const pager = { ...pageOf(chosen, rows.length, size), onPage };
  return { ...pager, rows: rows.slice((pager.page - 1) * size, pager.page * size) };
}

/** The chosen page of a list. If the list has fewer pages by now, `pageOf` returns the last one. */
export function useChosenPage(resetKey: unknown): [page: number, onPage: (page: number) => void] {
  const list = JSON.stringify(resetKey);
  const [chosen, setChosen] = useState({ list, page: 1 });
  // Forget the page that was chosen in the old list, so that the old list also starts with its first page when it is
  // shown again.
  if (chosen.list !== list) setChosen({ list, page: 1 });
  return [chosen.list === list ? chosen.page : 1, (page) => setChosen({ list, page })];
}

export function pageOf(chosen: number, rows: number, size: number): { page: number; count: number } {
  const count = Math.max(1, Math.ceil(rows / size));
  return { page: Math.min(chosen, count), count };
}

/**
 * Buttons to turn the pages of a list. Hidden if there is only one page.
 *
 *     const pages = usePages(expenses, 25, { search, days });
 *     <Table rows={pages.rows} … /> <Pager {...pages} />
 */
export function Pager({ page, count, onPage }: { page: number; count: number; onPage: (page: number) => void }) {
  if (count === 1) return null;
  const turn = (sign: string, label: string, to: number) => (
    <Button
      kind="quiet"
      size="small"
      className="w-9 phone:w-11"
      title={label}
      aria-label={label}
      disabled={to < 1 || to > count || to === page}
      onClick={() => onPage(to)}
    >
      {sign}
    </Button>
  );
  return (
    <nav aria-label="Pages" className="flex items-center justify-end gap-1 px-3 py-1.5 text-sm text-ink-2">
      <span className="money mr-auto pl-1">{`Page ${page} of ${count}`}</span>
      {turn('«', 'First page', 1)}
      {turn('‹', 'Previous page', page - 1)}
      {turn('›', 'Next page', page + 1)}
      {turn('»', 'Last page', count)}
    </nav>
  );
}
