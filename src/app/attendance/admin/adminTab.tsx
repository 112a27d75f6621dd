import UsersPage from '../../store/staff/usersPage.tsx';
import { DepartmentsManager } from './departmentsManager.tsx';
import { HolidaysManager } from './holidaysManager.tsx';
import { PositionsManager } from './positionsManager.tsx';

/** What administrators keep about the people who work here. */
export function AdminTab() {
  return (
    <div className="space-y-3">
      <UsersPage embedded />
      <PositionsManager />
      <DepartmentsManager />
      <HolidaysManager />
    </div>
  );
}
