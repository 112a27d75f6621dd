import { useState } from 'react';
import { formatShortTime } from '../../domain/dates.ts';
import { formatMoney } from '../../domain/money.ts';
import type { ShortageDeduction } from '../../domain/payroll/shortageDeductions.ts';
import { type ClosingReport, cashVariance } from '../../domain/register/closingReport.ts';
import { useAuth } from '../shell/auth.ts';
import { refresh } from '../shell/queries.ts';
import { Badge, Button, Card, type Column, ConfirmDialog, Empty, Loaded, Table } from '../ui/index.ts';
import { createShortageDeduction, useActiveShortageDeductions, useClosingReports } from './api.ts';

/** What registers were short of and nobody has paid back yet. */
export function CashShortagesPanel() {
  const { hasFullAccess } = useAuth();
  return hasFullAccess && <ShortagesCard />;
}

const shortBy = ({ snapshot }: ClosingReport) => formatMoney(-(cashVariance(snapshot) ?? 0));

function ShortagesCard() {
  const reports = useClosingReports();
  const deductions = useActiveShortageDeductions();
  const [proposing, setProposing] = useState<ClosingReport>();
  const outstanding = reports.data?.filter(
    ({ snapshot, shortPaidAt }) => (cashVariance(snapshot) ?? 0) < 0 && !shortPaidAt,
  );
  const columns: Column<ClosingReport>[] = [
    {
      name: 'Date',
      width: '10rem',
      phone: 'below',
      className: 'money',
      cell: ({ closedAt }) => formatShortTime(closedAt),
    },
    { name: 'Cashier', width: 'minmax(10rem, 1fr)', names: true, cell: ({ userName }) => userName },
    {
      name: 'Short By',
      width: '9rem',
      number: true,
      phone: 'amount',
      cell: (report) => <span className="font-semibold text-danger">{shortBy(report)}</span>,
    },
    {
      name: 'Action',
      width: '15rem',
      phone: 'line',
      className: 'wide:pl-4',
      cell: (report) => (
        <Proposal
          report={report}
          deduction={deductions.data?.find(({ closingReportId }) => closingReportId === report.id)}
          onPropose={() => setProposing(report)}
        />
      ),
    },
  ];
  return (
    <Card title={`Cash Shortages · ${outstanding?.length ?? 0} outstanding`}>
      <Loaded query={reports} failed="The closes of the registers did not load">
        {() => (
          <Loaded query={deductions} failed="The payroll deductions did not load">
            {() => (
              <Table
                label="Cash Shortages"
                rows={outstanding}
                rowKey={({ id }) => id}
                columns={columns}
                tall
                phoneHeight={100}
                empty={<Empty title="No outstanding cash shortages." />}
              />
            )}
          </Loaded>
        )}
      </Loaded>
      {proposing && (
        <ConfirmDialog
          title={`Propose ${shortBy(proposing)} shortage for ${proposing.userName} as a payroll deduction?`}
          act="Propose Deduction"
          doing="Proposing…"
          harmless
          onConfirm={async () => {
            await createShortageDeduction(proposing.id);
            await refresh('shortage-deductions-active', 'all-pending-shortage-deductions', '/api/closing-reports');
          }}
          onClose={() => setProposing(undefined)}
        >
          An admin will need to approve it.
        </ConfirmDialog>
      )}
    </Card>
  );
}

/** What becomes of a shortage. That of a register which somebody took over is taken from nobody's pay. */
function Proposal({
  report,
  deduction,
  onPropose,
}: {
  report: ClosingReport;
  deduction?: ShortageDeduction;
  onPropose: () => void;
}) {
  if (deduction?.status === 'pending') return <Badge tone="Amber">Deduction pending</Badge>;
  if (deduction?.status === 'delayed') {
    return <Badge tone="Amber">Deduction delayed → {deduction.effectiveDate}</Badge>;
  }
  if (deduction) return <Badge tone="Accent">Deduction approved</Badge>;
  if ('opening' in report.snapshot) return <span className="text-ink-3">Taken over: no deduction</span>;
  return (
    <Button size="small" onClick={onPropose}>
      → Propose Deduction
    </Button>
  );
}
