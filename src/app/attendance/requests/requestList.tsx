/*
 * Shows requests in a table with the actions that each one allows, and opens one of them in a
 * dialog with its details. Decisions come from `useDecisions`, whose buttons appear both in the
 * rows and in the dialog, while editing is handed to the parent. `RequestList` remembers only the
 * id of the opened request and looks it up among the current rows. A saved decision closes the
 * dialog, and a failed one leaves it open with the error.
 */
import { Fragment, type ReactNode, useState } from 'react';
import { type AttendanceRequest, mayDecide } from '../../../domain/attendance/requests.ts';
import { REQUEST_TYPE_LABELS, requestDetailsText, staffName } from '../../../domain/attendance/requestTexts.ts';
import { formatDateTime } from '../../../domain/dates.ts';
import type { StaffUser } from '../../../domain/store/staff.ts';
import { useAuth } from '../../shell/auth.ts';
import { refresh } from '../../shell/queries.ts';
import { actionsColumn, Button, type Column, Dialog, ErrorLine, Table, useAct } from '../../ui/index.ts';
import { deleteAttendanceRequest } from '../api.ts';
import { useDecisions } from './decisions.tsx';
import { RequestStatusPill, requestColumns } from './requestParts.tsx';

export function RequestList({
  requests,
  staff,
  onEdit,
  onEnd,
}: {
  requests: readonly AttendanceRequest[];
  staff: readonly StaffUser[];
  onEdit: (request: AttendanceRequest) => void;
  /** Called shortly before the last requests come into view, to load more. */
  onEnd: () => void;
}) {
  const { may, user } = useAuth();
  const isDecider = may('decideRequests');
  // Asked for each request, unlike `isDecider`, which is about the user in general. A decider can
  // still see requests without "Approve" and "Reject".
  const isToDecide = (request: AttendanceRequest) => mayDecide(user, request);
  // An id and not the request, so the open dialog shows the refreshed version. If the request
  // drops out of the list, the dialog disappears with it.
  const [viewedId, setViewedId] = useState<number>();
  // Separate from the state of the decisions, so a failed cancellation shows its own error and
  // doesn't appear in the details dialog.
  const cancelling = useAct();
  const close = () => setViewedId(undefined);
  // `close` is passed as `onDecided`, which runs only after a decision was saved.
  const { buttons, dialogButtons, error, forgetError, outcome, dialogs } = useDecisions(staff, close);
  const view = (id: number) => {
    // Otherwise the dialog would open with the error of an earlier decision, perhaps about another
    // request.
    forgetError();
    setViewedId(id);
  };
  const viewed = requests.find(({ id }) => id === viewedId);

  // Refreshes after a failure as well, because the request may have been decided or removed
  // meanwhile. `finally` passes the failure on, so `cancelling` can still show it.
  const cancel = (request: AttendanceRequest) =>
    deleteAttendanceRequest(request).finally(() =>
      refresh('all-attendance-requests', 'all-pending-attendance-requests'),
    );

  const columns: Column<AttendanceRequest>[] = [
    ...requestColumns(staff),
    { name: 'Status', width: '6.5rem', phone: 'amount', cell: RequestStatusPill },
    actionsColumn({
      width: isDecider ? '21rem' : '9rem',
      phone: 'line',
      // A decider's row can hold five buttons, from "Approve" to "View", hence the greater width
      // above. Once a request is decided, at most "View" remains.
      cell: (request) => (
        <>
          {request.status === 'pending' && (
            <>
              {isToDecide(request) && buttons(request)}
              <Button kind="quiet" size="small" onClick={() => onEdit(request)}>
                Edit
              </Button>
              <Button
                kind="quiet"
                size="small"
                disabled={cancelling.isBusy}
                onClick={() => cancelling.act(() => cancel(request))}
              >
                Cancel
              </Button>
            </>
          )}
          {/* The person who filed the request can read here why it was rejected. */}
          {(isDecider || request.decisionNotes) && (
            <Button kind="quiet" size="small" onClick={() => view(request.id)}>
              View
            </Button>
          )}
        </>
      ),
    }),
  ];
  // While the details are open, the dialog shows the error itself, so `outcome` is held back until
  // it closes. `dialogs` comes last because the reject dialog can open on top of the details.
  return (
    <>
      <h3 className="border-t border-line px-4 py-2.5 text-sm font-semibold phone:px-3">
        {may('seePay') ? 'All requests' : 'My requests'}
      </h3>
      {!viewed && outcome}
      {cancelling.error && <ErrorLine className="px-4 pb-3 phone:px-3">{cancelling.error}</ErrorLine>}
      <Table
        label="Requests"
        rows={requests}
        rowKey={({ id }) => id}
        columns={columns}
        tall
        phoneHeight={140}
        onEnd={onEnd}
        empty={null}
      />
      {viewed && (
        <RequestDetails request={viewed} staff={staff} error={error} onClose={close}>
          {viewed.status === 'pending' && isToDecide(viewed) && dialogButtons(viewed)}
        </RequestDetails>
      )}
      {dialogs}
    </>
  );
}

function RequestDetails({
  request,
  staff,
  error,
  onClose,
  children,
}: {
  request: AttendanceRequest;
  staff: readonly StaffUser[];
  /** Why a decision could not be saved. */
  error: string;
  onClose: () => void;
  children: ReactNode;
}) {
  // The labels also serve as React keys below, so no two rows may have the same one.
  const rows: [string, ReactNode][] = [
    ['Staff', staffName(request.requesterUserId, staff)],
    ['Type', REQUEST_TYPE_LABELS[request.type]],
    ['Date', request.targetDate],
    ['Details', requestDetailsText(request, staff)],
    ['Reason', request.reason || '—'],
    ['Status', <RequestStatusPill key="status" status={request.status} />],
  ];
  // A pending request has no decision yet, and these rows would show nothing but dashes.
  if (request.status !== 'pending') {
    // `approvedByUserId` is shown as the person who decided for every status but pending, so after
    // a rejection too.
    const { approvedByUserId, decidedAt, decisionNotes } = request;
    // Adding to `rows` is harmless, because the array is created anew on each render.
    rows.push(
      ['Decision by', approvedByUserId ? staffName(approvedByUserId, staff) : '—'],
      ['Decided at', decidedAt ? formatDateTime(decidedAt) : '—'],
      ['Admin notes', decisionNotes || '—'],
    );
  }
  return (
    <Dialog
      title="Request Details"
      error={error}
      onClose={onClose}
      foot={
        <>
          <Button onClick={onClose}>✕ Close</Button>
          {children}
        </>
      }
    >
      <dl className="grid grid-cols-[auto_minmax(0,1fr)] gap-x-5 gap-y-2.5 text-sm">
        {rows.map(([label, value]) => (
          <Fragment key={label}>
            <dt className="text-ink-2">{label}</dt>
            <dd className="font-medium wrap-anywhere tabular-nums">{value}</dd>
          </Fragment>
        ))}
      </dl>
    </Dialog>
  );
}
