import { useEffect, useState } from 'react';
import { useLocationProperty } from 'wouter/use-browser-location';
import { LateOvertimePolicyPanel } from '../../payroll/lateOvertimePolicyPanel.tsx';
import { WeeklySchedulesPrint } from '../../payroll/weeklySchedulesPrint.tsx';
import UsersPage from '../../store/staff/usersPage.tsx';
import { DepartmentsManager } from './departmentsManager.tsx';
import { HolidaysManager } from './holidaysManager.tsx';
import { PositionsManager } from './positionsManager.tsx';

/** What administrators keep about the people who work here. */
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

/** Whoever comes by a link, from this page or another, finds the card in sight and what it is for under their hand. */
function useFollowedLinks() {
  const hash = useLocationProperty(() => location.hash);
  useEffect(() => {
    const card = document.getElementById(hash.slice(1));
    const first = card?.querySelector<HTMLElement>('[data-first]') ?? card?.querySelector<HTMLElement>('button, input');
    first?.focus();
    card?.scrollIntoView();
    // The same link then leads here again.
    if (card) history.replaceState(null, '', location.pathname);
  }, [hash]);
}
