/*
 * Puts the attendance section together and holds the state that its tabs share. The chosen period,
 * the person picked in the log and the loaded staff determine the pay period, which in turn helps
 * to determine the days. Those days go both to the header for its exports and to the open tab, so
 * the two always cover the same range. Tabs change the log through `onLog` and run their actions
 * through one shared `act`, whose error appears above the content.
 */
import { type ReactNode, useState } from 'react';
import { type AttendancePeriod, attendancePeriodDays, payPeriodDays } from '../../domain/attendance/log.ts';
import type { SessionUser } from '../../domain/people.ts';
import type { ChosenPeriod } from '../../domain/period.ts';
import { PayrollTab } from '../payroll/payrollTab.tsx';
import { useAuth } from '../shell/auth.ts';
import { Page } from '../shell/page.tsx';
import { SectionTour } from '../shell/tours/sectionTour.tsx';
import { useUsers } from '../store/api.ts';
import { ErrorLine, Tabs, useAct } from '../ui/index.ts';
import { AdminTab } from './admin/adminTab.tsx';
import { AttendanceHead } from './attendanceHead.tsx';
import { MyInfoTab } from './myInfo/myInfoTab.tsx';
import { OverviewTab } from './overview/overviewTab.tsx';
import { RequestsTab } from './requests/requestsTab.tsx';
import { ScheduleOverridesPanel } from './schedules/scheduleOverridesPanel.tsx';
import { type AttendanceTab, firstTab, type LogView, rememberTab, type TabProps, tabsOf } from './tabs.ts';
import { ATTENDANCE_TOUR_STEPS } from './tour.ts';

/** The people who work here: who they are, when they come and what they earn. */
export default function AttendancePage() {
  // Nothing is drawn without a user. The split from `Attendance` matters: its first tab is worked
  // out from the role once, at mounting, so it must not mount before the user is known.
  const { user } = useAuth();
  return user && <Attendance user={user} />;
}

/**
 * Each tab gets the same props and uses what it needs. The `Record` type makes a new
 * `AttendanceTab` fail the type check until it has a component here.
 */
const CONTENTS: Record<AttendanceTab, (props: TabProps) => ReactNode> = {
  overview: OverviewTab,
  me: MyInfoTab,
  requests: RequestsTab,
  schedules: ScheduleOverridesPanel,
  payroll: PayrollTab,
  admin: AdminTab,
};

function Attendance({ user }: { user: SessionUser }) {
  // The function form reads the hash only on the first render. A later change of the hash alone
  // doesn't switch the tab.
  const [tab, setTab] = useState(() => firstTab(user.role, location.hash));
  // `from` and `to` are blank because 'today' is a named period; its days are worked out below.
  const [period, setPeriod] = useState<ChosenPeriod<AttendancePeriod>>({ period: 'today', from: '', to: '' });
  // Kept here and not in the log, so the filters and opened rows survive a change of tab, and the
  // chosen person also applies to the exports. `onLog` merges partial changes into the latest
  // state, so setting `search` leaves `userId` alone.
  const [log, setLog] = useState<LogView>({ userId: null, search: '', expanded: new Set() });
  const { data: staff = [] } = useUsers();
  const { error, act, isBusy } = useAct();
  // Until the users have loaded this works on an empty list, and it is worked out again when they
  // arrive.
  const payPeriod = payPeriodDays(staff, log.userId);
  const days = attendancePeriodDays(period, payPeriod);
  // The capital letter is needed: JSX treats a lowercase name as an HTML element.
  const Content = CONTENTS[tab];
  return (
    <Page>
      <Tabs
        label="Attendance"
        tabs={tabsOf(user.role).map((part) => (part.value === 'admin' ? { ...part, className: 'ml-auto' } : part))}
        chosen={tab}
        onChange={(next) => {
          setTab(next);
          rememberTab(next);
        }}
        className="att-tab-strip space-y-3"
        notice={error && <ErrorLine>{error}</ErrorLine>}
        head={
          <AttendanceHead
            role={user.role}
            period={period}
            onPeriod={setPeriod}
            payPeriod={payPeriod}
            exported={{ ...days, userId: log.userId }}
            act={act}
          />
        }
      >
        <Content
          days={days}
          log={log}
          onLog={(changes) => setLog((log) => ({ ...log, ...changes }))}
          act={act}
          isBusy={isBusy}
        />
      </Tabs>
      <SectionTour
        sectionKey="attendance"
        title="Attendance"
        intro="Track who's clocked in, review hours and schedules, and manage payroll, leave, and overtime requests for your staff."
        steps={ATTENDANCE_TOUR_STEPS}
      />
    </Page>
  );
}
