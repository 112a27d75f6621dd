import { useState } from 'react';
import { Button } from './button.tsx';

/** The rows of one page. Those of another search or period, which `of` names, begin with their first page. */
export function usePages<Row>(rows: readonly Row[], size: number, of: unknown) {
  const list = JSON.stringify(of);
  const [chosen, setChosen] = useState({ list, page: 1 });
  const count = Math.max(1, Math.ceil(rows.length / size));
  const page = chosen.list === list ? Math.min(chosen.page, count) : 1;
  return {
    page,
    count,
    rows: rows.slice((page - 1) * size, page * size),
    onPage: (page: number) => setChosen({ list, page }),
  };
}

/**
 * Turns the pages of a list, once it has several:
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
