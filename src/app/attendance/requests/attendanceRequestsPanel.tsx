import { useState } from 'react';
import type { AttendanceRequest } from '../../../domain/attendance/requests.ts';
import { useAuth } from '../../shell/auth.ts';
import { useUsers } from '../../store/api.ts';
import { Card, Loaded, latestOf } from '../../ui/index.ts';
import { useAttendanceRequests } from '../api.ts';
import { RequestForm } from './requestForm.tsx';
import { RequestList } from './requestList.tsx';

/** As many requests are read at first, and each time that somebody comes to the last of them. */
const AT_ONCE = 100;

/** Where everybody files requests, for themselves or a co-worker, and sees what became of them. */
export function AttendanceRequestsPanel() {
  const { user } = useAuth();
  const { data: staff = [] } = useUsers();
  const [most, setMost] = useState(AT_ONCE);
  const requests = useAttendanceRequests(most);
  const readOn = () => requests.data?.length === most && setMost(most + AT_ONCE);
  // A form of its own each time somebody begins or gives up editing.
  const [form, setForm] = useState<{ times: number; edited?: AttendanceRequest }>({ times: 0 });
  const edit = (edited?: AttendanceRequest) => setForm({ times: form.times + 1, edited });
  if (!user) return null;
  return (
    <Card title="Attendance Requests">
      <RequestForm
        key={form.times}
        edited={latestOf(form.edited, requests.data)}
        staff={staff}
        user={user}
        onCancel={() => edit()}
      />
      <Loaded query={requests} failed="Couldn't load the requests">
        {(requests) =>
          requests.length > 0 && <RequestList requests={requests} staff={staff} onEdit={edit} onEnd={readOn} />
        }
      </Loaded>
    </Card>
  );
}
