/*
 * Holds the state that the books share: the chosen tab, month, branch, data source and download
 * error. Month and branch are combined into one period, which goes both to the book on screen and
 * to the path of its CSV export, so the two cover the same selection. The book reports back
 * through `onSource` where its figures came from, and the heading shows that as a badge. Changing
 * the tab swaps the book but keeps the month and branch.
 */
import { ChevronLeft, ChevronRight, Download } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { calendarAt, instantOn, shopFormat, startOfDay } from '../../../domain/dates.ts';
import type { DataSource } from '../../../domain/deviceSync.ts';
import { booksMonthRange } from '../../../domain/reports/books.ts';
import { useAuth } from '../../shell/auth.ts';
import { download } from '../../shell/download.ts';
import { Page } from '../../shell/page.tsx';
import { useChosenBranch } from '../../store/api.ts';
import { Button, cx, ErrorLine, look, PageHead, refusalMessage, Select, Tabs, useToday } from '../../ui/index.ts';
import { DataSourceBadge } from '../dataSourceBadge.tsx';
import { type BookProps, exportPaths } from './api.ts';
import { AuditTrail } from './auditTrail.tsx';
import { ExportPdf, ProfitAndLoss } from './profitAndLoss.tsx';
import { PurchaseBookTab } from './purchaseBook.tsx';
import { SalesBookTab } from './salesBook.tsx';
import { ZReadings } from './zReadings.tsx';

/**
 * The order here is the order of the tabs. `as const` keeps the values literal, so that `Tab` can
 * be derived from them.
 */
const BOOKS_TABS = [
  { value: 'pl', label: 'Profit & Loss' },
  { value: 'sales', label: 'Sales Book' },
  { value: 'purchases', label: 'Purchase Book' },
  { value: 'zreadings', label: 'Z-Readings' },
  { value: 'audit', label: 'Audit Trail' },
] as const;
type Tab = (typeof BOOKS_TABS)[number]['value'];

/**
 * Typed by `Tab`, so a new tab doesn't compile until it has a component here.
 */
const books: Record<Tab, (props: BookProps) => ReactNode> = {
  pl: ProfitAndLoss,
  sales: SalesBookTab,
  purchases: PurchaseBookTab,
  zreadings: ZReadings,
  audit: AuditTrail,
};

const monthAndYear = shopFormat('en-US', { month: 'long', year: 'numeric' });

/** The Books page: the profit, sales, purchases and other records of a month, for the owner and the accountant. */
export default function BooksPage() {
  const { may } = useAuth();
  const [tab, setTab] = useState<Tab>('pl');
  const today = useToday();
  // Stays undefined until somebody steps to another month. Until then the page follows `today`,
  // and moves on by itself when a new month begins.
  const [chosenMonth, setMonth] = useState<Date>();
  const month = chosenMonth ?? instantOn(today);
  const [source, setSource] = useState<DataSource>();
  const [error, setError] = useState('');
  const { branches, branch, choose, everyBranch } = useChosenBranch();
  const branchId = branch?.id;
  // This is a new object on each render. The queries don't run again for that, because TanStack
  // Query compares keys by content. `branchId` is undefined while no single branch is chosen.
  const period = { ...booksMonthRange(month), branchId };
  const monthLabel = monthAndYear.format(month);
  const Book = books[tab];

  // Clears the previous error first, so that a message from a failed download doesn't stay beside
  // a later successful one. A failure ends up in the error line and isn't thrown to the button.
  async function save(path: string) {
    setError('');
    await download(path).catch((reason) => setError(refusalMessage(reason)));
  }

  // The tabs other than Profit & Loss get a page of fixed height on wide screens, so that a list
  // can scroll inside its card. Z-Readings has no entry in `exportPaths`, which is why the export
  // button is tied to the tab.
  return (
    <Page className={cx(tab !== 'pl' && 'wide:flex wide:h-full wide:flex-col wide:gap-3 wide:space-y-0!')}>
      <PageHead
        title={BOOKS_TABS.find(({ value }) => value === tab)!.label}
        mark={<DataSourceBadge of={source} />}
        note="Books"
        className="shrink-0 gap-x-2! phone:[&>:first-child]:w-full"
      >
        {branches.length > 1 && (
          <Select
            aria-label="Branch"
            className="w-38 phone:w-35"
            options={[
              { value: '', label: everyBranch },
              ...branches.map(({ id, name }) => ({ value: String(id), label: name })),
            ]}
            value={String(branchId ?? '')}
            onChange={(id) => choose(id ? Number(id) : undefined)}
          />
        )}
        <MonthStepper label={monthLabel} month={month} onChange={setMonth} />
        {tab !== 'zreadings' && (
          <div className="flex gap-2 phone:w-full phone:*:flex-1">
            <Button className="px-3!" onClick={() => save(exportPaths[tab](period))}>
              <Download className="size-4" /> Export CSV
            </Button>
            {tab === 'pl' && <ExportPdf period={period} label={monthLabel} branchName={branch?.name ?? everyBranch} />}
          </div>
        )}
      </PageHead>
      {error && <ErrorLine>{error}</ErrorLine>}
      <Tabs
        label="Books"
        // This page shows the audit trail only to admins.
        tabs={BOOKS_TABS.filter(({ value }) => may('runTheStore') || value !== 'audit')}
        chosen={tab}
        onChange={(next) => {
          // The source belongs to the book being left. Without this reset its badge would stay
          // beside the title of a book that reports none, such as the audit trail.
          setSource(undefined);
          setTab(next);
        }}
        className="min-h-0 wide:flex wide:flex-1 wide:flex-col [&>[role=tabpanel]]:mt-3 wide:[&>[role=tabpanel]]:min-h-0 wide:[&>[role=tabpanel]]:flex-1"
      >
        <Book period={period} onSource={setSource} />
      </Tabs>
    </Page>
  );
}

/**
 * Steps by whole months and sets no limit in either direction, so future months can be chosen as
 * well.
 */
function MonthStepper({ label, month, onChange }: { label: string; month: Date; onChange: (month: Date) => void }) {
  const step = cx(look.button, look.quiet, 'size-9 phone:h-11 phone:w-10');
  const { year, month: month0 } = calendarAt(month);
  // Going to day 1 avoids skipping a month: one month after January 31 would otherwise be a day
  // that February doesn't have. The month number is passed on without wrapping, so stepping over a
  // year's end relies on `startOfDay` to carry it into the neighbouring year.
  const go = (by: number) => onChange(startOfDay(year, month0 + by, 1));
  return (
    <div className="flex h-10 shrink-0 items-center rounded-md border border-line-strong bg-surface phone:h-12 phone:min-w-0 phone:flex-1">
      <button type="button" title="Previous month" aria-label="Previous month" className={step} onClick={() => go(-1)}>
        <ChevronLeft className="size-4.5" />
      </button>
      <b aria-live="polite" className="w-36 text-center font-semibold phone:w-auto phone:flex-1">
        {label}
      </b>
      <button type="button" title="Next month" aria-label="Next month" className={step} onClick={() => go(1)}>
        <ChevronRight className="size-4.5" />
      </button>
    </div>
  );
}
