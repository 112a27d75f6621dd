/*
 * Takes a closing report with a shortage to a proposed payroll deduction. `ShortageProposal` shows
 * how far a deduction has come, or a button if there is none yet; the caller answers `onPropose`,
 * and `ProposeDeduction` is the dialog that creates the proposal. The dialog works with the
 * shortage after later corrections, while `shortageText` gives the one at the close.
 */
import { formatMoney } from '../../domain/money.ts';
import type { ShortageDeduction } from '../../domain/payroll/shortageDeductions.ts';
import { type ClosingReport, cashVariance } from '../../domain/register/closingReport.ts';
import { refresh } from '../shell/queries.ts';
import { Badge, Button, type ButtonProps, ConfirmDialog } from '../ui/index.ts';
import { createShortageDeduction } from './api.ts';
import { ShortageFacts, useCurrentShortage } from './shortageFacts.tsx';

/**
 * The variance is negative when cash is missing, so the sign is turned: -50 is written as a
 * shortage of 50. A variance of null counts as 0.
 */
export const shortageText = ({ snapshot }: ClosingReport): string => formatMoney(-(cashVariance(snapshot) ?? 0));

/** The state of a shortage, or the button to propose a deduction. Take-over closes have no such button. */
export function ShortageProposal({
  report,
  deduction,
  onPropose,
  ...button
}: {
  report: ClosingReport;
  deduction: ShortageDeduction | undefined;
  onPropose: () => void;
} & Pick<ButtonProps, 'kind' | 'size'>) {
  // An existing deduction is checked before the kind of close, so its state shows even for a
  // taken-over register.
  if (deduction?.status === 'pending') return <Badge tone="Amber">Deduction pending</Badge>;
  if (deduction?.status === 'delayed') {
    return <Badge tone="Amber">Deduction delayed → {deduction.effectiveDate}</Badge>;
  }
  if (deduction) return <Badge tone="Accent">Deduction approved</Badge>;
  if ('opening' in report.snapshot) return <span className="text-ink-3">No deduction (taken over)</span>;
  // The caller's props come last, so a given `size` replaces the small one.
  return (
    <Button size="small" onClick={onPropose} {...button}>
      → Propose Deduction
    </Button>
  );
}

/** Asks for confirmation before a shortage is proposed as a deduction from the cashier's pay. */
export function ProposeDeduction({ report, onClose }: { report: ClosingReport; onClose: () => void }) {
  const { atClose, missing } = useCurrentShortage(report);
  // With nothing missing anymore, the title falls back to the amount at the close instead of
  // naming zero, and `obstacle` tells why there is nothing to propose.
  return (
    <ConfirmDialog
      title={`Propose ${formatMoney(missing || atClose)} shortage for ${report.userName} as a payroll deduction?`}
      act="Propose Deduction"
      doing="Proposing…"
      harmless
      obstacle={missing === 0 && 'There is no shortage anymore.'}
      onConfirm={async () => {
        // An amount is sent only if corrections lowered the shortage: 100 at the close and 60 now
        // sends 60, but 100 and 100 sends undefined.
        await createShortageDeduction(report.id, missing < atClose ? missing : undefined);
        await refresh('shortage-deductions-active', 'all-pending-shortage-deductions', '/api/closing-reports');
      }}
      onClose={onClose}
    >
      <ShortageFacts report={report} />
      <p>An admin will need to approve it.</p>
    </ConfirmDialog>
  );
}
