/*
 * Collects staff, positions and schedules from three queries, joins them by id for each person and
 * hands the result to the print dialog. Until all three have data, a plain dialog shows the
 * loading state or the error instead.
 */
import { useAllUserSchedules, usePositions } from '../attendance/api.ts';
import { weeklySchedulesDocument } from '../print/weeklySchedules.ts';
import { useUsers } from '../store/api.ts';
import { Dialog, Loaded } from '../ui/index.ts';
import { PaperDialog } from './paperDialog.tsx';

const TITLE = 'Staff Weekly Schedules';

/** The weekly schedules of all active staff but admins, to print. */
export function WeeklySchedulesPrint({ onClose }: { onClose: () => void }) {
  // All three hooks run before the first return, so their order is the same in each render.
  const [staff, positions, schedules] = [useUsers(), usePositions(), useAllUserSchedules()];
  if (!staff.data || !positions.data || !schedules.data) {
    // Wait until everything is loaded, or the sheet would say that nobody has a schedule.
    const missing = [staff, positions, schedules].find(({ data }) => !data)!;
    // Follows one missing query at a time. When it has data, the next render picks another one
    // that is still missing, or goes on to the sheet.
    return (
      <Dialog title={TITLE} onClose={onClose}>
        <Loaded<unknown> query={missing} failed="Couldn't load the schedules">
          {() => null}
        </Loaded>
      </Dialog>
    );
  }
  // `filter` makes a new array, so `sort` doesn't reorder the list that the query holds. Somebody
  // without schedules stays in with an empty list.
  const people = staff.data
    .filter(({ active, role }) => active && role !== 'admin')
    .sort((one, other) => one.fullName.localeCompare(other.fullName))
    .map((person) => ({
      person,
      positionName: positions.data.find(({ id }) => id === person.positionId)?.name,
      schedules: schedules.data.filter(({ userId }) => userId === person.id),
    }));
  return <PaperDialog isWide title={TITLE} document={weeklySchedulesDocument(people)} onClose={onClose} />;
}
