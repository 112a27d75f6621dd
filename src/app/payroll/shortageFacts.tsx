import type { ReactNode } from 'react';
import { formatMoney, SMALLEST_COIN, toCentavos } from '../../domain/money.ts';
import { sum } from '../../domain/numbers.ts';
import { adjustmentsOfShortage, type ShortageDeduction } from '../../domain/payroll/shortageDeductions.ts';
import { type ClosingReport, cashVariance } from '../../domain/register/closingReport.ts';
import { correctedVariance, possibleDoubleSale } from '../../domain/register/varianceToday.ts';
import { useCashFund, useClosingReport } from '../register/api.ts';
import { usePayPeriodAdjustments } from './api.ts';

/** The shortage of a register. Later corrections can lower it, because nobody should pay for a typing mistake. */
export function useCurrentShortage(report: ClosingReport) {
  const { data: register } = useCashFund(report.cashFundId);
  const atClose = -(cashVariance(report.snapshot) ?? 0);
  const { cash, ewallet } = register ? correctedVariance(report, register) : { cash: -atClose, ewallet: 0 };
  // Ignore less than the smallest coin, because nobody can pay that.
  const missing = -cash < SMALLEST_COIN ? 0 : Math.min(atClose, -cash);
  return {
    atClose,
    missing,
    ewalletsOver: missing > 0 && ewallet > 0 ? ewallet : 0,
    wentBack: register && possibleDoubleSale(missing, report, register),
  };
}

/** The facts that people need to decide on a shortage. `asked` is the amount that somebody is asked to pay. */
export function ShortageFacts({
  report,
  asked = Number.POSITIVE_INFINITY,
  way,
}: {
  report: ClosingReport;
  asked?: number;
  way?: string;
}) {
  const { atClose, missing, ewalletsOver, wentBack } = useCurrentShortage(report);
  return (
    <>
      {ewalletsOver > 0 && (
        <p className={factStyle}>
          The e-wallets were over by {formatMoney(ewalletsOver)}. Was an e-wallet payment entered as cash?
        </p>
      )}
      <WentBack amount={wentBack} />
      {missing < Math.min(asked, atClose) && <Corrected missing={missing} way={way} />}
    </>
  );
}

const WentBack = ({ amount }: { amount: number | undefined }) =>
  amount && (
    <p className={factStyle}>
      {formatMoney(amount)} of this register's cash sales were refunded or voided later. Was a sale entered twice?
    </p>
  );

const Corrected = ({ missing, way }: { missing: number; way?: ReactNode }) => (
  <p className={factStyle}>
    Entries were corrected after the close. The shortage is now {formatMoney(missing)}. {way}
  </p>
);

/** The style of a fact about a shortage. It is amber, so that people notice it. */
const factStyle = 'font-normal text-amber not-last:mb-2';

/** The facts about a proposed deduction, for the person who approves it. */
export function DeductionFacts({ deduction }: { deduction: ShortageDeduction }) {
  const { data: report } = useClosingReport(deduction.closingReportId);
  return report && <WhatToDecide report={report} deduction={deduction} />;
}

function WhatToDecide({ report, deduction }: { report: ClosingReport; deduction: ShortageDeduction }) {
  const { missing } = useCurrentShortage(report);
  // Suggest a new proposal, because it asks only for the amount that is still missing.
  const way = missing > 0 ? 'Decline it, then propose it again.' : 'Decline it.';
  return <ShortageFacts report={report} asked={Number(deduction.amount)} way={way} />;
}

/** The facts about a shortage in a list. A part of it may have been deducted from pay before it was corrected. */
export function ListedShortage({ report, deduction }: { report: ClosingReport; deduction?: ShortageDeduction }) {
  const { atClose, missing, wentBack } = useCurrentShortage(report);
  const isApproved = deduction?.status === 'approved';
  return (
    <>
      <WentBack amount={wentBack} />
      {missing < atClose && (
        <Corrected missing={missing} way={isApproved && <WayBack deduction={deduction} missing={missing} />} />
      )}
    </>
  );
}

/** Tells how to undo a deduction that was too high. Empty if it was already deleted. */
function WayBack({ deduction, missing }: { deduction: ShortageDeduction; missing: number }) {
  const { data = [] } = usePayPeriodAdjustments({ userId: deduction.userId, from: '', to: '' });
  const taken = adjustmentsOfShortage(deduction, data);
  if (sum(taken, ({ amount }) => toCentavos(Number(amount))) <= toCentavos(missing)) return null;
  const days = taken.map(({ effectiveDate }) => effectiveDate).sort();
  return (
    <>
      An admin can delete the deduction of {days.join(', ')} under Attendance → Payroll → Pay Adjustments
      {missing > 0 && `, and add a "Shortage" of ${formatMoney(missing)} there`}. If that pay was already given, pay the
      difference separately.
    </>
  );
}
