import { useState } from 'react';
import type { AttendanceRequest } from '../../../domain/attendance/requests.ts';
import { useAuth } from '../../shell/auth.ts';
import { useUsers } from '../../store/api.ts';
import { Card, Loaded, latestOf } from '../../ui/index.ts';
import { useAttendanceRequests } from '../api.ts';
import { RequestForm } from './requestForm.tsx';
import { RequestList } from './requestList.tsx';

/** The number of requests that the list has at first, and gains each time somebody scrolls near its end. */
const AT_ONCE = 100;

/** The form for requests, and the list of those that the user may see. */
export function AttendanceRequestsPanel() {
  const { user } = useAuth();
  const { data: staff = [] } = useUsers();
  const [most, setMost] = useState(AT_ONCE);
  const requests = useAttendanceRequests(most);
  const readOn = () => requests.data?.length === most && setMost(most + AT_ONCE);
  // `times` is the key of the form: it resets the form when somebody starts or cancels editing.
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
