/*
 * Gives people with the manageStaff right a table of the cash shortages still outstanding, with
 * the payroll deduction tied to each and a way to propose one. Two queries feed it:
 * outstandingShortages picks the rows from the closing reports, and deductionOfShortage matches
 * each row with an active deduction. Proposing puts the row's report into state, which mounts
 * ProposeDeduction until its onClose clears the state again.
 */
import { useState } from 'react';
import { formatShortDateTime } from '../../domain/dates.ts';
import { deductionOfShortage } from '../../domain/payroll/shortageDeductions.ts';
import { type ClosingReport, outstandingShortages } from '../../domain/register/closingReport.ts';
import { useClosingReports } from '../register/api.ts';
import { useAuth } from '../shell/auth.ts';
import { actionsColumn, Card, type Column, Empty, Loaded, Table } from '../ui/index.ts';
import { useActiveShortageDeductions } from './api.ts';
import { ListedShortage } from './shortageFacts.tsx';
import { ProposeDeduction, ShortageProposal, shortageText } from './shortageProposal.tsx';

/** The shortages of the latest closes that are not marked as paid. */
export function CashShortagesPanel() {
  // The right is checked outside ShortagesCard, so somebody without it never starts the two
  // queries in there.
  const { may } = useAuth();
  return may('manageStaff') && <ShortagesCard />;
}

function ShortagesCard() {
  const reports = useClosingReports();
  const deductions = useActiveShortageDeductions();
  const [proposing, setProposing] = useState<ClosingReport>();
  // Undefined until the reports arrive. The card's title stands outside Loaded, so it counts 0
  // until then.
  const outstanding = reports.data && outstandingShortages(reports.data);
  // Without the list of deductions, a shortage would look as if nothing had been proposed for it.
  // That is why the table calling this is nested in a Loaded for each of the two queries.
  const deductionOf = (report: ClosingReport) => deductionOfShortage(report, reports.data ?? [], deductions.data ?? []);
  const columns: Column<ClosingReport>[] = [
    {
      name: 'Date',
      width: '10rem',
      phone: 'below',
      className: 'money',
      cell: ({ closedAt }) => formatShortDateTime(closedAt),
    },
    {
      name: 'Cashier',
      width: 'minmax(10rem, 1fr)',
      names: true,
      cell: (report) => (
        <>
          {report.userName}
          <ListedShortage report={report} deduction={deductionOf(report)} />
        </>
      ),
    },
    {
      name: 'Short By',
      width: '9rem',
      number: true,
      phone: 'amount',
      cell: (report) => <span className="font-semibold text-danger">{shortageText(report)}</span>,
    },
    actionsColumn({
      width: '15rem',
      phone: 'line',
      cell: (report) => (
        <ShortageProposal report={report} deduction={deductionOf(report)} onPropose={() => setProposing(report)} />
      ),
    }),
  ];
  return (
    <Card title={`Cash Shortages · ${outstanding?.length ?? 0} outstanding`}>
      <Loaded query={reports} failed="Couldn't load the closing reports">
        {() => (
          <Loaded query={deductions} failed="Couldn't load the payroll deductions">
            {() => (
              <Table
                label="Cash Shortages"
                rows={outstanding}
                rowKey={({ id }) => id}
                columns={columns}
                wraps
                phoneHeight={100}
                empty={<Empty title="No outstanding cash shortages." />}
              />
            )}
          </Loaded>
        )}
      </Loaded>
      {proposing && <ProposeDeduction report={proposing} onClose={() => setProposing(undefined)} />}
    </Card>
  );
}
