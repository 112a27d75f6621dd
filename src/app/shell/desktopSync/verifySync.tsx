/*
 * Asks the server for a comparison of this terminal with the cloud when the button is clicked, and
 * shows a summary with a table of rows. `useAct` supplies the busy state and the error, while the
 * last report is kept in the component. After a failed check, the error replaces an earlier
 * report, so that old figures don't pass for new ones.
 */
import { useState } from 'react';
import { type SyncReconcileReport, type Verdict, verifySummary } from '../../../domain/desktopSync.ts';
import { pesos } from '../../../domain/money.ts';
import { Button, cx, ErrorLine, Notice, PlainTable, Td, Th, useAct } from '../../ui/index.ts';
import { reconcileSync } from './api.ts';
import { Box } from './box.tsx';

/** Compares the tables on this terminal and in the cloud: their numbers of rows, and the sums of some. */
export function VerifySync() {
  const { isBusy, error, act } = useAct();
  const [report, setReport] = useState<SyncReconcileReport>();
  const verify = () => act(async () => setReport(await reconcileSync()), 'Verify failed');

  return (
    <Box
      title="Verify sync"
      beside={
        <Button size="small" busy={isBusy && 'Checking…'} onClick={verify}>
          Verify Sync
        </Button>
      }
    >
      <p>Compare this device's row counts to the cloud, table by table.</p>
      {error && <ErrorLine>{error}</ErrorLine>}
      {report && !error && <Report report={report} />}
    </Box>
  );
}

/**
 * The sign of a difference comes from the verdict, not from the number: a delta of 3 or -3 is
 * shown as `+3` for `local_ahead` and as `-3` otherwise. A delta of 0 stays 0 without a colour,
 * and a missing one becomes a dash.
 */
function Report({ report }: { report: SyncReconcileReport }) {
  const { text, tone } = verifySummary(report);
  return (
    <>
      <Notice tone={tone}>{text}</Notice>
      <div className="max-h-72 overflow-auto">
        <PlainTable aria-label="Rows here and in the cloud">
          <thead>
            <tr>
              <Th>Table</Th>
              <Th number>Local</Th>
              <Th number>Cloud</Th>
              <Th number>Δ</Th>
              <Th>Verdict</Th>
            </tr>
          </thead>
          <tbody>
            {report.rows.map(({ table, local, cloud, delta, verdict }) => (
              <tr key={table}>
                <Td>{table}</Td>
                <Td number>{countText(local)}</Td>
                <Td number>{cloud ? countText(cloud) : '—'}</Td>
                <Td number className={cx(!!delta && verdicts[verdict].tone)}>
                  {delta ? `${verdict === 'local_ahead' ? '+' : '-'}${Math.abs(delta)}` : (delta ?? '—')}
                </Td>
                <Td className={verdicts[verdict].tone}>{verdicts[verdict].label}</Td>
              </tr>
            ))}
          </tbody>
        </PlainTable>
      </div>
    </>
  );
}

/**
 * Tables without a sum show just the count. The loose comparison covers null and undefined but not
 * 0, so a sum of zero is still shown.
 */
const countText = ({ count, sum }: SyncReconcileReport['rows'][number]['local']): string =>
  sum == null ? String(count) : `${count} / ${pesos(sum)}`;

/**
 * Typed by `Verdict`, so a new verdict doesn't compile until it has a label here.
 */
const verdicts: Record<Verdict, { label: string; tone: string }> = {
  in_sync: { label: 'In sync', tone: 'text-good' },
  local_ahead: { label: 'Local ahead', tone: 'text-amber' },
  cloud_ahead: { label: 'Cloud ahead', tone: 'text-amber' },
  mismatch: { label: 'MISMATCH', tone: 'text-danger font-semibold' },
  cloud_unreachable: { label: '—', tone: 'text-ink-3' },
};
