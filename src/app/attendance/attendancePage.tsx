import { Page } from '../shell/page.tsx';
import { PageHead } from '../ui/index.ts';
import { AdminTab } from './admin/adminTab.tsx';

/** The people who work here: who they are, when they come and what they earn. */
export default function AttendancePage() {
  return (
    <Page>
      <PageHead title="Attendance" />
      <AdminTab />
    </Page>
  );
}
