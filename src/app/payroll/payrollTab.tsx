import { PayAdjustmentsPanel } from './payAdjustmentsPanel.tsx';
import { PayrollCard } from './payrollCard.tsx';
import { ThirteenthMonthPanel } from './thirteenthMonthPanel.tsx';

/** The Payroll tab, for people who manage staff. */
export function PayrollTab() {
  return (
    <div className="space-y-3">
      <PayAdjustmentsPanel />
      <PayrollCard />
      <ThirteenthMonthPanel />
    </div>
  );
}
