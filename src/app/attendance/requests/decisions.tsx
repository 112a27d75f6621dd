import { type ReactNode, useState } from 'react';
import { type AttendanceRequest, MAX_REQUEST_TEXT } from '../../../domain/attendance/requests.ts';
import { REQUEST_TYPE_LABELS, staffName } from '../../../domain/attendance/requestTexts.ts';
import type { StaffUser } from '../../../domain/store/staff.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, ErrorLine, Field, FormDialog, TextArea, useAct } from '../../ui/index.ts';
import { decideAttendanceRequest } from '../api.ts';

/** Who decides on requests, and what was refused. `dialogs` belongs below the list, `refusal` above it. */
export function useDecisions(staff: readonly StaffUser[], onDecided?: () => void) {
  const { isBusy, error, act, forgetError } = useAct();
  const [rejecting, setRejecting] = useState<AttendanceRequest>();

  async function decide(request: AttendanceRequest, decision: { approve: boolean; decisionNotes?: string }) {
    try {
      await decideAttendanceRequest(request, decision);
      onDecided?.();
    } finally {
      // Somebody else may have decided: then the list says how.
      await refresh('all-attendance-requests', 'all-pending-attendance-requests');
    }
  }

  const approve = (request: AttendanceRequest) => act(() => decide(request, { approve: true }));
  return {
    /** In a row of a list. */
    buttons: (request: AttendanceRequest): ReactNode => (
      <>
        <Button kind="soft" size="small" disabled={isBusy} onClick={() => approve(request)}>
          Approve
        </Button>
        <Button kind="quiet" size="small" disabled={isBusy} onClick={() => setRejecting(request)}>
          Reject
        </Button>
      </>
    ),
    /** At the end of a dialog. */
    dialogButtons: (request: AttendanceRequest): ReactNode => (
      <>
        <Button disabled={isBusy} onClick={() => setRejecting(request)}>
          Reject
        </Button>
        <Button kind="main" disabled={isBusy} onClick={() => approve(request)}>
          Approve
        </Button>
      </>
    ),
    error,
    forgetError,
    refusal: error && <ErrorLine className="px-4 pb-3 phone:px-3">{error}</ErrorLine>,
    dialogs: rejecting && (
      <RejectDialog
        of={`${staffName(rejecting.requesterUserId, staff)} · ${REQUEST_TYPE_LABELS[rejecting.type]}`}
        onReject={(decisionNotes) => decide(rejecting, { approve: false, decisionNotes })}
        onClose={() => setRejecting(undefined)}
      />
    ),
  };
}

function RejectDialog({
  of,
  onReject,
  onClose,
}: {
  of: string;
  onReject: (notes: string) => Promise<void>;
  onClose: () => void;
}) {
  const [notes, setNotes] = useState('');
  return (
    <FormDialog
      title="Reject this request?"
      note={of}
      act="Reject"
      doing="Rejecting…"
      kind="danger"
      over
      save={() => onReject(notes)}
      onClose={onClose}
    >
      <Field label="Reject reason (optional):">
        <TextArea rows={2} maxLength={MAX_REQUEST_TEXT} value={notes} onChange={setNotes} />
      </Field>
    </FormDialog>
  );
}
