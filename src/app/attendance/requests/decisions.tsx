/*
 * Approves and rejects attendance requests for the lists that show them, and warns when an
 * approval comes too late for pay that is already final. Both ways go through `decide`, which
 * saves the decision, remembers an approved request that brings pay, and refreshes the lists. The
 * remembered request drives the query for paid days, whose answer becomes the notice in `outcome`.
 * A rejection first opens a dialog for the reason. The caller has to render both `outcome` and
 * `dialogs`, or the errors and the dialog stay invisible.
 */
import { type ReactNode, useState } from 'react';
import { type AttendanceRequest, MAX_REQUEST_TEXT } from '../../../domain/attendance/requests.ts';
import { REQUEST_TYPE_LABELS, staffName } from '../../../domain/attendance/requestTexts.ts';
import { earliest, latest } from '../../../domain/dates.ts';
import { openPeriodText, type PaidDays } from '../../../domain/payroll/payrollTexts.ts';
import { formatShortDay } from '../../../domain/period.ts';
import type { StaffUser } from '../../../domain/store/staff.ts';
import { usePaidDays } from '../../payroll/api.ts';
import { refresh } from '../../shell/queries.ts';
import { Button, ErrorLine, Field, FormDialog, Notice, TextArea, useAct } from '../../ui/index.ts';
import { decideAttendanceRequest } from '../api.ts';

/** The buttons that decide requests, and the result. `outcome` belongs above the list, `dialogs` below it. */
export function useDecisions(staff: readonly StaffUser[], onDecided?: () => void) {
  // One busy state serves all rows, so while one approval is being saved the buttons of the others
  // are disabled too.
  const { isBusy, error, act, forgetError } = useAct();
  const [rejecting, setRejecting] = useState<AttendanceRequest>();
  // Keeps the request itself, because the notice still needs its person and dates after it has
  // left the pending list.
  const [approved, setApproved] = useState<AttendanceRequest>();
  // A hook has to run on every render, so its arguments are simply undefined until there is an
  // approved request to ask about.
  const paid = usePaidDays(approved?.requesterUserId, approved?.targetDate, approved?.endDate ?? undefined);
  const alreadyPaid = approved && alreadyPaidText(approved, paid);

  // There is no `catch`, so a failure still reaches the caller after the refresh: `act` for
  // approvals, the dialog for rejections.
  async function decide(request: AttendanceRequest, decision: { approve: boolean; decisionNotes?: string }) {
    try {
      await decideAttendanceRequest(request, decision);
      // Reached only if the decision was saved. A rejection, or an approval that brings no pay,
      // removes the notice of an earlier approval.
      setApproved(decision.approve && bringsPay(request) ? request : undefined);
      onDecided?.();
    } finally {
      // Refresh the lists after a refusal, too, because somebody else may have decided first.
      await refresh('all-attendance-requests', 'all-pending-attendance-requests');
    }
  }

  const approve = (request: AttendanceRequest) => act(() => decide(request, { approve: true }));
  return {
    /** The buttons in a row of a list. */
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
    /** The buttons at the end of a dialog. */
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
    outcome: error ? (
      <ErrorLine className="px-4 pb-3 phone:px-3">{error}</ErrorLine>
    ) : (
      alreadyPaid && (
        <Notice tone="Amber" role="status" className="mx-4 mb-3 phone:mx-3">
          {`${staffName(approved.requesterUserId, staff)} was already paid ${alreadyPaid}`}
        </Notice>
      )
    ),
    dialogs: rejecting && (
      <RejectDialog
        of={`${staffName(rejecting.requesterUserId, staff)} · ${REQUEST_TYPE_LABELS[rejecting.type]}`}
        onReject={(decisionNotes) => decide(rejecting, { approve: false, decisionNotes })}
        onClose={() => setRejecting(undefined)}
      />
    ),
  };
}

/**
 * Unpaid leave gives false, so approving it never leads to a notice about pay.
 */
const bringsPay = ({ type, leaveKind }: AttendanceRequest) =>
  type === 'overtime' || type === 'offset' || leaveKind === 'paid';

/**
 * The end of the sentence "Ana was already paid …". Empty if the next pay includes all of the request automatically.
 */
function alreadyPaidText(request: AttendanceRequest, paid: PaidDays): string {
  const { until, openUntil, isByHour } = paid;
  const premium =
    isByHour && request.type === 'overtime'
      ? ' Clocked hours are already paid. For those, add only the overtime premium.'
      : '';
  // `missedByPay` stops after "for this day" or "for these days", so this text has to continue its
  // sentence. The premium brings its own leading space.
  const missed = until && `${missedByPay(request, paid)} to the next pay as an addition.${premium}`;
  // If only `openUntil` is set, "for this period." completes the sentence "was already paid". If
  // both are set, the missed days come first.
  return openUntil ? `${missed || 'for this period.'} ${openPeriodText(openUntil)}` : missed;
}

/**
 * Says for which days of a request the pay was already final. Pay that isn't final includes approved leave
 * automatically.
 */
function missedByPay({ type, targetDate, endDate }: AttendanceRequest, { from, until }: PaidDays): string {
  const name = REQUEST_TYPE_LABELS[type].toLowerCase();
  // The overlap of the request and the paid days: a request for the 3rd to the 10th, with pay
  // final from the 1st to the 6th, gives the 3rd to the 6th. A request without an end date counts
  // as one day.
  const [first, last] = [latest(from, targetDate), earliest(until, endDate ?? targetDate)];
  // When both ends are the same day, the text names that day once.
  return first < last
    ? `from ${formatShortDay(first)} to ${formatShortDay(last)}. Add the ${name} for these days`
    : `for ${formatShortDay(first)}. Add the ${name} for this day`;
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
  // The dialog is mounted anew for each rejection, so the reason of the last one doesn't carry
  // over.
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
