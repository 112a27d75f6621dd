/*
 * Lets a user choose a dataset, a grouping, a staff scope and columns, previews the resulting
 * table, and exports or prints it. `Builder` holds the choices and passes them to `useReport`,
 * which returns a `ReportTable` whether the server or the page did the grouping. Column choices
 * are applied afterwards by `arranged`, for the preview as well as for the output, so ticking a
 * column reads nothing from the server. The preview of sales may hold only part of the rows, so
 * export and print go through `readWhole`, which reads the rest when needed.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useState } from 'react';
import type { Days } from '../../../domain/period.ts';
import {
  buildReportTable,
  chooseColumns,
  REPORT_DATASETS,
  type ReportDataset,
  type ReportRows,
  type ReportTable,
  reportCellText,
  reportCsv,
  reportFileName,
  reportTitle,
} from '../../../domain/reports/reportTable.ts';
import { reportTableA4 } from '../../print/reportTable.ts';
import { ApiError, get, query } from '../../shell/api.ts';
import { useAuth } from '../../shell/auth.ts';
import {
  Button,
  Checkbox,
  cx,
  Empty,
  ErrorLine,
  Field,
  Fold,
  Loaded,
  look,
  PlainTable,
  Select,
  saveFile,
  Td,
  Th,
  useAct,
} from '../../ui/index.ts';
import { hasDays, keepShownData } from '../api.ts';
import { printReport } from '../printReport.ts';

interface ReportScope {
  /** The first and the last day of the report, or the start of the open shift and the current time. */
  days: Days;
  /**
   * The `id` limits a report to the user's own records, and the `name` is printed as the scope of
   * such a report.
   */
  user: { id: number; name: string };
  storeName: string;
}

/** Lets users build a table of a period: they choose its dataset, how it is grouped, and its columns. */
export function CustomReportBuilder({ seesAll, ...scope }: ReportScope & { seesAll: boolean }) {
  return (
    <Fold title="🛠 Custom Report Builder" note="build your own report · export CSV · print A4">
      <Builder {...scope} seesAll={seesAll} />
    </Fold>
  );
}

/**
 * `Object.entries` types its keys as plain strings, hence the cast. The order of `REPORT_DATASETS`
 * is also the order of the dropdown.
 */
const datasets = Object.entries(REPORT_DATASETS).map(([value, { label }]) => ({
  value: value as ReportDataset,
  label,
}));
/**
 * The keys of the columns that start out ticked, by dataset. The `flatMap` filters and maps in one
 * step: an unchosen column adds an empty list and so disappears.
 */
const chosenAtFirst = Object.fromEntries(
  Object.entries(REPORT_DATASETS).map(([name, { columns }]) => [
    name,
    columns.flatMap(({ key, isChosen }) => (isChosen ? [key] : [])),
  ]),
) as Record<ReportDataset, string[]>;

/**
 * Used in three places that must agree: the limit sent to the server for sales, the number of rows
 * drawn, and the count above which the "Showing first" line appears.
 */
const PREVIEWED = 100;

function Builder({ days, user, storeName, seesAll }: ReportScope & { seesAll: boolean }) {
  const { may } = useAuth();
  const [dataset, setDataset] = useState<ReportDataset>('sales');
  const [group, setGroup] = useState('none');
  // Only the starting choice. What is really asked for is decided by `cashierId` below, which also
  // checks `mayChoose`.
  const [staff, setStaff] = useState<'all' | 'me'>(seesAll ? 'all' : 'me');
  // Kept for all datasets at once, so switching to another dataset and back restores the ticks.
  const [chosen, setChosen] = useState(chosenAtFirst);
  // Only admins get everybody's remittances here.
  const mayChoose = dataset === 'remittances' ? may('runTheStore') : seesAll;
  // Undefined asks for all staff. Without the right to choose, the user's own id is used whatever
  // `staff` says. For example, someone with `seesAll` but without `runTheStore` may have "all"
  // selected: sales cover everybody, remittances only that user, and going back to sales covers
  // everybody again.
  const cashierId = mayChoose && staff === 'all' ? undefined : user.id;
  const chosenReport = { dataset, group, days, cashierId };
  const report = useReport(chosenReport);
  // A 403 is an answer and not a failure: it gets its own explanation in place of the load error,
  // and its own reason on the buttons.
  const isHidden = report.error instanceof ApiError && report.error.status === 403;
  // Columns can be chosen only for ungrouped tables; a grouped table is passed through with the
  // columns it came with.
  const arranged = (table: ReportTable) => (group === 'none' ? chooseColumns(dataset, table, chosen[dataset]) : table);
  const { columns, groups, none, note } = REPORT_DATASETS[dataset];
  // The reason why there is nothing to export, or `false` if there is something. An empty period
  // is named before a lack of columns, because ticking a column wouldn't help there.
  const nothing = report.data
    ? (report.data.count === 0 && 'There is nothing to export in this period.') ||
      (group === 'none' && chosen[dataset].length === 0 && 'Choose a column first.')
    : isHidden
      ? 'Only managers see this report.'
      : 'The report has not loaded yet';
  // One for each button, so that exporting doesn't show the print button as busy.
  const [file, paper] = [useAct(), useAct()];
  // Both actions share one error line; if both have failed, the export's error is the one shown.
  const refusal = file.error || paper.error;
  /** The table with all its rows, not only those of the preview. */
  const readWhole = async () => {
    // The `!` relies on the buttons: `nothing` holds a reason for as long as there is no data.
    const table = report.data!;
    // Fewer rows than `count` means that the preview was cut, say 100 of 2,500 sales. Only sales
    // are read with a limit, so `readSales` is the right reader here; called without `most`, it
    // asks for no limit.
    return arranged(table.rows.length < table.count ? await readSales(chosenReport) : table);
  };
  const title = reportTitle(dataset, group);

  return (
    <>
      <div className="flex flex-wrap items-end gap-3 border-t border-line px-4 py-3 phone:grid phone:grid-cols-[11fr_12fr] phone:px-3">
        <Field label="Dataset">
          <Select
            className="w-48 phone:w-full"
            options={datasets}
            value={dataset}
            onChange={(next) => {
              setDataset(next);
              // Each dataset has its own groups, so the old one may not exist in the new dataset.
              setGroup('none');
            }}
          />
        </Field>
        <Field label="Group By">
          <Select
            className="w-48 phone:w-full"
            options={[{ value: 'none', label: none }, ...groups.map(({ value, label }) => ({ value, label }))]}
            value={group}
            onChange={setGroup}
          />
        </Field>
        {mayChoose && (
          <Field label="Staff Scope">
            <Select
              className="w-48 phone:w-full"
              options={[
                { value: 'all', label: 'All staff' },
                { value: 'me', label: 'Only me' },
              ]}
              value={staff}
              onChange={setStaff}
            />
          </Field>
        )}
        <div className="ml-auto flex gap-2 phone:col-span-2 phone:ml-0 phone:*:flex-1">
          <Button
            obstacle={nothing}
            busy={file.isBusy && 'Exporting…'}
            onClick={() =>
              file.act(async () => saveFile(reportFileName(dataset, group, days), reportCsv(await readWhole())))
            }
          >
            ⬇ Export CSV
          </Button>
          <Button
            obstacle={nothing}
            busy={paper.isBusy && 'Printing…'}
            onClick={() =>
              paper.act(async () => {
                // Follows `cashierId` and not `staff`, so the paper names the scope that was
                // really read.
                const scope = cashierId ? user.name : 'All staff';
                printReport(reportTableA4({ table: await readWhole(), storeName, title, note, days, scope }));
              })
            }
          >
            🖨 Print A4
          </Button>
        </div>
      </div>
      {group === 'none' && (
        <fieldset className="flex flex-wrap items-center gap-x-4 border-t border-line px-4 py-1.5 text-sm phone:px-3">
          <legend className="contents">
            <span className="font-medium text-ink-2 phone:w-full phone:pt-1">Columns:</span>
          </legend>
          {columns.map(({ key, label }) => {
            // Unticking the last column is allowed. The list is then empty, the preview says so,
            // and the buttons ask for a column.
            const isChosen = chosen[dataset].includes(key);
            return (
              <Checkbox
                key={key}
                className={cx('h-8 phone:h-11', !isChosen && 'text-ink-3')}
                checked={isChosen}
                onChange={(tick) =>
                  setChosen({
                    ...chosen,
                    [dataset]: tick ? [...chosen[dataset], key] : chosen[dataset].filter((other) => other !== key),
                  })
                }
              >
                {label}
              </Checkbox>
            );
          })}
        </fieldset>
      )}
      {refusal && <ErrorLine className="px-4 pb-3 phone:px-3">{refusal}</ErrorLine>}
      {isHidden ? (
        <Empty title="Only managers see this report" className="border-t border-line">
          Ask a manager for it, or choose another dataset.
        </Empty>
      ) : (
        <Loaded query={report} failed={`Couldn't load ${title}`}>
          {(table) => <Preview table={arranged(table)} note={note} />}
        </Loaded>
      )}
    </>
  );
}

function Preview({ table: { header, rows, footer, count }, note }: { table: ReportTable; note?: string }) {
  // An empty period is checked first, so it is reported even when no column is chosen either. The
  // result is `false` when there is a table to draw.
  const none = rows.length === 0 ? 'No data for this period' : header.length === 0 && 'No column is chosen';
  if (none) return <Empty title={none} className="border-t border-line" />;
  // Draws body rows and the footer alike, going by the header, so each value gets its column's
  // format. A row shorter than the header gets empty cells at its end.
  const cells = (row: ReportTable['rows'][number], className?: string) =>
    header.map((column, at) => (
      <Td key={column.label} number={column.num} className={className}>
        {reportCellText(row[at] ?? '', column)}
      </Td>
    ));
  return (
    <>
      <div className="max-h-80 overflow-auto border-t border-line">
        <PlainTable>
          <thead>
            <tr>
              {header.map(({ label, num }) => (
                <Th key={label} number={num}>
                  {label}
                </Th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.slice(0, PREVIEWED).map((row, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a row has no key of its own
              <tr key={at} className={look.tableRow}>
                {cells(row)}
              </tr>
            ))}
          </tbody>
          {footer && (
            <tfoot className="sticky bottom-0 z-10">
              <tr>{cells(footer, 'h-10! border-t border-b-0! border-line-strong bg-surface-2 font-semibold')}</tr>
            </tfoot>
          )}
        </PlainTable>
      </div>
      {note && (
        <p className="border-t border-line px-4 py-2.5 text-xs text-ink-3 first-letter:uppercase phone:px-3">{note}</p>
      )}
      {count > PREVIEWED && (
        <p className="border-t border-line px-4 py-2.5 text-xs text-ink-3 phone:px-3">
          Showing first {PREVIEWED} of {count} rows — Export CSV to get all of them.
        </p>
      )}
    </>
  );
}

interface ChosenReport {
  dataset: ReportDataset;
  group: string;
  days: Days;
  /** Undefined means all staff. */
  cashierId?: number;
}

/**
 * Loads the report for the preview. The server groups sales, because there may be a hundred thousand of them. The page
 * groups the other datasets.
 */
function useReport(report: ChosenReport) {
  // The caller builds a new `report` object in each render, so its parts are taken out and used
  // separately as key and dependencies.
  const { dataset, group, days, cashierId } = report;
  const isOfSales = dataset === 'sales';
  // The group is part of the key for sales only, where a new grouping needs a new answer from the
  // server. For other datasets that part is `false`, so regrouping reuses the rows already read,
  // and `select` builds the table again. An array means raw rows that still need grouping;
  // anything else is a finished table. `useCallback` matters because React Query runs `select`
  // again whenever the function changes, which would otherwise be in each render.
  return useQuery({
    ...keepShownData(['report-rows', dataset, days, cashierId, isOfSales && group]),
    queryFn: () => (isOfSales ? readSales(report, PREVIEWED) : readRows(report)),
    select: useCallback(
      (read: ReportTable | ReportRows[ReportDataset][]) =>
        Array.isArray(read) ? buildReportTable(dataset, group, read) : read,
      [dataset, group],
    ),
  });
}

/** Reads the sales table. `most` limits single sales, not groups. */
async function readSales({ group, days, cashierId }: ChosenReport, most?: number): Promise<ReportTable> {
  // Without days nothing is requested; the result is an empty table of the same shape, so callers
  // need no special case.
  if (!hasDays(days)) return buildReportTable('sales', group, []);
  return get<ReportTable>(`/api/dashboard/sales-report${query({ ...days, cashierId, group, most })}`);
}

/**
 * Has no entry for sales, which `readSales` reads. The check for 'sales' in `readRows` therefore
 * also lets `sources[dataset]` pass the type check.
 */
const sources = {
  products: '/api/dashboard/product-sales',
  expenses: '/api/cash-funds/expenses',
  remittances: '/api/remittance',
};

async function readRows({ dataset, days, cashierId }: ChosenReport): Promise<ReportRows[ReportDataset][]> {
  if (!hasDays(days) || dataset === 'sales') return [];
  // Remittances are requested by days alone and narrowed down below; for products and expenses the
  // cashier goes along in the request.
  const filter = dataset === 'remittances' ? days : { ...days, cashierId };
  const rows = await get<ReportRows[typeof dataset][]>(`${sources[dataset]}${query(filter)}`);
  // Admins get the remittances of all cashiers. They are filtered here, because an admin's own report also has those
  // without a cashier.
  const isTheirs = (row: (typeof rows)[number]) =>
    !cashierId || !('txnNumber' in row) || row.cashierId === null || row.cashierId === cashierId;
  // With `cashierId` 7, remittances of cashier 7 and those with a null cashier stay, and those of
  // cashier 9 are dropped. Rows without a `txnNumber` pass unchanged, and so does everything when
  // no cashier is set.
  return rows.filter(isTheirs);
}
