import { formatDateTime, shopFormat } from '../../domain/dates.ts';
import type { ReportTable } from '../../domain/reports/reportTable.ts';
import { listDocument } from './list.ts';

/** A custom report on A4, with all its rows. */
export function reportTableA4({
  table: { header, rows, footer },
  storeName,
  title,
  note,
  days,
  scope,
}: {
  table: ReportTable;
  storeName: string;
  title: string;
  note?: string;
  days: { from: string; to: string };
  scope: string;
}): string {
  return listDocument<ReportTable['rows'][number]>({
    shop: storeName,
    title,
    facts: [
      `${end(days.from)} → ${end(days.to)} · ${scope}`,
      ...(note ? [note] : []),
      `printed ${printedAt.format(new Date())}`,
    ],
    rows,
    columns: header.map(({ label, num, money }, at) => {
      // Make the format once, because a report may have a hundred thousand rows.
      const figures = new Intl.NumberFormat('en-PH', {
        minimumFractionDigits: money ? 2 : 0,
        maximumFractionDigits: 2,
      });
      const written = (cell: string | number | undefined) => (typeof cell === 'number' ? figures.format(cell) : cell);
      return { name: label, number: num, cell: (row) => written(row[at]) ?? '', total: written(footer?.[at]) };
    }),
  });
}

const printedAt = shopFormat('en-PH', {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
  second: 'numeric',
});

/** Formats the start or the end of the period: a day stays as it is, an instant becomes date and time. */
const end = (time: string) => (time.includes('T') ? formatDateTime(time) : time);
