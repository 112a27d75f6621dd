/*
 * Lets somebody pick a month and prints its report for one branch. The month comes from the caller
 * through `chosen` and goes back through `onChoose`, so the dialog holds only a fallback of its
 * own. On saving, `print` turns the month into a range of days, fetches the figures for that
 * range, joins them with the shortages handed in and sends the finished paper to the printer.
 */
import { useState } from 'react';
import { calendarAt, startOfDay } from '../../../domain/dates.ts';
import { isPartial } from '../../../domain/deviceSync.ts';
import { MONTH_NAMES, monthDays } from '../../../domain/period.ts';
import { type ClosingReport, closingDay } from '../../../domain/register/closingReport.ts';
import { summarizeRemittances } from '../../../domain/register/remittance.ts';
import { monthlyReport } from '../../print/monthlyReport.ts';
import type { ReportHead } from '../../print/reportHead.ts';
import { useAuth } from '../../shell/auth.ts';
import { Field, FormDialog, Select } from '../../ui/index.ts';
import { getDashboard, listExpenses, listPeriodRemittances } from '../api.ts';
import { printReport } from '../printReport.ts';

/**
 * The year list has `thisYear - FIRST_YEAR + 1` entries, newest first: in 2026 it reads 2026,
 * 2025, 2024.
 */
const FIRST_YEAR = 2024;

export interface Month {
  year: number;
  /** The month as in a `Date`: 0 is January. */
  month: number;
}

function lastMonth(): Month {
  const { year, month } = calendarAt();
  // In January `month - 1` is -1, so this relies on `startOfDay` rolling over to December of the
  // year before, as `Date` does. `calendarAt` then reads the right year back too.
  return calendarAt(startOfDay(year, month - 1, 1));
}

/** Prints the report of one month, for the branch that is chosen on the dashboard. */
export function MonthlyReportDialog({
  branchId,
  branch,
  head,
  shortages,
  chosen,
  onChoose,
  onClose,
}: {
  branchId: number | undefined;
  /** The name of the chosen branch, if any. */
  branch: string | undefined;
  head: Omit<ReportHead, 'periodLabel' | 'days'>;
  /** The outstanding shortages of the latest closes; undefined until they have loaded. */
  shortages: readonly ClosingReport[] | undefined;
  /** The month that somebody has chosen before, if any. */
  chosen: Month | undefined;
  onChoose: (month: Month) => void;
  onClose: () => void;
}) {
  const { may } = useAuth();
  // Kept in state so that the fallback month stays the same across renders, even past midnight at
  // a month's end.
  const [offered] = useState(lastMonth);
  const { year, month } = chosen ?? offered;
  const { year: thisYear, month: thisMonth } = calendarAt();
  // Only the current year can have months ahead. In March 2026 (`thisMonth` 2), April (3) is ahead
  // for 2026 but not for 2025, and March itself may be chosen.
  const isAhead = (at: number, of = year) => of === thisYear && at > thisMonth;
  const periodLabel = `${MONTH_NAMES[month]} ${year}`;

  async function print() {
    const days = monthDays(year, month);
    // The three requests run together, and if one fails, nothing is printed. Without the
    // `runTheStore` right the last two aren't sent at all: a short text takes the place of the
    // data.
    const [metrics, remittances, expenses] = await Promise.all([
      getDashboard({ ...days, branchId }),
      may('runTheStore') ? listPeriodRemittances({ ...days, branchId }).then(summarizeRemittances) : 'admins only',
      may('runTheStore') ? listExpenses({ ...days, branchId }) : 'see Books',
    ]);
    // The shortages aren't fetched by month, so they are narrowed here: a `from` of 2026-03-01 is
    // cut to 2026-03, and closing days that start with it stay.
    const paper = monthlyReport({
      head: { ...head, periodLabel, days, isPartial: isPartial(metrics.dataSource) },
      metrics,
      remittances,
      expenses,
      shortages: (shortages ?? []).filter((report) =>
        closingDay(report).startsWith(days.from.slice(0, 'YYYY-MM'.length)),
      ),
    });
    printReport(paper);
  }

  return (
    <FormDialog
      title="📄 Monthly Report"
      note={`Comprehensive A4 report for any past month — P&L, daily revenue, ${may('runTheStore') ? 'expenses, ' : ''}top products, sales by cashier.`}
      act="🖨 Generate & Print"
      doing="Generating…"
      obstacle={!shortages && 'The closing reports are still loading.'}
      save={print}
      onClose={onClose}
    >
      <div className="grid grid-cols-[1fr_7rem] gap-3">
        <Field label="Month">
          <Select
            options={MONTH_NAMES.map((name, at) => ({
              value: String(at),
              label: isAhead(at) ? `${name} (future)` : name,
              disabled: isAhead(at),
            }))}
            value={String(month)}
            onChange={(month) => onChoose({ year, month: Number(month) })}
          />
        </Field>
        <Field label="Year">
          <Select
            options={Array.from({ length: thisYear - FIRST_YEAR + 1 }, (_, at) => String(thisYear - at))}
            value={String(year)}
            onChange={(chosen) => {
              const year = Number(chosen);
              // A month that is fine in one year can lie ahead in another: going from November
              // 2025 to 2026 during March 2026 would pick a future month, so it falls back to
              // March.
              onChoose({ year, month: isAhead(month, year) ? thisMonth : month });
            }}
          />
        </Field>
      </div>
      <p className="mt-4 text-ink-2">
        Will print: <b className="font-semibold text-ink">{periodLabel}</b>
        {branch && ` · ${branch}`}
      </p>
    </FormDialog>
  );
}
