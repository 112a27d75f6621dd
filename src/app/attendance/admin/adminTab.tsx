import { useEffect, useState } from 'react';
import { useLocationProperty } from 'wouter/use-browser-location';
import { LateOvertimePolicyPanel } from '../../payroll/lateOvertimePolicyPanel.tsx';
import { WeeklySchedulesPrint } from '../../payroll/weeklySchedulesPrint.tsx';
import UsersPage from '../../store/staff/usersPage.tsx';
import { DepartmentsManager } from './departmentsManager.tsx';
import { HolidaysManager } from './holidaysManager.tsx';
import { PositionsManager } from './positionsManager.tsx';

/** Where admins manage the late policy, users, positions, departments and holidays. */
export function AdminTab() {
  const [isPrinting, setPrinting] = useState(false);
  useFollowedLinks();
  return (
    <div className="space-y-3 wide:three:*:scroll-mt-28 phone:*:scroll-mt-14">
      <div id="late-ot-policy">
        <LateOvertimePolicyPanel />
      </div>
      <div id="users">
        <UsersPage embedded onPrintSchedules={() => setPrinting(true)} />
      </div>
      <PositionsManager />
      <DepartmentsManager />
      <HolidaysManager />
      {isPrinting && <WeeklySchedulesPrint onClose={() => setPrinting(false)} />}
    </div>
  );
}

/** Scrolls to the card that a link leads to, and focuses its main control. The link may be on this page or another. */
function useFollowedLinks() {
  const hash = useLocationProperty(() => location.hash);
  useEffect(() => {
    const card = document.getElementById(hash.slice(1));
    const first = card?.querySelector<HTMLElement>('[data-first]') ?? card?.querySelector<HTMLElement>('button, input');
    first?.focus();
    card?.scrollIntoView();
    // Remove the hash from the address, so that the same link works a second time.
    if (card) history.replaceState(null, '', location.pathname);
  }, [hash]);
}
