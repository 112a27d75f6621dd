import { CashShortagesPanel } from '../../payroll/cashShortagesPanel.tsx';
import { ShortageDeductionsPanel } from '../../payroll/shortageDeductionsPanel.tsx';
import { ApprovalsQueue } from './approvalsQueue.tsx';
import { AttendanceRequestsPanel } from './attendanceRequestsPanel.tsx';
import { LeaveBalancesPanel } from './leaveBalancesPanel.tsx';

/** Requests of staff, their approval, cash shortages and leave. Each panel is hidden from users who may not see it. */
export function RequestsTab() {
  return (
    <div className="space-y-3">
      <AttendanceRequestsPanel />
      <ApprovalsQueue />
      <CashShortagesPanel />
      <ShortageDeductionsPanel />
      <LeaveBalancesPanel />
    </div>
  );
}
