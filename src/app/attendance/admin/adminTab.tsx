import { useState } from 'react';
import { LateOvertimePolicyPanel } from '../../payroll/lateOvertimePolicyPanel.tsx';
import { WeeklySchedulesPrint } from '../../payroll/weeklySchedulesPrint.tsx';
import UsersPage from '../../store/staff/usersPage.tsx';
import { DepartmentsManager } from './departmentsManager.tsx';
import { HolidaysManager } from './holidaysManager.tsx';
import { PositionsManager } from './positionsManager.tsx';

/** What administrators keep about the people who work here. */
export function AdminTab() {
  const [isPrinting, setPrinting] = useState(false);
  return (
    <div className="space-y-3">
      <LateOvertimePolicyPanel />
      <UsersPage embedded onPrintSchedules={() => setPrinting(true)} />
      <PositionsManager />
      <DepartmentsManager />
      <HolidaysManager />
      {isPrinting && <WeeklySchedulesPrint onClose={() => setPrinting(false)} />}
    </div>
  );
}
