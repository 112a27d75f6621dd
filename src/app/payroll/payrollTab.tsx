import { PayAdjustmentsPanel } from './payAdjustmentsPanel.tsx';
import { PayrollCard } from './payrollCard.tsx';
import { ThirteenthMonthPanel } from './thirteenthMonthPanel.tsx';

/** What people are paid, for those who oversee them. */
export function PayrollTab() {
  return (
    <div className="space-y-3">
      <PayAdjustmentsPanel />
      <PayrollCard />
      <ThirteenthMonthPanel />
    </div>
  );
}
