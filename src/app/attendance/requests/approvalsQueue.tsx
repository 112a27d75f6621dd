/*
 * Lists the pending requests that the signed-in user may decide, with buttons to approve or reject
 * them. The permission check comes first, then the query's rows are filtered request by request,
 * and `useDecisions` supplies the buttons, the result above the table and the dialogs below it.
 */
import { type AttendanceRequest, mayDecide } from '../../../domain/attendance/requests.ts';
import { useAuth } from '../../shell/auth.ts';
import { useAllStaff } from '../../store/api.ts';
import { actionsColumn, Card, type Column, Empty, Loaded, Table } from '../../ui/index.ts';
import { usePendingRequests } from '../api.ts';
import { useDecisions } from './decisions.tsx';
import { requestColumns } from './requestParts.tsx';

/** The pending requests, for users who may decide them. */
export function ApprovalsQueue() {
  const { may } = useAuth();
  // The hooks that load staff and requests sit in a component of their own, so they run only for
  // users with this permission.
  return may('decideRequests') && <Queue />;
}

function Queue() {
  const { user } = useAuth();
  // Include former staff, because their requests may still be pending.
  const { data: staff = [] } = useAllStaff();
  const pending = usePendingRequests();
  // The spread keeps the loading and error state of the query for `Loaded`. While nothing has
  // loaded, `data` stays undefined and the title counts 0.
  const requests = { ...pending, data: pending.data?.filter((request) => mayDecide(user, request)) };
  const { buttons, outcome, dialogs } = useDecisions(staff);
  const columns: Column<AttendanceRequest>[] = [
    ...requestColumns(staff),
    {
      name: 'Reason',
      width: 'minmax(8rem, 1.5fr)',
      phone: 'line',
      className: 'text-ink-2',
      // An empty reason gets the dash too, which is why this is `||` and not `??`.
      cell: ({ reason }) => <span title={reason ?? undefined}>{reason || '—'}</span>,
    },
    actionsColumn({
      width: '10.5rem',
      phone: 'line',
      cell: buttons,
    }),
  ];
  return (
    <Card title={`Approvals Queue · ${requests.data?.length ?? 0} pending`}>
      {outcome}
      <Loaded query={requests} failed="Couldn't load the pending requests">
        {(requests) => (
          <Table
            label="Approvals Queue"
            rows={requests}
            rowKey={({ id }) => id}
            columns={columns}
            tall
            phoneHeight={140}
            empty={<Empty title="No pending requests." />}
          />
        )}
      </Loaded>
      {dialogs}
    </Card>
  );
}
