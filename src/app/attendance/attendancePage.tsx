import { type ComponentType, useState } from 'react';
import type { SessionUser } from '../../domain/people.ts';
import { PayrollTab } from '../payroll/payrollTab.tsx';
import { useAuth } from '../shell/auth.ts';
import { Page } from '../shell/page.tsx';
import { useUsers } from '../store/api.ts';
import { Button, PageHead, Tabs } from '../ui/index.ts';
import { AdminTab } from './admin/adminTab.tsx';
import { MyInfoTab } from './myInfo/myInfoTab.tsx';
import { ManualEntryModal } from './records/manualEntryDialog.tsx';
import { RequestsTab } from './requests/requestsTab.tsx';
import { ScheduleOverridesPanel } from './schedules/scheduleOverridesPanel.tsx';
import { type AttendanceTab, firstTab, rememberTab, tabsOf } from './tabs.ts';

/** The people who work here: who they are, when they come and what they earn. */
export default function AttendancePage() {
  const { user } = useAuth();
  return user && <Attendance user={user} />;
}

const CONTENTS: Record<AttendanceTab, ComponentType> = {
  me: MyInfoTab,
  requests: RequestsTab,
  schedules: ScheduleOverridesPanel,
  payroll: PayrollTab,
  admin: AdminTab,
};

function Attendance({ user }: { user: SessionUser }) {
  const [tab, setTab] = useState(() => firstTab(user.role));
  const [entering, setEntering] = useState(false);
  const { data: staff = [] } = useUsers();
  const Content = CONTENTS[tab];
  return (
    <Page>
      <PageHead title="Attendance">
        {user.role === 'admin' && <Button onClick={() => setEntering(true)}>+ Manual Entry</Button>}
      </PageHead>
      <Tabs
        label="Attendance"
        tabs={tabsOf(user.role).map((part) => (part.value === 'admin' ? { ...part, className: 'ml-auto' } : part))}
        chosen={tab}
        onChange={(next) => {
          setTab(next);
          rememberTab(next);
        }}
        className="space-y-3"
      >
        <Content />
      </Tabs>
      {entering && <ManualEntryModal staff={staff} onClose={() => setEntering(false)} />}
    </Page>
  );
}
